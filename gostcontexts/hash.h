// The GOST hashes and HMAC over them as objects.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "gostcontexts/key.h"

namespace kvr::gost {

/// Takes a message in pieces.
class Hash {
public:
    virtual ~Hash() = default;
    /// False: the data was not taken.
    virtual bool hash(const void* data, std::size_t length) = 0;
    /// The digest, inside this object. It ends the message: libtwcrypt's hashes pass over later
    /// data.
    virtual const std::uint8_t* result() = 0;
};

/// GOST R 34.11-94: 32 bytes.
class Hash94 : public Hash {
public:
    explicit Hash94(Sbox sbox);
    bool hash(const void* data, std::size_t length) override;
    const std::uint8_t* result() override;

private:
    Wiped<twcGostHash94Ctx_t> context_;
    Wiped<std::array<std::uint8_t, 32>> digest_;  // may be a key
};

/// GOST R 34.11-2012: 64 bytes for 512 bits, 32 for any other number.
class Hash2012 : public Hash {
public:
    explicit Hash2012(unsigned long bits);
    bool hash(const void* data, std::size_t length) override;
    const std::uint8_t* result() override;

private:
    Wiped<twcGostHash2012Ctx_t> context_;
    Wiped<std::array<std::uint8_t, 64>> digest_;
};

enum class HashType : std::uint32_t { Gost94 = 0, Gost2012_256 = 1, Gost2012_512 = 2 };

/// RFC 2104. The key block of Gost2012_256 has 32 bytes instead of the hash's 64, as the older
/// gateways compute it: the result is not the standard's.
class Hmac : public Hash {
public:
    /// `sbox` counts for Gost94 only.
    Hmac(const void* key, std::size_t length, Sbox sbox, HashType type);
    bool hash(const void* data, std::size_t length) override;
    const std::uint8_t* result() override;

private:
    std::size_t block_length_;  // the key's, and the digest's
    std::unique_ptr<Hash> inner_, outer_;
    bool finished_ = false;
};

}  // namespace kvr::gost
