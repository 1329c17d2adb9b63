// This library's own log.
#pragma once

#include <cstdarg>

#include "common/api.h"

class KVR_API Log {
public:
    using Callback = void (*)(const char* line);

    /// The log exists from the first create to the last destroy. At any other time lines are lost.
    static void create(const char* name);
    static void destroy();
    /// Gets all lines from now on.
    static void setCallback(Callback callback);

    // printf's formats; a line is cut to 1023 characters.
    [[gnu::format(printf, 1, 2)]] static void inf(const char* format, ...);
    [[gnu::format(printf, 1, 2)]] static void err(const char* format, ...);
};
