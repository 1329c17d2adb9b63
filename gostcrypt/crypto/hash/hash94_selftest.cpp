/*
 * Checks the 94 hash against known digests, calling Init, Update and Finalize as a user of the
 * library would.
 */
#include <string_view>

#include "common/hex.h"
#include "gostcrypt/crypto/checks.h"
#include "gostcrypt/include/twcrypt/hash.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;
using namespace twc;

namespace {

// The examples hold for the test S-box, so it is named here instead of leaving Init to its
// default.
void check(std::string_view message, std::span<const std::uint8_t> expected) {
    twcGostHash94Ctx_t context;
    std::uint8_t digest[32];
    must(twcGostHash94Init(&context, TWC_SBOX_GOSTR3411_94_TEST, nullptr));
    must(twcGostHash94Update(&context, message.data(), message.size()));
    must(twcGostHash94Finalize(&context, digest));
    mustEqual(digest, expected);
}

// The examples of GOST R 34.11-94. The standard prints the digests from the last byte to the first.
void checkAll() {
    // Exactly one block, so no tail is padded.
    check("This is message, length=32 bytes",
          "b1c466d37519b82e8319819ff32595e047a28cb6f83eff1c6916a815a637fffa"_hex);
    // One block and a tail of 18 bytes, which is filled up with zeros and counted as 144 bits.
    check("Suppose the original message has length = 50 bytes",
          "471aba57a60a770d3a76130635c1fbea4ef14de51f78b4ae57dd893b62f55208"_hex);
}

}  // namespace

twcStatus_t twc::hash94_self_test() {
    return firstFailure(checkAll);
}
