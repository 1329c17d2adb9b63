#include "platform/account.h"

#include <grp.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>

using platform::checkPassword;

namespace {

constexpr uid_t ann = 7001, bob = 7002;
// The passwords are "ann s" and "bob s".
constexpr auto annsHash =
    "$6$kvr$IEIiU9Zi/RYfhw0HUlfevF6WVyeDVydTlhE714RuebTjcTuouM7R2RLav.FkBGArm6xc81ADM2q3tOtjVoNuY.";
constexpr auto bobsHash =
    "$6$kvr$pVHCsMsymufNRluUX4DwntYRDWgF2A2A5AcZJihWkiAQyBqvbUWhQ/lwDagCWuLH6J4xWz4E8FHMMkJfabr0T.";

/// From here on this process and its children see an /etc of their own, and log nowhere.
bool privateSystem() {
    return unshare(CLONE_NEWNS) == 0 &&
           mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
           mount("none", "/var/log", "tmpfs", 0, nullptr) == 0 &&
           mount("none", "/mnt", "tmpfs", 0, "mode=755") == 0 &&
           std::system("cp -a /etc/. /mnt") == 0 &&
           mount("/mnt", "/etc", nullptr, MS_BIND, nullptr) == 0;
}

void addUser(const std::string& name, uid_t id, const std::string& password) {
    const std::string number = std::to_string(id);
    std::ofstream("/etc/passwd", std::ios::app)
        << name + ":x:" + number + ":" + number + "::/:/bin/sh\n";
    std::ofstream("/etc/shadow", std::ios::app) << name + ":" + password + ":19000:0:99999:7:::\n";
}

TEST(Account, PasswordsAreCheckedForRootAndForUsers) {
    if (!privateSystem()) GTEST_SKIP() << "needs the right to mount";
    // The service as it is installed, only without the delays after a wrong password.
    ASSERT_EQ(std::system("cp '" TEST_DATA "/../kvr.pam' /etc/pam.d/kvr && "
                          "sed -i 's/ nullok/ nullok nodelay/' /etc/pam.d/common-auth && "
                          "echo FAIL_DELAY 0 >>/etc/login.defs"),
              0);
    addUser("ann", ann, annsHash);
    addUser("bob", bob, bobsHash);
    addUser("locked", 7003, "!");
    addUser("open", 7004, "");

    const auto check = [] {
        EXPECT_TRUE(checkPassword("ann", "ann s"));
        EXPECT_TRUE(checkPassword("bob", "bob s"));
        EXPECT_FALSE(checkPassword("ann", "bob s"));
        EXPECT_FALSE(checkPassword("bob", "ann s"));
        EXPECT_FALSE(checkPassword("bob", ""));
        EXPECT_FALSE(checkPassword("bob", "bob s\nmore"));
        EXPECT_FALSE(checkPassword("locked", "!"));
        EXPECT_FALSE(checkPassword("-c", "bob s"));
        EXPECT_FALSE(checkPassword("", "bob s"));
    };
    check();
    EXPECT_FALSE(checkPassword("open", "anything"));
    EXPECT_EXIT(
        {
            if (setgroups(0, nullptr) || setgid(ann) || setuid(ann)) std::exit(2);
            check();
            std::exit(testing::Test::HasFailure());
        },
        testing::ExitedWithCode(0), "");
}

}  // namespace
