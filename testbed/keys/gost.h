// GOST algorithms from libgcrypt: none of the code that the tests check.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace testbed {

using Bytes = std::vector<std::uint8_t>;
using View = std::span<const std::uint8_t>;

// Substitution tables of GOST 28147-89.
inline constexpr char hashTable[] = "1.2.643.2.2.30.1", cipherTable[] = "1.2.643.2.2.31.1",
                      newTable[] = "1.2.643.7.1.2.5.1.1";

inline void append(Bytes& to, View more) {
    to.insert(to.end(), more.begin(), more.end());
}

/// GOST 28147-89 in CFB, or in ECB without an IV.
Bytes encrypt(const char* table, View key, View iv, View data);
/// Its MAC: 8 bytes.
Bytes mac(View key, View data, const char* table = hashTable);
/// The MAC of GOST R 34.13-2015 with Magma: 8 bytes. Not for empty data.
Bytes magmaMac(View key, View data);

/// GOST R 34.11-94 and, with 256 bits, 2012.
Bytes hash94(View data);
Bytes hash2012(View data);
/// PBKDF2 over GOST R 34.11-2012 with 512 bits, 2000 iterations: 32 bytes.
Bytes pbkdf2(std::string_view password, View salt);

}  // namespace testbed
