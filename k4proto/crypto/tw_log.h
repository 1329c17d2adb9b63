// Lines for the developer of the older code: into the file tw_log.dump in the current folder and
// onto standard error.
#pragma once

#include <sys/time.h>

#include <cstdio>
#include <ctime>
#include <string>

namespace tw_log {

enum class LogKind : char { error = '!' };

inline void logWriter(LogKind kind, const std::string& text) {
    timeval now;
    gettimeofday(&now, nullptr);
    std::tm local{};
    localtime_r(&now.tv_sec, &local);
    const auto write = [&](std::FILE* file) {
        std::fprintf(file, "[ %02d:%02d:%02d.%06ld ] %c %s\n", local.tm_hour, local.tm_min,
                     local.tm_sec, static_cast<long>(now.tv_usec), static_cast<char>(kind),
                     text.c_str());
        std::fflush(file);
    };
    if (std::FILE* file = std::fopen("tw_log.dump", "ae")) {
        write(file);
        std::fclose(file);
    }
    write(stderr);
}

inline void err(const char* message) {
    logWriter(LogKind::error, std::string(message) + ' ');
}

}  // namespace tw_log
