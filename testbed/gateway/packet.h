// The network behind a gateway, when no device leads to a real one.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace testbed {

/// What comes back for a packet: echo replies, UDP packets with ends swapped, and whatever is no
/// IPv4 packet as it is. Nothing for UDP port 9 and all else.
std::optional<std::string> answerPacket(std::string_view packet);

struct Traffic {
    std::size_t packets = 0, bytes = 0;

    void add(std::size_t length) {
        ++packets;
        bytes += length;
    }
    std::string print() const {
        return std::to_string(packets) + " packets (" + std::to_string(bytes) + " bytes)";
    }
};

}  // namespace testbed
