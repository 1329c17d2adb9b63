// Secrets under a password, as the records and files of the older gateways' clients keep them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "gostcontexts/key.h"

namespace kvr::gost {

/// PBKDF2 with HMAC-GOST R 34.11-2012 of 512 bits.
void pbkdf2(std::span<const std::uint8_t> password, std::span<const std::uint8_t> salt,
            std::uint32_t iterations, std::span<std::uint8_t> out);

/// Encrypts with GOST 28147-89 in CFB mode and puts the MAC of the plain bytes behind. All secrets
/// of a record share key and start value.
class PasswordSeal {
public:
    using Bytes = std::span<const std::uint8_t>;
    static constexpr std::size_t macLength = 8;

    /// The key comes from PBKDF2, the start value is the beginning of the salt.
    PasswordSeal(Bytes password, std::span<const std::uint8_t, 32> salt);
    /// The older derivation: 1000 hashes, fed with `start` as it is encrypted again and again under
    /// `mixer`, a key that all copies of the system share.
    PasswordSeal(Bytes password, std::span<const std::uint8_t, 8> start, const void* mixer);

    /// `sealed` is as long as the secret and the MAC; secrets consist of whole 8-byte blocks.
    void seal(Bytes secret, std::span<std::uint8_t> sealed) const;
    /// False for a wrong password or damaged bytes; `secret` is filled with zeros then.
    bool open(Bytes sealed, std::span<std::uint8_t> secret) const;

private:
    void mac(Bytes secret, void* out) const;

    std::shared_ptr<const Key> key_;
    std::array<std::uint8_t, 8> iv_;
};

}  // namespace kvr::gost
