// This library's own log. Its lines go to a callback; without one they are dropped.
#pragma once

#include <cstdarg>
#include <string>

class Log {
public:
    enum LogKind { Information, Debug, Error };
    /// What stands before the message.
    struct Params {
        bool time = true;
        bool process = true;
    };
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

    /// "  123 [ 12:34:56.000789 ] ! message", cut to 1023 characters.
    static std::string formMessage(LogKind kind, const Params& params, const char* format,
                                   va_list arguments);
};
