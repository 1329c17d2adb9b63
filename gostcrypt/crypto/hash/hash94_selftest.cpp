#include <string_view>

#include "common/hex.h"
#include "gostcrypt/include/twcrypt/hash.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;

namespace {

twcStatus_t check(std::string_view message, const std::array<std::uint8_t, 32>& expected) {
    twcGostHash94Ctx_t context;
    auto status = twcGostHash94Init(&context, TWC_SBOX_GOSTR3411_94_TEST, nullptr);
    if (status) return status;
    status = twcGostHash94Update(&context, message.data(), message.size());
    if (status) return status;
    std::array<std::uint8_t, 32> digest;
    twcGostHash94Finalize(&context, digest.data());
    return digest == expected ? TWC_STATUS_OK : TWC_STATUS_FAILED;
}

}  // namespace

// The examples of GOST R 34.11-94. The standard prints the digests from the last byte to the first.
twcStatus_t twc::hash94_self_test() {
    if (const auto status =
            check("This is message, length=32 bytes",
                  "b1c466d37519b82e8319819ff32595e047a28cb6f83eff1c6916a815a637fffa"_hex))
        return status;
    return check("Suppose the original message has length = 50 bytes",
                 "471aba57a60a770d3a76130635c1fbea4ef14de51f78b4ae57dd893b62f55208"_hex);
}
