// GOST 28147-89 and Magma with a key, over runs of blocks. Magma of GOST R 34.12-2015 is the same
// cipher with a fixed S-box, its keys and blocks read in the opposite byte order.
#pragma once

#include "gostcrypt/crypto/cipher/gost89_rounds.h"

namespace twc {

/// Holds a secret: keep it in a kvr::Wiped.
struct Gost89 {
    static constexpr std::size_t blockLength = 8;

    const twcGost89Sbox_t* sbox;
    gost89::RoundKeys keys;
    bool reversed;  // each block is read and written end to end reversed

    /// `key` has 32 bytes; with `reversed` they are read end to end reversed as well.
    void setKey(const twcGost89Sbox_t& sbox, const std::uint8_t* key, bool reversed);
    void setMagmaKey(const std::uint8_t* key);

    /// Any number of blocks; `in` and `out` may be the same.
    void encrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const;
    void decrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const;

    gost89::Halves load(const void* block) const;
    void store(void* block, gost89::Halves halves) const;
};

inline gost89::Halves Gost89::load(const void* block) const {
    const auto halves = gost89::load(block);
    return reversed ? gost89::Halves{__builtin_bswap32(halves.n2), __builtin_bswap32(halves.n1)}
                    : halves;
}

inline void Gost89::store(void* block, gost89::Halves halves) const {
    if (reversed) halves = {__builtin_bswap32(halves.n2), __builtin_bswap32(halves.n1)};
    gost89::store(block, halves);
}

namespace gost89 {

// Three forms of the same function. Two are named after what the processor has to have.
void runWithTables(const Gost89& cipher, bool encrypt, const std::uint8_t* in, std::uint8_t* out,
                   std::size_t blocks);
void runWithAvx2(const Gost89& cipher, bool encrypt, const std::uint8_t* in, std::uint8_t* out,
                 std::size_t blocks);
void runWithAvx512(const Gost89& cipher, bool encrypt, const std::uint8_t* in, std::uint8_t* out,
                   std::size_t blocks);

}  // namespace gost89

}  // namespace twc
