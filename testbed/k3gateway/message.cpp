/*
 * Turns a handshake message into bytes and back. A message is a 4-byte length and then records,
 * each with a type byte, a 2-byte length and its data; numbers have the highest byte first.
 * unpack() eats a view from the front through take(), which throws before it would read too far.
 */
#include "testbed/k3gateway/message.h"

#include <cstdint>
#include <stdexcept>

namespace k3gateway {
namespace {

constexpr std::size_t headerLength = 3;

std::string number(std::size_t value, int bytes) {
    std::string out;
    while (bytes-- > 0) out += static_cast<char>(value >> 8 * bytes);
    return out;
}

std::string_view take(std::string_view& bytes, std::size_t length) {
    if (bytes.size() < length) throw std::runtime_error("a message ends too early");
    const auto taken = bytes.substr(0, length);
    bytes.remove_prefix(length);
    return taken;
}

std::size_t takeNumber(std::string_view& bytes, std::size_t length) {
    std::size_t value = 0;
    for (const char byte : take(bytes, length))
        value = value << 8 | static_cast<std::uint8_t>(byte);
    return value;
}

}  // namespace

std::string pack(const Message& message) {
    std::string records;
    // A record's length counts its own 3 bytes of header, so 32 bytes of data give 00 23. The
    // message's length leaves out its own 4 bytes.
    for (const auto& [type, data] : message)
        records += static_cast<char>(type) + number(data.size() + headerLength, 2) + data;
    return number(records.size(), 4) + records;
}

Message unpack(std::string_view bytes) {
    if (takeNumber(bytes, 4) != bytes.size())
        throw std::runtime_error("a message has another length");
    Message message;
    while (!bytes.empty()) {
        const auto type = static_cast<Record::Type>(takeNumber(bytes, 1));
        const std::size_t length = takeNumber(bytes, 2);
        // A length below 3 would wrap round in the subtraction below.
        if (type > 18 || length < headerLength) throw std::runtime_error("no record of a message");
        message.push_back({type, std::string(take(bytes, length - headerLength))});
    }
    return message;
}

const std::string& find(const Message& message, Record::Type type) {
    const std::string* found = nullptr;
    // Goes on after a match to notice a second one. The result refers into `message`, which must
    // outlive it.
    for (const auto& record : message) {
        if (record.type != type) continue;
        if (found) throw std::runtime_error("record " + std::to_string(type) + " comes twice");
        found = &record.data;
    }
    if (!found) throw std::runtime_error("record " + std::to_string(type) + " is missing");
    return *found;
}

}  // namespace k3gateway
