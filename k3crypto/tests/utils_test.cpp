/*
 * Checks the Utils object that the factory creates against certificates made by openssl, published
 * NTLM values and a text encrypted by libgcrypt. Outputs are often filled with a marker such as
 * "kept" beforehand, which shows whether a call replaces, appends to or leaves alone what the
 * caller had. Log texts are read from the lines that Started collects.
 */
#include "k3crypto/utils.h"

#include "k3crypto/core/crypto.h"
#include "k3crypto/tests/started.h"
#include "testbed/certificates/openssl.h"

using namespace kvr::literals;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

std::string file(const std::string& name, const char* set = "2001") {
    const auto bytes = testbed::read(testbed::certificates(set) / name);
    return {bytes.begin(), bytes.end()};
}

class UtilsTest : public Started {
protected:
    const std::unique_ptr<K3Proto::Utils> utils{K3Proto::CryptoFactory::instance()->createUtils()};
};

TEST_F(UtilsTest, DescribesCertificates) {
    const std::string user = file("user.cer"), bundle = file("server.p7b");
    EXPECT_EQ(utils->getX509CertDescription(user.data(), user.size()),
              "Subject: Пользователь/RU/Test, issuer:  Корневой/RU/Test");
    // The first 100 bytes are a certificate cut short.
    EXPECT_EQ(utils->getX509CertDescription(user.data(), 100), "");
    EXPECT_THAT(lines.back(), HasSubstr("getX509CertDescription: cert not valid"));

    // The order is that of the bundle: gateway, intermediate, root.
    EXPECT_THAT(utils->getPkcs7ChainDescription(bundle.data(), bundle.size()),
                ElementsAre("Subject: gateway.test/RU/Test, issuer:  Промежуточный/RU/Test",
                            "Subject: Промежуточный/RU/Test, issuer:  Корневой/RU/Test",
                            "Subject: Корневой/RU/Test, issuer:  Корневой/RU/Test"));
    // A single certificate is not a PKCS #7 bundle, so the list stays empty.
    EXPECT_THAT(utils->getPkcs7ChainDescription(user.data(), user.size()), IsEmpty());
    EXPECT_THAT(lines.back(), HasSubstr("could not parse pkcs7 chain"));
}

TEST_F(UtilsTest, TellsTheFieldsOfACertificate) {
    std::array<std::string, 8> said;
    unsigned notAfter = 0, notBefore = 0;
    // 7 is no ProtoVersion, so the later comparison proves that the call wrote a value.
    auto version = static_cast<K3Proto::ProtoVersion>(7);
    const auto parse = [&](const std::string& cert, K3Proto::ProtoVersion* wanted) {
        // Names the eight strings in the order of the call's parameters, so `said` can be compared
        // as a whole.
        auto& [name, country, locality, state, organization, unit, description, email] = said;
        return utils->getX509CertDescription(
            reinterpret_cast<const unsigned char*>(cert.data()), cert.size(), name, country,
            locality, state, organization, unit, description, email, &notAfter, &notBefore, wanted);
    };
    EXPECT_TRUE(parse(file("user.cer"), &version));
    EXPECT_THAT(said,
                ElementsAre("Пользователь", "RU", "", "", "Test", "", "", "user@gateway.test"));
    EXPECT_EQ(version, K3Proto::ProtoVersion::Gost2001);
    // openssl prints a line such as "notBefore=...", cut keeps what follows the equals sign, and
    // date turns that into seconds since 1970.
    const auto date = [](const char* which) {
        return std::stoul(testbed::run(
            "date +%s -d \"$(openssl x509 -noout -inform DER -" + std::string(which) + " -in " +
            (testbed::certificates("2001") / "user.cer").string() + " | cut -d= -f2)\""));
    };
    EXPECT_EQ(notBefore, date("startdate"));
    EXPECT_EQ(notAfter, date("enddate"));

    // A kind of key that the older gateways do not know.
    said = {};
    // Without a place for the version, the kind of key does not matter and the call succeeds.
    EXPECT_TRUE(parse(file("user.cer", "2012-256"), nullptr));
    // With one, the same certificate fails, and the version keeps the value from the first parse.
    EXPECT_FALSE(parse(file("user.cer", "2012-256"), &version));
    EXPECT_EQ(said[0], "Пользователь");
    EXPECT_EQ(version, K3Proto::ProtoVersion::Gost2001);

    // Cleared so that empty strings afterwards prove that a failed parse fills in no names.
    said = {};
    EXPECT_FALSE(parse("no certificate", &version));
    EXPECT_THAT(said, testing::Each(IsEmpty()));
}

