// The pseudo-random function of the handshake with the older gateways.
#pragma once

#include <cstdint>
#include <span>

#include "k3crypto/types.h"

namespace K3CRYPTO {

/// Fills `out`. Each block of 32 bytes comes from the one before it, as the gateways do it, and not
/// from a chain beside them as in TLS.
void PRF_GOST(std::span<const std::uint8_t> secret, std::span<const std::uint8_t> seed,
              K3Proto::ProtoVersion version, std::span<std::uint8_t> out);

}  // namespace K3CRYPTO
