// The rounds of GOST 28147-89 and Magma for 32 blocks side by side, on processors with AVX2.
//
// Each register holds one byte of all blocks, a plane. So one shuffle of bytes is a substitution in
// 32 blocks, and of the rotation by 11 bits only 3 are left to do: 8 of them are another plane. A
// loop that has fewer blocks costs the same.
#pragma once

#include <immintrin.h>

#include "gostcrypt/crypto/cipher/gost89_rounds.h"

namespace twc::gost89 {

/// In the order of the blocks' bytes: n1 in the first four, n2 in the others.
struct Planes {
    __m256i byte[8];
};

/// A byte's address among 16 blocks has 7 bits, the upper 3 of them being its register. This turns
/// all addresses by one bit. Both halves of the registers do it alike.
[[gnu::target("avx2"), gnu::always_inline]] inline void turnAddresses(Planes& planes) {
    const Planes from = planes;
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
        planes.byte[2 * i] = _mm256_unpacklo_epi8(from.byte[i], from.byte[i + 4]);
        planes.byte[2 * i + 1] = _mm256_unpackhi_epi8(from.byte[i], from.byte[i + 4]);
    }
}

/// The registers come with two blocks in each half.
[[gnu::target("avx2"), gnu::always_inline]] inline void toPlanes(Planes& planes) {
    for (int i = 0; i < 4; ++i) turnAddresses(planes);
}
[[gnu::target("avx2"), gnu::always_inline]] inline void toBlocks(Planes& planes) {
    for (int i = 0; i < 3; ++i) turnAddresses(planes);
}

/// What each half of a byte becomes by substitution and by the 3 bits, by the byte's plane.
struct Substitution {
    __m256i low[4], high[4];  // within the byte
    __m256i over[4];          // what goes from the high half into the next byte
};

/// The indices of high halves have their top bit turned: see round().
[[gnu::target("avx2")]] inline Substitution substitution(const twcGost89Sbox_t& sbox) {
    // The 16 rows of four bytes, twice, become four planes in the same way as blocks do.
    Planes rows;
    for (int i = 0; i < 8; ++i)
        rows.byte[i] = _mm256_broadcastsi128_si256(
            _mm_loadu_si128(reinterpret_cast<const __m128i*>(sbox.packed) + i % 4));
    for (int i = 0; i < 5; ++i) turnAddresses(rows);

    Substitution s;
    for (int i = 0; i < 4; ++i) {
        const __m256i row = rows.byte[2 * i], turned = _mm256_shuffle_epi32(row, 0x4E);
        s.low[i] = _mm256_slli_epi16(row & _mm256_set1_epi8(0x0F), 3);
        s.high[i] = _mm256_slli_epi16(turned & _mm256_set1_epi8(0x10), 3);
        s.over[i] = _mm256_srli_epi16(turned & _mm256_set1_epi8(static_cast<char>(0xE0)), 5);
    }
    return s;
}

/// Changes one half by the other. The key's bytes come with 0x80 added. Their sums have it, too, so
/// that comparisons of signed bytes, the only ones there are, tell which of them carry.
[[gnu::target("avx2"), gnu::always_inline]] inline void round(const Substitution& s,
                                                              const __m256i (&key)[4],
                                                              const __m256i* from, __m256i* into) {
    const __m256i full = _mm256_set1_epi8(0x7F), half = _mm256_set1_epi8(0x0F);
    __m256i sum[4];
    __m256i carries[4], passes[4];  // a byte by itself, or only what it gets from the one before
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
        sum[i] = _mm256_add_epi8(from[i], key[i]);
        carries[i] = _mm256_cmpgt_epi8(key[i], sum[i]);
        passes[i] = _mm256_cmpeq_epi8(sum[i], full);
    }
    // A carry is -1. All are found at once: a round has to be over before the next one begins.
    sum[1] = _mm256_sub_epi8(sum[1], carries[0]);
    sum[2] = _mm256_sub_epi8(sum[2], carries[1] | (passes[1] & carries[0]));
    sum[3] = _mm256_sub_epi8(
        sum[3], carries[2] | (passes[2] & carries[1]) | (passes[2] & passes[1] & carries[0]));
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) {
        const __m256i low = sum[i] & half, high = _mm256_srli_epi16(sum[i], 4) & half;
        into[(i + 1) % 4] = into[(i + 1) % 4] ^ _mm256_shuffle_epi8(s.low[i], low) ^
                            _mm256_shuffle_epi8(s.high[i], high);
        into[(i + 2) % 4] ^= _mm256_shuffle_epi8(s.over[i], high);
    }
}

/// The round keys of all blocks, each byte with 0x80 added.
struct KeyPlanes {
    __m256i word[8][4];
};

/// Those from `first` on, of 32: the keys upwards, `up` times in all, then downwards.
[[gnu::target("avx2")]] inline void sixteenRounds(const Substitution& s, const KeyPlanes& keys,
                                                  int first, int up, Planes& blocks) {
    for (int i = first; i < first + 16; i += 2) {
        const bool upwards = i < 8 * up;
        round(s, keys.word[upwards ? i % 8 : 7 - i % 8], blocks.byte, blocks.byte + 4);
        round(s, keys.word[upwards ? i % 8 + 1 : 6 - i % 8], blocks.byte + 4, blocks.byte);
    }
}

/// What follows the last round.
[[gnu::target("avx2"), gnu::always_inline]] inline void swapHalves(Planes& blocks) {
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) std::swap(blocks.byte[i], blocks.byte[i + 4]);
}

}  // namespace twc::gost89
