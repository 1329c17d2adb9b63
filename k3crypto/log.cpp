#include "k3crypto/log.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <source_location>

#include "common/logline.h"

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

void write(char kind, const char* format, va_list arguments) {
    const auto callback = output.load();
    if (!callback) return;
    char message[1024];
    std::vsnprintf(message, sizeof message, format, arguments);
    callback(kvr::logLine(kind, message).substr(0, sizeof message - 1).c_str());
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
    write(' ', format, arguments);
    va_end(arguments);
}

void Log::err(const char* format, ...) {
    requireInstance();
    va_list arguments;
    va_start(arguments, format);
    write('!', format, arguments);
    va_end(arguments);
}

void Log::dbg(const char*, ...) {
    requireInstance();
}
