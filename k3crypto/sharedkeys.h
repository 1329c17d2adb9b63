// The values that every copy of the system shares, as far as libk3crypto needs them.
#pragma once

#include <array>
#include <cstdint>

#include "common/api.h"

namespace K3Proto {

/// Each has its name from the key file.
struct SharedKeys {
    std::array<std::uint8_t, 32> mix_key;             // the gateways' frame keys
    std::array<std::uint8_t, 64> updater_public_key;  // checks the signatures of updates
    std::array<std::uint8_t, 32> legacy_record_key;   // stored private keys in the 96-byte form
    // key containers of the older form
    std::array<std::uint8_t, 32> new_key;       // password derivation
    std::array<std::uint8_t, 32> internal_key;  // body
    std::array<std::uint8_t, 64> magic;         // kind tag
};

/// What the key file says. The library itself never asks: whoever starts it hands the keys over.
/// Throws std::runtime_error when one is missing.
KVR_API SharedKeys readSharedKeys();

}  // namespace K3Proto
