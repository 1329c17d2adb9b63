// The messages that carry the handshake: records one after the other.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace k3gateway {

struct Record {
    /// Number on the wire.
    enum Type : unsigned char {
        start = 1,
        clientRandom = 2,
        serverRandom = 3,
        serverCertificates = 4,
        clientCertificate = 5,
        clientKey = 6,
        clientSignature = 7,
        clientValue = 8,
        serverValue = 9,
        transitKey = 10,
        commonKey = 11,
        filterMode = 12,
        filterNetworks = 13,
        error = 14,
        protectedNetworks = 15,
        requirements = 16,
        clientVersion = 18,
    };
    Type type;
    std::string data;
};
using Message = std::vector<Record>;

std::string pack(const Message& message);
/// Throws std::runtime_error when the bytes are not exactly one message.
Message unpack(std::string_view bytes);
/// The data of the only record of this type. Throws when there is none, or another one.
const std::string& find(const Message& message, Record::Type type);

}  // namespace k3gateway
