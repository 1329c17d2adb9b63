// This library's own log. Its lines go to a callback; without one they are dropped.
#pragma once

class Log {
public:
    /// Gets lines of up to 1023 characters, see common/logline.h.
    using Callback = void (*)(const char* line);

    /// The log exists from the first create to the last destroy. Logging at any other time ends the
    /// process.
    static void create();
    static void destroy();
    static void setCallback(Callback callback);

    // printf's formats.
    [[gnu::format(printf, 1, 2)]] static void inf(const char* format, ...);
    [[gnu::format(printf, 1, 2)]] static void err(const char* format, ...);
    /// Only makes sure that the log exists.
    [[gnu::format(printf, 1, 2)]] static void dbg(const char* format, ...);
};
