// A private key and the random generator's next seed under the user's password, as the older
// gateways' clients store them.
#pragma once

#include <array>
#include <cstdint>

/// 120 bytes, stored as they are. Behind each secret stands its MAC.
struct StoredPrivateKey {
    std::array<std::uint8_t, 32> salt;
    std::array<std::uint8_t, 32 + 8> key;
    std::array<std::uint8_t, 40 + 8> seed;
};
static_assert(sizeof(StoredPrivateKey) == 120);
