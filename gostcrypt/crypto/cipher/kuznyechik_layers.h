// The layers of a Kuznyechik round as functions of single bytes and blocks, from which the compiler
// makes the tables of both implementations.
#pragma once

#include <array>
#include <cstdint>

#include "gostcrypt/crypto/pi.h"

namespace twc::kuznyechik {

using Map = std::array<std::uint8_t, 256>;
using Block = std::array<std::uint8_t, 16>;

/// A permutation of the bytes the other way round.
constexpr Map inverse(const Map& map) {
    Map back{};
    for (int byte = 0; byte < 256; ++byte) back[map[byte]] = static_cast<std::uint8_t>(byte);
    return back;
}
inline constexpr Map piInverse = inverse(kPi);

/// The field's polynomial, x^8 + x^7 + x^6 + x + 1.
constexpr int polynomial = 0x1C3;

constexpr std::uint8_t times(std::uint8_t a, std::uint8_t b, int modulus = polynomial) {
    int product = 0;
    for (int factor = a; b; b >>= 1, factor = factor << 1 ^ (factor & 0x80 ? modulus : 0))
        if (b & 1) product ^= factor;
    return static_cast<std::uint8_t>(product);
}

constexpr std::uint8_t weightedSum(const Block& x) {
    constexpr Block weights = {148, 32,  133, 16, 194, 192, 1,   251,
                               1,   192, 194, 16, 133, 32,  148, 1};
    std::uint8_t sum = 0;
    for (int i = 0; i < 16; ++i) sum ^= times(x[i], weights[i]);
    return sum;
}

/// 16 steps of the shift register.
constexpr Block linear(Block x) {
    for (int step = 0; step < 16; ++step) {
        const std::uint8_t sum = weightedSum(x);
        for (int i = 15; i > 0; --i) x[i] = x[i - 1];
        x[0] = sum;
    }
    return x;
}

constexpr Block linearInverse(Block x) {
    for (int step = 0; step < 16; ++step) {
        const std::uint8_t first = x[0];
        for (int i = 0; i < 15; ++i) x[i] = x[i + 1];
        x[15] = first;
        x[15] = weightedSum(x);
    }
    return x;
}

}  // namespace twc::kuznyechik
