// What signing, building and verifying messages share.
#pragma once

#include <new>

#include "common/hex.h"
#include "containers/shared/der.h"
#include "quelcrypt/cms.h"

namespace cms {

using der::Bytes, der::View;
using namespace kvr::literals;

// Object identifiers, as whole elements.
inline constexpr auto signed_data = "06092a864886f70d010702"_hex;
inline constexpr auto content_type = "06092a864886f70d010903"_hex;
inline constexpr auto message_digest = "06092a864886f70d010904"_hex;

/// What its algorithms change in a message.
struct Form {
    std::size_t length;  // of digests and private keys; signatures and public keys have twice that
    View digest_id, signature_id;
    int (*digest)(View data, std::uint8_t* out);
    std::uint8_t (*sign)(const std::uint8_t* digest, const std::uint8_t* key,
                         std::uint8_t* signature);
    std::uint8_t (*curve)(const std::uint8_t* certificate);
    std::uint8_t (*check)(const std::uint8_t* digest, const std::uint8_t* key,
                          const std::uint8_t* signature, std::uint8_t curve);
};
extern const Form gost2001, gost2012_256, gost2012_512;

/// The form of 2012 that callers name by 1 or 2; null for other numbers.
const Form* formOf(std::uint8_t size);

/// The digest that signed attributes hold. Throws der::Malformed without one.
std::span<std::uint8_t> messageDigest(View signed_attributes);
/// The digest that is signed in their place: that of the attributes as a SET.
Bytes digestOfSet(const Form& form, View signed_attributes);

/// Writes what was built, if there is an `out`, and answers its length.
std::uint32_t deliver(std::uint8_t* out, auto&& build) {
    try {
        const Bytes built = build();
        if (out) std::copy(built.begin(), built.end(), out);
        return static_cast<std::uint32_t>(built.size());
    } catch (const der::Malformed&) {
        return 0;
    } catch (const std::bad_alloc&) {
        return 0;
    }
}

}  // namespace cms
