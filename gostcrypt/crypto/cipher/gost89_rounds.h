// The rounds of GOST 28147-89 and Magma, inline: modes, the GOST R 34.11-94 hash and the gateways'
// frame cipher run them in loops of their own.
//
// A round waits for the one before it, so one block keeps the processor mostly idle. Where several
// blocks are at hand, the forms that take an array run them side by side at nearly the price of
// one.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <utility>

#include "gostcrypt/include/twcrypt/cipher.h"

namespace twc::gost89 {

/// Eight round keys, as they are used.
using RoundKeys = std::array<std::uint32_t, 8>;

/// A block as two halves: n1 from bytes 0 to 3, n2 from bytes 4 to 7.
struct Halves {
    std::uint32_t n1, n2;
};

inline Halves load(const void* block) {
    Halves halves;
    std::memcpy(&halves, block, sizeof halves);
    return halves;
}
inline void store(void* block, const Halves& halves) {
    std::memcpy(block, &halves, sizeof halves);
}

inline Halves operator^(const Halves& a, const Halves& b) {
    return {a.n1 ^ b.n1, a.n2 ^ b.n2};
}

namespace detail {

/// Changes one half by the other: key addition, substitution, rotation by 11 bits.
[[gnu::always_inline]] inline void round(const twcGost89Sbox_t& sbox, std::uint32_t key,
                                         std::uint32_t from, std::uint32_t& into) {
    const std::uint32_t x = from + key;
    into ^= sbox.table[0][x & 0xFF] ^ sbox.table[1][x >> 8 & 0xFF] ^ sbox.table[2][x >> 16 & 0xFF] ^
            sbox.table[3][x >> 24];
}

/// The same for a block on its own, where the time is that of the longest chain: two short ones,
/// which the compiler would otherwise join.
[[gnu::always_inline]] inline void roundAlone(const twcGost89Sbox_t& sbox, std::uint32_t key,
                                              std::uint32_t from, std::uint32_t& into) {
    const std::uint32_t x = from + key;
    std::uint32_t part = into ^ sbox.table[0][x & 0xFF];
    asm("" : "+r"(part));
    into = part ^ sbox.table[2][x >> 16 & 0xFF] ^
           (sbox.table[1][x >> 8 & 0xFF] | sbox.table[3][x >> 24]);
}

/// The keys of block j: its own, or those that all share.
inline const RoundKeys& keysOf(const RoundKeys& shared, std::size_t) {
    return shared;
}
template <std::size_t N>
const RoundKeys& keysOf(const std::array<RoundKeys, N>& own, std::size_t j) {
    return own[j];
}

/// Eight rounds, the halves changing places after each.
template <bool Backwards, class Keys, std::size_t N, std::size_t... J>
[[gnu::always_inline]] inline void eightRounds(const twcGost89Sbox_t& sbox, const Keys& keys,
                                               std::array<Halves, N>& b,
                                               std::index_sequence<J...>) {
    constexpr auto round = N == 1 ? roundAlone : detail::round;
#pragma GCC unroll 4
    for (int i = 0; i < 8; i += 2) {
        (round(sbox, keysOf(keys, J)[Backwards ? 7 - i : i], b[J].n1, b[J].n2), ...);
        (round(sbox, keysOf(keys, J)[Backwards ? 6 - i : i + 1], b[J].n2, b[J].n1), ...);
    }
}

/// 32 rounds: the keys upwards, `Up` times in all, then downwards.
template <int Up, class Keys, std::size_t N, std::size_t... J>
[[gnu::always_inline]] inline std::array<Halves, N> cipher(const twcGost89Sbox_t& sbox,
                                                           const Keys& keys,
                                                           std::array<Halves, N> b,
                                                           std::index_sequence<J...> all) {
    for (int i = 0; i < Up; ++i) eightRounds<false>(sbox, keys, b, all);
    for (int i = Up; i < 4; ++i) eightRounds<true>(sbox, keys, b, all);
    return {Halves{b[J].n2, b[J].n1}...};
}

/// Half of an encryption together with half of a MAC step.
template <bool Last>
[[gnu::always_inline]] inline void sixteenRoundsWithMac(const twcGost89Sbox_t& sbox,
                                                        const RoundKeys& keys, Halves& b,
                                                        Halves& mac) {
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i) {
        const bool downwards = Last && i >= 4;
        roundAlone(sbox, keys[downwards ? 15 - 2 * i : 2 * i % 8], b.n1, b.n2);
        roundAlone(sbox, keys[i], i % 2 ? mac.n2 : mac.n1, i % 2 ? mac.n1 : mac.n2);
        roundAlone(sbox, keys[downwards ? 14 - 2 * i : 2 * i % 8 + 1], b.n2, b.n1);
    }
}

}  // namespace detail

/// Several blocks side by side; `keys` are RoundKeys for all, or an array with RoundKeys for each.
template <class Keys, std::size_t N>
[[gnu::always_inline]] inline std::array<Halves, N> encrypt(const twcGost89Sbox_t& sbox,
                                                            const Keys& keys,
                                                            const std::array<Halves, N>& blocks) {
    return detail::cipher<3>(sbox, keys, blocks, std::make_index_sequence<N>());
}
template <class Keys, std::size_t N>
[[gnu::always_inline]] inline std::array<Halves, N> decrypt(const twcGost89Sbox_t& sbox,
                                                            const Keys& keys,
                                                            const std::array<Halves, N>& blocks) {
    return detail::cipher<1>(sbox, keys, blocks, std::make_index_sequence<N>());
}

inline Halves encrypt(const twcGost89Sbox_t& sbox, const RoundKeys& keys, Halves block) {
    return encrypt(sbox, keys, std::array{block})[0];
}
inline Halves decrypt(const twcGost89Sbox_t& sbox, const RoundKeys& keys, Halves block) {
    return decrypt(sbox, keys, std::array{block})[0];
}

/// The 16 rounds of the MAC.
inline Halves macStep(const twcGost89Sbox_t& sbox, const RoundKeys& keys, Halves block) {
    std::array b{block};
    for (int i = 0; i < 2; ++i) detail::eightRounds<false>(sbox, keys, b, std::index_sequence<0>());
    return b[0];
}

/// Encrypts `block` and takes `mac` one MAC step further, side by side: the MAC costs next to
/// nothing.
inline void encryptWithMac(const twcGost89Sbox_t& sbox, const RoundKeys& keys, Halves& block,
                           Halves& mac) {
    Halves b = block, m = mac;
    detail::sixteenRoundsWithMac<false>(sbox, keys, b, m);
    detail::sixteenRoundsWithMac<true>(sbox, keys, b, m);
    block = {b.n2, b.n1};
    mac = m;
}

/// The built-in object behind an S-box number, or the caller's object itself; null when it is not
/// prepared.
const twcGost89Sbox_t* preparedSbox(twcSbox_t sbox);

}  // namespace twc::gost89
