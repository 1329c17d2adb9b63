/*
 * Turns frames, control packets and lists of wishes into bytes and back, with numbers of two bytes
 * in network order. The results nest: wishes can be the data of a packet, and a packet the content
 * of a frame. Unpacking returns nothing when the bytes don't fit, and an unpacked Frame only
 * points into the bytes it came from.
 */
#include "testbed/k3gateway/ppp.h"

namespace k3gateway {
namespace {

constexpr std::string_view frameStart = "\xff\x03";

std::string twoBytes(std::size_t number) {
    return {static_cast<char>(number >> 8), static_cast<char>(number)};
}

std::uint16_t twoBytes(std::string_view bytes) {
    return static_cast<std::uint16_t>(static_cast<std::uint8_t>(bytes[0]) << 8 |
                                      static_cast<std::uint8_t>(bytes[1]));
}

}  // namespace

std::string pack(const Frame& frame) {
    std::string bytes(frameStart);
    bytes += twoBytes(static_cast<std::size_t>(frame.protocol));
    return bytes += frame.content;
}

std::optional<Frame> unpackFrame(std::string_view bytes) {
    if (bytes.size() < 4 || !bytes.starts_with(frameStart)) return {};
    return Frame{static_cast<Protocol>(twoBytes(bytes.substr(2))), bytes.substr(4)};
}

std::string pack(const Packet& packet) {
    std::string bytes{static_cast<char>(packet.code), static_cast<char>(packet.id)};
    return bytes + twoBytes(4 + packet.data.size()) + packet.data;
}

std::optional<Packet> unpackPacket(std::string_view bytes) {
    if (bytes.size() < 4 || twoBytes(bytes.substr(2)) != bytes.size()) return {};
    return Packet{static_cast<unsigned char>(bytes[0]), static_cast<unsigned char>(bytes[1]),
                  std::string(bytes.substr(4))};
}

std::string pack(const Wishes& wishes) {
    std::string bytes;
    for (const auto& [type, value] : wishes) {
        bytes += static_cast<char>(type);
        // The length counts the type and itself, so a value of 4 bytes gives 6. It is one byte: a
        // value may have 253 at most.
        bytes += static_cast<char>(2 + value.size());
        bytes += value;
    }
    return bytes;
}

std::optional<Wishes> unpackWishes(std::string_view bytes) {
    Wishes wishes;
    while (!bytes.empty()) {
        // A lone last byte gets length 0 and is refused. A length of 0 would never shorten the
        // bytes, and the loop would not end.
        const std::size_t length = bytes.size() < 2 ? 0 : static_cast<std::uint8_t>(bytes[1]);
        if (length < 2 || length > bytes.size()) return {};
        wishes.emplace_back(bytes[0], bytes.substr(2, length - 2));
        bytes.remove_prefix(length);
    }
    return wishes;
}

}  // namespace k3gateway
