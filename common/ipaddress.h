// IPv4 addresses as people and settings files write them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace kvr {

/// Reads dotted decimal into one number, the first octet in its highest byte. Spaces are skipped
/// and octets that are left out count as 0, so an empty text is 0.0.0.0. With `port`, a ":" after
/// the fourth octet starts a port number. False: not an address, and nothing is written.
bool parseIpAddress(std::string_view text, std::uint32_t& address, std::uint16_t* port = nullptr);

/// The other way round: "192.168.0.1".
std::string dotted(std::uint32_t address);

}  // namespace kvr
