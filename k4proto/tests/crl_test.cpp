/*
 * Checks how revocation lists are read and how they judge certificates. Lists made by openssl are
 * compared with what the openssl command prints, lists built by hand cover dates and issuers that
 * are hard to obtain otherwise, and damaged ones must not cause a crash. Failures are also
 * followed through the log lines that the fixture's base collects.
 */
#include "k4proto/certificates/crl.h"

#include <gmock/gmock.h>

#include <cstring>

#include "k4proto/keys/osslwrap.h"
#include "k4proto/tests/logged.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using crypto::crl_ossl;
using der::element;
using der::sequence;
using vectors::Bytes;

namespace {

crl_ossl parse(const auto& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
// True means that the list does not revoke the certificate. False covers revocation as well as a
// list or certificate that cannot be read, so a caller that gets no clear answer refuses.
bool spares(const crl_ossl& list, const auto& certificate) {
    return list.check(reinterpret_cast<const char*>(certificate.data()), certificate.size());
}

class CrlTest : public Logged {
protected:
    const std::filesystem::path folder = testbed::certificates("2012-256");
};

TEST_F(CrlTest, TellsWhatIsRevoked) {
    const std::string file = (folder / "intermediate.crl").string();
    const auto expectRight = [&](const crl_ossl& list) {
        ASSERT_TRUE(list.isValid());
        for (const char* form : {".cer", ".pem"}) {
            EXPECT_FALSE(spares(list, testbed::read(folder / ("revoked" + std::string(form)))));
            EXPECT_TRUE(spares(list, testbed::read(folder / ("server" + std::string(form)))));
        }
        // The times are printed the way openssl prints them, with %e padding the day by a space,
        // so that the two texts can be compared whole.
        const std::tm last = list.getLastUpdate(), next = list.getNextUpdate();
        char text[128];
        std::strftime(text, sizeof text, "lastUpdate=%b %e %H:%M:%S %Y GMT\n", &last);
        const std::size_t half = std::strlen(text);
        // Starts on the terminating zero of the first line, so that both lines form one string.
        std::strftime(text + half, sizeof text - half, "nextUpdate=%b %e %H:%M:%S %Y GMT\n", &next);
        EXPECT_EQ(text, testbed::run("openssl crl -noout -lastupdate -nextupdate -inform DER -in " +
                                     file));
    };
    expectRight(parse(testbed::read(file)));
    // Without -outform the command writes PEM, so the same list is tested in its second form.
    expectRight(parse(testbed::run("openssl crl -inform DER -in " + file)));

    // A certificate that came as an object has an encoding to look at, too.
    const auto der = testbed::read(folder / "server.cer");
    const auto server =
        std::make_shared<crypto::x509Cert>(osslwrap::getX509({der.begin(), der.end()}));
    EXPECT_TRUE(parse(testbed::read(file)).check(server));
    EXPECT_THAT(lines, testing::IsEmpty());
}

TEST_F(CrlTest, TrustsNothingThatItCannotRead) {
    const auto server = testbed::read(folder / "server.cer");
    // OpenSSL would ask the terminal for its password.
    const std::string encrypted =
        "-----BEGIN X509 CRL-----\nProc-Type: 4,ENCRYPTED\n"
        "DEK-Info: AES-128-CBC,00000000000000000000000000000000\n\nAAAA\n-----END X509 CRL-----\n";
    for (const std::string& bytes : {std::string(), std::string("text"), encrypted,
                                     std::string(server.begin(), server.end())}) {
        // The log grows over the rounds, and the check below counts the lines of one list.
        lines.clear();
        crl_ossl none = parse(bytes);
        crypto::Description issuer;
        issuer.title = "kept";
        EXPECT_FALSE(none.isValid() || none.getUpdateTimes());
        EXPECT_FALSE(spares(none, server));
        EXPECT_FALSE(none.getIssuer(issuer));
        // A failed getIssuer must leave the caller's description untouched.
        EXPECT_EQ(issuer.title, "kept");
        EXPECT_EQ(lines, std::vector<std::string>(2, "crl_ossl::check: crl invalid"));
    }
    const crl_ossl list = parse(testbed::read(folder / "root.crl"));
    EXPECT_FALSE(spares(list, std::string("text")));
    EXPECT_FALSE(list.check(std::make_shared<crypto::x509Cert>()));
    // The log still holds lines from the last round, so just the final two are compared, one for
    // each certificate that could not be read.
    EXPECT_EQ(std::vector(lines.end() - 2, lines.end()),
              std::vector<std::string>(2, "crl_ossl::check: failed to parse cert"));
}

// ---- lists made by hand

Bytes time(std::string_view text) {
    // Thirteen characters, as in "200101000000Z", have a two-digit year and become UTCTime, tag
    // 0x17. A longer text such as "29990101000000Z" has four digits and becomes GeneralizedTime,
    // tag 0x18.
    return element(text.size() == 13 ? 0x17 : 0x18, text);
}
/// What follows thisUpdate is given.
Bytes list(const Bytes& tail, const Bytes& issuer = der::name("A")) {
    const Bytes algorithm = sequence(vectors::bytes("06082a85030701010302"));
    // The signature is two arbitrary bytes, yet the tests expect such a list to be valid: reading
    // a list does not verify who signed it. There is no nextUpdate unless the tail brings one.
    return sequence(sequence(Bytes{2, 1, 1}, algorithm, issuer, time("200101000000Z"), tail),
                    algorithm, Bytes{3, 3, 0, 0xAB, 0xCD});
}

TEST_F(CrlTest, RevocationCountsFromItsDate) {
    // The serial numbers are 1 and 128. The zero byte before 0x80 keeps the second from being read
    // as negative. It is the number of the default certificate, as the "listed" row shows.
    const Bytes cert = der::certificate({}), other = {2, 1, 1}, same = {2, 2, 0, 0x80};
    const Bytes past = time("200101000000Z"), future = time("29990101000000Z");
    // An entry counts once its date has passed. One with a future date does not hide a later entry
    // for the same number, and a date that cannot be read counts as revoked.
    const struct {
        const char* what;
        Bytes entries;
        bool spared;
    } cases[] = {
        {"no list", {}, true},
        {"no entries", sequence(), true},
        {"another", sequence(sequence(other, past)), true},
        {"listed", sequence(sequence(other, past), sequence(same, past)), false},
        {"not yet", sequence(sequence(same, future)), true},
        {"not yet and listed", sequence(sequence(same, future), sequence(same, past)), false},
        {"a date that nobody can read", sequence(sequence(same, time("2001010000xxZ"))), false},
    };
    for (const auto& [what, entries, spared] : cases) {
        const crl_ossl crl = parse(list(entries));
        ASSERT_TRUE(crl.isValid()) << what;
        EXPECT_EQ(spares(crl, cert), spared) << what;
        // tm_year counts from 1900, so 120 is 2020.
        EXPECT_EQ(crl.getLastUpdate().tm_year, 120) << what;
        // Days of a month start at 1, so 0 marks a nextUpdate that the list does not have.
        EXPECT_EQ(crl.getNextUpdate().tm_mday, 0) << what;
    }
}

TEST_F(CrlTest, IssuersShowTheLastOfEachAttributeAsItIsStored) {
    // Each attribute gets a set of its own, with the string type chosen by the caller.
    const auto entry = [](std::string_view oid, std::uint8_t type, std::string_view value) {
        return element(0x31, sequence(vectors::bytes(oid), element(type, value)));
    };
    const crl_ossl crl = parse(list(
        {},
        sequence(entry("060355040b", 0x0C, "first"), entry("060355040b", 0x0C, "second"),
                 entry("060355040d", 0x0C, "described"), entry("0603550403", 0x1E, {"\x04\x2F", 2}),
                 entry("06052a85036405", 0x12, "304500116000157"))));
    crypto::Description issuer;
    issuer.title = "overwritten";
    ASSERT_TRUE(crl.getIssuer(issuer));
    EXPECT_EQ(issuer.orgUnit, "second");
    EXPECT_EQ(issuer.description, "described");
    // Type 0x1E holds two bytes for each character, and they arrive as they are, without
    // conversion to UTF-8.
    EXPECT_EQ(issuer.commonName, "\x04\x2F");
    EXPECT_EQ(issuer.OGRNIP, "304500116000157");
    // A successful call replaces the whole description, so a title that the issuer lacks is
    // emptied.
    EXPECT_EQ(issuer.title, "");
}

TEST_F(CrlTest, SurvivesDamage) {
    const auto revoked = testbed::read(folder / "revoked.cer");
    der::damage(testbed::read(folder / "intermediate.crl"), [&](const Bytes& der) {
        crl_ossl crl = parse(der);
        // Leaves just this damaged copy. One that still counts as valid must have a readable
        // issuer, while the answers of the last two calls do not matter as long as they return.
        if (!crl.isValid()) return;
        crypto::Description issuer;
        EXPECT_TRUE(crl.getIssuer(issuer));
        crl.getUpdateTimes();
        spares(crl, revoked);
    });
}

}  // namespace
