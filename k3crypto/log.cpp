#include "k3crypto/log.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <syslog.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <mutex>
#include <tuple>

#include "common/logline.h"
#include "common/require.h"

namespace {

constinit std::mutex lock;                  // guards the file and its path
constinit std::atomic<unsigned> users = 0;  // creates that no destroy has followed yet
constinit std::atomic<Log::Callback> output = nullptr;
char path[1024];

/// Anybody may have put something under this name. It may not hold up a tunnel. Nor may a lock,
/// which anybody can hold: whole lines are appended without one.
void writeFile(const std::string& line) {
    const std::scoped_lock guard(lock);
    const int file =
        open(path, O_WRONLY | O_APPEND | O_CREAT | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0644);
    if (file < 0) return;
    struct stat info;
    if (fstat(file, &info) == 0 && S_ISREG(info.st_mode))
        std::ignore = write(file, line.data(), line.size());
    close(file);
}

void write(char kind, int priority, const char* format, va_list arguments) {
    if (!users) return;
    char message[1024];
    std::vsnprintf(message, sizeof message, format, arguments);
    std::string line = kvr::logLine(kind, message);
    if (const auto callback = output.load()) return callback(line.c_str());
    line += '\n';
    writeFile(line);
    std::fputs(line.c_str(), stderr);
    syslog(LOG_USER | priority, "%s", kvr::logLine(kind, message, false).c_str());
}

}  // namespace

void Log::create(const char* name) {
    const std::scoped_lock guard(lock);
    if (users++) return;
    std::snprintf(path, sizeof path, "/tmp/%s", name);
    kvr::logBrokenRequirement = [](const char* line) { err("%s", line); };
}

void Log::destroy() {
    const std::scoped_lock guard(lock);
    if (users && --users == 0) output = nullptr;
}

void Log::setCallback(Callback callback) {
    output = callback;
}

void Log::inf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    write(' ', LOG_NOTICE, format, arguments);
    va_end(arguments);
}

void Log::err(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    write('!', LOG_ERR, format, arguments);
    va_end(arguments);
}

void Log::failure(const char* what) {
    const int error = errno;
    err("%s: %s (%d)", what, std::strerror(error), error);
    errno = error;
}
