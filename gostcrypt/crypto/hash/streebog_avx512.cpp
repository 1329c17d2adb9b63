// The compression function with the whole state in one 512-bit register and the linear layer as
// products of bytes with bit matrices (GFNI). It needs no table in memory.
#include <immintrin.h>

#include "gostcrypt/crypto/hash/streebog.h"
#include "gostcrypt/crypto/hash/streebog_tables.h"

// GCC 12 takes the deliberately undefined operands of its own intrinsics for mistakes.
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"

#define AVX512 [[gnu::target("avx512f,avx512bw,avx512vbmi,gfni")]]

namespace twc::streebog {

namespace {

using Bytes = std::array<std::uint8_t, 64>;

/// Multiplication by `factor` as a bit matrix. The row for the highest bit comes first.
constexpr std::uint64_t product(std::uint64_t factor) {
    std::uint64_t matrix = 0;
    for (int column = 0; column < 8; ++column, factor = timesX(factor))
        for (int row = 0; row < 8; ++row) matrix |= (factor >> row & 1) << (8 * (7 - row) + column);
    return matrix;
}

// Between the rounds the state is kept transposed: word k holds byte k of all eight words. A round
// has to bring each word i to each word k, times element k of row i of the linear layer. It does so
// in eight steps r, in which word k gets word k ^ r.

constexpr auto kProducts = [] {
    std::array<Words, 8> products{};
    for (int r = 0; r < 8; ++r)
        for (int k = 0; k < 8; ++k) products[r][k] = product(kLinear[k ^ r] >> 8 * k & 0xFF);
    return products;
}();

/// Transposes, and at the same time moves word k ^ r to word k.
constexpr auto kGather = [] {
    std::array<Bytes, 8> from{};
    for (int r = 0; r < 8; ++r)
        for (int i = 0; i < 64; ++i)
            from[r][i] = static_cast<std::uint8_t>(i % 8 * 8 + (i / 8 ^ r));
    return from;
}();

constexpr auto kTransposedIteration = [] {
    auto constants = kIteration;
    for (Words& c : constants) {
        const Words plain = c;
        c = {};
        for (int i = 0; i < 64; ++i) c[i / 8] |= (plain[i % 8] >> i / 8 * 8 & 0xFF) << i % 8 * 8;
    }
    return constants;
}();

AVX512 inline __m512i load(const void* bytes) {
    return _mm512_loadu_si512(bytes);
}

AVX512 inline __m512i sum(__m512i a, __m512i b, __m512i c) {
    return _mm512_ternarylogic_epi64(a, b, c, 0x96);
}

AVX512 inline __m512i transpose(__m512i x) {
    return _mm512_permutexvar_epi8(load(&kGather[0]), x);
}

AVX512 inline __m512i substitute(__m512i x) {
    const __m512i low = _mm512_permutex2var_epi8(load(&kPi[0]), x, load(&kPi[64]));
    const __m512i high = _mm512_permutex2var_epi8(load(&kPi[128]), x, load(&kPi[192]));
    return _mm512_mask_blend_epi8(_mm512_movepi8_mask(x), low, high);
}

/// LPS(x) + y.
AVX512 inline __m512i round(__m512i x, __m512i y) {
    const __m512i s = substitute(x);
    __m512i step[8];
#pragma GCC unroll 4
    for (int r = 0; r < 8; r += 2) {
        const __m512i even = _mm512_permutexvar_epi8(load(&kGather[r]), s);
        const __m512i odd = _mm512_shuffle_epi32(even, _MM_PERM_BADC);  // neighbours change places
        step[r] = _mm512_gf2p8affine_epi64_epi8(even, load(&kProducts[r]), 0);
        step[r + 1] = _mm512_gf2p8affine_epi64_epi8(odd, load(&kProducts[r + 1]), 0);
    }
    return sum(sum(step[0], step[1], step[2]), sum(step[3], step[4], step[5]),
               sum(step[6], step[7], y));
}

}  // namespace

AVX512 void compressWithVectors(std::uint8_t* h, const std::uint8_t* n, const std::uint8_t* m) {
    const __m512i none = _mm512_setzero_si512();
    const __m512i before = transpose(load(h)), message = transpose(load(m));
    __m512i key = round(before ^ transpose(load(n)), none), state = message ^ key;
    for (const Words& constant : kTransposedIteration) {
        key = round(key ^ load(&constant), none);
        state = round(state, key);
    }
    _mm512_storeu_si512(h, transpose(sum(state, before, message)));
}

}  // namespace twc::streebog
