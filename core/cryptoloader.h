// Starts the cryptography of the older gateways for the process, and stops it.
#pragma once

#include "common/api.h"

class KVR_API CryptoLoader {
public:
    /// The first init starts it, the destroy that belongs to it stops it; those in between only
    /// count. May be called from any thread.
    static void init();
    static void destroy();
    /// Starts it anew while nobody uses it. False: that failed.
    static bool reinit();

    /// A user for as long as it lives.
    class Use {
    public:
        Use() { init(); }
        ~Use() { destroy(); }
        Use(const Use&) = delete;
        Use& operator=(const Use&) = delete;
    };
};
