#include <cstring>
#include <span>

#include "common/hex.h"
#include "gostcrypt/include/twcrypt/extra.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;

namespace {

using Bytes = std::span<const std::uint8_t>;

binstr_t view(Bytes bytes) {
    return {bytes.size(), const_cast<std::uint8_t*>(bytes.data())};
}

twcStatus_t compare(const void* actual, Bytes expected) {
    return std::memcmp(actual, expected.data(), expected.size()) ? TWC_STATUS_FAILED
                                                                 : TWC_STATUS_OK;
}

using OneCall = decltype(twcGostHmac94);

twcStatus_t checkHmac(OneCall* hmac, Bytes key, Bytes message, Bytes expected) {
    const binstr_t secret = view(key), data = view(message);
    std::uint8_t out[64];
    if (const auto status = hmac(out, &secret, &data)) return status;
    return compare(out, expected);
}

// The example of R 50.1.113-2016 (RFC 7836, appendix B).
constexpr auto key = "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f"_hex;
constexpr auto message = "0126bdb87800af214341456563780100"_hex;

}  // namespace

twcStatus_t twc::hmac2012_self_test() {
    if (const auto status =
            checkHmac(twcGostHmac2012_256, key, message,
                      "a1aa5f7de402d7b3d323f2991c8d4534013137010a83754fd0af6d7cd4922ed9"_hex))
        return status;
    return checkHmac(twcGostHmac2012_512, key, message,
                     "a59bab22ecae19c65fbde6e5f4e9f5d8549d31f037f9df9b905500e171923a77"
                     "3d5f1530f2ed7e964cb2eedc29e9ad2f3afe93b2814f79f5000ffc0366c251e6"_hex);
}

twcStatus_t twc::hmac94_self_test() {
    constexpr std::string_view text = "This is message, length=32 bytes";
    return checkHmac(twcGostHmac94, key,
                     {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()},
                     "e1e122eb8d28e146637d0265ae8226f4f0d75e172748a76d7c33435aaf7de9bc"_hex);
}
