// Keys that the older gateways send wrapped under an agreed one.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "k3crypto/core/crypto.h"

namespace K3CRYPTO {

/// 71 bytes, as they are sent. Header and parameters always say the same, and nobody reads them.
struct WrappedKey {
    std::array<std::uint8_t, 16> header;
    std::array<std::uint8_t, 8> ukm;  // also goes into the agreement
    std::array<std::uint8_t, Crypto::keysize> key;
    std::array<std::uint8_t, 4> mac;
    std::array<std::uint8_t, 11> parameters;
};
static_assert(sizeof(WrappedKey) == 71);

/// CryptoPro's key unwrap (RFC 4357, 6.4). Null when the MAC is wrong.
std::shared_ptr<Crypto::Key> unwrap(const WrappedKey& wrapped, const Crypto::Key& agreed);

}  // namespace K3CRYPTO
