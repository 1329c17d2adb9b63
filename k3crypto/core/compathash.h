// A hash that looks like GOST R 34.11-94 and is not: data that was hashed with it must be hashed
// with it again.
//
// It reads the keys and blocks of its cipher in the opposite byte order and counts the message's
// bits modulo 2^32. The substitution table is that of the hash's CryptoPro parameters.
#pragma once

#include "k3crypto/core/crypto.h"

namespace CryptoGostImpl {

class GostHashCompatContext final : public Crypto::Hash_Context {
public:
    /// Refuses data once the digest has been read.
    bool hash(const void* data, std::size_t length) override;
    const std::uint8_t* result() override;

private:
    void absorb();

    kvr::Wiped<std::array<std::uint8_t, 32>> block_, h_, sigma_;
    std::uint32_t fill_ = 0;   // bytes that wait in block_
    std::uint32_t count_ = 0;  // bytes taken
    bool finished_ = false;
};

}  // namespace CryptoGostImpl
