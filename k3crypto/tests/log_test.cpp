/*
 * Checks where log lines go: to a file in /tmp and standard error, or to a callback in place of
 * both. The fixture opens the log before each test, and its destructor closes it and removes the
 * files. The other tests put a symlink, a pipe or a locked file in the log's place.
 */
#include "k3crypto/log.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <sstream>

using testing::ElementsAre;
using testing::EndsWith;
using testing::MatchesRegex;
using testing::SizeIs;
namespace fs = std::filesystem;

namespace {

class TunnelLog : public testing::Test {
protected:
    // Counts as one create, so the log stays open until a destroy matches it.
    TunnelLog() { Log::create(name_.c_str()); }
    ~TunnelLog() override {
        Log::destroy();
        fs::remove(path_);
        fs::remove(other_);
    }

    static std::string read(const fs::path& path) {
        return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
    }

    // The process id keeps test runs at the same time from sharing a file.
    const std::string name_ = "k3log_test." + std::to_string(getpid());
    const fs::path path_ = "/tmp/" + name_, other_ = path_.string() + ".other";
};

TEST_F(TunnelLog, GoesToTheFileAndStandardErrorOrToTheCallbackOnly) {
    // Static, so the lambda below can use it without a capture.
    static std::vector<std::string> lines;
    testing::internal::CaptureStderr();
    Log::inf("to %s", "all");
    // failure() adds the text and number of errno, so it is set right before the call.
    errno = ENOENT;
    Log::failure("Could not read");
    const std::string written = read(path_);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), written);
    EXPECT_THAT(written,
                MatchesRegex(" *[0-9]+ \\[ .* \\]   to all\n *[0-9]+ \\[ .* \\] ! Could not "
                             "read: No such file or directory \\(2\\)\n"));

    Log::create("another");
    Log::setCallback([](const char* line) { lines.emplace_back(line); });
    // Only undoes the second create; the line below must still arrive.
    Log::destroy();
    Log::err("%s", std::string(5000, 'x').c_str());
    // The 5000 letters are cut to 1023. The "] ! " in front shows that there are no more than
    // that.
    EXPECT_THAT(lines, ElementsAre(EndsWith("] ! " + std::string(1023, 'x'))));
    EXPECT_EQ(read(path_), written);
}

TEST_F(TunnelLog, IsLedNowhereAndHeldUpByNobody) {
    std::ofstream(other_) << "precious";
    fs::create_symlink(other_, path_);
    Log::inf("x");
    EXPECT_EQ(read(other_), "precious");

    fs::remove(path_);
    // Opening a pipe for writing normally waits for a reader. There is none, so a log that waited
    // would hang the test here.
    ASSERT_EQ(mkfifo(path_.c_str(), 0600), 0);
    Log::inf("x");

    fs::remove(path_);
    const int holder = open(path_.c_str(), O_CREAT | O_RDONLY, 0644);
    // The lock is held throughout the call, so the line has to be written without waiting for its
    // release.
    ASSERT_EQ(flock(holder, LOCK_EX), 0);
    Log::inf("written");
    EXPECT_THAT(read(path_), EndsWith("written\n"));
    close(holder);
}

TEST_F(TunnelLog, IsSilentAfterTheLastDestroy) {
    Log::destroy();
    Log::inf("x");
    EXPECT_FALSE(fs::exists(path_));
}

}  // namespace
