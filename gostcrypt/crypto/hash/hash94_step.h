// The step function of GOST R 34.11-94 (RFC 5831).
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

#include "gostcrypt/crypto/cipher/gost89_rounds.h"

namespace twc {

namespace hash94 {

/// 256 bits, the least significant word first.
using Words = std::array<std::uint64_t, 4>;
using Keys = std::array<gost89::RoundKeys, 4>;
template <typename T>
using Vector [[gnu::vector_size(16)]] = T;

inline Words load(const std::uint8_t* bytes) {
    Words words;
    std::memcpy(words.data(), bytes, sizeof words);
    return words;
}

inline Words operator^(const Words& a, const Words& b) {
    return {a[0] ^ b[0], a[1] ^ b[1], a[2] ^ b[2], a[3] ^ b[3]};
}

/// The transformation A.
inline Words shift(const Words& y) {
    return {y[1], y[2], y[3], y[0] ^ y[1]};
}

/// a's and b's bytes by turns.
inline Vector<std::uint16_t> interleave(std::uint64_t a, std::uint64_t b) {
    using Bytes = Vector<std::uint8_t>;
    const Vector<std::uint64_t> x{a}, y{b};
    return (Vector<std::uint16_t>)__builtin_shufflevector((Bytes)x, (Bytes)y, 0, 16, 1, 17, 2, 18,
                                                          3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
}

/// The transformation P: byte k of every word makes up word k of the key.
inline gost89::RoundKeys transpose(const Words& w) {
    const auto low = interleave(w[0], w[1]), high = interleave(w[2], w[3]);
    const Vector<std::uint16_t> halves[] = {
        __builtin_shufflevector(low, high, 0, 8, 1, 9, 2, 10, 3, 11),
        __builtin_shufflevector(low, high, 4, 12, 5, 13, 6, 14, 7, 15),
    };
    gost89::RoundKeys key;
    std::memcpy(key.data(), halves, sizeof key);
    return key;
}

inline Keys makeKeys(Words u, Words v) {
    constexpr Words c3{0xFF00FF00FF00FF00, 0x00FF00FF00FF00FF, 0xFF0000FF00FFFF00,
                       0xFF00FFFF000000FF};
    Keys keys;
    keys[0] = transpose(u ^ v);
    for (int i = 1; i < 4; ++i) {
        u = shift(u);
        if (i == 2) u = u ^ c3;
        v = shift(shift(v));
        keys[i] = transpose(u ^ v);
    }
    return keys;
}

/// The transformation psi, `times` over: a shift register of sixteen 16-bit words.
template <int times>
Words stir(const Words& in) {
    std::uint16_t x[16 + times];
    std::memcpy(x, in.data(), sizeof in);
#pragma GCC unroll 64
    for (int i = 0; i < times; ++i)
        x[i + 16] = x[i] ^ x[i + 1] ^ x[i + 2] ^ x[i + 3] ^ x[i + 12] ^ x[i + 15];
    Words out;
    std::memcpy(out.data(), x + times, sizeof out);
    return out;
}

/// h = f(h, m). Both are 32 bytes, the least significant first. `encrypt` takes four keys and four
/// 64-bit words and encrypts each word under its key.
template <class Encrypt>
void step(std::uint8_t* h, const std::uint8_t* m, Encrypt&& encrypt) {
    const Words before = load(h), message = load(m);
    const Words encrypted = encrypt(makeKeys(before, message), before);
    const Words after = stir<61>(before ^ stir<1>(message ^ stir<12>(encrypted)));
    std::memcpy(h, after.data(), sizeof after);
}

}  // namespace hash94

/// The standard's step.
void hash94Step(std::uint8_t* h, const std::uint8_t* m, const twcGost89Sbox_t& sbox);

}  // namespace twc
