// Whether this is the only client, and whose it is.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include "gui/app/instancelock.h"
#include "gui/app/unixsignals.h"
#include "gui/shared/realuser.h"

namespace {

class InstanceLockTest : public testing::Test {
protected:
    ~InstanceLockTest() override { std::remove(path_.c_str()); }

    /// Another process of a program, or of this one when there is no name. It holds the lock.
    pid_t hold(const char* program) {
        int ready[2];  // ends when the process is what it is to be
        EXPECT_EQ(pipe2(ready, O_CLOEXEC), 0);
        const pid_t process = fork();
        if (process == 0) {
            const int file = open(path_.c_str(), O_RDWR | O_CREAT, 0666);
            flock(file, LOCK_EX);
            dprintf(file, "%d\n", getpid());
            std::signal(SIGUSR2, [](int) { _exit(42); });
            if (program) execlp(program, program, "5", nullptr);
            close(ready[1]);
            sleep(5);
            _exit(0);
        }
        close(ready[1]);
        char byte;
        EXPECT_EQ(read(ready[0], &byte, 1), 0);
        close(ready[0]);
        return process;
    }
    static int statusOf(pid_t process) {
        int status = 0;
        waitpid(process, &status, 0);
        return status;
    }

    const std::string path_ = testing::TempDir() + "lock-" + std::to_string(getpid());
};

TEST_F(InstanceLockTest, IsFreeOnceItsHolderIsGone) {
    std::ofstream(path_) << "1\nkvrg\n";  // after a crash, and somebody has the number by now
    InstanceLock lock(path_), second(path_);
    EXPECT_EQ(lock.take(), InstanceLock::Taken);
    int holder = 0;
    std::ifstream(path_) >> holder;
    EXPECT_EQ(holder, getpid());
    struct stat status;
    EXPECT_EQ(stat(path_.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0666u);
    lock.release();
    EXPECT_EQ(second.take(), InstanceLock::Taken);
}

TEST_F(InstanceLockTest, AFullDiskKeepsNoOtherUserOut) {
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full = {0, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_EQ(InstanceLock(path_).take(), InstanceLock::Taken);
    setrlimit(RLIMIT_FSIZE, &before);
    struct stat status;
    EXPECT_EQ(stat(path_.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0666u);
}

TEST_F(InstanceLockTest, OnlyThisProgramIsAskedToShowItself) {
    const pid_t client = hold(nullptr);
    EXPECT_EQ(InstanceLock(path_).take(), InstanceLock::Running);
    EXPECT_EQ(WEXITSTATUS(statusOf(client)), 42);

    // An update into another folder leaves one running that was started before.
    namespace fs = std::filesystem;
    const fs::path folder = path_ + ".old",
                   old = folder / fs::read_symlink("/proc/self/exe").filename();
    for (const auto& [display, result] :
         {std::pair(":5.0", InstanceLock::Running), {":6", InstanceLock::Failed}}) {
        setenv("DISPLAY", ":5", 1);
        fs::create_directory(folder);
        fs::copy_file("/bin/sleep", old);
        const pid_t older = hold(old.c_str());
        fs::remove_all(folder);
        setenv("DISPLAY", display, 1);
        EXPECT_EQ(InstanceLock(path_).take(), result) << "it shows itself at :5";
        EXPECT_EQ(WTERMSIG(statusOf(older)), SIGUSR2);
    }

    const pid_t stranger = hold("sleep");
    EXPECT_EQ(InstanceLock(path_).take(), InstanceLock::Failed);
    kill(stranger, SIGTERM);
    EXPECT_EQ(WTERMSIG(statusOf(stranger)), SIGTERM);
}

TEST_F(InstanceLockTest, AnEndThatHangsEndsNoneTheLessAndKeepsNobodyOut) {
    int ending[2];
    ASSERT_EQ(pipe(ending), 0);
    const pid_t client = fork();
    if (client == 0) {
        InstanceLock lock(path_);
        lock.take();
        unixsignals::traceCrashes(lock);
        unixsignals::endWithin(1);
        close(ending[0]);
        close(ending[1]);
        sleep(5);
        _exit(0);
    }
    close(ending[1]);
    char byte;
    EXPECT_EQ(read(ending[0], &byte, 1), 0);
    close(ending[0]);
    EXPECT_EQ(InstanceLock(path_).take(), InstanceLock::Taken);
    EXPECT_EQ(WEXITSTATUS(statusOf(client)), SIGALRM);
}

TEST(RealUser, IsBehindWhateverStartedTheProgram) {
    const std::map<std::string, std::map<const char*, const char*>> cases = {
        {"daemon", {{"PKEXEC_UID", "1"}, {"USER", "ivan"}}},
        {"bin", {{"USERHELPER_UID", "2"}, {"PKEXEC_UID", "1"}}},
        {"ivan", {{"USER", "ivan"}, {"SUDO_USER", "anna"}}},
        {"anna", {{"USER", "root"}, {"SUDO_USER", "anna"}, {"PKEXEC_UID", "1x"}}},
        {"root", {{"USER", "root"}}},
    };
    if (getuid()) GTEST_SKIP() << "the cases are those of root";
    for (const auto& [user, environment] : cases) {
        for (const char* name : {"USERHELPER_UID", "PKEXEC_UID", "USER", "SUDO_USER"})
            unsetenv(name);
        for (const auto& [name, value] : environment) setenv(name, value, 1);
        EXPECT_EQ(getRealUserName(), user);
    }
}

}  // namespace
