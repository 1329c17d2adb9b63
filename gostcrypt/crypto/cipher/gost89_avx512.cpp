// Runs of blocks with 16 blocks in each pair of 512-bit registers. The S-boxes are byte
// permutations (VBMI), so that no table in memory is read.
#include <immintrin.h>

#include <algorithm>

#include "gostcrypt/crypto/cipher/gost89.h"

// GCC 12 takes the deliberately undefined operands of its own intrinsics for mistakes.
#pragma GCC diagnostic ignored "-Wuninitialized"
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"

#define AVX512 [[gnu::target("avx512f,avx512bw,avx512vbmi")]]

namespace twc::gost89 {
namespace {

using Bytes = std::array<std::uint8_t, 64>;

/// Where the bytes of the halves n1 and n2 come from in 128 bytes of blocks, and back.
struct Order {
    alignas(64) Bytes half[2], part[2];
};
constexpr Order makeOrder(bool reversed) {
    Order order{};
    for (int i = 0; i < 128; ++i) {
        const int place = reversed ? 7 - i % 8 : i % 8;  // in n1 and n2, one behind the other
        const int lane = i / 8 * 4 + place % 4;
        order.half[place / 4][lane] = static_cast<std::uint8_t>(i);
        order.part[i / 64][i % 64] = static_cast<std::uint8_t>(place / 4 * 64 + lane);
    }
    return order;
}
constexpr Order straight = makeOrder(false), backwards = makeOrder(true);

AVX512 inline __m512i load(const Bytes& bytes) {
    return _mm512_load_si512(bytes.data());
}

/// The substitutions of the low and of the high half of each byte, with 16 entries for each byte of
/// a word.
struct Substitution {
    __m512i low, high;
};

AVX512 Substitution substitution(const twcGost89Sbox_t& sbox) {
    alignas(64) static constexpr auto byPosition = [] {
        Bytes from{};
        for (int i = 0; i < 64; ++i) from[i] = static_cast<std::uint8_t>(i % 16 * 4 + i / 16);
        return from;
    }();
    const __m512i packed =
        _mm512_permutexvar_epi8(load(byPosition), _mm512_loadu_si512(sbox.packed));
    const __m512i low = _mm512_set1_epi8(0x0F);
    return {packed & low, _mm512_andnot_si512(low, packed)};
}

AVX512 inline __m512i substitute(const Substitution& s, __m512i x) {
    const __m512i half = _mm512_set1_epi32(0x0F0F0F0F), position = _mm512_set1_epi32(0x30201000);
    constexpr int halfOrPosition = 0xEA;  // x & half | position
    const __m512i low = _mm512_ternarylogic_epi32(x, half, position, halfOrPosition);
    const __m512i high =
        _mm512_ternarylogic_epi32(_mm512_srli_epi32(x, 4), half, position, halfOrPosition);
    return _mm512_rol_epi32(
        _mm512_permutexvar_epi8(low, s.low) | _mm512_permutexvar_epi8(high, s.high), 11);
}

/// Up to 16 * N blocks, in groups of 16 that run side by side.
template <int N>
AVX512 void crypt(const Gost89& cipher, const Substitution& s, int upwards, const std::uint8_t* in,
                  std::uint8_t* out, std::size_t blocks) {
    const Order& order = cipher.reversed ? backwards : straight;
    const auto mask = [&](int register_) {  // of the blocks that are there
        const std::size_t left = blocks - std::min<std::size_t>(blocks, 8 * register_);
        return static_cast<__mmask8>((1u << std::min<std::size_t>(left, 8)) - 1);
    };
    __m512i n1[N], n2[N];
#pragma GCC unroll 8
    for (int j = 0; j < N; ++j) {
        const __m512i first = _mm512_maskz_loadu_epi64(mask(2 * j), in + 128 * j);
        const __m512i second = _mm512_maskz_loadu_epi64(mask(2 * j + 1), in + 128 * j + 64);
        n1[j] = _mm512_permutex2var_epi8(first, load(order.half[0]), second);
        n2[j] = _mm512_permutex2var_epi8(first, load(order.half[1]), second);
    }
    for (int i = 0; i < 32; i += 2) {
        const bool up = i < 8 * upwards;
        const __m512i key1 = _mm512_set1_epi32(cipher.keys[up ? i % 8 : 7 - i % 8]);
        const __m512i key2 = _mm512_set1_epi32(cipher.keys[up ? i % 8 + 1 : 6 - i % 8]);
#pragma GCC unroll 8
        for (int j = 0; j < N; ++j) n2[j] ^= substitute(s, _mm512_add_epi32(n1[j], key1));
#pragma GCC unroll 8
        for (int j = 0; j < N; ++j) n1[j] ^= substitute(s, _mm512_add_epi32(n2[j], key2));
    }
#pragma GCC unroll 8
    for (int j = 0; j < N; ++j)
        for (int part : {0, 1})
            _mm512_mask_storeu_epi64(
                out + 128 * j + 64 * part, mask(2 * j + part),
                _mm512_permutex2var_epi8(n2[j], load(order.part[part]), n1[j]));
}

}  // namespace

AVX512 void runWithAvx512(const Gost89& cipher, bool encrypt, const std::uint8_t* in,
                          std::uint8_t* out, std::size_t blocks) {
    const Substitution s = substitution(*cipher.sbox);
    const int upwards = encrypt ? 3 : 1;
    for (; blocks > 16; in += 1024, out += 1024) {
        const std::size_t now = std::min<std::size_t>(blocks, 128);
        crypt<8>(cipher, s, upwards, in, out, now);
        blocks -= now;
    }
    if (blocks) crypt<1>(cipher, s, upwards, in, out, blocks);
}

}  // namespace twc::gost89
