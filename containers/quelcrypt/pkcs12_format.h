// The layout of a container after PKCS #12, which is the same for all.
#pragma once

#include "common/wipe.h"
#include "containers/shared/der.h"
#include "quelcrypt/pkcs12.h"

namespace pkcs12 {

using der::Bytes, der::View;

/// Thrown by what follows. The numbers are those that callers get.
enum class Failure : std::uint8_t {
    WrongMac = 2,
    NoValue = 3,
    OtherAlgorithm = 4,
    Malformed = 5,
};

/// Runs an operation and answers the code of its failure, or 0.
std::uint8_t run(auto&& operation) {
    try {
        operation();
        return 0;
    } catch (const Failure failure) {
        return static_cast<std::uint8_t>(failure);
    }
}

inline constexpr std::size_t seed_length = 40;

using Container = std::array<std::uint8_t, 428>;
// Where the elements begin that hold values.
inline constexpr std::size_t salt_at = 90, iterations_at = 124, iv_at = 159, contents_at = 178,
                             mac_at = 356, mac_salt_at = 390, mac_iterations_at = 424;
inline constexpr std::size_t safe_at = 23, safe_length = 310;  // what the MAC covers

/// What is encrypted in a container.
inline constexpr std::size_t contents_length = 152;
using Contents = kvr::Wiped<std::array<std::uint8_t, contents_length>>;
inline constexpr std::size_t key_at = 52, seed_at = 105;

/// Still without contents and MAC.
Container newContainer(View salt, View iv);
Contents newContents(View key, View seed);

/// The first bytes of the content of the element that begins at `offset`.
std::span<std::uint8_t> valueAt(std::span<std::uint8_t> bytes, std::size_t offset,
                                std::size_t length);

}  // namespace pkcs12
