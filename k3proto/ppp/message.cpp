#include "k3proto/ppp/message.h"

#include <cstdint>

#include "k3proto/ppp/packet.h"

namespace EAP {
namespace {

using PPP::append, PPP::number;

// Numbers have their highest byte first. The length of a record counts its own header.
constexpr std::size_t messageHeader = 4, recordHeader = 3;
constexpr std::uint32_t highestType = 18;

}  // namespace

std::string pack(const Message& message) {
    std::string records, bytes;
    for (const auto& [type, data] : message) {
        const std::size_t length = recordHeader + data.size();
        if (length > 0xffff) return {};
        records += static_cast<char>(type);
        append(records, static_cast<std::uint32_t>(length), 2);
        records.append(data.begin(), data.end());
    }
    append(bytes, static_cast<std::uint32_t>(records.size()), messageHeader);
    return bytes += records;
}

std::optional<Message> unpack(std::string_view bytes) {
    if (bytes.size() < messageHeader ||
        number(bytes, messageHeader) != bytes.size() - messageHeader)
        return {};
    bytes.remove_prefix(messageHeader);
    Message message;
    while (!bytes.empty()) {
        if (bytes.size() < recordHeader) return {};
        const auto type = static_cast<std::uint8_t>(bytes[0]);
        const std::size_t length = number(bytes.substr(1), 2);
        if (type > highestType || length < recordHeader || length > bytes.size()) return {};
        const auto data = bytes.substr(recordHeader, length - recordHeader);
        message.push_back({type, {data.begin(), data.end()}});
        bytes.remove_prefix(length);
    }
    return message;
}

}  // namespace EAP
