#include "k3crypto/log.h"

#include <sys/time.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <mutex>
#include <source_location>

namespace {

constinit std::mutex lock;
constinit std::atomic<unsigned> users = 0;  // creates that no destroy has followed yet
constinit std::atomic<Log::Callback> output = nullptr;

void requireInstance(std::source_location where = std::source_location::current()) {
    if (users) return;
    std::printf("*** Assert in %s:%u: %s: 'm_instance' failed: instance not created\n",
                where.file_name(), where.line(), where.function_name());
    std::fflush(stdout);
    std::abort();
}

void write(Log::LogKind kind, const char* format, va_list arguments) {
    if (const auto callback = output.load())
        callback(Log::formMessage(kind, {}, format, arguments).c_str());
}

std::string timeStamp() {
    timeval now;
    gettimeofday(&now, nullptr);
    tm local{};
    localtime_r(&now.tv_sec, &local);
    char text[64];
    std::snprintf(text, sizeof text, "[ %02d:%02d:%02d.%06d ]", local.tm_hour, local.tm_min,
                  local.tm_sec, static_cast<int>(now.tv_usec));
    return text;
}

}  // namespace

void Log::create() {
    const std::scoped_lock guard(lock);
    ++users;
}

void Log::destroy() {
    const std::scoped_lock guard(lock);
    if (users && --users == 0) output = nullptr;
}

void Log::setCallback(Callback callback) {
    requireInstance();
    output = callback;
}

void Log::inf(const char* format, ...) {
    requireInstance();
    va_list arguments;
    va_start(arguments, format);
    write(Information, format, arguments);
    va_end(arguments);
}

void Log::err(const char* format, ...) {
    requireInstance();
    va_list arguments;
    va_start(arguments, format);
    write(Error, format, arguments);
    va_end(arguments);
}

void Log::dbg(const char*, ...) {
    requireInstance();
}

std::string Log::formMessage(LogKind kind, const Params& params, const char* format,
                             va_list arguments) {
    constexpr std::size_t limit = 1023;
    char message[limit + 1], process[16];
    std::vsnprintf(message, sizeof message, format, arguments);
    std::snprintf(process, sizeof process, "%5d ", static_cast<int>(getpid()));
    std::string line;
    if (params.process) line += process;
    if (params.time) line += timeStamp() + ' ';
    line += " D!"[kind];
    line += ' ';
    line += message;
    line.resize(std::min(line.size(), limit));
    return line;
}
