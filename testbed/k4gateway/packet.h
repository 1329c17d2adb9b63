// The network behind the gateway, when no device leads to a real one.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace k4gateway {

/// What comes back for a packet: echo replies, UDP packets with ends swapped, and whatever is no
/// IPv4 packet as it is. Nothing for UDP port 9 and all else.
std::optional<std::string> answerPacket(std::string_view packet);

}  // namespace k4gateway
