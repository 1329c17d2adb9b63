// Streebog's compression function, the core of GOST R 34.11-2012 (RFC 6986).
#pragma once

#include <cstdint>

namespace twc {

/// h = g_N(h, m). All three are 64 bytes, the least significant first.
void g_N(std::uint8_t* h, const std::uint8_t* n, const std::uint8_t* m);

}  // namespace twc
