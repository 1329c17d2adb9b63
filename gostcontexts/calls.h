// The GOST primitives on spans. Keys are plain bytes of the caller's.
#pragma once

#include <cstdint>
#include <span>

#include "common/wipe.h"
#include "twcrypt/pkcs5.h"

namespace kvr::gost {

using View = std::span<const std::uint8_t>;
inline View view(const void* data, std::size_t length) {
    return {static_cast<const std::uint8_t*>(data), length};
}

/// The caller's bytes as the library takes them.
binstr_t asString(View bytes);
genkey_t asKey(View bytes);

/// One message under GOST 28147-89, in pieces of any length.
class Cipher {
public:
    /// `iv` is the first state for a MAC; null stands for zeros.
    Cipher(twcSbox_t sbox, std::uint32_t mode, View key, const std::uint8_t* iv = nullptr);

    /// `out` may be `in`. Partial blocks are refused in ECB, which then changes nothing.
    twcStatus_t encrypt(View in, std::uint8_t* out);
    twcStatus_t decrypt(View in, std::uint8_t* out);
    /// Writes the 4 bytes of a message's MAC.
    twcStatus_t mac(View message, std::uint8_t* out);

private:
    Wiped<twcGost89Ctx_t> context_;
    const genkey_t key_;
};

/// GOST R 34.11-2012 of 256 or 512 bits.
twcStatus_t hash2012(View data, std::uint32_t bits, std::uint8_t* digest);
/// GOST R 34.11-94; a null `start` stands for zeros.
twcStatus_t hash94(View data, const std::uint8_t* start, std::uint8_t* digest);

/// PBKDF2, for any salt and any number of iterations. Fills all of `key`.
using Derivation = decltype(twcpPKCS5GostDeriveKey94NoCheck);
twcStatus_t deriveKey(Derivation& derive, View password, View salt, std::uint32_t iterations,
                      std::span<std::uint8_t> key);

}  // namespace kvr::gost
