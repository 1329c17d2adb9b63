// What PPP's control protocols exchange: packets, and the options that some of them negotiate.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>

namespace PPP {

/// Of LCP and IPCP. The other protocols have their own.
enum Code : std::uint8_t {
    configureRequest = 1,
    configureAck = 2,
    configureNak = 3,
    configureReject = 4,
    terminateRequest = 5,
    terminateAck = 6,
    codeReject = 7,
    protocolReject = 8,
    echoRequest = 9,
    echoReply = 10,
    discardRequest = 11,
};

struct Packet {
    std::uint8_t code, id;
    std::string_view data;

    bool operator==(const Packet&) const = default;
};

enum class PacketError { length = 0, tooShort = 1, code = 2 };

std::string pack(const Packet& packet);
/// Codes count from 1 to `lastCode`.
std::variant<Packet, PacketError> unpackPacket(std::string_view bytes, std::uint8_t lastCode);

/// A number of 0, 2 or 4 bytes.
struct Option {
    std::uint8_t size;
    std::uint32_t value;

    bool operator==(const Option&) const = default;
};
constexpr Option u16(std::uint32_t value) {
    return {2, value};
}
constexpr Option u32(std::uint32_t value) {
    return {4, value};
}

/// By their types.
using Options = std::map<std::uint8_t, Option>;

/// One that a protocol knows.
struct OptionKind {
    std::uint8_t type, size;
};

std::string pack(const Options& options);
/// Nothing when there is an option of another kind or size. The first of a type counts.
std::optional<Options> unpackOptions(std::string_view bytes, std::span<const OptionKind> known);

// Numbers of 2 or 4 bytes, the highest first.
std::uint32_t number(std::string_view bytes, std::size_t size);
void append(std::string& out, std::uint32_t value, std::size_t size);

}  // namespace PPP
