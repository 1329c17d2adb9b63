#include "gui/app/instancelock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QByteArray>
#include <QString>
#include <QSysInfo>
#include <charconv>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <system_error>

#include "gui/shared/realuser.h"
#include "platform/account.h"

namespace {

namespace fs = std::filesystem;

int openFile(const std::string& path) {
    constexpr int flags = O_RDWR | O_CLOEXEC | O_NOFOLLOW;
    // In a folder for everybody, the system refuses O_CREAT for a file that another user has made.
    const int existing = open(path.c_str(), flags);
    return existing >= 0 || errno != ENOENT ? existing : open(path.c_str(), flags | O_CREAT, 0666);
}

/// The process that the file names, or 0.
pid_t holder(int file) {
    char text[32];
    const ssize_t size = pread(file, text, sizeof text, 0);
    pid_t process = 0;
    if (size > 0) std::from_chars(text, text + size, process);
    return process > 0 ? process : 0;
}

/// The name of the program that a process runs, also when that has been replaced meanwhile.
std::string program(const std::string& process) {
    std::error_code error;
    std::string path = fs::read_symlink("/proc/" + process + "/exe", error);
    if (path.ends_with(" (deleted)")) path.resize(path.size() - std::strlen(" (deleted)"));
    return fs::path(path).filename();
}

/// Asks a client to show itself. Anybody may write the lock file, so only a process of this program
/// gets the signal, from whatever folder; those of other users do not tell what they run.
bool bringForward(pid_t process) {
    const std::string other = program(std::to_string(process));
    return !other.empty() && other == program("self") && kill(process, SIGUSR2) == 0;
}

/// A display without the number of a screen.
std::string display(const std::string& name) {
    return name.substr(0, name.find('.', name.find(':')));
}

/// Whether a client shows itself on another display than this one's: the user has logged in twice.
bool isElsewhere(pid_t process) {
    const char* const own = std::getenv("DISPLAY");
    const std::string mark = "DISPLAY=";
    std::ifstream environment("/proc/" + std::to_string(process) + "/environ");
    for (std::string variable; own && std::getline(environment, variable, '\0');)
        if (variable.starts_with(mark))
            return display(variable.substr(mark.size())) != display(own);
    return false;
}

}  // namespace

InstanceLock::Result InstanceLock::take() {
    // A client that starts at the same moment may not have written its number yet.
    for (int tries = 0; tries < 20; ++tries) {
        file_ = openFile(path_);
        if (file_ < 0) break;
        if (flock(file_, LOCK_EX | LOCK_NB) == 0) {
            writeHolder();
            return Taken;
        }
        const pid_t process = holder(file_);
        release();
        const bool outOfSight = isElsewhere(process);
        if (process && bringForward(process)) {
            std::printf("Another instance of application is running (PID: %d)\n", process);
            std::fflush(stdout);
            return outOfSight ? Failed : Running;
        }
        usleep(50000);
    }
    std::printf("Failed to create lock file %s\n", path_.c_str());
    std::fflush(stdout);
    return Failed;
}

/// What cannot be done is only missed by the next start.
void InstanceLock::writeHolder() const {
    std::ostringstream text;
    text << getpid() << '\n'
         << program("self") << '\n'
         << QSysInfo::machineHostName().toStdString() << '\n'
         << QSysInfo::machineUniqueId().toStdString() << '\n'
         << QSysInfo::bootUniqueId().toStdString() << '\n';
    const std::string bytes = text.str();
    const platform::Account user(getRealUserName());
    // First: a full disk takes no text, and other users would never get the file.
    const bool isShared = fchmod(file_, 0666) == 0;
    if (ftruncate(file_, 0) || pwrite(file_, bytes.data(), bytes.size(), 0) < 0 || !isShared ||
        (user && fchown(file_, user->pw_uid, user->pw_gid)))
        std::perror(path_.c_str());
}

void InstanceLock::release() {
    if (file_ >= 0) close(file_);
    file_ = -1;
}
