// How TLS protects records with GOST ciphers: RFC 9189, and for GOST 28147-89 the suites before it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "common/wipe.h"

namespace tls {

using Key = kvr::Wiped<std::array<std::uint8_t, 32>>;

// Whatever answers false has failed, and the connection has to end.

/// Encrypts the records of one direction, or decrypts them: in counter modes both are the same.
class Cipher {
public:
    virtual ~Cipher() = default;
    /// Comes before each record where records have keys of their own.
    virtual bool startRecord(std::uint64_t) { return false; }
    virtual bool crypt(const std::uint8_t* in, std::uint8_t* out, std::size_t length) = 0;
};

class Mac {
public:
    virtual ~Mac() = default;
    virtual std::unique_ptr<Mac> copy() const = 0;
    virtual bool startRecord(std::uint64_t) { return false; }
    virtual bool add(const std::uint8_t* data, std::size_t length) = 0;
    /// Writes 16 bytes, of which the suite's first ones count.
    virtual bool value(std::uint8_t* out) = 0;
};

struct Suite {
    const char* name;  // by which OpenSSL knows ours
    int cipher, mac;   // OpenSSL's numbers for what TLS wants
    int ivLength, macLength;
    bool hasRecordKeys;
    std::unique_ptr<Cipher> (*makeCipher)(const Key& key, const std::uint8_t* iv);
    std::unique_ptr<Mac> (*makeMac)(const Key& key);
};
extern const std::array<Suite, 3> suites;

std::unique_ptr<Cipher> makeGost89Cipher(const Key& key, const std::uint8_t* iv);
std::unique_ptr<Mac> makeGost89Mac(const Key& key);
std::unique_ptr<Cipher> makeMagmaCipher(const Key& key, const std::uint8_t* iv);
std::unique_ptr<Mac> makeMagmaMac(const Key& key);
std::unique_ptr<Cipher> makeKuznyechikCipher(const Key& key, const std::uint8_t* iv);
std::unique_ptr<Mac> makeKuznyechikMac(const Key& key);

}  // namespace tls
