// MACs of GOST R 34.13-2015 for several messages under one key, for our other libraries.
//
// Within a message each block waits for the one before, but messages don't wait for each other.
// With vectors, 32 of them take little longer than the longest alone.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "gostcrypt/include/twcrypt/base.h"

namespace twc {

/// Magma's is in the first 8 bytes.
using MacValue = std::array<std::uint8_t, 16>;

/// `macs[i]` becomes what twcGost15MAC* give for `messages[i]` in TWC_MODE_MAC. Any number of
/// messages, of any lengths.
TWC_API void makeMacs(std::uint32_t blockLength, std::span<const std::uint8_t, 32> key,
                      std::span<const std::span<const std::uint8_t>> messages, MacValue* macs);

}  // namespace twc
