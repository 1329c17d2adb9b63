// PBKDF2 of PKCS#5 (RFC 8018) over HMAC-GOST R 34.11-94 and HMAC-GOST R 34.11-2012 (512 bits).
#pragma once

#include <cstdint>
#include <span>

#include "gostcrypt/crypto/hash/hmac.h"

namespace twc {

/// `hash` is twcpHmacOpsGost94 or twcpHmacOpsGost2012_512. No iteration is taken for one.
void pbkdf2(const twcHMACOps_t& hash, const binstr_t& password, std::span<const std::uint8_t> salt,
            std::uint64_t iterations, std::span<std::uint8_t> out);

}  // namespace twc
