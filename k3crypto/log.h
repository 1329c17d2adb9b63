// The log of the older gateways' cryptography and tunnels. Every line goes to the file under /tmp,
// to standard error and to the system log; or only to a callback, once there is one.
#pragma once

#include "common/api.h"

class KVR_API Log {
public:
    /// Gets lines as in common/logline.h, on the thread that logs.
    using Callback = void (*)(const char* line);

    /// The log exists from the first create, which names its file, to the last destroy. What is
    /// logged at any other time is lost.
    static void create(const char* name);
    static void destroy();
    /// Stays until the last destroy.
    static void setCallback(Callback callback);

    // printf's formats. Messages are cut to 1023 characters. Passwords never belong here.
    [[gnu::format(printf, 1, 2)]] static void inf(const char* format, ...);
    [[gnu::format(printf, 1, 2)]] static void err(const char* format, ...);
    /// Says what did not work and, from errno, why: "Could not read: Connection reset by peer
    /// (104)".
    static void failure(const char* what);
};
