// PPP as the older gateways speak it: frames, and the packets of its control protocols.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace k3gateway {

enum class Protocol : std::uint16_t { ip = 0x0021, ipcp = 0x8021, lcp = 0xC021, eap = 0xC227 };

struct Frame {
    Protocol protocol;
    std::string_view content;
};
std::string pack(const Frame& frame);
std::optional<Frame> unpackFrame(std::string_view bytes);

/// A packet of LCP, IPCP or EAP.
struct Packet {
    unsigned char code, id;
    std::string data;
};
std::string pack(const Packet& packet);
/// Nothing unless the bytes are exactly one packet.
std::optional<Packet> unpackPacket(std::string_view bytes);

/// Codes of LCP and IPCP.
enum Code : unsigned char {
    configureRequest = 1,
    configureAck = 2,
    configureNak = 3,
    configureReject = 4,
    terminateRequest = 5,
    terminateAck = 6,
    protocolReject = 8,
    echoRequest = 9,
    echoReply = 10,
    discardRequest = 11,
};

/// What LCP and IPCP negotiate: types and values.
using Wishes = std::vector<std::pair<unsigned char, std::string>>;
std::string pack(const Wishes& wishes);
std::optional<Wishes> unpackWishes(std::string_view bytes);

}  // namespace k3gateway
