// Whole operations on key containers: what the libraries offer, apart from where their random bytes
// come from.
#pragma once

#include <new>

#include "containers/shared/pkcs15_vault.h"

namespace pkcs15 {

/// Runs an operation and answers the code of its failure, or 0.
int run(auto&& operation) {
    try {
        operation();
        return 0;
    } catch (const Failure failure) {
        return static_cast<int>(failure);
    } catch (const der::Malformed&) {
        return static_cast<int>(Failure::Malformed);
    } catch (const std::bad_alloc&) {
        return static_cast<int>(Failure::Malformed);
    }
}

/// The length that an operation answers, or 0 when it fails.
std::uint32_t lengthOf(auto&& operation) {
    std::size_t length = 0;
    run([&] { length = operation(); });
    return static_cast<std::uint32_t>(length);
}

struct Secrets {
    View key, seed, password;
};

// Each writes to `out`, which has room, and answers the length. Without `out` they only answer it.
std::size_t create(const Form& form, const Secrets& secrets, std::uint16_t usage, std::uint8_t* out,
                   const Random& random);
std::size_t sealContent(const Form& form, View data, const std::uint8_t* kek, std::uint8_t* out,
                        const Random& random);
std::size_t authenticate(const Form& form, View content, const std::uint8_t* kek, std::uint8_t* out,
                         const Random& random);

/// For changes that may fail half-way. Refuses what is no container.
Bytes copyOf(const std::uint8_t* container);

/// What becomes of a wrong password: it yields other bytes, or WrongPassword.
enum class Password { Taken, Checked };
/// Opens the seed or the key, and answers its length. Without `out`, the password is only checked.
std::size_t open(const Form& form, const std::uint8_t* container, Envelope (*object)(const Token&),
                 View password, Password treatment, std::uint8_t* out);

/// Puts a new seed in the place of the stored one.
void renewSeed(const Vault& vault, const Envelope& seed, const AuthenticatedData& data,
               const Random& random);

/// 1: 2001, 2: 2012, 0: no container.
int versionOf(const std::uint8_t* container);

}  // namespace pkcs15
