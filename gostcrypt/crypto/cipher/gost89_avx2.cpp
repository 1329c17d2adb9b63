// Runs of blocks, 32 at a time, for processors without AVX-512.
#include "gostcrypt/crypto/cipher/gost89_avx2.h"

#include <algorithm>

#include "common/wipe.h"
#include "gostcrypt/crypto/cipher/gost89.h"

// Lets these functions use AVX2 whatever the rest of the program is built for. They may run only
// after the processor has been checked, as choose() does.
#define AVX2 [[gnu::target("avx2")]]

namespace twc::gost89 {
namespace {

constexpr std::size_t atOnce = 32;
using Blocks = std::array<std::uint8_t, atOnce * Gost89::blockLength>;

AVX2 void spread(const RoundKeys& keys, KeyPlanes& planes) {
    for (int i = 0; i < 8; ++i)
        for (int j = 0; j < 4; ++j)
            planes.word[i][j] = _mm256_set1_epi8(static_cast<char>((keys[i] >> 8 * j) + 0x80));
}

AVX2 void reverse(Planes& planes) {
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) std::swap(planes.byte[i], planes.byte[7 - i]);
}

/// 32 blocks.
AVX2 void crypt(const Substitution& s, const KeyPlanes& keys, int up, bool reversed,
                const std::uint8_t* in, std::uint8_t* out) {
    Planes planes;
    const auto* from = reinterpret_cast<const __m128i*>(in);
#pragma GCC unroll 8
    // Register i takes blocks 2i and 2i + 1 in its lower half and 2i + 16 and 2i + 17 in its
    // upper, the layout toPlanes() expects.
    for (int i = 0; i < 8; ++i)
        planes.byte[i] = _mm256_set_m128i(_mm_loadu_si128(from + i + 8), _mm_loadu_si128(from + i));
    toPlanes(planes);
    // Planes follow the order of the bytes in a block, so exchanging registers reverses all 32
    // blocks at once. It is undone before toBlocks().
    if (reversed) reverse(planes);

    sixteenRounds(s, keys, 0, up, planes);
    sixteenRounds(s, keys, 16, up, planes);
    swapHalves(planes);

    if (reversed) reverse(planes);
    toBlocks(planes);
    auto* to = reinterpret_cast<__m128i*>(out);
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i) {
        _mm_storeu_si128(to + i, _mm256_castsi256_si128(planes.byte[i]));
        _mm_storeu_si128(to + i + 8, _mm256_extracti128_si256(planes.byte[i], 1));
    }
}

}  // namespace

AVX2 void runWithAvx2(const Gost89& cipher, bool encrypt, const std::uint8_t* in, std::uint8_t* out,
                      std::size_t blocks) {
    const Substitution s = substitution(*cipher.sbox);
    kvr::Wiped<KeyPlanes> keys;
    spread(cipher.keys, keys);
    // Encryption uses the keys upwards for 24 rounds and downwards for 8; decryption upwards for 8
    // and downwards for 24.
    const int up = encrypt ? 3 : 1;
    for (; blocks >= atOnce; blocks -= atOnce, in += sizeof(Blocks), out += sizeof(Blocks))
        crypt(s, keys, up, cipher.reversed, in, out);
    if (!blocks) return;
    // A full group is always computed, here in a buffer, so that nothing beyond the caller's
    // blocks is read or written. Of 40 blocks the last 8 come here; the other 24 results are
    // dropped.
    kvr::Wiped<Blocks> rest;
    std::copy_n(in, 8 * blocks, rest.data());
    crypt(s, keys, up, cipher.reversed, rest.data(), rest.data());
    std::copy_n(rest.data(), 8 * blocks, out);
}

}  // namespace twc::gost89
