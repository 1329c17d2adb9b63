/*
 * Checks how a user name becomes an account, a directory tree in the home and a set of paths, all
 * with root's rights. The fixture first writes the account, limits and default configuration
 * files; constructing Personals then creates the .kvr tree or takes over one that exists, and the
 * tests look at what is left on disk. The static functions need no object. Tests rewrite files
 * under /etc between calls and expect changed answers, so results must follow the files as they
 * stand and must not be remembered.
 */
#include "core/users/personals.h"

#include <gmock/gmock.h>

#include "common/tests/ownroot.h"
#include "core/users/context.h"

namespace fs = std::filesystem;
using testing::ElementsAre;

namespace {

// Must agree with the line for ann that SetUp writes to /etc/passwd.
constexpr uid_t ann = 1001;

class PersonalsTest : public OwnRoot {
protected:
    void SetUp() override {
        OwnRoot::SetUp();
        // A skip in the base class returns only from the base's SetUp. Without this check the code
        // below would go on and write to absolute paths such as /etc/passwd.
        if (IsSkipped()) return;
        // The accounts cover the cases of Users(): daemon has an existing home but an id below the
        // minimum, gone has a fitting id but no home directory, and bob stands after ann despite
        // his lower id.
        write("/etc/passwd",
              "root:x:0:0::/root:/bin/sh\n"
              "daemon:x:2:2::/home/ann:/bin/sh\n"
              "ann:x:1001:1001::/home/ann:/bin/sh\n"
              "gone:x:1002:1002::/home/gone:/bin/sh\n"
              "bob:x:1000:1000::/home/bob:/bin/sh\n");
        // The commented-out minimum of 5 and the SYS_UID_MAX line must not be taken for the
        // limits.
        write("/etc/login.defs", "#UID_MIN 5\nUID_MIN\t\t 1000\nSYS_UID_MAX 999\nUID_MAX 60000\n");
        write("/etc/kvr/defconfig", "<A>\n</A>\n");
        for (const char* home : {"/root", "/home/ann", "/home/bob"}) fs::create_directories(home);
    }
};

TEST_F(PersonalsTest, AFirstUseMakesTheUsersTree) {
    const Personals personals("ann", "");
    EXPECT_EQ(personals.Username(), "ann");
    EXPECT_EQ(personals.Uid(), 1001);
    // The empty name stands for .kvr itself.
    for (const char* directory :
         {"", "cert", "cert/user", "cert/as", "cert/crl", "cert/res", "key", "key/res", "seed"}) {
        const struct stat made = status(fs::path("/home/ann/.kvr") / directory);
        EXPECT_EQ(made.st_mode, S_IFDIR | 0755u) << directory;
        EXPECT_EQ(made.st_uid, ann) << directory;
    }
    // A new cfg is a copy of the default configuration that the fixture wrote.
    EXPECT_EQ(read(personals.CfgPath()), "<A>\n</A>\n");
    EXPECT_EQ(status("/home/ann/.kvr/cfg").st_uid, ann);
    EXPECT_EQ(status("/home/ann/.kvr/cfg").st_mode, S_IFREG | 0600u);

    EXPECT_THAT(
        (std::array{personals.KeyPath(), personals.KeyResPath(), personals.SeedPath(),
                    personals.CfgPath(), personals.Dp64Path(), personals.LogPath(),
                    personals.GuiSettingsPath(), personals.ProtectedResourcesPath(),
                    personals.TlsServerConfigInfoPath(), personals.SeedFilePath()}),
        ElementsAre("/home/ann/.kvr/key", "/home/ann/.kvr/key/res", "/home/ann/.kvr/seed",
                    "/home/ann/.kvr/cfg", "/home/ann/.kvr/dp64", "/home/ann/.kvr/kvr.log",
                    "/home/ann/.kvr/settings.conf", "/home/ann/.kvr/protected-resources.json",
                    "/home/ann/.kvr/tls-server-config-info.json", "/home/ann/.kvr/seed.dat"));
}

// Existing content is kept, while the owner and the mode 0600 are set as for a new file.
TEST_F(PersonalsTest, AStoreStaysAndBecomesTheUsersOwn) {
    write("/home/ann/.kvr/cfg", "profiles");
    Personals("ann", "");
    EXPECT_EQ(read("/home/ann/.kvr/cfg"), "profiles");
    EXPECT_EQ(status("/home/ann/.kvr/cfg").st_uid, ann);
    EXPECT_EQ(status("/home/ann/.kvr/cfg").st_mode, S_IFREG | 0600u);
}

TEST_F(PersonalsTest, KeysCanBeOnARemovableDisk) {
    // The .kvr directory on the disk is what lets the keys go there; the seed stays in the home
    // all the same.
    fs::create_directories("/media/disk/.kvr");
    const Personals personals("ann", "/media/disk");
    EXPECT_EQ(personals.KeyResPath(), "/media/disk/.kvr/key/res");
    EXPECT_TRUE(fs::is_directory(personals.KeyResPath()));
    EXPECT_EQ(personals.SeedPath(), "/home/ann/.kvr/seed");

    // There is no .kvr directly under /media, so no key directory may appear there.
    const Personals bare("ann", "/media");
    EXPECT_FALSE(fs::exists(bare.KeyPath()));
}

TEST_F(PersonalsTest, RootTouchesNothingBehindTheUsersLinks) {
    write("/root/secret", "root's");
    fs::create_directories("/home/ann/.kvr");
    fs::create_symlink("/root/secret", "/home/ann/.kvr/cfg");
    fs::create_directory_symlink("/root", "/home/ann/.kvr/cert");
    // lchown gives ann the links themselves; chown would follow them and change root's files.
    for (const char* made : {".kvr", ".kvr/cfg", ".kvr/cert"})
        ASSERT_EQ(lchown((std::string("/home/ann/") + made).c_str(), ann, ann), 0);
    Personals("ann", "");
    EXPECT_EQ(status("/root").st_uid, 0u);
    EXPECT_EQ(status("/root/secret").st_uid, 0u);
    // Creating cert/user through the link from cert to /root would have made this directory.
    EXPECT_FALSE(fs::exists("/root/user"));
}

TEST_F(PersonalsTest, AnUnknownUserHasNothing) {
    for (const char* name : {"nobody", ""}) {
        const Personals personals(name, "/media");
        EXPECT_EQ(personals.Uid(), -1);
        // The joined string is empty only if all three parts are.
        EXPECT_EQ(personals.CfgPath() + personals.KeyPath() + personals.Username(), "");
    }
    EXPECT_EQ(Personals::HomeDir("nobody"), "");
}

TEST_F(PersonalsTest, TheProcessWorksForItsRealUser) {
    EXPECT_EQ(Context().username, "root");
    EXPECT_TRUE(fs::exists("/root/.kvr/cfg"));
    EXPECT_EQ(Personals::HomeDir(""), "/root");
    EXPECT_EQ(Personals::HomeDir("bob"), "/home/bob");
    EXPECT_TRUE(Personals::IsRoot());
    // Root is known by name here: user id 0 listed as toor does not count, but with no account
    // file at all the answer is true again.
    write("/etc/passwd", "toor:x:0:0::/root:/bin/sh\n");
    EXPECT_FALSE(Personals::IsRoot());
    fs::remove("/etc/passwd");
    EXPECT_TRUE(Personals::IsRoot());
}

TEST_F(PersonalsTest, OrdinaryUsersHaveAnIdWithinTheLimitsAndAHome) {
    // Root is listed although its id 0 is below the minimum of 1000. The order is that of the
    // file, not of the ids.
    EXPECT_THAT(Personals::Users(), ElementsAre("root", "ann", "bob"));
}

TEST_F(PersonalsTest, LimitsComeFromTheSystemAndWhatWasSavedOfIt) {
    using Limits = Personals::UidLimits;
    const char* saved = "/opt/dolvika/var/install/save-config/etc/login.defs";
    int error;
    // Nothing has been saved yet, so the system's own file answers even though the argument is 1.
    EXPECT_EQ(Personals::getUidLimits(1), Limits(1000, 60000));
    EXPECT_EQ(Personals::getUidLimitsCompat(error, 1), Limits(500, 60000));
    // On Linux 2 is ENOENT: the saved file does not exist yet.
    EXPECT_EQ(error, 2);
    write(saved, "UID_MIN 100\nUID_MAX 70000\n");
    // With 0 the saved file is ignored; with 1 it comes before the system's own.
    EXPECT_EQ(Personals::getUidLimits(0), Limits(1000, 60000));
    EXPECT_EQ(Personals::getUidLimits(1), Limits(100, 70000));
    EXPECT_EQ(Personals::getUidLimitsCompat(error, 2), Limits(500, 60000));
    EXPECT_EQ(error, 0);

    // A limit without a usable value falls back to 500 or 60000. Blanks inside a number are
    // dropped, so "1 000" is 1000, and reading stops at a letter, so "7x" is 7. The last line for
    // a limit wins, and a UID_MINIMUM line after UID_MIN 7 brings the minimum back to 500. A
    // number too large to hold, a missing value and a name that does not start its line give the
    // fallback too.
    const struct {
        const char* text;
        Limits limits;
    } cases[] = {
        {"UID_MIN 1 000\nUID_MAX 7x", {1000, 7}},
        {"UID_MIN 7\nUID_MIN 8\n", {8, 60000}},
        {"UID_MIN 7\nUID_MINIMUM 8\n", {500, 60000}},
        {"UID_MAX 99999999999999999999999\nUID_MIN", {500, 60000}},
        {" UID_MIN 7\nMY UID_MAX 9\n", {500, 60000}},
    };
    for (const auto& [text, limits] : cases) {
        write("/etc/login.defs", text);
        EXPECT_EQ(Personals::getUidLimits(0), limits) << text;
    }
}

TEST_F(PersonalsTest, AdministratorsAreKnownByTheirGroups) {
    write("/etc/group", "ann:x:1001:\nwheel:x:10:bob\nusers:x:100:ann\n");
    // Root needs no entry in the group file, whereas bob is an administrator through wheel.
    EXPECT_TRUE(Personals::userIsAdmin("root"));
    EXPECT_TRUE(Personals::userIsAdmin("bob"));
    EXPECT_FALSE(Personals::userIsAdmin("ann"));
    EXPECT_FALSE(Personals::userIsAdmin("nobody"));  // though root asks
    // Each new group is put in front, so sudo ends up last, behind 40 others that ann belongs to.
    // A lookup that stopped after a fixed small number of groups would miss it.
    std::string many = "sudo:x:2000:ann\n";
    for (int i = 0; i < 40; ++i)
        many = "g" + std::to_string(i) + ":x:" + std::to_string(3000 + i) + ":ann\n" + many;
    write("/etc/group", many);
    EXPECT_TRUE(Personals::userIsAdmin("ann"));
}

}  // namespace
