// Seals values in a key container under a password, and opens them.
#pragma once

#include <array>

#include "common/wipe.h"
#include "containers/shared/pkcs15_format.h"
#include "twcrypt/random.h"

namespace pkcs15 {

/// Thrown by what follows. The numbers are those that callers get.
enum class Failure {
    Malformed = 30,
    Altered = 31,
    WrongPassword = 32,
    NoRandom = 33,
};

using Key = kvr::Wiped<std::array<std::uint8_t, 32>>;

/// Where an operation takes its random bytes from.
struct Random {
    random_t* generator;
    random_seed_t* next_seed;  // for the caller to store, when the generator reseeds itself

    void fill(std::span<std::uint8_t> out) const;
};

/// Everything that the password's key protects.
class Vault {
public:
    Vault(const Form& form, View key);
    Vault(const Token& token, View password);

    /// Replaces the envelope's key, vectors and content.
    void seal(View value, const Envelope& envelope, const Random& random) const;
    /// `out` has the ciphertext's size without the header of two bytes.
    void open(const Envelope& envelope, std::span<std::uint8_t> out) const;
    /// Whether the key was wrapped under this password.
    bool fits(const WrappedKey& wrapped) const;

    /// Makes a digest and a MAC of the content, with a new key.
    void authenticate(const AuthenticatedData& data, const Random& random) const;
    void verify(const AuthenticatedData& data) const;

private:
    using Mac = std::array<std::uint8_t, 64>;

    void wrap(const Key& key, const WrappedKey& out) const;
    Key unwrap(const WrappedKey& wrapped) const;
    std::array<std::uint8_t, 4> check(const Key& key, View ukm) const;
    Mac mac(const Key& key, View attributes) const;

    const Form& form_;
    Key key_;
};

}  // namespace pkcs15
