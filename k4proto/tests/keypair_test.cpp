/*
 * Compares key pairs, the texts of a request's properties and the reading of PKCS #10 requests
 * with what openssl gives for the same input. The tests on the Logged fixture also collect the
 * library's log lines, so a refusal is checked by its message as well as by its result. Two
 * readers are run on the same requests, one for the key information and one for the printed form.
 * They must agree on the public key, and after a failure they must leave it empty.
 */
#include "k4proto/keys/keypair.h"

#include <algorithm>

#include "common/hex.h"
#include "k4proto/tests/logged.h"
#include "testbed/certificates/openssl.h"

using namespace crypto;
using namespace kvr::literals;
using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

using KeyPair = Logged;

TEST_F(KeyPair, PublicKeysAreOpenssls) {
    // As "openssl pkey -text" shows them, which writes numbers from the other end.
    auto secret = "c7896073495bcf7bc7142f871669929b5c35e3c6ae6e71b64f1161c1df9adce8"_hex;
    auto expected =
        "812cc4dbfe04a38fa5008fab699550e58d1f53813758faf3b43921b6c5fe294d"
        "2789cc988c7a4c00df7330b18ed93dc3c08c89dd5ce9bb64bc37c33b2395482a"_hex;
    std::ranges::reverse(secret);
    // Reversing all 64 bytes also swaps the two halves: the second line of the text becomes the
    // first 32 bytes of the key.
    std::ranges::reverse(expected);
    K4FixedSecContainer<64> key;
    ASSERT_TRUE(generateKeyPair(K4MaskedSecContainer<32>(secret), key));
    EXPECT_EQ(key, K4FixedSecContainer<64>(expected));

    // A secret of nothing but zeros is refused. The single log line below also shows that the
    // successful call before it logged nothing.
    EXPECT_FALSE(generateKeyPair(K4MaskedSecContainer<32>(std::array<unsigned char, 32>{}), key));
    EXPECT_THAT(lines, ElementsAre("generateKeyPair sign2012_generate_pair ret 3 "));
}

TEST(RequestInfo, ListsUsagesAndPolicies) {
    pcks10Info info;
    // A new info has all nine usages set.
    EXPECT_EQ(info.getKeyUsageStr(),
              "encipherOnly,cRLSign,keyCertSign,keyAgreement,dataEncipherment,keyEncipherment,"
              "nonRepudiation,digitalSignature,decipherOnly");
    // Names are listed from the lowest bit up: 0x00C0 is 0x40, nonRepudiation, and 0x80,
    // digitalSignature. In 0x8001 the lowest bit gives encipherOnly and the highest decipherOnly.
    for (const auto& [bits, text] :
         {std::pair(0x00C0, "nonRepudiation,digitalSignature"),
          std::pair(0x8001, "encipherOnly,decipherOnly"), std::pair(0, "")}) {
        info.keyUsage = static_cast<std::uint16_t>(bits);
        EXPECT_EQ(info.getKeyUsageStr(), text);
    }
    // A class brings the policies of the lower ones with it, and the list ends at six: class 1
    // gives 1.2.643.100.113.1 alone, class 9 gives .1 to .6.
    for (const auto& [sign_class, policies] : {std::pair(0, 0), std::pair(1, 1), std::pair(9, 6)}) {
        info.signToolClass = static_cast<std::uint8_t>(sign_class);
        std::string expected;
        for (int n = 1; n <= policies; ++n)
            expected += (n > 1 ? "," : "") + ("1.2.643.100.113." + std::to_string(n));
        EXPECT_EQ(info.getCertificatePoliciesStr(), expected);
    }
}

using Request = Logged;

TEST_F(Request, IsReadForItsPrintedForm) {
    const auto file = testbed::certificates("2012-256") / "user.csr";
    const auto der = testbed::read(file);
    pkcs10PrintableFormInfo form;
    ASSERT_TRUE(getPkcs10PrintableFormInfo(der, form));
    const auto text = [](const auto& bytes) { return std::string(bytes.begin(), bytes.end()); };
    EXPECT_EQ(text(form.keyAlgorithm), "gost2012_256");
    EXPECT_EQ(text(form.signatureAlgorithm), "id-tc26-signwithdigest-gost3410-2012-256");
    EXPECT_EQ(text(form.hashAlgorithm), "id-tc26-gost3411-12-256");
    // The signature is the last 64 bytes of the request, and the form holds them in reverse order.
    EXPECT_THAT(form.signature, ElementsAreArray(der.rbegin(), der.rbegin() + 64));
    const testbed::TemporaryFolder folder;
    const auto body = (folder.path() / "body").string();
    // The outer sequence has a header of 4 bytes, so offset 4 is where the request info starts.
    // That part is what gets signed, and its hash is what the form shows.
    testbed::run("openssl asn1parse -noout -inform DER -strparse 4 -in " + file.string() +
                 " -out " + body);
    testbed::run("openssl dgst -md_gost12_256 -binary -out " + body + ".hash " + body);
    EXPECT_EQ(form.requestInfoHash, testbed::read(body + ".hash"));

    pcks10Info info;
    ASSERT_TRUE(getPcks10Info(der, info));
    EXPECT_THAT(form.publicKey, ElementsAreArray(info.publicKey.data(), 64));
    // Unlike the signature, the public key stands in the request in the same byte order as in the
    // form.
    EXPECT_NE(std::ranges::search(der, form.publicKey).begin(), der.end());
}

TEST_F(Request, OfAnotherKindOrDamagedChangesNothing) {
    const auto der = testbed::read(testbed::certificates("2012-256") / "user.csr");
    // The requests are an empty one, one that lacks its last byte and an intact one with a 512-bit
    // key. That key takes 128 bytes, twice what info.publicKey has room for.
    const struct {
        std::vector<unsigned char> request;
        const char *keyLine, *formLine;
    } cases[] = {
        {{},
         "getPcks10Info twcPKCS10ParseBinary",
         "getPkcs10PrintableFormInfo: failed to parse a request"},
        {{der.begin(), der.end() - 1},
         "getPcks10Info twcPKCS10ParseBinary",
         "getPkcs10PrintableFormInfo: failed to parse a request"},
        {testbed::read(testbed::certificates("2012-512") / "user.csr"),
         "getPcks10Info: the public key has 128 bytes",
         "getPcks10PrintableFormInfo unsupported key algorithm"},
    };
    for (const auto& [request, keyLine, formLine] : cases) {
        // The fixture lives through all cases, so lines of the previous one have to go.
        lines.clear();
        pcks10Info info;
        EXPECT_FALSE(getPcks10Info(request, info));
        EXPECT_EQ(info.publicKey, K4FixedSecContainer<64>());
        pkcs10PrintableFormInfo form;
        EXPECT_FALSE(getPkcs10PrintableFormInfo(request, form));
        EXPECT_TRUE(form.publicKey.empty() && form.hashAlgorithm.empty());
        // One line from each reader, in the order of the calls.
        EXPECT_THAT(lines, ElementsAre(keyLine, formLine));
    }
}

TEST(AnonymousTls, PasswordIsTheHashOfTheText) {
    EXPECT_THAT(
        getAnonimTlsSeedPass(""),  // of RFC 6986's hash, by "openssl dgst"
        ElementsAreArray("3f539a213e97c802cc229d474c6aa32a825a360b2a933a949fd925208d9ce1bb"_hex));
}

}  // namespace
