// The messages that carry the handshake with a gateway.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "k3crypto/types.h"

namespace EAP {

/// In their order. A type may come more than once.
using Message = std::vector<Record>;

/// The bytes on the wire. Empty when a record is too long for its length field.
std::string pack(const Message& message);
/// Nothing unless the bytes are exactly one message of known records.
std::optional<Message> unpack(std::string_view bytes);

}  // namespace EAP