TEST_F(UtilsTest, SplitsTheRootFromAGatewaysChain) {
    const std::string chain = file("server.p7b"), root = file("root.cer");
    std::string found, hash;
    // The marker shows that the other certificates are appended to the list.
    std::vector<std::string> others{"kept"};
    utils->splitServerChain(chain.data(), chain.size(), found, hash, others);
    EXPECT_EQ(found, root);
    // The hash is the raw 64-byte digest and not its hex form.
    EXPECT_EQ(hash, testbed::run("openssl dgst -binary -md_gost12_512 " +
                                 (testbed::certificates("2001") / "root.cer").string()));
    EXPECT_THAT(others, ElementsAre("kept", file("server.cer"), file("intermediate.cer")));
}

TEST_F(UtilsTest, TellsTheDatesOfCrls) {
    K3Proto::CrlInfo info{1, 2, "kept"};
    // A certificate is not a CRL, and the failure must leave `info` as it was.
    EXPECT_FALSE(utils->getCrlInfo(file("user.cer"), &info));
    EXPECT_EQ(info.issuer, "kept");
    EXPECT_TRUE(utils->getCrlInfo(file("root.crl"), &info));
    EXPECT_EQ(info.issuer, "Корневой");
    // The list is valid for 3650 days of 86400 seconds each.
    EXPECT_EQ(info.nextUpdate - info.lastUpdate, 3650 * 86400);
    // Holds only if the CRL was made within an hour of the test, so the certificate set has to be
    // fresh.
    EXPECT_NEAR(info.lastUpdate, std::time(nullptr), 3600);
}

TEST_F(UtilsTest, AnswersProxies) {
    // MS-NLMP 4.2.2
    auto key = "a4f49c406510bdcab6824ee7c30fd8520000000000"_hex;
    auto challenge = "0123456789abcdef"_hex;
    std::array<unsigned char, 24> response;
    utils->calc_resp(key.data(), challenge.data(), response.data());
    EXPECT_EQ(response, "67c43011f30298a2ad35ece64f16331c44bdbed927841f94"_hex);

    std::string lm = "lm", nt = "nt", first;
    utils->getNTLM2SessionResponse("Password", challenge.data(), challenge.size(), lm, nt);
    first = lm + nt;
    // 24 bytes are appended to the 2 that were there. The LM part is an 8-byte client challenge
    // followed by 16 zeros.
    EXPECT_THAT(lm, SizeIs(26));
    EXPECT_THAT(lm, EndsWith(std::string(16, '\0')));
    EXPECT_THAT(nt, SizeIs(26));
    lm = nt = "";
    // The same password and server challenge must give another answer, because the client
    // challenge is drawn anew.
    utils->getNTLM2SessionResponse("Password", challenge.data(), challenge.size(), lm, nt);
    EXPECT_NE("lm" + lm + "nt" + nt, first);

    // The bits of 01 23 split into 000000, 010010 and 001100, which are the letters A, S and M,
    // and one equals sign pads the group.
    EXPECT_EQ(utils->base64_encode(challenge.data(), 2), "ASM=");
    // Decoding ends at the padding, so the letters after it are dropped.
    EXPECT_EQ(utils->base64_decode("YWI=abc"), "ab");
}

TEST_F(UtilsTest, DecryptsKeysGivenAsText) {
    const auto bytes = counting<32>(0);
    const std::string key = K3CRYPTO::bytesToHexString(bytes.data(), bytes.size());
    // Encrypted by libgcrypt.
    const std::string data = "1a 93 d0 51 ba 65 eb 65 ac f8 25 61 c9 a2 e9 a4";
    std::string out = "kept";
    // 63 characters are fewer than the 64 demanded. 93 characters hold 31 bytes at three
    // characters each, one too few, and spaces add none. The extra 00 makes 17 bytes of data,
    // which do not fill whole blocks.
    for (const auto& [wrong_data, wrong_key] : {
             std::pair(data, key.substr(0, 63)),
             std::pair(data, key.substr(0, 93) + "   "),
             std::pair(data, std::string(95, 'f')),
             std::pair(data + " 00", key),
         }) {
        EXPECT_FALSE(utils->decryptTessilKey(wrong_data, wrong_key, out)) << wrong_key;
        EXPECT_EQ(out, "kept");
    }
    EXPECT_TRUE(utils->decryptTessilKey(data, key, out));
    EXPECT_EQ(out, "sixteen letters!");
    // Empty data is zero whole blocks: the call succeeds and empties `out`.
    EXPECT_TRUE(utils->decryptTessilKey("", key, out));
    EXPECT_EQ(out, "");
}

}  // namespace
