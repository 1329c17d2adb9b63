#include "k3crypto/core/certrequest.h"

#include <fstream>

#include "k3crypto/core/signature.h"
#include "k3crypto/tests/started.h"
#include "testbed/certificates/openssl.h"

using namespace std::literals;
using testing::HasSubstr;

namespace {

using Form = K3Proto::CertRequest::PrintableFormInfo;

class CertRequestTest : public Started {
protected:
    CertRequestTest() {
        EXPECT_TRUE(
            Crypto::create_sig_context()->generate_key_pair(public_key.data(), private_key.data()));
    }
    std::string make(int algorithm, Form& form) {
        return Crypto::make_cert_request(subject, algorithm, public_key.data(), private_key.data(),
                                         form);
    }
    template <class Bytes>
    std::string file(const std::string& name, const Bytes& bytes) {
        const auto path = folder.path() / name;
        std::ofstream(path) << std::string(bytes.begin(), bytes.end());
        return path;
    }

    const std::map<unsigned, std::string> subject = {
        {0, "user@gateway.test"}, {3, "Имя\0!"s}, {6, "RU"}, {7, ""}, {10, "Test"},
        {99, "unknown"}};
    const std::array<unsigned char, 32> private_key = counting<32>(1);
    std::array<unsigned char, 64> public_key;
    const testbed::TemporaryFolder folder;
};

std::string text(const Form::Bytes& bytes) {
    return {bytes.begin(), bytes.end()};
}

TEST_F(CertRequestTest, OpensslAcceptsItsRequests) {
    Form form;
    const std::string request = file("request", make(3, form)), key = folder.path() / "key";
    const auto said = testbed::run(
        "openssl req -verify -inform DER -text -nameopt RFC2253,-esc_msb"
        " -in " +
        request +
        " && openssl req -inform DER -noout -pubkey"
        " -in " +
        request + " >" + key);
    EXPECT_THAT(said, HasSubstr("verify OK"));
    EXPECT_THAT(said, HasSubstr("O=Test,L=,C=RU,CN=Имя,emailAddress=user@gateway.test\n"));
    EXPECT_THAT(said,
                HasSubstr("Digital Signature, Non Repudiation, Key Encipherment, Key Agreement"));
    EXPECT_THAT(said, HasSubstr("TLS Web Client Authentication, E-mail Protection"));

    // It does not know the system's own identifiers, but their signatures are the same.
    const struct {
        int algorithm;
        std::string key, signature, hash, digest;
    } kinds[] = {
        {1, "id-twcsp-gost3410-2001-key", "id-twcsp-gost3410-2001",
         "id-GostR3411-94-CryptoProParamSet", "md_gost94"},
        {2, "id-twcsp-gost3410-2012-key", "id-twcsp-gost3410-2012", "id-tc26-gost3411-12-256",
         "md_gost12_256"},
        {3, "id-GostR3410-2001", "id-GostR3411-94-with-GostR3410-2001",
         "id-GostR3411-94-CryptoProParamSet", "md_gost94"},
    };
    for (const auto& kind : kinds) {
        const auto der = make(kind.algorithm, form);
        EXPECT_EQ(form.publicKey, Form::Bytes(public_key.begin(), public_key.end()));
        EXPECT_EQ(text(form.keyAlgorithm), kind.key);
        EXPECT_EQ(text(form.signatureAlgorithm), kind.signature);
        EXPECT_EQ(text(form.hashAlgorithm), kind.hash);

        // The signed part lies between 4 octets of the outer header and the algorithm.
        const auto length =
            4 + (static_cast<unsigned char>(der[6]) << 8 | static_cast<unsigned char>(der[7]));
        const auto body = file("body", der.substr(4, length));
        const auto digest = testbed::run("openssl dgst -binary -" + kind.digest + " " + body);
        EXPECT_EQ(text(form.digest), digest);
        const Form::Bytes signature(form.signature.rbegin(), form.signature.rend());
        EXPECT_TRUE(der.ends_with(text(signature)));
        EXPECT_THAT(
            testbed::run("openssl pkeyutl -verify -pubin -inkey " + key + " -in " +
                         file("digest", digest) + " -sigfile " + file("signature", signature)),
            HasSubstr("Signature Verified Successfully"));
    }
}

TEST_F(CertRequestTest, NoTwoSignaturesShareTheirSecretNumber) {
    Form first, second;
    EXPECT_NE(make(2, first), make(2, second));
    EXPECT_EQ(first.digest, second.digest);
    // Half of the signature depends on that number alone.
    EXPECT_FALSE(std::equal(first.signature.begin(), first.signature.begin() + 32,
                            second.signature.begin()));
    EXPECT_DEATH(make(4, first), "algorithm");
}

}  // namespace
