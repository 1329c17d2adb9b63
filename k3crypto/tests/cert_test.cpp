#include "k3crypto/auth/cert.h"

#include <fstream>

#include "k3crypto/auth/certchain.h"
#include "k3crypto/core/certrequest.h"
#include "k3crypto/core/signature.h"
#include "k3crypto/tests/started.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using der::element;
using der::sequence;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

using CertTest = Started;
using Bytes = std::vector<unsigned char>;

const auto folder = testbed::certificates("2001");

SecContainer read(const std::string& name) {
    return SecContainer(testbed::read(folder / name));
}

TEST_F(CertTest, TellsWhatItSays) {
    const Cert user(read("user.cer"));
    ASSERT_TRUE(user.IsValid());
    const auto& said = user.properties();
    EXPECT_EQ(said.subject.commonName, "Пользователь");
    EXPECT_EQ(said.subject.emailAddress, "user@gateway.test");
    EXPECT_EQ(said.subject.localityName, "");
    EXPECT_EQ(said.issuer.commonName, "Корневой");
    EXPECT_EQ(said.issuer.countryName, "RU");
    EXPECT_EQ(said.issuer.organizationName, "Test");
    EXPECT_THAT(testbed::run("date -u -d '" + said.validTo + "' '+notAfter=%b %e %H:%M:%S %Y GMT'"),
                testbed::run("openssl x509 -noout -enddate -in " + (folder / "user.pem").string()));
    EXPECT_EQ(user.getClientVersion(), 3);
    EXPECT_EQ(Bytes(user.der().begin(), user.der().end()), testbed::read(folder / "user.cer"));

    const Cert root(read("root.cer"));
    EXPECT_TRUE(root.isRootCert());
    EXPECT_FALSE(user.isRootCert());
    EXPECT_TRUE(user.verifyOnRootCert(root));
    EXPECT_FALSE(root.verifyOnRootCert(user));
}

TEST_F(CertTest, KnowsItsPrivateKey) {
    const auto key = counting<32>(1);
    std::array<unsigned char, 64> public_key, read_key;
    Crypto::create_sig_context()->generate_key_pair(public_key.data(), key.data());
    K3Proto::CertRequest::PrintableFormInfo form;
    const testbed::TemporaryFolder made;
    std::ofstream(made.path() / "request")
        << Crypto::make_cert_request({{3, "A"}}, 3, public_key.data(), key.data(), form);
    testbed::run("cd " + made.path().string() +
                 " && openssl x509 -req -inform DER -in request -CA " +
                 (folder / "root.pem").string() + " -CAkey " + (folder / "root.key").string() +
                 " -set_serial 1 -outform DER -out cert");
    const Cert cert(SecContainer(testbed::read(made.path() / "cert")));
    EXPECT_EQ(cert.Check(SecContainer(key)), 0);
    EXPECT_TRUE(cert.public_key(read_key.data()));
    EXPECT_EQ(read_key, public_key);

    EXPECT_EQ(cert.Check(SecContainer(counting<32>(2))), -1);
    EXPECT_THAT(lines.back(), HasSubstr("different  public  key"));
    // A key of 128 bytes.
    EXPECT_EQ(Cert(SecContainer(testbed::read(testbed::certificates("2012-512") / "user.cer")))
                  .Check(SecContainer(key)),
              -1);
    EXPECT_THAT(lines.back(), HasSubstr("could not get public key"));
    EXPECT_DEATH(cert.Check(SecContainer(counting<31>(1))), "incorrect key size");
}

TEST_F(CertTest, IsNoneForOtherBytes) {
    for (const char* name : {"user.key", "user.csr", "root.crl"}) {
        const SecContainer bytes = read(name);
        const Cert cert(bytes);
        EXPECT_FALSE(cert.IsValid());
        EXPECT_TRUE(cert.IsExpired());
        EXPECT_EQ(cert.Check(SecContainer(counting<32>(1))), -1);
        EXPECT_TRUE(std::ranges::equal(cert.der(), bytes));  // still to be shown
        EXPECT_DEATH(cert.properties(), "not parsed");
        EXPECT_DEATH(cert.getClientVersion(), "IsValid");
    }
}

// ---- certificates made by hand

Bytes attribute(std::uint8_t number, std::uint8_t type, std::string_view value) {
    return sequence(Bytes{6, 3, 0x55, 4, number}, element(type, value));
}

Bytes rdn(const Bytes& attributes) {
    return element(0x31, attributes);
}

