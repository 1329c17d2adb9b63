// The GOST ciphers of TLS on libtwcrypt, several times as fast as those of OpenSSL's GOST engine.
// Keys, signatures, key exchange and hashes stay with the engine.
//
// OpenSSL keeps a connection's ciphers in its context, which takes them from the default engines
// when it is made.
#pragma once

#include <atomic>

namespace tls {

/// While one of these lives, contexts that this thread makes have our ciphers. The GOST engine has
/// to be the default one already.
class OwnCiphers {
public:
    OwnCiphers();
    OwnCiphers(const OwnCiphers&) = delete;
    OwnCiphers& operator=(const OwnCiphers&) = delete;
    ~OwnCiphers();

    /// Whether they do what the engine's do, which is tried once. Otherwise, contexts have the
    /// engine's all the same.
    static bool work();
    /// So they have when this is false, for comparisons.
    static std::atomic<bool> allowed;

private:
    const bool asked_;  // for them
};

}  // namespace tls
