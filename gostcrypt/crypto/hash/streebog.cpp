#include "gostcrypt/crypto/hash/streebog.h"

#include <cstring>

#include "gostcrypt/crypto/hash/streebog_tables.h"

namespace twc::streebog {

namespace {

struct Table {
    std::uint64_t word[8][256];  // no std::array, which would check every index
};

/// Substitution, transposition and linear layer in one look-up for each byte: word[i][b] is what
/// byte b of word i adds to the word of the byte's position.
constexpr Table Ax = [] {
    Table table{};
    for (int i = 0; i < 8; ++i)
        for (int b = 0; b < 256; ++b) {
            std::uint64_t row = kLinear[i];
            for (int bits = kPi[b]; bits; bits >>= 1, row = timesX(row))
                if (bits & 1) table.word[i][b] ^= row;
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

/// Substitution, transposition and linear layer of a + b.
[[gnu::always_inline]] inline Words lps(const Words& a, const Words& b) {
    Words out{};
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i) {
        const std::uint64_t x = a[i] ^ b[i];
#pragma GCC unroll 8
        for (int j = 0; j < 8; ++j) out[j] ^= Ax.word[i][x >> 8 * j & 0xFF];
    }
    return out;
}

}  // namespace

void compressWithTables(std::uint8_t* h, const std::uint8_t* n, const std::uint8_t* m) {
    const Words before = load(h), message = load(m);
    Words key = lps(before, load(n)), state = message;
    for (const Words& constant : kIteration) {
        state = lps(state, key);
        key = lps(key, constant);
    }
    const Words after = state ^ key ^ before ^ message;
    std::memcpy(h, after.data(), sizeof after);
}

}  // namespace twc::streebog
