// NTLM version 1 with extended session security, as a proxy sees it (MS-NLMP): it sends a challenge
// and checks the answer.
#pragma once

#include <string>
#include <string_view>

namespace ntlm {

/// The message that asks a client to answer these 8 bytes.
std::string challengeMessage(const std::string& challenge);

/// The 24 bytes that prove a password (UTF-8), given the challenges of both sides.
std::string response(const std::string& password, const std::string& serverChallenge,
                     const std::string& clientChallenge);

/// Whether a client's message asks for a challenge, or answers one.
bool isRequest(std::string_view message);
bool isAnswer(std::string_view message);

/// Whether an answer proves this login (`DOMAIN\name` or `name`, in any case) and password.
bool isAuthentic(std::string_view answer, const std::string& challenge, const std::string& login,
                 const std::string& password);

}  // namespace ntlm
