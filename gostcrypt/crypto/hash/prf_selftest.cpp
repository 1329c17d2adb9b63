/*
 * Runs the TLS and IPsec key expansion functions on fixed inputs and compares the output byte for
 * byte. Two helpers hold the secrets and the other inputs, while checkAll supplies the hash and
 * the expected bytes. Each helper derives the output at half and at full length, which covers the
 * first block as well as the step from it to the second. firstFailure turns the run into the
 * returned status.
 */
#include "common/hex.h"
#include "gostcrypt/crypto/checks.h"
#include "gostcrypt/include/twcrypt/extra.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;
using namespace twc;

namespace {

// The inputs of the examples of R 50.1.113-2016 (RFC 7836, appendix B). `expected` has two blocks;
// one alone has to come out as well.

void tls(std::uint32_t hmac, Bytes expected) {
    static constexpr auto secret =
        "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f"_hex;
    static constexpr auto label = "1122334455"_hex;
    static constexpr auto seed =
        "18471d622dc655c4d2d2269691ca4a560b50aba663553af241f1ada882c9f29a"_hex;
    const genkey_t key = asKey(secret);
    // With a 256-bit hash the lengths are 32 and 64, with a 512-bit one 64 and 128. The output
    // length is no input of the MACs, so the shorter result has to be the beginning of the longer
    // one.
    for (const std::size_t length : {expected.size() / 2, expected.size()}) {
        // Room for two blocks of the longest MAC, 2 * 64 bytes.
        std::uint8_t out[128];
        must(twcPRFTLS(&key, label.data(), label.size(), seed.data(), seed.size(), hmac, length,
                       out));
        mustEqual(Bytes(out).first(length), expected.first(length));
    }
}

// Both IPsec functions have the same signature, so one helper takes either of them as `prf`.
void ipsec(decltype(twcPRFIPsecKeyMat) prf, std::uint32_t hmac, Bytes expected) {
    static constexpr auto secret =
        "c9a9a77320e2cc559ed72dce6f47e2192ccea95fa648670582c054c0ef36c221"_hex;
    static constexpr auto data = "0126bdb878001d80603c8544c7270100"_hex;
    const genkey_t key = asKey(secret);
    const binstr_t s = asString(data);
    for (const std::size_t length : {expected.size() / 2, expected.size()}) {
        std::uint8_t out[128];
        must(prf(&key, &s, hmac, length, out));
        mustEqual(Bytes(out).first(length), expected.first(length));
    }
}

void checkAll() {
    tls(TWC_HMAC_2012_256,
        "ff09664a44745865944f839ebb48965f1544ff1cc8e8f16f247ee5f8a9ebe97f"
        "c4e3c7900e46cad3db6a01643063040ec67fc0fd5cd9f90465235237bdff2c02"_hex);
    tls(TWC_HMAC_2012_512,
        "f35187a3dc9655113a0e84d06fd7526c5fc1fbdec1a0e4673dd6d79d0b920e65"
        "ad1bc47bb083b3851cb7cd8e7e6a911a626cf02b29e9e4a58ed766a449a7296d"
        "e61a7a26c4d1caeecfd80cca65c71f0f88c1f822c0e8c0ad949d03fee139579f"
        "72ba0c3d32c5f954f1cccd54081fc7440278cba1fe7b7a17a986fdff5bd15d1f"_hex);
    // Here the block number follows the data in each MAC, so the first block is the MAC of data |
    // 01.
    ipsec(twcPRFIPsecPrfPlus, TWC_HMAC_2012_256,
          "2de5ee84e13d7be53616673913370ab054c074b79b69a8a84682a9f04fecd587"
          "29f60dda457bf219aa2ef95d7a59be954de008f4a50d504dbdb690be68060153"_hex);
    ipsec(twcPRFIPsecPrfPlus, TWC_HMAC_2012_512,
          "5da67143a5f12a6d6e4742596f39243fcc615745915b32591006ff78a20863d5"
          "f88e4afc17fbbe70b9509573db005e9626369846cb861999716c165dd06a1585"
          "4834495a43746cb53f0aba3bc46ebcf8773ca64ad343c122ee2a577557038157"
          "ee9c388d96ef71d58be5c1efa1afa95ebe83e39d00e19a5d03dcd60a01bca8e3"_hex);
    // The standard has no example of these; computed with libgcrypt.
    ipsec(twcPRFIPsecKeyMat, TWC_HMAC_2012_256,
          "2101d80c47db54bc3c829b8c307c4755508883a6d69e601bf7aafb0abca4ed95"
          "33b84ed08f9356f81df8d279f079c90287cb452c81d41e8038430886c19212aa"_hex);
    // Without the number the first block is simply the MAC of the data, which is why it differs
    // from that of twcPRFIPsecPrfPlus for the same secret.
    ipsec(twcPRFIPsecKeyMat, TWC_HMAC_2012_512,
          "b9555b2991754b379da68e6098f5b60edf918a56204bfff3a8376d1f57edb234"
          "a512328123cd6c030b54142e1ec7782b0300bea57cc2a14ca3b4f085a45cd6ca"
          "37b1e0865243a4fb29148d274d3063fcbfb0f2f468d527e43bca41fa6bb53ec8"
          "df21bfc4623a2e768b6454033e095232d18c86a68f0098d3318175f65905aedb"_hex);
}

}  // namespace

twcStatus_t twc::prf_self_test() {
    return firstFailure(checkAll);
}
