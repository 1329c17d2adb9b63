/*
 * Extracts certificates from PKCS #7 bundles, some made by OpenSSL and some put together by hand.
 * Chain does the work in its constructor: it reads a bundle, takes the certificates out and notes
 * the last value of each subject, so that a test needs to compare only a status and a list of
 * names. A failure at either step must leave that list empty.
 */
#include "gostcrypt/tests/records.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using namespace der;
using namespace kvr::literals;
using namespace records;

namespace {

/// Extracts the certificates of a bundle; `subjects` holds the last value of each subject.
struct Chain : twcX509CertChain_t {
    explicit Chain(const Bytes& der) {
        const Bundle bundle(der);
        // An error in reading the bundle comes first and keeps the extraction from running.
        status = bundle.status ? bundle.status : twcPKCS7ExtractCertChain(&bundle, this);
        // Without an extraction nothing has set the chain up, and both the walk below and the
        // destructor need a valid one.
        if (bundle.status) twcX509CertChainInit(this);
        twcX509CertChainForEach(
            this,
            [](twcX509Cert_st* cert, void* subjects) {
                // Keeps what follows the last equals sign, so a name that ends in
                // "id-at-commonName=A" gives "A". Without such a sign rfind gives npos, which
                // wraps to 0 when 1 is added, and the whole text stays.
                const std::string name = text(cert->subject);
                static_cast<std::vector<std::string>*>(subjects)->push_back(
                    name.substr(name.rfind('=') + 1));
                // Zero lets the walk go on to the next certificate.
                return 0;
            },
            &subjects);
    }
    Chain(const Chain&) = delete;
    Chain& operator=(const Chain&) = delete;
    ~Chain() { twcX509CertChainFree(this); }
    twcStatus_t status;
    std::vector<std::string> subjects;
};

using Subjects = std::vector<std::string>;
const auto folder = testbed::certificates("2012-256");

TEST(PKCS7, GivesItsCertificatesInOrder) {
    const Chain server(testbed::read(folder / "server.p7b"));
    EXPECT_EQ(server.status, TWC_STATUS_OK);
    EXPECT_EQ(server.subjects, Subjects({"gateway.test", "Промежуточный", "Корневой"}));
    // The user's name has an attribute that the library does not know.
    EXPECT_EQ(Chain(testbed::read(folder / "user.p7b")).subjects,
              Subjects({"7700000000", "Корневой"}));
}

TEST(PKCS7, FindsCertificatesInSignedAndNestedContent) {
    // Signs a bundle as the content of another message, with the content kept inside. The root
    // certificate comes from the inner bundle and the user's from the outer signature; the inner
    // one is expected first.
    const std::string make =
        "cd " + folder.string() +
        " && openssl cms -sign -binary -nodetach -signer user.pem -inkey user.key -outform DER"
        " -econtent_type 1.2.840.113549.1.9.16.1.6 -in root.p7b -out nested.p7b";
    testbed::run(make);
    const Chain nested(testbed::read(folder / "nested.p7b"));
    EXPECT_EQ(nested.status, TWC_STATUS_OK);
    EXPECT_EQ(nested.subjects, Subjects({"Корневой", "7700000000"}));
}

// ---- bundles made by hand

Bytes content(const std::string& oid, const Bytes& value) {
    return sequence(vectors::bytes(oid), element(0xA0, value));
}

Bytes signedData(const Bytes& certificates) {
    // The sets of digests and of signers stay empty and the inner content has no data, so only the
    // certificates can influence the result.
    const Bytes data = sequence("06092a864886f70d010701"_hex), none = element(0x31);
    return content("06092a864886f70d010702",
                   sequence("020101"_hex, none, data, element(0xA0, certificates), none));
}

TEST(PKCS7, TakesOnlyCertificatesItCanRead) {
    // The bad certificate has an empty issuer. The other has a different tag, so it can be skipped
    // as a format of its own rather than read and refused.
    const Bytes good = certificate({}), bad = certificate({.issuer = sequence()});
    const Bytes other = element(0xA3, "06032a0304"_hex, good);
    const struct {
        const char* what;
        Bytes der;
        twcStatus_t status;
        std::size_t count;
    } cases[] = {
        {"plain data", content("06092a864886f70d010701", element(0x04, good)), TWC_STATUS_OK, 0},
        {"two certificates", signedData(join({good, good})), TWC_STATUS_OK, 2},
        {"another format", signedData(join({good, other})), TWC_STATUS_OK, 1},
        {"a bad one", signedData(join({good, bad, good})), TWC_STATUS_SHORT_INPUT, 0},
        {"a lone certificate", good, TWC_STATUS_FAILED, 0},
    };
    for (const auto& [what, der, status, count] : cases) {
        const Chain chain(der);
        EXPECT_EQ(chain.status, status) << what;
        EXPECT_EQ(chain.subjects.size(), count) << what;
    }
}

TEST(PKCS7, SurvivesDamage) {
    damage(testbed::read(folder / "user.p7b"), [](const Bytes& der) {
        const Chain chain(der);
        // Damaged input may still be read, but a failure must not come with part of the
        // certificates.
        EXPECT_TRUE(!chain.status || chain.subjects.empty());
    });
}

}  // namespace
