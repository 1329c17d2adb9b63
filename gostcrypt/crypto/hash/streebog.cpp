#include "gostcrypt/crypto/hash/streebog.h"

#include <cstring>

#include "gostcrypt/crypto/hash/streebog_tables.h"

namespace twc {

namespace {

using streebog::Words;

/// Substitution, transposition and linear layer in one look-up for each byte: Ax[i][b] is what byte
/// b of word i adds to the word of the byte's position.
constexpr auto Ax = [] {
    std::array<std::array<std::uint64_t, 256>, 8> table{};
    for (int i = 0; i < 8; ++i)
        for (int b = 0; b < 256; ++b) {
            std::uint64_t row = streebog::kLinear[i];
            for (int bits = kPi[b]; bits; bits >>= 1, row = streebog::timesX(row))
                if (bits & 1) table[i][b] ^= row;
        }
    return table;
}();

Words load(const std::uint8_t* bytes) {
    Words words;
    std::memcpy(words.data(), bytes, sizeof words);
    return words;
}

Words operator^(const Words& a, const Words& b) {
    Words sum;
    for (int i = 0; i < 8; ++i) sum[i] = a[i] ^ b[i];
    return sum;
}

inline Words lps(const Words& x) {
    Words out;
#pragma GCC unroll 8
    for (int j = 0; j < 8; ++j) {
        out[j] = 0;
#pragma GCC unroll 8
        for (int i = 0; i < 8; ++i) out[j] ^= Ax[i][x[i] >> 8 * j & 0xFF];
    }
    return out;
}

}  // namespace

void g_N(std::uint8_t* h, const std::uint8_t* n, const std::uint8_t* m) {
    const Words before = load(h), message = load(m);
    Words key = lps(before ^ load(n)), state = message;
    for (const Words& constant : streebog::kIteration) {
        state = lps(state ^ key);
        key = lps(key ^ constant);
    }
    const Words after = state ^ key ^ before ^ message;
    std::memcpy(h, after.data(), sizeof after);
}

}  // namespace twc
