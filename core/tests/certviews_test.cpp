/*
 * Checks what the two viewers tell about certificates and revocation lists that the tests issue
 * for themselves. A test creates an Authority, lets it sign something with the extension or period
 * in question, and passes the bytes through view or viewCrl to compare the answers. The text
 * "nothing", which holds neither a certificate nor a list, shows what the getters answer when
 * there was nothing to parse.
 */
#include <gmock/gmock.h>
#include <openssl/x509v3.h>

#include <ctime>

#include "core/certs/certificateviewer.h"
#include "core/certs/crlviewer.h"
#include "testbed/certificates/authority.h"

using testbed::Authority;
using testing::ElementsAre, testing::Pair;

namespace {

constexpr std::time_t day = 24 * 60 * 60;

// The length goes along with the pointer, so a zero byte inside the data does not cut it short.
CertificateViewer view(const std::string& bytes) {
    return CertificateViewer(bytes.data(), static_cast<unsigned>(bytes.size()));
}

CrlViewer viewCrl(const std::string& bytes) {
    return CrlViewer(bytes.data(), static_cast<unsigned>(bytes.size()));
}

TEST(CertificateViewerTest, DistributionPointsAreCollectedFromAllCertificates) {
    const Authority root("Root");
    // The points are written in the syntax of OpenSSL's configuration files, quotes and spaces
    // included.
    const auto with = [&](const char* points) {
        return root.issue("Ann", 1, {}, {{NID_crl_distribution_points, points}});
    };
    // The first certificate names two points, the root adds none and the last repeats an address.
    // The answer has two entries, in the order of their first appearance and without the quotes
    // and spaces.
    const auto viewer = view(testbed::bundle({with("URI: \"http://b/list.crl\" ,URI:ldap://a/cn=x"),
                                              root.certificate(), with("URI:http://b/list.crl")}));
    EXPECT_THAT(viewer.getCrlDistributionPoints(),
                ElementsAre("http://b/list.crl", "ldap://a/cn=x"));
    EXPECT_THAT(view("nothing").getCrlDistributionPoints(), ElementsAre());
}

TEST(CertificateViewerTest, PurposesHoldForAllCertificates) {
    const Authority root("Root");
    const std::string client = root.issue("Ann", 1, {}, {{NID_ext_key_usage, "clientAuth"}}),
                      server = root.issue("Gate", 2, {}, {{NID_ext_key_usage, "serverAuth"}});
    // An answer is true only if it holds for the whole bundle: client and server together have
    // neither purpose, since each lacks one of them. With no certificate at all, nothing
    // contradicts, so "nothing" gives true three times.
    const struct {
        std::string bytes;
        bool isCA, isClient, isServer;
    } cases[] = {
        {root.certificate(), true, true, true},
        {client, false, true, false},
        {server, false, false, true},
        {testbed::bundle({client, server}), false, false, false},
        {"nothing", true, true, true},
    };
    for (const auto& [bytes, isCA, isClient, isServer] : cases) {
        const auto viewer = view(bytes);
        EXPECT_EQ(viewer.isCA(), isCA);
        EXPECT_EQ(viewer.hasPurpose(X509_PURPOSE_SSL_CLIENT), isClient);
        EXPECT_EQ(viewer.hasPurpose(X509_PURPOSE_SSL_SERVER), isServer);
        // This holds even for the server's certificate, where the check for
        // X509_PURPOSE_SSL_CLIENT fails, so the two questions are not interchangeable.
        EXPECT_TRUE(viewer.hasClientPurpose());
    }
}

TEST(CertificateViewerTest, KeysWithoutAPeriodOfTheirOwnServeFifteenMonths) {
    const Authority root("Root");
    // The 900 days are well beyond fifteen months, so the end computed below can't be the end of
    // the certificate.
    const auto plain = view(root.issue("Ann", 1, {-day, 900 * day}));
    EXPECT_FALSE(plain.getPrivateKeyUsagePeriod());
    const auto period = plain.generatePrivateKeyUsagePeriodFromCertValidityPeriod();
    ASSERT_TRUE(period);
    EXPECT_EQ(period->notBefore, plain.getCertValidityPeriod()->notBefore);
    // The end is counted in calendar months of local time, not in seconds. mktime carries the
    // surplus over: a start in December has tm_mon 11, and 14 becomes March of the year after.
    std::tm end = *std::localtime(&period->notBefore);
    end.tm_year += 1, end.tm_mon += 3;
    EXPECT_EQ(period->notAfter, std::mktime(&end));

    // [1] notAfter only
    const auto open = view(
        root.issue("Ann", 2, {},
                   {{NID_private_key_usage_period, "DER:3011810F32303330303130313030303030305A"}}));
    ASSERT_TRUE(open.getPrivateKeyUsagePeriod());
    // A missing start reads as 0, while the period as a whole still counts as present.
    EXPECT_EQ(open.getPrivateKeyUsagePeriod()->notBefore, 0);
    EXPECT_EQ(open.getPrivateKeyUsagePeriod()->notAfter, 1893456000);

    const auto none = view("nothing");
    EXPECT_FALSE(none.getCertValidityPeriod());
    EXPECT_FALSE(none.generatePrivateKeyUsagePeriodFromCertValidityPeriod());
}

TEST(CertificateViewerTest, AnAlternativeAddressFollowsItsScheme) {
    const auto viewer = view(Authority("Root").issue(
        "Gate", 1, {}, {{NID_subject_alt_name, "DNS:x://dns,URI:https://b,URI:vpn://gate:443"}}));
    // The scheme and "://" are cut off, and the https address is passed over. An entry of type DNS
    // does not count even if its text looks like an address, so "x" finds nothing.
    EXPECT_EQ(viewer.getSubjectAlternativeUri("vpn"), "gate:443");
    EXPECT_EQ(viewer.getSubjectAlternativeUri("x"), "");
}

TEST(CrlViewerTest, AListIsUpToDateBetweenItsUpdates) {
    const Authority root("Root");
    // The periods are seconds relative to now: the second list ran out a second ago, the third
    // starts in a minute, which leaves time for a slow run. All three are valid, because isValid
    // does not ask for the time.
    const struct {
        testbed::Period period;
        bool isUpToDate;
    } cases[] = {{{-day, day}, true}, {{-day, -1}, false}, {{60, day}, false}};
    for (const auto& [period, isUpToDate] : cases) {
        const auto viewer = viewCrl(root.revocationList({1}, period));
        EXPECT_TRUE(viewer.isValid());
        EXPECT_EQ(viewer.isUpToDate(), isUpToDate);
    }
    const auto none = viewCrl("nothing");
    // A viewer without a list does not even share a source with itself.
    EXPECT_FALSE(none.isValid() || none.isUpToDate() || none.hasSameSource(none));
    EXPECT_EQ(none.getNextUpdate().tm_year, 0);
    EXPECT_EQ(none.getLaconicIssuer(), "");
}

TEST(CrlViewerTest, TheIssuerIsToldInFullAndInShort) {
    const auto viewer = viewCrl(Authority("Root").revocationList({}));
    EXPECT_THAT(viewer.getIssuerFields(), ElementsAre(Pair(NID_commonName, "Root")));
    // With a filter only the values come back, and a field that the name lacks is left out instead
    // of giving an empty text.
    EXPECT_THAT(viewer.getIssuerFields({NID_countryName, NID_commonName}), ElementsAre("Root"));
    EXPECT_EQ(viewer.getLaconicIssuer(), "Root");
}

}  // namespace
