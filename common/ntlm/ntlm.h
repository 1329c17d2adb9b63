// What a proxy that wants NTLM is told in place of the password: the answer of version 1 with
// extended session security (MS-NLMP).
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "common/wipe.h"

namespace kvr::ntlm {

using Block = std::array<std::uint8_t, 8>;
using Response = std::array<std::uint8_t, 24>;
/// The password's hash, and zeros up to the length of three DES keys.
using Key = Wiped<std::array<std::uint8_t, 21>>;

struct Answer {
    Response lm, nt;
};

/// The password is UTF-8. Every answer needs a client challenge of its own.
Answer answer(std::string_view password, std::span<const std::uint8_t> serverChallenge,
              const Block& clientChallenge);

// The steps on the way there.
Key passwordKey(std::string_view password);
Response encrypt(const Key& key, const Block& block);

}  // namespace kvr::ntlm
