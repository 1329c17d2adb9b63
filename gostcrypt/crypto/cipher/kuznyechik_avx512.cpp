// Runs of blocks with four of them in each 512-bit register. The substitution is a permutation of
// bytes (VBMI) and the linear layer a sum of products (GFNI), so that no table in memory is read.
#include <immintrin.h>

#include <algorithm>

#include "gostcrypt/crypto/cipher/kuznyechik.h"
#include "gostcrypt/crypto/cipher/kuznyechik_layers.h"

// GCC 12 takes the deliberately undefined operands of its own intrinsics for mistakes.
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"

#define AVX512 __attribute__((target("avx512f,avx512bw,avx512vbmi,gfni")))
#define INLINE AVX512 __attribute__((always_inline)) inline  // registers stay registers

namespace twc::kuznyechik {
namespace {

// The processor multiplies in another field than the cipher. All fields of 256 elements have the
// same structure, so blocks and keys move to the processor's field first and back at the end.
constexpr int processorPolynomial = 0x11B;

/// The image of x: a root of the cipher's polynomial.
constexpr std::uint8_t root = [] {
    for (int candidate = 2;; ++candidate) {
        std::uint8_t sum = 0, power = 1;
        for (int i = 0; i <= 8; ++i, power = times(power, candidate, processorPolynomial))
            if (polynomial >> i & 1) sum ^= power;
        if (sum == 0) return static_cast<std::uint8_t>(candidate);
    }
}();

constexpr Map toProcessor = [] {
    Map image{};
    std::uint8_t power = 1;
    for (int bit = 0; bit < 8; ++bit, power = times(power, root, processorPolynomial))
        for (int value = 0; value < 256; ++value)
            if (value >> bit & 1) image[value] ^= power;
    return image;
}();
constexpr Map toCipher = inverse(toProcessor);

/// A linear map of bytes as a matrix of bits. The row for the highest bit comes first.
constexpr std::uint64_t matrix(const Map& map) {
    std::uint64_t bits = 0;
    for (int row = 0; row < 8; ++row)
        for (int column = 0; column < 8; ++column)
            bits |= std::uint64_t(map[1 << column] >> row & 1) << (8 * (7 - row) + column);
    return bits;
}

constexpr std::uint64_t toProcessorMatrix = matrix(toProcessor), toCipherMatrix = matrix(toCipher);

/// Substitution and linear layer. The latter takes 16 steps r; in each, byte i gets byte i ^ r
/// times a factor.
struct Round {
    alignas(64) Map substitution;
    alignas(64) std::uint8_t factor[16][64];
};

constexpr Round makeRound(const Map& substitution, Block (*layer)(Block)) {
    Round round{};
    for (int byte = 0; byte < 256; ++byte)
        round.substitution[toProcessor[byte]] = toProcessor[substitution[byte]];
    for (int from = 0; from < 16; ++from) {
        Block one{};
        one[from] = 1;
        const Block column = layer(one);
        for (int i = 0; i < 64; ++i) round.factor[i % 16 ^ from][i] = toProcessor[column[i % 16]];
    }
    return round;
}

constexpr Round forward = makeRound(kPi, linear);
constexpr Round backward = makeRound(piInverse, linearInverse);

alignas(64) constexpr auto neighbour = [] {
    std::array<std::array<std::uint8_t, 64>, 16> from{};
    for (int r = 0; r < 16; ++r)
        for (int i = 0; i < 64; ++i) from[r][i] = static_cast<std::uint8_t>(i % 16 ^ r);
    return from;
}();

INLINE __m512i load(const void* bytes) {
    return _mm512_load_si512(bytes);
}

/// A linear map of all bytes.
INLINE __m512i map(__m512i x, std::uint64_t matrix) {
    return _mm512_gf2p8affine_epi64_epi8(x, _mm512_set1_epi64(matrix), 0);
}

INLINE __m512i substitute(const Round& round, __m512i x) {
    const std::uint8_t* s = round.substitution.data();
    const __m512i low = _mm512_permutex2var_epi8(load(s), x, load(s + 64));
    const __m512i high = _mm512_permutex2var_epi8(load(s + 128), x, load(s + 192));
    return _mm512_mask_blend_epi8(_mm512_movepi8_mask(x), low, high);
}

INLINE __m512i term(const Round& round, __m512i substituted, int r) {
    return _mm512_gf2p8mul_epi8(_mm512_shuffle_epi8(substituted, load(&neighbour[r])),
                                load(round.factor[r]));
}

/// Several registers side by side, for the processor to overlap.
template <int N>
INLINE void apply(const Round& round, __m512i (&x)[N]) {
    __m512i s[N];
    constexpr int sum = 0x96;
#pragma GCC unroll 4
    for (int j = 0; j < N; ++j) {
        s[j] = substitute(round, x[j]);
        x[j] = _mm512_gf2p8mul_epi8(s[j], load(round.factor[0])) ^ term(round, s[j], 1);
    }
#pragma GCC unroll 8
    for (int r = 2; r < 16; r += 2)
#pragma GCC unroll 4
        for (int j = 0; j < N; ++j)
            x[j] = _mm512_ternarylogic_epi64(x[j], term(round, s[j], r), term(round, s[j], r + 1),
                                             sum);
}

/// Up to 4 * N blocks.
template <int N>
AVX512 void run(const Kuznyechik& cipher, bool encrypt, const std::uint8_t* in, std::uint8_t* out,
                std::size_t blocks) {
    const auto mask = [&](int j) {  // of the halves of blocks that are there
        const std::size_t left = blocks - std::min<std::size_t>(blocks, 4 * j);
        return static_cast<__mmask8>((1u << 2 * std::min<std::size_t>(left, 4)) - 1);
    };
    __m512i x[N];
#pragma GCC unroll 4
    for (int j = 0; j < N; ++j)
        x[j] = map(_mm512_maskz_loadu_epi64(mask(j), in + 64 * j), toProcessorMatrix);
    const auto addKey = [&](int i) AVX512 {
        const auto* key = reinterpret_cast<const __m128i*>(cipher.keys[i]);
        const __m512i four = map(_mm512_broadcast_i32x4(_mm_load_si128(key)), toProcessorMatrix);
#pragma GCC unroll 4
        for (int j = 0; j < N; ++j) x[j] ^= four;
    };
    if (encrypt) {
        for (int i = 0; i < 9; ++i) {
            addKey(i);
            apply(forward, x);
        }
        addKey(9);
    } else {
        addKey(9);
#pragma GCC unroll 4
        for (int j = 0; j < N; ++j) x[j] = substitute(forward, x[j]);
        apply(backward, x);
        for (int i = 8; i > 0; --i) {
            apply(backward, x);
            addKey(i);
        }
#pragma GCC unroll 4
        for (int j = 0; j < N; ++j) x[j] = substitute(backward, x[j]);
        addKey(0);
    }
#pragma GCC unroll 4
    for (int j = 0; j < N; ++j)
        _mm512_mask_storeu_epi64(out + 64 * j, mask(j), map(x[j], toCipherMatrix));
}

}  // namespace

AVX512 void runWithVectors(const Kuznyechik& cipher, bool encrypt, const std::uint8_t* in,
                           std::uint8_t* out, std::size_t blocks) {
    for (; blocks > 4; in += 256, out += 256) {
        const std::size_t now = std::min<std::size_t>(blocks, 16);
        run<4>(cipher, encrypt, in, out, now);
        blocks -= now;
    }
    if (blocks) run<1>(cipher, encrypt, in, out, blocks);
}

}  // namespace twc::kuznyechik
