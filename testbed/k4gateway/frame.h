// The frames inside TLS: websocket's header bits, but neither masks nor fragments, and a long
// length of 32 bits.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace k4gateway {

enum class Opcode : std::uint8_t { text = 1, binary = 2, ping = 9, pong = 10 };

struct Frame {
    Opcode opcode;
    std::string_view payload;
};

/// Appends one frame to what will be sent.
void appendFrame(std::string& out, Opcode opcode, std::string_view payload);

/// Takes the first frame off what was received, or nothing while it is incomplete. Throws
/// std::runtime_error on a frame that a client never sends.
std::optional<Frame> takeFrame(std::string_view& received);

}  // namespace k4gateway
