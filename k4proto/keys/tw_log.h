// Lines for the developer of the older code: into the file tw_log.dump in the current folder and
// onto standard error.
#pragma once

#include <cstdio>
#include <string>

#include "common/logline.h"

namespace tw_log {

enum class LogKind : char { error = '!' };

inline void logWriter(LogKind kind, const std::string& text) {
    const std::string line = kvr::logLine(static_cast<char>(kind), text, {.process = false}) + '\n';
    const auto write = [&](std::FILE* file) {
        std::fputs(line.c_str(), file);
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
