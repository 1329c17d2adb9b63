#include "k3proto/ppp/packet.h"

#include <algorithm>

namespace PPP {
namespace {

constexpr std::size_t headerLength = 4, optionHeader = 2;

}  // namespace

std::uint32_t number(std::string_view bytes, std::size_t size) {
    std::uint32_t value = 0;
    for (const char byte : bytes.substr(0, size))
        value = value << 8 | static_cast<unsigned char>(byte);
    return value;
}

void append(std::string& out, std::uint32_t value, std::size_t size) {
    while (size-- > 0) out += static_cast<char>(value >> 8 * size);
}

std::string pack(const Packet& packet) {
    std::string bytes{static_cast<char>(packet.code), static_cast<char>(packet.id)};
    append(bytes, static_cast<std::uint32_t>(headerLength + packet.data.size()), 2);
    return bytes += packet.data;
}

std::variant<Packet, PacketError> unpackPacket(std::string_view bytes, std::uint8_t lastCode) {
    if (bytes.size() < headerLength) return PacketError::tooShort;
    const Packet packet{static_cast<std::uint8_t>(bytes[0]), static_cast<std::uint8_t>(bytes[1]),
                        bytes.substr(headerLength)};
    if (packet.code == 0 || packet.code > lastCode) return PacketError::code;
    if (number(bytes.substr(2), 2) != bytes.size()) return PacketError::length;
    return packet;
}

std::string pack(const Options& options) {
    std::string bytes;
    for (const auto& [type, option] : options) {
        bytes += {static_cast<char>(type), static_cast<char>(optionHeader + option.size)};
        append(bytes, option.value, option.size);
    }
    return bytes;
}

std::optional<Options> unpackOptions(std::string_view bytes, std::span<const OptionKind> known) {
    Options options;
    while (!bytes.empty()) {
        const auto type = static_cast<std::uint8_t>(bytes[0]);
        const auto kind = std::ranges::find(known, type, &OptionKind::type);
        if (kind == known.end()) return {};
        const std::size_t length = optionHeader + kind->size;
        if (bytes.size() < length) return {};
        // Gateways may say anything of the length of an empty option.
        if (kind->size && static_cast<std::uint8_t>(bytes[1]) != length) return {};
        options.emplace(type, Option{kind->size, number(bytes.substr(optionHeader), kind->size)});
        bytes.remove_prefix(length);
    }
    return options;
}

}  // namespace PPP
