/*
 * Checks three HMAC-GOST functions against known answers. Both tests hand a message and its
 * expected MAC to one helper, which supplies a common 32-byte key, and firstFailure turns the run
 * into the returned status.
 */
#include <string_view>

#include "common/hex.h"
#include "gostcrypt/crypto/checks.h"
#include "gostcrypt/include/twcrypt/hash.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;
using namespace twc;

namespace {

void check(decltype(twcGostHmac94) hmac, Bytes message, Bytes expected) {
    static constexpr auto key =
        "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f"_hex;
    const binstr_t secret = asString(key), data = asString(message);
    std::uint8_t out[64];
    must(hmac(out, &secret, &data));
    // The size of `expected` sets how much of `out` counts: 32 bytes for the 256-bit MACs, all 64
    // for the 512-bit one.
    mustEqual(Bytes(out).first(expected.size()), expected);
}

}  // namespace

// R 50.1.113-2016 (RFC 7836, appendix B).
twcStatus_t twc::hmac2012_self_test() {
    return firstFailure([] {
        constexpr auto message = "0126bdb87800af214341456563780100"_hex;
        check(twcGostHmac2012_256, message,
              "a1aa5f7de402d7b3d323f2991c8d4534013137010a83754fd0af6d7cd4922ed9"_hex);
        check(twcGostHmac2012_512, message,
              "a59bab22ecae19c65fbde6e5f4e9f5d8549d31f037f9df9b905500e171923a77"
              "3d5f1530f2ed7e964cb2eedc29e9ad2f3afe93b2814f79f5000ffc0366c251e6"_hex);
    });
}

// Computed with libgcrypt.
twcStatus_t twc::hmac94_self_test() {
    return firstFailure([] {
        // size() leaves out the terminating zero, so exactly 32 characters go into the MAC.
        constexpr std::string_view message = "This is message, length=32 bytes";
        check(twcGostHmac94,
              {reinterpret_cast<const std::uint8_t*>(message.data()), message.size()},
              "e1e122eb8d28e146637d0265ae8226f4f0d75e172748a76d7c33435aaf7de9bc"_hex);
    });
}
