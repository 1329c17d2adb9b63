// The rounds of GOST 28147-89 and Magma, inline: modes, the GOST R 34.11-94 hash and the gateways'
// frame cipher run them in loops of their own.
#pragma once

#include <array>
#include <cstdint>

#include "gostcrypt/include/twcrypt/cipher.h"

namespace twc::gost89 {

/// Eight round keys, as they are used.
using RoundKeys = std::array<std::uint32_t, 8>;

/// A block as two halves: n1 from bytes 0 to 3, n2 from bytes 4 to 7.
struct Halves {
    std::uint32_t n1, n2;
};

/// Substitution and rotation by 11 bits.
inline std::uint32_t substitute(const twcGost89Sbox_t& sbox, std::uint32_t x) {
    return sbox.table[0][x & 0xFF] ^ sbox.table[1][x >> 8 & 0xFF] ^ sbox.table[2][x >> 16 & 0xFF] ^
           sbox.table[3][x >> 24];
}

/// Eight rounds, the halves changing places after each pair.
template <bool Backwards>
inline void eightRounds(const twcGost89Sbox_t& sbox, const RoundKeys& k, Halves& b) {
    for (int i = 0; i < 8; i += 2) {
        b.n2 ^= substitute(sbox, b.n1 + k[Backwards ? 7 - i : i]);
        b.n1 ^= substitute(sbox, b.n2 + k[Backwards ? 6 - i : i + 1]);
    }
}

inline Halves encrypt(const twcGost89Sbox_t& sbox, const RoundKeys& keys, Halves b) {
    for (int i = 0; i < 3; ++i) eightRounds<false>(sbox, keys, b);
    eightRounds<true>(sbox, keys, b);
    return {b.n2, b.n1};
}

inline Halves decrypt(const twcGost89Sbox_t& sbox, const RoundKeys& keys, Halves b) {
    eightRounds<false>(sbox, keys, b);
    for (int i = 0; i < 3; ++i) eightRounds<true>(sbox, keys, b);
    return {b.n2, b.n1};
}

/// The 16 rounds of the MAC.
inline Halves macStep(const twcGost89Sbox_t& sbox, const RoundKeys& keys, Halves b) {
    eightRounds<false>(sbox, keys, b);
    eightRounds<false>(sbox, keys, b);
    return b;
}

/// The built-in object behind an S-box number, or the caller's object itself; null when it is not
/// prepared.
const twcGost89Sbox_t* preparedSbox(twcSbox_t sbox);

}  // namespace twc::gost89
