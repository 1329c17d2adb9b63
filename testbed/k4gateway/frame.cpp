#include "testbed/k4gateway/frame.h"

#include <stdexcept>

namespace k4gateway {
namespace {

constexpr std::size_t maxPayload = 1 << 20;

std::string bigEndian(std::size_t value, int bytes) {
    std::string result;
    while (bytes-- > 0) result += static_cast<char>(value >> 8 * bytes);
    return result;
}

}  // namespace

void appendFrame(std::string& out, Opcode opcode, std::string_view payload) {
    const std::size_t length = payload.size();
    out += static_cast<char>(0x80 | static_cast<int>(opcode));
    if (length < 126)
        out += static_cast<char>(length);
    else if (length < 65536)
        out.append("\x7e").append(bigEndian(length, 2));
    else
        out.append("\x7f").append(bigEndian(length, 4));
    out += payload;
}

std::optional<Frame> takeFrame(std::string_view& received) {
    if (received.size() < 2) return std::nullopt;
    const auto byte = [&](std::size_t i) { return static_cast<std::uint8_t>(received[i]); };
    const auto opcode = static_cast<Opcode>(byte(0) & 0x7f);
    if (byte(0) < 0x80 || (opcode != Opcode::binary && opcode != Opcode::pong))
        throw std::runtime_error("sent a frame of wrong type");

    std::size_t header = 2, length = byte(1);
    if (length > 127) throw std::runtime_error("sent a masked frame");
    if (length > 125) {
        header = length == 126 ? 4 : 6;
        if (received.size() < header) return std::nullopt;
        length = 0;
        for (std::size_t i = 2; i < header; ++i) length = length << 8 | byte(i);
        if (length < (header == 4 ? 126 : 65536) || length > maxPayload)
            throw std::runtime_error("sent a frame with a wrong length");
    }
    if (received.size() < header + length) return std::nullopt;
    const Frame frame{opcode, received.substr(header, length)};
    received.remove_prefix(header + length);
    return frame;
}

}  // namespace k4gateway
