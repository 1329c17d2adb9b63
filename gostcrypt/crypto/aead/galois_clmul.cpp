// With the processor's multiplication without carries. Sums are reduced once, not product by
// product.
#include <immintrin.h>

#include "gostcrypt/crypto/aead/galois.h"

#define CLMUL __attribute__((target("pclmul,ssse3")))

namespace twc::galois {
namespace {

CLMUL inline __m128i reversed(__m128i x) {
    return _mm_shuffle_epi8(x, _mm_set_epi8(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15));
}

CLMUL void add128(std::uint8_t* sum, const std::uint8_t* a, const std::uint8_t* b,
                  std::size_t blocks) {
    // The lowest power is in the lowest bit.
    const auto load = [](const std::uint8_t* block) CLMUL {
        return reversed(_mm_loadu_si128(reinterpret_cast<const __m128i*>(block)));
    };
    const __m128i reduction = _mm_cvtsi32_si128(0x87);
    __m128i low = load(sum), middle = _mm_setzero_si128(), high = middle;
    for (; blocks; --blocks, a += 16, b += 16) {
        const __m128i x = load(a), y = load(b);
        low ^= _mm_clmulepi64_si128(x, y, 0x00);
        middle ^= _mm_clmulepi64_si128(x, y, 0x01) ^ _mm_clmulepi64_si128(x, y, 0x10);
        high ^= _mm_clmulepi64_si128(x, y, 0x11);
    }
    low ^= _mm_slli_si128(middle, 8);
    high ^= _mm_srli_si128(middle, 8);
    // x^128 is `reduction`. The upper half of `high` goes first, since it reaches into the lower
    // one.
    const __m128i upper = _mm_clmulepi64_si128(high, reduction, 0x01);
    high ^= _mm_srli_si128(upper, 8);
    low ^= _mm_slli_si128(upper, 8) ^ _mm_clmulepi64_si128(high, reduction, 0x00);
    _mm_storeu_si128(reinterpret_cast<__m128i*>(sum), reversed(low));
}

CLMUL void add64(std::uint8_t* sum, const std::uint8_t* a, const std::uint8_t* b,
                 std::size_t blocks) {
    const auto load = [](const std::uint8_t* block) {
        std::uint64_t word;
        __builtin_memcpy(&word, block, 8);
        return _mm_cvtsi64_si128(static_cast<long long>(__builtin_bswap64(word)));
    };
    const __m128i reduction = _mm_cvtsi32_si128(0x1B);
    __m128i total = load(sum);
    for (; blocks; --blocks, a += 8, b += 8) total ^= _mm_clmulepi64_si128(load(a), load(b), 0x00);
    // x^64 is `reduction`; the product with the upper half reaches a few bits into it again.
    const __m128i upper = _mm_clmulepi64_si128(total, reduction, 0x01);
    total ^= upper ^ _mm_clmulepi64_si128(upper, reduction, 0x01);
    const std::uint64_t word =
        __builtin_bswap64(static_cast<std::uint64_t>(_mm_cvtsi128_si64(total)));
    __builtin_memcpy(sum, &word, 8);
}

}  // namespace

void addProductsWithClmul(std::size_t blockLength, std::uint8_t* sum, const std::uint8_t* a,
                          const std::uint8_t* b, std::size_t blocks) {
    (blockLength == 16 ? add128 : add64)(sum, a, b, blocks);
}

}  // namespace twc::galois
