// Private keys under a password, written as the tools of the older gateways and their clients do.
#pragma once

#include "testbed/keys/gost.h"

namespace testbed {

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

/// A key file: 312 bytes. The name has up to 64 characters; the time when the password was set
/// counts 100 ns since 1601.
Bytes keyFile(const KeyFileKind& kind, std::string_view password, View start, View key,
              std::u16string_view name, std::uint64_t time = 0);

/// The record that connection profiles carry: 445 bytes.
Bytes profileKey(View mixer, std::string_view password, View start, View key,
                 std::u16string_view name, std::uint64_t time);

}  // namespace testbed
