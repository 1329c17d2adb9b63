// The frames that carry packets once a client is accepted: the encrypted packet, its counter (8
// bytes, the highest first) and a MAC of both (8 bytes).
#pragma once

#include <bitset>
#include <optional>

#include "testbed/k3gateway/gost89.h"

namespace k3gateway {

/// One direction of a connection.
class FrameCipher {
public:
    /// `key` and `mixKey` have 32 bytes, the start value 8, the substitution table 64.
    FrameCipher(std::string_view key, std::string_view start, std::string_view table,
                std::string_view mixKey);

    /// False for a few keys and start values: they give no frame a key. Nothing else works then.
    bool isUsable() const { return usable_; }

    std::string encrypt(std::string_view packet);
    /// Nothing for a frame with a wrong MAC, one that came before, or one more than 15 behind.
    std::optional<std::string> decrypt(std::string_view frame);

private:
    Gost89 frameCipher(std::uint64_t counter) const;

    Gost89 cipher_, mixer_;
    std::uint64_t start_, counter_ = 0;                       // the highest counter so far
    std::bitset<16> seen_;                                    // bit n: counter_ - n
    std::array<std::array<std::uint16_t, 16>, 16> pieces_{};  // of the frames' keys
    bool usable_ = false;
};

}  // namespace k3gateway
