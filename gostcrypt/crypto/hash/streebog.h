// Streebog's compression function, the core of GOST R 34.11-2012 (RFC 6986).
#pragma once

#include <cstdint>

#include "gostcrypt/crypto/processor.h"

namespace twc {

namespace streebog {

// Two forms of the same function. The one with vectors needs AVX-512 with GFNI.
void compressWithTables(std::uint8_t* h, const std::uint8_t* n, const std::uint8_t* m);
void compressWithVectors(std::uint8_t* h, const std::uint8_t* n, const std::uint8_t* m);

}  // namespace streebog

/// h = g_N(h, m). All three are 64 bytes, the least significant first.
inline void g_N(std::uint8_t* h, const std::uint8_t* n, const std::uint8_t* m) {
    processor::hasAvx512WithGfni() ? streebog::compressWithVectors(h, n, m)
                                   : streebog::compressWithTables(h, n, m);
}

}  // namespace twc
