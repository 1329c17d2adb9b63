// Private keys under a password, written as the tools of the older gateways and their clients do.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace testbed {

using Bytes = std::vector<std::uint8_t>;
using View = std::span<const std::uint8_t>;

/// The client's record of 120 bytes. The salt has 32 bytes, the key 32 and the seed 40.
Bytes storedKey(std::string_view password, View salt, View key, View seed);

/// Its older form of 96 bytes. `start` has 8 bytes; `mixer` is a key that all clients share.
Bytes olderStoredKey(std::string_view password, View start, View key, View seed, View mixer);

/// What all key files of the tools share.
struct KeyFileKind {
    View tag;    // 64 bytes
    View body;   // key of everything behind the tag
    View mixer;  // key of the derivation
};

/// A key file: 312 bytes. The name has up to 64 characters.
Bytes keyFile(const KeyFileKind& kind, std::string_view password, View start, View key,
              std::string_view name);

}  // namespace testbed
