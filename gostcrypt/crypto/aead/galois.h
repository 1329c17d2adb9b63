// Sums of products in GF(2^128) and GF(2^64), which make the tag of MGM. Blocks of 16 or 8 bytes
// are polynomials with the highest power first, modulo x^128 + x^7 + x^2 + x + 1 or x^64 + x^4 +
// x^3 + x + 1.
#pragma once

#include <cstddef>
#include <cstdint>

namespace twc::galois {

// sum += a[0] * b[0] + a[1] * b[1] + ... Two forms of the same function, both free of branches and
// look-ups. The second one needs a processor that passes the check.
void addProductsBitByBit(std::size_t blockLength, std::uint8_t* sum, const std::uint8_t* a,
                         const std::uint8_t* b, std::size_t blocks);
void addProductsWithClmul(std::size_t blockLength, std::uint8_t* sum, const std::uint8_t* a,
                          const std::uint8_t* b, std::size_t blocks);
inline bool hasClmul() {
    return __builtin_cpu_supports("pclmul") && __builtin_cpu_supports("ssse3");
}

}  // namespace twc::galois
