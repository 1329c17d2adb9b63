#include "k3crypto/auth/certchain.h"

#include <fstream>

#include "k3crypto/tests/started.h"
#include "k3crypto/utils.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using der::element;
using der::sequence;
using testing::HasSubstr;

namespace {

using Bytes = std::vector<unsigned char>;
using Names = std::vector<std::string>;

/// The certificate maker's, and others that only tests need.
class Issued {
public:
    Issued() {
        const std::string server =
            "extendedKeyUsage=serverAuth\nkeyUsage=digitalSignature,keyAgreement";
        issue("forged", "user", server);
        issue("plainAuthority", "root", "basicConstraints=CA:TRUE\nkeyUsage=keyCertSign,cRLSign");
        issue("ofPlainAuthority", "plainAuthority", server);
        issue("criticalAuthority", "root",
              "basicConstraints=critical,CA:TRUE\nkeyUsage=keyEncipherment,keyCertSign,cRLSign");
        issue("ofCriticalAuthority", "criticalAuthority", server);
        issue("webServer", "root",
              "extendedKeyUsage=serverAuth\nkeyUsage=digitalSignature,keyEncipherment");
        issue("selfSigned", "", "extendedKeyUsage=serverAuth\nbasicConstraints=critical,CA:TRUE");
        issue("expiredRoot", "", "basicConstraints=CA:TRUE", -1);
        std::filesystem::copy(testbed::certificates("2012-256") / "root.cer",
                              folder / "foreign.cer");
    }

    SecContainer file(const std::string& name) const {
        return SecContainer(testbed::read(folder / name));
    }
    const std::filesystem::path folder = testbed::certificates("2001");

private:
    /// Signed with its own key when there is no issuer.
    void issue(const std::string& name, const std::string& issuer, const std::string& extensions,
               int days = 1) {
        std::ofstream(folder / (name + ".ext")) << extensions;
        testbed::run("set -e; cd " + folder.string() + "; name=" + name + " issuer=" + issuer +
                     " days=" + std::to_string(days) + R"(
            openssl req -new -newkey gost2001 -pkeyopt paramset:A -nodes -keyout $name.key \
                -subj /CN=$name -out request
            if [ "$issuer" ]; then signer="-CA $issuer.pem -CAkey $issuer.key -CAcreateserial"
            else signer="-signkey $name.key"; fi
            openssl x509 -req -in request $signer -days $days -extfile $name.ext -out $name.pem
            openssl x509 -in $name.pem -outform DER -out $name.cer)");
    }
};

class CertChainTest : public Started {
protected:
    static SecContainer bundle(const Names& names) {
        Bytes certs;
        for (const auto& name : names)
            certs = der::join({certs, testbed::read(issued.folder / (name + ".cer"))});
        const Bytes none = element(0x31), data = sequence(vectors::bytes("06092a864886f70d010701"));
        return SecContainer(sequence(
            vectors::bytes("06092a864886f70d010702"),
            element(0xA0, sequence(Bytes{2, 1, 1}, none, data, element(0xA0, certs), none))));
    }

