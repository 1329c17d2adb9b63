// The file in which administrators hand out a private key.
#pragma once

#include <cstdint>
#include <span>

namespace kvr::gost {

/// A tag in plain; behind it, encrypted, the key under its password (48 bytes) and what only other
/// programs read.
inline constexpr std::size_t clientKeyFileSize = 312, clientKeyFileTag = 64;

/// Whether the bytes begin with such a file, as its length and tag tell.
bool isClientKeyFile(std::span<const std::uint8_t> file,
                     std::span<const std::uint8_t, clientKeyFileTag> tag);
/// Decrypts all behind the tag into `out`, which may be the file itself. `key` has 32 bytes.
void decryptClientKeyFile(std::span<const std::uint8_t> file, const void* key,
                          std::span<std::uint8_t, clientKeyFileSize - clientKeyFileTag> out);

}  // namespace kvr::gost
