#include "core/users/safefile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fcntl.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "common/tests/fulldisk.h"
#include "core/users/rights.h"

namespace fs = std::filesystem;
using namespace safefile;

namespace {

constexpr uid_t nobody = 65534;

class SafeFile : public testing::Test {
protected:
    SafeFile() : folder(fs::path(testing::TempDir()) / ("safefile-" + std::to_string(getpid()))) {
        fs::create_directories(folder);
    }
    ~SafeFile() override { fs::remove_all(folder); }

    std::string at(const char* name) const { return folder / name; }
    static struct stat status(const std::string& path) {
        struct stat out {};
        EXPECT_EQ(lstat(path.c_str(), &out), 0) << path;
        return out;
    }
    std::size_t files() const { return std::distance(fs::directory_iterator(folder), {}); }

    fs::path folder;
};

TEST_F(SafeFile, ReplacesWholeFilesAndKeepsTheirMode) {
    replaceFile(at("a"), "one");
    EXPECT_EQ(status(at("a")).st_mode & 07777, 0644u);
    fs::permissions(at("a"), fs::perms(0640));
    replaceFile(at("a"), "two");
    EXPECT_EQ(readFile(at("a")), "two");
    EXPECT_EQ(status(at("a")).st_mode & 07777, 0640u);
    replaceFile(at("a"), "", 0600);
    EXPECT_EQ(readFile(at("a")), "");
    EXPECT_EQ(status(at("a")).st_mode & 07777, 0600u);

    fs::create_symlink("a", at("link"));
    replaceFile(at("link"), "through");
    EXPECT_EQ(readFile(at("a")), "through");
    EXPECT_TRUE(fs::is_symlink(at("link")));
    EXPECT_EQ(files(), 2u);

    EXPECT_THROW(readFile(at("missing")), OpenError);
    EXPECT_THROW(replaceFile(at("missing/a"), "x"), OpenError);
    EXPECT_THROW(replaceFile(folder, "x"), OpenError);
}

TEST_F(SafeFile, LinksOfOthersInASharedFolderAreNotFollowed) {
    if (geteuid() != 0) GTEST_SKIP() << "needs root to become somebody else";
    fs::create_directory(at("shared"));
    fs::permissions(at("shared"), fs::perms(01777));
    replaceFile(at("a"), "precious");
    fs::create_symlink("../a", at("shared/link"));
    replaceFile(at("shared/link"), "own");
    ASSERT_EQ(lchown(at("shared/link").c_str(), nobody, nobody), 0);
    EXPECT_THROW(replaceFile(at("shared/link"), "x"), OpenError);
    EXPECT_EQ(readFile(at("a")), "own");
    fs::permissions(at("shared"), fs::perms(0755));
    replaceFile(at("shared/link"), "root trusts whoever may write here");
    EXPECT_EQ(readFile(at("a")), "root trusts whoever may write here");
}

TEST_F(SafeFile, ANewFileNeverTakesThePlaceOfAnother) {
    EXPECT_TRUE(createFile(at("a"), "first", 0600));
    EXPECT_FALSE(createFile(at("a"), "second", 0644));
    EXPECT_EQ(readFile(at("a")), "first");
    EXPECT_EQ(status(at("a")).st_mode & 07777, 0600u);
    EXPECT_EQ(files(), 1u);
}

TEST_F(SafeFile, ANewDirectoryIsMadeOnce) {
    EXPECT_TRUE(createDir(at("a"), 0755));
    EXPECT_FALSE(createDir(at("a"), 0755));
    EXPECT_EQ(errno, EEXIST);
    replaceFile(at("a/file"), "");
    for (const char* name : {"a/file", "a"}) EXPECT_TRUE(removeEntry(at(name))) << name;
    EXPECT_FALSE(removeEntry(at("a")));
    EXPECT_EQ(errno, ENOENT);
}

TEST_F(SafeFile, AFailedWriteLeavesTheOldContent) {
    replaceFile(at("a"), "old");
    {
        const FullDisk disk(4096);
        EXPECT_THROW(replaceFile(at("a"), std::string(100000, 'x')), DataError);
    }
    EXPECT_EQ(readFile(at("a")), "old");
    EXPECT_EQ(files(), 1u);
}

TEST_F(SafeFile, CopiesOfKilledWritersGoAtTheNextWrite) {
    const pid_t writer = fork();
    if (writer == 0) _exit(0);
    waitpid(writer, nullptr, 0);
    const std::string dead = ".a." + std::to_string(writer) + ".0";
    for (const std::string& name : {dead, ".a." + std::to_string(getppid()) + ".7", dead + ".bak"})
        replaceFile(at(name.c_str()), "password");
    replaceFile(at("a"), "new");
    EXPECT_FALSE(fs::exists(at(dead.c_str())));
    EXPECT_EQ(files(), 3u);
}

TEST_F(SafeFile, HugeFilesAreAnError) {
    replaceFile(at("a"), "");
    fs::resize_file(at("a"), longestFile + 1);
    EXPECT_THROW(readFile(at("a")), DataError);
}

TEST_F(SafeFile, AnUnprivilegedProcessCannotReplaceAReadOnlyFile) {
    if (geteuid() != 0) GTEST_SKIP() << "needs root to become somebody else";
    fs::permissions(folder, fs::perms(0777));
    replaceFile(at("a"), "old", 0444, Owner{nobody});
    EXPECT_EXIT(
        {
            if (setuid(nobody)) std::exit(1);
            try {
                replaceFile(at("a"), "new");
            } catch (const OpenError&) {
                std::exit(7);
            }
            std::exit(0);
        },
        testing::ExitedWithCode(7), "");
    EXPECT_EQ(readFile(at("a")), "old");
}

TEST_F(SafeFile, RootReadsWhatAUserIsReplacing) {
    if (geteuid() != 0) GTEST_SKIP() << "needs to run as root";
    replaceFile(at("a"), "text", {}, Owner{nobody});
    std::atomic<bool> isOver = false;
    std::thread user([&] {
        while (!isOver) {
            std::ofstream(at("b")) << "text";
            fs::rename(at("b"), at("a"));
        }
    });
    for (int i = 0; i < 2000; ++i)
        EXPECT_NO_THROW(EXPECT_EQ(readFile(at("a"), Owner{nobody}), "text"));
    isOver = true;
    user.join();
}

TEST_F(SafeFile, RootGivesAwayOnlyWhatIsItsOwn) {
    if (geteuid() != 0) GTEST_SKIP() << "only root acts for others";
    constexpr Owner user{nobody}, other{nobody - 1};
    const mode_t before = umask(077);
    EXPECT_TRUE(ensureDir(at("home"), 0755, user));  // that is not for this process alone
    umask(before);
    EXPECT_EQ(status(at("home")).st_mode & 07777, 0755u);
    ASSERT_TRUE(ensureDir(at("others"), 0700, other));
    ASSERT_TRUE(createDir(at("roots"), 0700));
    ASSERT_TRUE(createDir(at("home/roots"), 0700));
    const struct {
        const char* folder;
        uid_t owner;
    } cases[] = {{"home", nobody}, {"others", nobody - 1}, {"roots", 0}, {"home/roots", nobody}};
    for (const auto& [folder, owner] : cases) {
        EXPECT_TRUE(ensureDir(at(folder), 0755, user)) << folder;
        EXPECT_EQ(status(at(folder)).st_uid, owner) << folder;
    }
}

/// Each change waits for whoever is writing into the file.
TEST_F(SafeFile, AFileIsGivenOnce) {
    if (geteuid() != 0) GTEST_SKIP() << "only root acts for others";
    const auto changed = [&] {
        const timespec time = status(at("cfg")).st_ctim;
        return std::pair(time.tv_sec, time.tv_nsec);
    };
    replaceFile(at("cfg"), "");
    EXPECT_TRUE(giveFile(at("cfg"), {nobody}));
    EXPECT_EQ(status(at("cfg")).st_uid, nobody);
    const auto first = changed();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_TRUE(giveFile(at("cfg"), {nobody}));
    EXPECT_EQ(changed(), first);
}

TEST_F(SafeFile, RootDoesNotFollowTheLinksOfAUser) {
    if (geteuid() != 0) GTEST_SKIP() << "only root acts for others";
    const Owner user{nobody};
    ASSERT_TRUE(ensureDir(at("home"), 0755, user));
    EXPECT_EQ(status(at("home")).st_uid, nobody);
    replaceFile(at("home/cfg"), "honest", {}, user);
    EXPECT_EQ(status(at("home/cfg")).st_uid, nobody);

    replaceFile(at("secret"), "root's", 0600);
    fs::create_directory(at("target"));
    const auto link = [&](const char* name, const char* target) {
        fs::create_symlink(at(target), at(name));
        ASSERT_EQ(lchown(at(name).c_str(), nobody, nobody), 0);
    };
    link("home/file", "secret");
    link("home/directory", "target");
    fs::create_hard_link(at("secret"), at("home/hard"));

    for (const char* name : {"home/file", "home/hard", "home/directory/new"})
        EXPECT_THROW(replaceFile(at(name), "x", {}, user), OpenError) << name;
    for (const char* name : {"home/file", "home/hard"}) {
        EXPECT_FALSE(giveFile(at(name), user)) << name;
        EXPECT_EQ(openFile(at(name), O_WRONLY, 0, user), -1) << name;
        EXPECT_TRUE(removeEntry(at(name), user)) << name;
    }
    fs::create_directory(at("target/inner"));
    for (const auto& act : {removeEntry(at("home/directory/inner"), user),
                            createDir(at("home/directory/new"), 0755, user)})
        EXPECT_FALSE(act);
    EXPECT_TRUE(removeEntry(at("target/inner"), user));
    EXPECT_FALSE(ensureDir(at("home/directory"), 0755, user));
    EXPECT_FALSE(ensureDir(at("home/directory/new"), 0755, user));
    EXPECT_EQ(readFile(at("secret")), "root's");
    EXPECT_EQ(status(at("secret")).st_uid, 0u);
    EXPECT_EQ(status(at("target")).st_uid, 0u);
    EXPECT_TRUE(fs::is_empty(at("target")));

    // A link that root made is part of the system.
    fs::create_directory_symlink(at("home"), at("alias"));
    EXPECT_NO_THROW(replaceFile(at("alias/cfg"), "still honest", {}, user));
}

TEST_F(SafeFile, TheLinksOfAUserAreFollowedWithHisRights) {
    if (geteuid() != 0) GTEST_SKIP() << "only root acts for others";
    const Owner user{nobody};
    for (const char* name : {"home", "disk"}) ASSERT_TRUE(ensureDir(at(name), 0755, user));
    const auto link = [&](const char* name, const std::string& target) {
        fs::create_symlink(target, at(name));
        ASSERT_EQ(lchown(at(name).c_str(), nobody, nobody), 0);
    };
    link("home/tree", "../disk");
    link("disk/cfg", "store");
    const std::string tree = at("home/tree");
    replaceFile(at("disk/store"), "old", {}, user);
    EXPECT_THROW(readFile(tree + "/cfg", user), OpenError);
    const auto asUser = [](auto work) { return kvr::asUser("nobody", work); };
    EXPECT_EQ(asUser([&] { return readFile(tree + "/cfg", user); }), "old");
    fs::create_hard_link(at("disk/store"), at("disk/backup"));
    EXPECT_THROW(readFile(at("disk/store"), user), OpenError);
    EXPECT_EQ(asUser([&] { return readFile(tree + "/cfg", user); }), "old");
    asUser([&] { replaceFile(tree + "/cfg", "new", {}, user); });
    EXPECT_EQ(readFile(at("disk/backup"), user), "old");
    asUser([&] { replaceFile(tree + "/another", "new", {}, user); });
    EXPECT_EQ(readFile(at("disk/store"), user), "new");
    EXPECT_EQ(readFile(at("disk/another"), user), "new");
    EXPECT_TRUE(asUser([&] { return ensureDir(tree, 0755, user); }));
    EXPECT_TRUE(asUser([&] { return renameEntry(tree + "/cfg", tree + "/link", user); }));
    EXPECT_TRUE(asUser([&] { return removeEntry(tree + "/link", user); }));
    EXPECT_TRUE(fs::exists(at("disk/store"))) << "only its link was removed";

    // Where he couldn't go, though this process has it open, and where one waits.
    ASSERT_TRUE(createDir(at("closed"), 0700));
    ASSERT_TRUE(createDir(at("closed/folder"), 0755));
    replaceFile(at("closed/folder/file"), "secret");
    const int open = ::open(at("closed/folder").c_str(), O_PATH | O_CLOEXEC);
    link("home/closed", at("closed/folder"));
    link("home/open", "/proc/self/fd/" + std::to_string(open));
    ASSERT_EQ(mkfifo(at("disk/pipe").c_str(), 0666), 0);
    link("home/pipe", "../disk/pipe");
    for (const char* name : {"home/closed/file", "home/open/file", "home/pipe"})
        EXPECT_THROW(asUser([&] { return readFile(at(name), user); }), OpenError) << name;
    close(open);
}

}  // namespace
