// The messages of an NTLM handshake with a proxy (MS-NLMP). In HTTP they travel as Base64.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/ntlm/ntlm.h"

namespace kvr::ntlm {

/// Asks the proxy for a challenge.
std::string negotiateMessage();

/// The challenge that the proxy answers with. Nothing for any other message.
std::optional<Block> takeChallenge(std::string_view message);

/// Who wants to pass. UTF-16, the least significant byte first.
struct Names {
    std::string domain, user, workstation;
};

/// Answers the challenge.
std::string authenticateMessage(const Names& names, const Answer& answer);

}  // namespace kvr::ntlm