    static const Issued issued;
};
const Issued CertChainTest::issued;

TEST_F(CertChainTest, LeadsFromTheGatewayToTheTrustedRoot) {
    const CRL revoked(issued.file("intermediate.crl")), nobody(issued.file("root.crl")),
        unreadable(SecContainer{});
    using enum ChainStatus;
    const struct {
        Names sent, trusted;
        const CRL* crl;
        ChainStatus status;
    } cases[] = {
        {{"server", "intermediate", "root"}, {"root"}, nullptr, Ok},
        {{"root", "intermediate", "server"}, {"foreign", "root"}, &revoked, Ok},
        {{"selfSigned"}, {"selfSigned"}, nullptr, Ok},
        {{"ofCriticalAuthority", "criticalAuthority", "root"}, {"root"}, nullptr, Ok},
        // a root of its own, and none that is trusted
        {{"server", "intermediate", "root"}, {"foreign"}, nullptr, RootCertError},
        {{"server", "intermediate", "root"}, {"intermediate"}, nullptr, RootCertError},
        {{"selfSigned"}, {"root"}, nullptr, RootCertError},
        // revocations
        {{"revoked", "intermediate", "root"}, {"root"}, &revoked, CertRevoked},
        {{"revoked", "intermediate", "root"}, {"root"}, &nobody, Ok},
        {{"server", "intermediate", "root"}, {"root", "revoked"}, &revoked, CertRevoked},
        {{"server", "intermediate", "root"}, {"root"}, &unreadable, ServerCertError},
        // issuers that may not be any
        {{"forged", "user", "root"}, {"root"}, nullptr, CertChainVerifyError},
        {{"ofPlainAuthority", "plainAuthority", "root"}, {"root"}, nullptr, CertChainVerifyError},
        // gateways that are none
        {{"expired", "intermediate", "root"}, {"root"}, nullptr, ServerCertError},
        {{"webServer", "root"}, {"root"}, nullptr, ServerCertError},
        {{"user", "root"}, {"root"}, nullptr, ServerCertError},
        {{"server", "revoked", "intermediate", "root"}, {"root"}, nullptr, ServerCertError},
        // parts that are missing
        {{"server", "intermediate"}, {"root"}, nullptr, NoRootCert},
        {{"server", "root"}, {"root"}, nullptr, NoRootCert},
        {{}, {"root"}, nullptr, ServerCertError},
        {{"server", "intermediate", "root"}, {}, nullptr, ServerCertError},
    };
    for (const auto& [sent, trusted, crl, status] : cases)
        EXPECT_EQ(CertChain(bundle(sent)).Verify(CertChain(bundle(trusted)), crl), status)
            << testing::PrintToString(sent) << " " << testing::PrintToString(trusted);
}

TEST_F(CertChainTest, NoChangedByteMakesItAnotherGateway) {
    const CertChain root(bundle({"root"}));
    const auto sent = bundle({"server", "intermediate", "root"});
    const auto key = [](const CertChain& chain) {
        std::array<unsigned char, 64> key;
        chain.getServerCert()->public_key(key.data());
        return key;
    };
    der::damage({sent.data(), sent.data() + sent.size()}, [&](const Bytes& bytes) {
        const CertChain chain{SecContainer(bytes)};
        const bool accepted = chain.Verify(root, nullptr) == ChainStatus::Ok;
        EXPECT_TRUE(!accepted || key(chain) == key(CertChain(sent)));
    });
}

// ---- the engine's questions, answered with numbers of their own

using enum K3Proto::VerifyCertResult;
using K3Proto::VerifyCertResult;

std::string text(const SecContainer& bytes) {
    return {bytes.data(), bytes.data() + bytes.size()};
}

TEST_F(CertChainTest, TheFirstRootThatAcceptsAGatewayDecides) {
    const auto root = text(bundle({"root"})), foreign = text(bundle({"foreign"}));
    const auto crl = text(issued.file("intermediate.crl"));
    const struct {
        std::string gateway;
        std::vector<std::string> roots;
        std::string crl;
        VerifyCertResult result;
    } cases[] = {
        {"server", {root}, "", Verified},
        {"server", {root, foreign}, crl, Verified},
        {"server", {foreign, "", root}, crl, Verified},
        {"server", {foreign, ""}, crl, InvalidChain},
        {"server", {}, crl, Undecided},
        {"server", {root}, "unreadable", InvalidChain},
        {"revoked", {root, foreign}, crl, Revoked},
    };
    for (const auto& [gateway, roots, crl, result] : cases) {
        const auto chain = text(bundle({gateway, "intermediate", "root"}));
        EXPECT_EQ(Utils().verifyServerChain(chain, roots, crl), result) << gateway;
    }
    EXPECT_EQ(Utils().verifyServerChain("unreadable", {root}, ""), NoTrust);
}

TEST_F(CertChainTest, CertificatesOneByOneNeedTheTrustedRootToo) {
    const struct {
        Names sent, trusted;
        VerifyCertResult result;
    } cases[] = {
        {{"server", "intermediate"}, {"root"}, Verified},
        {{"server", "intermediate", "root"}, {"root"}, Verified},
        {{"webServer"}, {"root"}, Verified},
        {{"selfSigned"}, {"selfSigned"}, Verified},
        {{"server", "intermediate", "root"}, {"foreign"}, InvalidChain},
        {{"selfSigned"}, {"root"}, InvalidChain},
        {{"forged", "user"}, {"root"}, InvalidChain},
        {{"expired", "intermediate"}, {"root"}, Expired},
        {{"intermediate"}, {"root"}, InvalidChain},
        {{}, {"root"}, InvalidChain},
        {{"server", "intermediate"}, {"intermediate"}, InvalidChain},
    };
    for (const auto& [sent, trusted, result] : cases) {
        std::vector<std::string> certs;
        for (const auto& name : sent) certs.push_back(text(issued.file(name + ".cer")));
        EXPECT_EQ(Utils().verifyBinaryChain(text(bundle(trusted)), certs), result)
            << testing::PrintToString(sent) << " " << testing::PrintToString(trusted);
    }
}

TEST_F(CertChainTest, AuthoritiesAndUsersAreCheckedOnTheirOwn) {
    const auto crl = text(issued.file("intermediate.crl"));
    const auto authority = [](const Names& names, const std::string& crl) {
        return Utils().verifyPkcs7CaCert(text(bundle(names)), crl);
    };
    EXPECT_EQ(authority({"intermediate", "root"}, ""), Verified);
    EXPECT_EQ(authority({"root"}, crl), Verified);
    EXPECT_EQ(authority({"root", "revoked"}, crl), Revoked);
    EXPECT_EQ(authority({"root"}, "unreadable"), InvalidChain);
    EXPECT_EQ(authority({"intermediate"}, ""), InvalidChain);
    EXPECT_EQ(authority({"expiredRoot"}, ""), Expired);

    const auto user = [](const std::string& name, const std::vector<Names>& roots) {
        std::vector<std::string> bundles;
        for (const auto& names : roots) bundles.push_back(text(bundle(names)));
        return Utils().verifyUserCertOnRootCert(text(issued.file(name + ".cer")), bundles);
    };
    EXPECT_EQ(user("user", {{"foreign"}, {"root"}}), Verified);
    EXPECT_EQ(user("user", {{"foreign"}, {"root", "intermediate"}}), NoTrust);
    EXPECT_EQ(user("server", {{"intermediate"}}), NoTrust);
    EXPECT_EQ(user("expired", {{"intermediate"}}), Expired);
    EXPECT_EQ(Utils().verifyUserCertOnRootCert("unreadable", {}), InvalidCert);
}

TEST_F(CertChainTest, RequestAndCertificateHaveTheSameKey) {
    const auto key = Utils().getPublicKeyFromCert(text(issued.file("user.cer")));
    EXPECT_EQ(key.size(), 64u);
    EXPECT_EQ(Utils().getPublicKeyFromReq(text(issued.file("user.csr"))), key);
    EXPECT_EQ(Utils().getPublicKeyFromReq("unreadable"), "");
    EXPECT_EQ(Utils().getPublicKeyFromCert("unreadable"), "");
}

}  // namespace
