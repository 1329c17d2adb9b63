// Runs of blocks, 32 at a time, for processors without AVX-512.
#include "gostcrypt/crypto/cipher/gost89_avx2.h"

#include <algorithm>

#include "common/wipe.h"
#include "gostcrypt/crypto/cipher/gost89.h"

#define AVX2 [[gnu::target("avx2")]]

namespace twc::gost89 {
namespace {

constexpr std::size_t atOnce = 32;
using Blocks = std::array<std::uint8_t, atOnce * Gost89::blockLength>;

AVX2 inline void roundWithSharedKey(const Substitution& s, std::uint32_t key, const __m256i* from,
                                    __m256i* into) {
    __m256i planes[4];
    for (int i = 0; i < 4; ++i)
        planes[i] = _mm256_set1_epi8(static_cast<char>((key >> 8 * i) + 0x80));
    round(s, planes, from, into);
}

AVX2 void reverse(Planes& planes) {
    for (int i = 0; i < 4; ++i) std::swap(planes.byte[i], planes.byte[7 - i]);
}

AVX2 void crypt(const Gost89& cipher, const Substitution& s, int up, const std::uint8_t* in,
                std::uint8_t* out) {
    Planes planes;
    const auto* from = reinterpret_cast<const __m128i*>(in);
    for (int i = 0; i < 8; ++i)
        planes.byte[i] = _mm256_set_m128i(_mm_loadu_si128(from + i + 8), _mm_loadu_si128(from + i));
    toPlanes(planes);
    if (cipher.reversed) reverse(planes);

    __m256i *n1 = planes.byte, *n2 = planes.byte + 4;
    for (int i = 0; i < 32; i += 2) {
        roundWithSharedKey(s, cipher.keys[keyOfRound(i, up)], n1, n2);
        roundWithSharedKey(s, cipher.keys[keyOfRound(i + 1, up)], n2, n1);
    }
    for (int i = 0; i < 4; ++i) std::swap(n1[i], n2[i]);

    if (cipher.reversed) reverse(planes);
    toBlocks(planes);
    auto* to = reinterpret_cast<__m128i*>(out);
    for (int i = 0; i < 8; ++i) {
        _mm_storeu_si128(to + i, _mm256_castsi256_si128(planes.byte[i]));
        _mm_storeu_si128(to + i + 8, _mm256_extracti128_si256(planes.byte[i], 1));
    }
}

}  // namespace

AVX2 void runWithAvx2(const Gost89& cipher, bool encrypt, const std::uint8_t* in, std::uint8_t* out,
                      std::size_t blocks) {
    const Substitution s = substitution(*cipher.sbox);
    const int up = encrypt ? 3 : 1;
    for (; blocks >= atOnce; blocks -= atOnce, in += sizeof(Blocks), out += sizeof(Blocks))
        crypt(cipher, s, up, in, out);
    if (!blocks) return;
    kvr::Wiped<Blocks> rest;
    std::copy_n(in, 8 * blocks, rest.data());
    crypt(cipher, s, up, rest.data(), rest.data());
    std::copy_n(rest.data(), 8 * blocks, out);
}

}  // namespace twc::gost89
