#include "k3proto/log.h"

#include <atomic>
#include <cstdio>

namespace {

constinit std::atomic<int> users = 0;  // creates that no destroy has followed yet
constinit std::atomic<Log::Callback> output = nullptr;

void write(const char* format, va_list arguments) {
    if (!users) return;
    char line[1024];
    std::vsnprintf(line, sizeof line, format, arguments);
    if (const auto callback = output.load())
        callback(line);
    else
        std::fprintf(stderr, "%s\n", line);
}

}  // namespace

void Log::create(const char*) {
    ++users;
}

void Log::destroy() {
    --users;
}

void Log::setCallback(Callback callback) {
    output = callback;
}

void Log::inf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    write(format, arguments);
    va_end(arguments);
}

void Log::err(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    write(format, arguments);
    va_end(arguments);
}
