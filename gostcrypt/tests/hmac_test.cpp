/*
 * Checks the HMAC functions and the key derivations built on them against one shared vector file,
 * "hmac-kdf". The HMAC tests pick the entries found in their function table, and the derivation
 * test picks those whose names start with PRF and sends them through derive(). Each result is
 * reached in more than one way, such as one call against single bytes, or a plain key against
 * masked ones, and the refusal tests fix which status each bad argument gives.
 */
#include "gostcrypt/lib/selftest.h"
#include "testbed/vectors.h"

using namespace vectors;

namespace {

/// What the vectors' function names mean. Only the first `length` bytes of output are derived.
twcStatus_t derive(const Vector& vector, genkey_t* key, std::uint64_t length, Bytes& out) {
    const std::string name = vector["function"];
    // The hash is told by the end of the name; whatever does not end in _512 is taken as the
    // 256-bit one.
    const std::uint32_t hmac = name.ends_with("_512") ? TWC_HMAC_2012_512 : TWC_HMAC_2012_256;
    const Bytes data = field(vector, "data"), label = field(vector, "label"),
                seed = field(vector, "seed");
    const binstr_t s = view(data);
    out.assign(length, 0);
    if (name.starts_with("PRF_TLS"))
        return twcPRFTLS(key, label.data(), label.size(), seed.data(), seed.size(), hmac, length,
                         out.data());
    if (name.starts_with("PRF_IPSEC_PRFPLUS"))
        return twcPRFIPsecPrfPlus(key, &s, hmac, length, out.data());
    if (name.starts_with("PRF_IPSEC_KEYMAT"))
        return twcPRFIPsecKeyMat(key, &s, hmac, length, out.data());
    // An unknown name throws, so a new kind of vector cannot slip through untested.
    throw std::runtime_error(name);
}

TEST(Hmac, PublishedValuesWholeAndInPieces) {
    EXPECT_EQ(twc::hmac94_self_test(), TWC_STATUS_OK);
    EXPECT_EQ(twc::hmac2012_self_test(), TWC_STATUS_OK);
    // Pairs the constant for the stepwise interface with the one-call function that must give the
    // same value.
    const std::map<std::string, std::pair<std::uint32_t, decltype(&twcGostHmac94)>> functions = {
        {"HMAC_GOSTR3411_94", {TWC_HMAC_94, twcGostHmac94}},
        {"HMAC_GOSTR3411_2012_256", {TWC_HMAC_2012_256, twcGostHmac2012_256}},
        {"HMAC_GOSTR3411_2012_512", {TWC_HMAC_2012_512, twcGostHmac2012_512}}};
    for (const auto& vector : load("hmac-kdf")) {
        const auto function = functions.find(vector["function"]);
        // The file also holds the derivation vectors, which the Prf test handles.
        if (function == functions.end()) continue;
        SCOPED_TRACE(vector["source"]);
        const auto [hmac, one_call] = function->second;
        const Bytes key = field(vector, "key"), data = field(vector, "data"),
                    expected = field(vector, "output");
        const binstr_t k = view(key), message = view(data);
        Bytes out(expected.size());
        EXPECT_EQ(one_call(out.data(), &k, &message), TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(expected));

        twcHMACCtx_t context;
        ASSERT_EQ(twcHMACInit(&context, &k, hmac), TWC_STATUS_OK);
        // One byte per update makes every block fill up gradually, the hardest case for the
        // buffering.
        for (const auto& byte : data) {
            const binstr_t piece = view(std::span(&byte, 1));
            EXPECT_EQ(twcHMACUpdate(&context, &piece), TWC_STATUS_OK);
        }
        // Cleared so that the result of the one-call function cannot pass for that of the stepwise
        // one.
        out.assign(out.size(), 0);
        EXPECT_EQ(twcHMACFinalize(&context, out.data()), TWC_STATUS_OK);
        EXPECT_EQ(hex(out), hex(expected));
    }
}

// A key of more than a block stands for its hash; a block itself is taken as it is.
TEST(Hmac, LongKeysAreHashed) {
    const Bytes key(65, 'k'), message(100, 'm');
    const binstr_t data = view(message);
    // The lengths lie on both sides of the two block sizes, 32 bytes for the 1994 hash and 64 for
    // the 2012 one.
    for (const std::size_t length : {32, 33, 64, 65}) {
        SCOPED_TRACE(length);
        const binstr_t whole = view(std::span(key).first(length));
        Bytes hashed(64), expected(64), actual(64);

        twcGostHash2012Ctx_t hash;
        twcGostHash2012Init(&hash, 256);
        twcGostHash2012Update(&hash, key.data(), length);
        twcGostHash2012Finalize(&hash, hashed.data());
        binstr_t shortened = view(std::span(hashed).first(32));
        twcGostHmac2012_256(expected.data(), &shortened, &data);
        twcGostHmac2012_256(actual.data(), &whole, &data);
        // The values must agree only when the key was hashed first. That holds for 65 bytes; at
        // 32, 33 and 64 the key is used directly, so agreement there would be just as wrong.
        EXPECT_EQ(actual == expected, length > 64);

        twcGostHash94Ctx_t hash94;
        twcGostHash94Init(&hash94, TWC_SBOX_GOSTR3411_94_CRYPTOPRO, nullptr);
        twcGostHash94Update(&hash94, key.data(), length);
        // Overwrites the bytes that shortened points to, so the same view now stands for the 1994
        // hash of the key.
        twcGostHash94Finalize(&hash94, hashed.data());
        twcGostHmac94(expected.data(), &shortened, &data);
        twcGostHmac94(actual.data(), &whole, &data);
        // The smaller block moves the limit: 32 bytes are used as they are, while 33, 64 and 65
        // are hashed.
        EXPECT_EQ(actual == expected, length > 32);
    }
}

TEST(Hmac, RefusesWhatItCannotDo) {
    twcHMACCtx_t context{};
    const Bytes key(32);
    const binstr_t k = view(key);
    std::uint8_t out[64];
    // A plain hash constant is no HMAC, and after this failed start the context refuses data.
    EXPECT_EQ(twcHMACInit(&context, &k, TWC_HASH_2012_256), TWC_STATUS_BAD_FORMAT);
    EXPECT_EQ(twcHMACUpdate(&context, &k), TWC_STATUS_BAD_ARGUMENT);
    ASSERT_EQ(twcHMACInit(&context, &k, TWC_HMAC_2012_256), TWC_STATUS_OK);
    // Null arguments are refused without harm to the context, since finalizing it below still
    // succeeds.
    EXPECT_EQ(twcHMACUpdate(&context, nullptr), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcHMACFinalize(&context, nullptr), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcHMACFinalize(&context, out), TWC_STATUS_OK);
    EXPECT_EQ(twcHMACFinalize(&context, out), TWC_STATUS_BAD_ARGUMENT);
    // Looks at the raw bytes of the context: finalizing must wipe all of it, so that nothing
    // derived from the key stays in memory.
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(&context);
    EXPECT_TRUE(std::all_of(bytes, bytes + sizeof context, [](auto byte) { return byte == 0; }));
}

TEST(Prf, PublishedOutputAtEveryLengthAndMask) {
    EXPECT_EQ(twc::prf_self_test(), TWC_STATUS_OK);
    for (const auto& vector : load("hmac-kdf")) {
        if (!vector["function"].get<std::string>().starts_with("PRF")) continue;
        SCOPED_TRACE(vector["source"]);
        const Bytes secret = field(vector, "key"), expected = field(vector, "output");
        // The mask is as long as the key, and the output must not depend on how the key is masked.
        for (const auto mode : {TWC_MASK_NONE, TWC_MASK_XOR, TWC_MASK_ADD}) {
            Key key(secret, mode, Bytes(secret.size(), 0xA7));
            // A shorter output must be the beginning of the longer one. The steps of 13 give 1,
            // 14, 27, 40 and so on, which mostly end inside a hash value, where the last one has
            // to be cut.
            for (std::size_t length = 1; length <= expected.size(); length += 13) {
                Bytes out;
                ASSERT_EQ(derive(vector, key, length, out), TWC_STATUS_OK);
                EXPECT_EQ(hex(out), hex(std::span(expected).first(length)));
            }
        }
    }
}

TEST(Prf, RefusesMissingArgumentsAndOtherHashes) {
    Key key(Bytes(32));
    const Bytes data(16);
    const binstr_t s = view(data), empty{};
    std::uint8_t out[32];
    // The pointers stay valid throughout and only the lengths vary, so a refusal comes from the
    // length of 0 and not from a null pointer.
    const auto tls = [&](std::uint64_t label, std::uint64_t seed, std::uint32_t hmac,
                         std::uint64_t length) {
        return twcPRFTLS(key, data.data(), label, data.data(), seed, hmac, length, out);
    };
    EXPECT_EQ(tls(0, 1, TWC_HMAC_2012_256, 32), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(tls(1, 0, TWC_HMAC_2012_256, 32), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(tls(1, 1, TWC_HMAC_2012_256, 0), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(tls(1, 1, TWC_HMAC_94, 32), TWC_STATUS_BAD_FORMAT);
    // Both IPsec functions share a signature and must refuse an empty seed, a missing key and the
    // 1994 HMAC alike.
    for (const auto prf : {twcPRFIPsecKeyMat, twcPRFIPsecPrfPlus}) {
        EXPECT_EQ(prf(key, &empty, TWC_HMAC_2012_256, 32, out), TWC_STATUS_BAD_ARGUMENT);
        EXPECT_EQ(prf(nullptr, &s, TWC_HMAC_2012_256, 32, out), TWC_STATUS_BAD_ARGUMENT);
        EXPECT_EQ(prf(key, &s, TWC_HMAC_94, 32, out), TWC_STATUS_BAD_FORMAT);
    }
}

}  // namespace
