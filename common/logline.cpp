#include "common/logline.h"

#include <sys/time.h>
#include <unistd.h>

#include <cstdio>
#include <ctime>

namespace kvr {

std::string logLine(char kind, std::string_view message, bool withTime) {
    char text[64];
    std::snprintf(text, sizeof text, "%5d ", static_cast<int>(getpid()));
    std::string line = text;
    if (withTime) {
        timeval now;
        gettimeofday(&now, nullptr);
        std::tm local{};
        localtime_r(&now.tv_sec, &local);
        std::snprintf(text, sizeof text, "[ %02d:%02d:%02d.%06d ] ", local.tm_hour, local.tm_min,
                      local.tm_sec, static_cast<int>(now.tv_usec));
        line += text;
    }
    line += kind;
    line += ' ';
    return line += message;
}

}  // namespace kvr
