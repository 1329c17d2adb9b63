// The values that every copy of the system shares, as far as libk3crypto needs them.
#pragma once

#include <array>
#include <cstdint>

#include "common/keyfile.h"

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

/// For whoever starts the library, which itself reads no files. Throws kvr::keyfile::Error.
inline SharedKeys readSharedKeys() {
    using kvr::keyfile::bytes;
    return {.mix_key = bytes<32>("mix_key"),
            .updater_public_key = bytes<64>("updater_public_key"),
            .legacy_record_key = bytes<32>("legacy_record_key"),
            .new_key = bytes<32>("new_key"),
            .internal_key = bytes<32>("internal_key"),
            .magic = bytes<64>("magic")};
}

}  // namespace K3Proto
