// A root directory of the test's own: code with fixed paths such as /etc/passwd runs in it as it
// is, and the machine stays untouched. Names of users come from its /etc/passwd and /etc/group, the
// shared keys from a copy of the tests' key file.
#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

class OwnRoot : public testing::Test {
protected:
    void SetUp() override {
        char name[] = "/tmp/ownroot-XXXXXX";
        ASSERT_TRUE(mkdtemp(name));
        folder_ = name;
        ASSERT_EQ(chmod(name, 0755), 0);
        const char* keyFile = std::getenv("KVR_KEYS_FILE");
        const std::string keys = keyFile ? read(keyFile) : "";
        if (chroot(name)) GTEST_SKIP() << "needs the right to change the root directory";
        inside_ = true;
        std::filesystem::current_path("/");
        if (keyFile) write(keyFile, keys);
    }

    void TearDown() override {
        if (inside_) {
            ASSERT_EQ(fchdir(outside_), 0);
            ASSERT_EQ(chroot("."), 0);
            std::filesystem::current_path(before_);
        }
        std::filesystem::remove_all(folder_);
        close(outside_);
    }

    static void write(const std::filesystem::path& path, std::string_view text) {
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path) << text;
    }

    static std::string read(const std::filesystem::path& path) {
        return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
    }

    /// The file itself, not what it links to.
    static struct stat status(const std::filesystem::path& path) {
        struct stat out = {};
        EXPECT_EQ(lstat(path.c_str(), &out), 0) << path;
        return out;
    }

private:
    const int outside_ = open("/", O_PATH | O_DIRECTORY | O_CLOEXEC);
    const std::filesystem::path before_ = std::filesystem::current_path();
    std::filesystem::path folder_;
    bool inside_ = false;
};
