// Private keys under a password, written as the tools of the older gateways and their clients do.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace testbed {

using Bytes = std::vector<std::uint8_t>;

/// The client's record of 120 bytes. The salt has 32 bytes, the key 32 and the seed 40.
Bytes storedKey(std::string_view password, const Bytes& salt, const Bytes& key, const Bytes& seed);

/// Its older form of 96 bytes. `start` has 8 bytes; `mixer` is a key that all clients share.
Bytes olderStoredKey(std::string_view password, const Bytes& start, const Bytes& key,
                     const Bytes& seed, const Bytes& mixer);

/// What all key files of the tools share.
struct KeyFileKind {
    Bytes tag;    // 64 bytes
    Bytes body;   // key of everything behind the tag
    Bytes mixer;  // key of the derivation
};

/// A key file: 312 bytes. The name has up to 64 characters.
Bytes keyFile(const KeyFileKind& kind, std::string_view password, const Bytes& start,
              const Bytes& key, std::string_view name);

}  // namespace testbed
