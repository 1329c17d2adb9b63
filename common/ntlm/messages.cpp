#include "common/ntlm/messages.h"

#include <algorithm>

namespace kvr::ntlm {
namespace {

using namespace std::string_literals;

std::string littleEndian(std::size_t value, int bytes) {
    std::string result;
    for (int i = 0; i < bytes; ++i) result += static_cast<char>(value >> 8 * i);
    return result;
}

/// Where the header says that a value lies: its length, the room it has, its offset.
std::string field(std::size_t length, std::size_t offset) {
    return littleEndian(length, 2) + littleEndian(length, 2) + littleEndian(offset, 4);
}

}  // namespace

std::string negotiateMessage() {
    // Unicode, OEM, target wanted, NTLM, always sign, extended session security.
    return "NTLMSSP\0\1\0\0\0"s + littleEndian(0x00088207, 4) + std::string(16, '\0');
}

std::optional<Block> takeChallenge(std::string_view message) {
    if (message.size() < 40 || message[8] != 2) return {};
    Block challenge;
    std::copy_n(message.begin() + 24, challenge.size(), challenge.begin());
    return challenge;
}

std::string authenticateMessage(const Names& names, const Answer& answer) {
    const std::size_t domain = 64, user = domain + names.domain.size(),
                      workstation = user + names.user.size(),
                      lm = workstation + names.workstation.size(), nt = lm + answer.lm.size();
    std::string message = "NTLMSSP\0\3\0\0\0"s + field(answer.lm.size(), lm) +
                          field(answer.nt.size(), nt) + field(names.domain.size(), domain) +
                          field(names.user.size(), user) +
                          field(names.workstation.size(), workstation) + std::string(8, '\0') +
                          littleEndian(0x00088205, 4) +  // as before, without OEM
                          names.domain + names.user + names.workstation;
    message.append(answer.lm.begin(), answer.lm.end());
    message.append(answer.nt.begin(), answer.nt.end());
    return message;
}

}  // namespace kvr::ntlm
