/*
 * Checks the 2012 hash against known digests. Each message is hashed in one call at both digest
 * sizes, and `firstFailure` turns the outcome of `checkAll` into the status returned.
 */
#include "common/hex.h"
#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/checks.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;
using namespace twc;

namespace {

void check(Bytes message, Bytes digest512, Bytes digest256) {
    for (const Bytes expected : {digest512, digest256}) {
        std::uint8_t digest[64];
        // The length of the expected digest chooses the hash, so only that many bytes of `digest`
        // are written and compared.
        must(hash2012_message(message.data(), message.size(), digest, expected.size()));
        mustEqual(Bytes(digest).first(expected.size()), expected);
    }
}

// The examples of GOST R 34.11-2012. The standard prints them from the last byte to the first.
void checkAll() {
    // 63 bytes, the longest message that still fits one block with its padding byte.
    check(
        "3031323334353637383930313233343536373839303132333435363738393031"
        "32333435363738393031323334353637383930313233343536373839303132"_hex,
        "1b54d01a4af5b9d5cc3d86d68d285462b19abc2475222f35c085122be4ba1ffa"
        "00ad30f8767b3a82384c6574f024c311e2a481332b08ef7f41797891c1646f48"_hex,
        "9d151eefd8590b89daa6ba6cb74af9275dd051026bb149a452fd84e5e57b5500"_hex);
    // 72 bytes, so one whole block goes through `absorb` and 8 bytes are left for the padded tail.
    check(
        "d1e520e2e5f2f0e82c20d1f2f0e8e1eee6e820e2edf3f6e82c20e2e5fef2fa20"
        "f120eceef0ff20f1f2f0e5ebe0ece820ede020f5f0e0e1f0fbff20efebfaeafb"
        "20c8e3eef0e5e2fb"_hex,
        "1e88e62226bfca6f9994f1f2d51569e0daf8475a3b0fe61a5300eee46d961376"
        "035fe83549ada2b8620fcd7c496ce5b33f0cb9dddc2b6460143b03dabac9fb28"_hex,
        "9dd2fe4e90409e5da87f53976d7405b0c0cac628fc669a741d50063c557e8f50"_hex);
}

}  // namespace

twcStatus_t twc::hash2012_self_test() {
    return firstFailure(checkAll);
}
