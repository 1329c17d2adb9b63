// The step function of GOST R 34.11-94 (RFC 5831).
#pragma once

#include <cstdint>

#include "gostcrypt/include/twcrypt/cipher.h"

namespace twc {

/// h = f(h, m). Both are 32 bytes, the least significant first.
void hash94Step(std::uint8_t* h, const std::uint8_t* m, const twcGost89Sbox_t& sbox);

}  // namespace twc
