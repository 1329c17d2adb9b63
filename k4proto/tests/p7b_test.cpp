/*
 * Checks that certificate bundles are read from DER, built from a list of certificates, and
 * refused when malformed. Real bundles from the test folder are compared with the single
 * certificate files and with what the openssl program prints. Small structures assembled by hand
 * cover the empty and foreign cases. A load must agree with isValid afterwards, and the captured
 * log lines show whether a failure was reported.
 */
#include "k4proto/certificates/p7b.h"

#include "k4proto/tests/logged.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using der::element;
using der::sequence;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using vectors::Bytes;

namespace {

const auto folder = testbed::certificates("2012-256");

std::vector<char> chars(const Bytes& bytes) {
    return {bytes.begin(), bytes.end()};
}
std::vector<char> file(const std::string& name) {
    return chars(testbed::read(folder / name));
}

const Bytes dataType = vectors::bytes("06092a864886f70d010701");
const Bytes signedType = vectors::bytes("06092a864886f70d010702");
const Bytes signedAndEnvelopedType = vectors::bytes("06092a864886f70d010704");

Bytes signedData(const Bytes& content) {
    // Wraps the content as PKCS #7 does: the type first, then the content under the explicit
    // context tag 0.
    return sequence(signedType, element(0xA0, content));
}

class P7bTest : public Logged {};

TEST_F(P7bTest, KeepsCertificatesInTheirOrder) {
    crypto::p7b parsed;
    ASSERT_TRUE(parsed.load(file("server.p7b")));
    EXPECT_EQ(parsed.getBinary(), file("server.p7b"));
    ASSERT_EQ(parsed.getCerts().size(), 3u);
    EXPECT_EQ(parsed.getCerts().front()->getDer(), file("server.cer"));
    EXPECT_EQ(parsed.getCerts().back()->getDer(), file("root.cer"));
    EXPECT_THAT(lines.front(),
                StartsWith("p7b::load\tIssuer commonName: Промежуточный country: RU"));

    crypto::p7b built;
    auto certificates = parsed.getCerts();
    // Reversing a copy gives an order that differs from the parsed file, so a builder that sorted
    // or reused the old bytes would be noticed.
    certificates.reverse();
    EXPECT_TRUE(built.load(certificates));
    // The lists hold shared pointers, so equality means that the bundle keeps the very same
    // certificate objects in the same order.
    EXPECT_EQ(built.getCerts(), certificates);
    const testbed::TemporaryFolder made;
    // The stream is a temporary: it is flushed and closed at the end of this statement, before
    // openssl opens the file.
    std::ofstream(made.path() / "p7b")
        .write(built.getBinary().data(), static_cast<std::streamsize>(built.getBinary().size()));
    std::string pem;
    for (const auto& certificate : certificates) pem += certificate->getPem();
    // Between certificates openssl also prints subjects and issuers. The sed filter keeps just the
    // PEM blocks, which must then equal the joined getPem texts.
    EXPECT_EQ(testbed::run("openssl pkcs7 -inform DER -print_certs -in " +
                           (made.path() / "p7b").string() + " | sed -n /BEGIN/,/END/p"),
              pem);

    crypto::p7b parsedAgain;
    EXPECT_TRUE(parsedAgain.load(built.getBinary()));
    EXPECT_EQ(parsedAgain.getCerts().size(), 3u);
}

TEST_F(P7bTest, MayBeEmpty) {
    crypto::p7b bundle;
    // The list type is spelled out because load also takes bytes, and empty braces would not say
    // which is meant.
    EXPECT_TRUE(bundle.load(std::list<std::shared_ptr<crypto::x509Cert>>()));
    const Bytes none = element(0xA0), noRevocations = element(0xA1), noSet = element(0x31);
    // In order: version 1, no digest algorithms, an inner data type without content, then empty
    // certificates, revocation lists and signers. The empty parts are written out, not left out.
    EXPECT_EQ(bundle.getBinary(),
              chars(signedData(sequence(Bytes{2, 1, 1}, noSet, sequence(dataType), none,
                                        noRevocations, noSet))));
}

TEST_F(P7bTest, RefusesACertificateThatHasNotLoaded) {
    const auto certificate = std::make_shared<crypto::x509Cert>();
    EXPECT_TRUE(certificate->load(file("root.cer")));
    crypto::p7b bundle;
    // One certificate that was never loaded refuses the whole list, even though a good one stands
    // before it.
    EXPECT_FALSE(bundle.load({certificate, std::make_shared<crypto::x509Cert>()}));
    EXPECT_FALSE(bundle.isValid());
    EXPECT_THAT(lines, ElementsAre("p7b::load failed to load a cert [2]"));
}

TEST_F(P7bTest, ReadsForeignStructures) {
    const Bytes noSet = element(0x31);
    const struct {
        const char* what;
        Bytes der;
        bool loads;
    } cases[] = {
        {"data", sequence(dataType, element(0xA0, element(4, std::string("text")))), true},
        {"data without content", sequence(dataType), true},
        {"no certificates", signedData(sequence(Bytes{2, 1, 1}, noSet, sequence(dataType), noSet)),
         true},
        {"signed data without content", sequence(signedType), false},
        {"signed and enveloped data without content", sequence(signedAndEnvelopedType), false},
        {"a certificate", testbed::read(folder / "root.cer"), false},
        {"PEM", testbed::read(folder / "root.pem"), false},
        {"nothing", {}, false},
    };
    for (const auto& [what, der, loads] : cases) {
        // Each case must see its own log alone: nothing after a success, exactly one line after a
        // failure.
        lines.clear();
        crypto::p7b bundle;
        EXPECT_EQ(bundle.load(chars(der)), loads) << what;
        EXPECT_EQ(bundle.isValid(), loads) << what;
        EXPECT_THAT(bundle.getCerts(), IsEmpty()) << what;
        EXPECT_THAT(lines,
                    testing::Conditional(loads, IsEmpty(), ElementsAre(StartsWith("p7b load "))))
            << what;
    }
}

TEST_F(P7bTest, SurvivesDamage) {
    der::damage(testbed::read(folder / "user.p7b"), [](const Bytes& der) {
        crypto::p7b bundle;
        // Damage may or may not leave a loadable bundle, so no result is fixed. The two answers
        // just have to agree.
        const bool loaded = bundle.load(chars(der));
        EXPECT_EQ(bundle.isValid(), loaded);
    });
}

}  // namespace