TEST_F(CertTest, NamesShowTheFirstOfEachAttribute) {
    const auto issuer = [](const Bytes& name) {
        return Cert(SecContainer(der::certificate({.issuer = name})));
    };
    const auto name =
        issuer(sequence(rdn(attribute(11, 12, "first")), rdn(attribute(11, 12, "second")),
                        rdn(der::join({attribute(10, 12, "company"), attribute(4, 12, "hidden")})),
                        rdn(attribute(12, 12, "title")), rdn(attribute(5, 19, "12345")),
                        rdn(attribute(3, 30, {"\x04\x2F\0A", 4}))));
    ASSERT_TRUE(name.IsValid());
    const auto& said = name.properties().issuer;
    EXPECT_EQ(said.organizationalUnitName, "first");
    EXPECT_EQ(said.organizationName, "company");
    EXPECT_EQ(said.surname, "");
    EXPECT_EQ(said.other, "title");
    EXPECT_EQ(said.commonName, "ЯA");
    EXPECT_EQ(name.getClientVersion(), -1);

    EXPECT_FALSE(issuer(sequence(rdn(attribute(3, 30, "odd")))).IsValid());
}

TEST_F(CertTest, HoldsFromItsFirstToItsLastSecond) {
    const auto year = [](std::string_view text) {
        return element(text.size() == 2 ? 0x17 : 0x18, std::string(text) + "0101000000Z");
    };
    const Cert longest(
        SecContainer(der::certificate({.notBefore = year("60"), .notAfter = year("2150")})));
    constexpr std::int64_t first = -315619200, last = 5680281600;
    EXPECT_FALSE(longest.IsExpired());
    EXPECT_FALSE(longest.IsExpired(first));
    EXPECT_TRUE(longest.IsExpired(first - 1));
    EXPECT_FALSE(longest.IsExpired(last));
    EXPECT_TRUE(longest.IsExpired(last + 1));
    // An offset takes the hour beyond midnight.
    const Cert offset(SecContainer(
        der::certificate({.notBefore = year("60"),
                          .notAfter = element(0x17, std::string_view("2412312200+0300"))})));
    EXPECT_EQ(offset.properties().validToTime.tm_mday, 1);
    EXPECT_EQ(offset.properties().validTo, "Wed Jan  1 01:00:00 2025");
}

// ---- CRLs and bundles

TEST_F(CertTest, RevocationCountsFromItsDate) {
    const CRL list(read("intermediate.crl"));
    ASSERT_TRUE(list.crlIsValid());
    EXPECT_EQ(list.getIssuer(), "Промежуточный");
    const auto now = std::time(nullptr);
    EXPECT_NEAR(list.getLastUpdate(), now, 600);
    EXPECT_EQ(list.getNextUpdate() - list.getLastUpdate(), 3650 * 86400);

    const Cert revoked(read("revoked.cer"));
    EXPECT_TRUE(list.revokes(revoked));
    EXPECT_FALSE(list.revokes(revoked, now - 60 * 86400));
    EXPECT_FALSE(list.revokes(Cert(read("server.cer"))));
    EXPECT_FALSE(CRL(read("root.crl")).revokes(revoked));

    const Bytes algorithm = sequence(vectors::bytes("06082a8648ce3d040302"));
    const auto shortest = [&](const Bytes& issuer) {
        return CRL(SecContainer(
            sequence(sequence(algorithm, issuer, element(0x17, std::string_view("700102000000Z"))),
                     algorithm, Bytes{3, 2, 0, 0})));
    };
    EXPECT_EQ(shortest(der::name("A")).getLastUpdate(), 86400);
    EXPECT_EQ(shortest(der::name("A")).getNextUpdate(), 0);
    EXPECT_EQ(shortest(sequence(rdn(attribute(10, 12, "company")))).getIssuer(), "");

    const CRL none(read("root.cer"));
    EXPECT_FALSE(none.crlIsValid() || none.revokes(revoked));
    EXPECT_EQ(none.getLastUpdate(), 0);
    EXPECT_EQ(none.getIssuer(), "");
}

TEST_F(CertTest, ChainsKeepTheOrderOfTheirBundle) {
    const CertChain chain(read("server.p7b"));
    std::vector<std::string> names;
    for (const Cert& cert : chain.getChainList())
        names.push_back(cert.properties().subject.commonName);
    EXPECT_EQ(names, std::vector<std::string>({"gateway.test", "Промежуточный", "Корневой"}));
    EXPECT_THAT(CertChain(read("server.cer")).createCertChain(), IsEmpty());
    EXPECT_THAT(lines.back(), HasSubstr("CertChain::LoadCert twcPKCS7ParseBinary error"));
}

TEST_F(CertTest, SurvivesDamage) {
    der::damage(testbed::read(folder / "user.cer"), [](const Bytes& bytes) {
        const Cert cert{SecContainer(bytes)};
        EXPECT_TRUE(cert.IsValid() || std::ranges::equal(cert.der(), bytes));
    });
    const Cert revoked(read("revoked.cer"));
    der::damage(testbed::read(folder / "intermediate.crl"), [&](const Bytes& bytes) {
        const CRL list{SecContainer(bytes)};
        EXPECT_TRUE(list.crlIsValid() || !list.revokes(revoked));
    });
}

}  // namespace
