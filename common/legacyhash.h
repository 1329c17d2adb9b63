// MD4 and MD5, for the answers to NTLM proxies. They protect nothing any more.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace kvr {

using LegacyDigest = std::array<std::uint8_t, 16>;

LegacyDigest md4(std::span<const std::uint8_t> message);  // RFC 1320
LegacyDigest md5(std::span<const std::uint8_t> message);  // RFC 1321

}  // namespace kvr
