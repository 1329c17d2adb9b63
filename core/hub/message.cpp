#include "core/hub/message.h"

#include <cstring>

Message::Message(std::int32_t type, std::string_view payload) : bytes_(sizeof(Head)) {
    Header()->type = type;
    append(payload);
}

unsigned char* Message::Payload() {
    return bytes_.size() > sizeof(Head) ? bytes_.data() + sizeof(Head) : nullptr;
}

const unsigned char* Message::Payload() const {
    return const_cast<Message*>(this)->Payload();
}

std::string_view Message::text() const {
    return {reinterpret_cast<const char*>(Payload()), bytes_.size() - sizeof(Head)};
}

Message& Message::append(std::span<const unsigned char> bytes) {
    bytes_.append(kvr::Secret(bytes));
    Header()->length = static_cast<std::uint32_t>(bytes_.size() - sizeof(Head));
    return *this;
}

Message& Message::append(std::string_view text) {
    return append(std::span(reinterpret_cast<const unsigned char*>(text.data()), text.size()));
}

bool Message::copyTo(void* value, std::size_t size, std::size_t offset) const {
    const std::string_view payload = text();
    if (offset > payload.size() || payload.size() - offset < size) return false;
    std::memcpy(value, payload.data() + offset, size);
    return true;
}
