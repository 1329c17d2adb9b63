/*
 * Calls the free functions of the services with real certificates from the testbed, then makes a
 * key and a request with the random generator, and last looks at the iOS profiles. The first two
 * groups need the cryptography running, which their fixture starts and ends around each test. The
 * profiles are plain text and do without it.
 */
#include "k3proto/services.h"

#include <gmock/gmock.h>

#include "k3crypto/system.h"
#include "testbed/certificates/openssl.h"

using namespace K3Proto;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

namespace {

class Services : public testing::Test {
protected:
    Services() {
        // The keys are set before initialize().
        System::setSharedKeys(readSharedKeys());
        EXPECT_TRUE(System::initialize());
    }
    ~Services() override { System::deinitialize(); }
};

// Takes the bytes as they are; a string may hold the zeros of binary DER.
std::string file(const std::string& name) {
    const auto bytes = testbed::read(testbed::certificates("2001") / name);
    return {bytes.begin(), bytes.end()};
}

TEST_F(Services, TellCertificatesAndWhomTheyTrust) {
    const std::string user = file("user.cer"), server = file("server.p7b");
    EXPECT_THAT(getX509CertDescription(user.data(), user.size(), false), HasSubstr("Пользователь"));
    EXPECT_THAT(getPkcs7ChainDescription(server.data(), server.size(), false), SizeIs(3));
    // With true as the last argument a fixed description is expected, even without any data.
    EXPECT_EQ(getX509CertDescription(nullptr, 0, true), "SUBJECT=123 ISSUER=456");
    EXPECT_THAT(getPkcs7ChainDescription(nullptr, 0, true), SizeIs(2));

    std::string name, country, locality, state, organization, unit, description, email;
    unsigned notAfter = 0, notBefore = 0;
    ProtoVersion version;
    // This overload fills one variable for each field and says by its result whether it could.
    EXPECT_TRUE(getX509CertDescription(reinterpret_cast<const unsigned char*>(user.data()),
                                       user.size(), name, country, locality, state, organization,
                                       unit, description, email, &notAfter, &notBefore, &version));
    // One comparison for four fields: the name, "RU", "Test" and the address run together in this
    // order.
    EXPECT_EQ(name + country + organization + email, "ПользовательRUTestuser@gateway.test");
    EXPECT_GT(notAfter, notBefore);
    EXPECT_EQ(version, ProtoVersion::Gost2001);
    EXPECT_THAT(getPublicKeyFromCert(user), SizeIs(64));

    const std::string root = file("root.p7b");
    // The same trust is tested from several sides: a whole chain on its root, the root by itself,
    // a user on the root, and a chain given as single certificates.
    EXPECT_EQ(verifyServerChain(server, {root}, ""), VerifyCertResult::Verified);
    EXPECT_EQ(verifyPkcs7CaCert(root, ""), VerifyCertResult::Verified);
    EXPECT_EQ(verifyUserCertOnRootCert(user, {root}), VerifyCertResult::Verified);
    EXPECT_EQ(verifyBinaryChain(root, {file("server.cer"), file("intermediate.cer")}),
              VerifyCertResult::Verified);
}

TEST_F(Services, MakeKeysWithTheRandomGeneratorOfTheProcess) {
    // Holds only if no earlier test left the generator seeded.
    EXPECT_FALSE(Random::isReady());
    EXPECT_EQ(Random::getSeedSize(), 40);
    std::string seed;
    // The seed has just the 40 bytes that getSeedSize() asks for. What comes back through the
    // second argument goes into the request below.
    EXPECT_TRUE(Random::setCustomSeed(std::string(40, 's').data(), &seed));
    EXPECT_TRUE(Random::isReady());

    // Keeps the request of a success. After an error it stays empty, and the check of the key size
    // is there to notice.
    struct : CertRequest::Observer {
        void onCertReqGenError(Error) override {}
        void onCertReqGenSuccess(const std::string& made, const std::string&,
                                 const CertRequest::PrintableFormInfo&) override {
            request = made;
        }
        std::string request;
    } observer;
    CertRequest::Info info;
    info.commonName = "Ivan";
    info.password = "secret";
    info.seed = seed;
    generateCertRequest(observer, info);
    EXPECT_THAT(getPublicKeyFromReq(observer.request), SizeIs(64));

    Random::revokeAllEntropy();
    EXPECT_FALSE(Random::isReady());
}

TEST(IosProfile, ConnectsAlwaysOrWhenNeeded) {
    const std::string strict = obtainOvpnIosProfile(true), normal = obtainOvpnIosProfile(false);
    EXPECT_THAT(strict, HasSubstr("<string>Cellular</string>"));
    EXPECT_THAT(normal, HasSubstr("<key>RequiredURLStringProbe</key>"));
    // A "%s" left in the text would be a placeholder that nobody filled in.
    for (const auto& profile : {strict, normal}) EXPECT_THAT(profile, Not(HasSubstr("%s")));
}

}  // namespace
