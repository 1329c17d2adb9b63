#include "core/certs/certprocessor.h"

#include <gmock/gmock.h>
#include <openssl/x509v3.h>

#include "common/base64.h"
#include "core/certs/crlviewer.h"
#include "core/config/config.h"
#include "core/cryptoloader.h"
#include "core/messages/codes.h"
#include "core/tests/certstores.h"
#include "k4proto/log.h"
#include "testbed/certificates/authority.h"
#include "testbed/certificates/openssl.h"

using namespace UserInterface;
using testbed::Authority;
using testing::ElementsAre;

namespace {

constexpr std::time_t day = 24 * 60 * 60;
const testbed::Extensions withPoint{{NID_crl_distribution_points, "URI:http://ca/list.crl"}};

/// The list under a name that reads like its issuer's, as nobody shows the attribute added.
std::string withSerialNumber(const std::string& list) {
    const CrlViewer viewer(list.data(), static_cast<unsigned>(list.size()));
    X509_CRL* const changed = viewer.record();
    const std::unique_ptr<X509_NAME, void (*)(X509_NAME*)> name(
        X509_NAME_dup(X509_CRL_get_issuer(changed)), X509_NAME_free);
    X509_NAME_add_entry_by_NID(name.get(), NID_serialNumber, MBSTRING_ASC,
                               reinterpret_cast<const unsigned char*>("1"), 1, -1, 0);
    X509_CRL_set_issuer_name(changed, name.get());
    X509_CRL_sort(changed);  // to be encoded anew
    unsigned char* der = nullptr;
    const int length = i2d_X509_CRL(changed, &der);
    const std::string bytes(der, der + length);
    OPENSSL_free(der);
    return bytes;
}

class CertProcessorTest : public CertStores {
protected:
    CertProcessor processor(CertStorage::CertType type) { return CertProcessor(&*context, type); }
    /// Straight into the store, whatever it is.
    static int put(CertStorage::CertType type, const std::string& entry) {
        return open(type)->Add(bytes(entry));
    }
    static void trust(const Authority& authority) {
        put(CertStorage::CaCerts, testbed::bundle({authority.certificate()}));
    }
    static void settings(const char* json) { write("/etc/kvr/settings-general.json", json); }

    int verify(const std::string& certificate, bool checkCrl = true) {
        return processor(CertStorage::UserCerts).extendedVerify(bytes(certificate), checkCrl);
    }
    static std::string commonName(const SecContainer& certificate) {
        return CertProcessor::parseRootCert4(certificate).subject.commonName;
    }
    std::vector<std::string> issuers(const std::string& certificate) {
        std::vector<std::string> names;
        for (const auto& each : CertProcessor::parseRootP7b(
                 processor(CertStorage::UserCerts).getRootForCert(bytes(certificate))))
            names.push_back(each.subject.commonName);
        return names;
    }

    const Authority root{"Root"}, middle{"Middle", &root};
};

// ---- verification

TEST_F(CertProcessorTest, EachCertificateIsCheckedAgainstTheListOfItsOwnIssuer) {
    const std::string user = middle.issue("Ann", 7);
    EXPECT_EQ(verify(user), kvr::result::authorityNotFound);
    trust(middle);
    EXPECT_EQ(verify(user, false), kvr::result::authorityNotFound);
    trust(root);
    EXPECT_EQ(verify(user, false), 0);

    const int list = put(CertStorage::Crls, root.revocationList({7}));
    EXPECT_EQ(verify(user), kvr::result::crlNotFound);
    put(CertStorage::Crls, middle.revocationList({8}));
    EXPECT_EQ(verify(user), 0);
    EXPECT_EQ(verify(middle.issue("Bob", 8)), kvr::result::certificateRevoked);
    EXPECT_EQ(verify(middle.issue("Bob", 8, {-2 * day, -day})), kvr::result::certificateExpired);

    // Revoked stays revoked, however old the list is.
    open(CertStorage::Crls)->Replace(list + 1, bytes(middle.revocationList({8}, {-9 * day, -day})));
    EXPECT_EQ(verify(middle.issue("Bob", 8)), kvr::result::certificateRevoked);
    EXPECT_EQ(verify(user), kvr::result::crlOutdated);
    settings(R"({"crl_allowed_expiration_days": 2})");
    EXPECT_EQ(verify(user), 0);
    open(CertStorage::Crls)->Replace(list + 1, bytes(middle.revocationList({}, {60, day})));
    EXPECT_EQ(verify(user), kvr::result::crlNotYetValid);
}

/// Screens check hundreds of them, again and again.
TEST_F(CertProcessorTest, AGoodCertificateIsNotWorthALineInTheLog) {
    trust(middle);
    trust(root);
    auto authorities = processor(CertStorage::CaCerts), users = processor(CertStorage::UserCerts);
    const SecContainer user = bytes(middle.issue("Ann", 7)),
                       authority = bytes(testbed::bundle({middle.certificate()}));
    users.fillRootList();
    std::vector<std::string> lines;
    k4proto::log::setReceiver([&](const char* line) { lines.emplace_back(line); });
    EXPECT_EQ(users.extendedVerify(user, false), 0);
    EXPECT_EQ(users.checkLists(user), 0);
    EXPECT_EQ(authorities.extendedVerify(authority, false), 0);
    EXPECT_EQ(authorities.checkLists(authority), 0);
    k4proto::log::setReceiver({});
    EXPECT_THAT(lines, testing::IsEmpty());
}

TEST_F(CertProcessorTest, OnlyListsOfTheIssuersKeyCount) {
    trust(root);
    const std::string user = root.issue("Ann", 7);
    const Authority thief("Root");
    put(CertStorage::Crls, thief.revocationList({}));
    EXPECT_EQ(verify(user), kvr::result::crlNotFound);
    // An authority may have a new key, which signs the lists of all its certificates.
    trust(thief);
    EXPECT_EQ(verify(user), 0);
    put(CertStorage::Crls, root.revocationList({7}, {-9 * day, day}));
    EXPECT_EQ(verify(user), kvr::result::certificateRevoked);
    EXPECT_EQ(verify("nothing"), kvr::result::authorityNotFound);
    EXPECT_EQ(ERR_peek_error(), 0u);  // a connection would take it for its own
}

TEST_F(CertProcessorTest, ListsOfTheSameAuthorityStandBesideEachOther) {
    trust(root);
    const Authority renewed("Root");  // with a new key, which also speaks for older certificates
    trust(renewed);
    const auto store = [&](const std::string& list) {
        return processor(CertStorage::Crls).Add(bytes(list));
    };
    EXPECT_EQ(store(root.revocationList({}, {-3 * day, day})), 0);
    EXPECT_EQ(store(renewed.revocationList({7}, {-day, day})), 1);
    EXPECT_EQ(verify(root.issue("Ann", 7)), kvr::result::certificateRevoked);
    EXPECT_EQ(verify(root.issue("Ann", 8)), 0);

    // One list for users, another one for authorities
    const auto only = [](const char* kind) {
        return testbed::Extensions{{NID_issuing_distribution_point, kind}};
    };
    trust(middle);
    const std::string user = middle.issue("Bob", 8);
    EXPECT_EQ(store(middle.revocationList({}, {-60, day}, only("critical,onlyCA:TRUE"))), 2);
    EXPECT_EQ(verify(user), kvr::result::crlNotFound);
    EXPECT_EQ(store(middle.revocationList({8}, {-day, day}, only("critical,onlyuser:TRUE"))), 3);
    EXPECT_EQ(verify(user), kvr::result::certificateRevoked);
    EXPECT_EQ(verify(middle.issue("Bob", 9)), 0);
}

TEST_F(CertProcessorTest, ACertificateIsCheckedItselfWhateverFollowsIt) {
    trust(root);
    put(CertStorage::Crls, root.revocationList({7}));
    const auto pem = [](const std::string& der) {
        return "-----BEGIN CERTIFICATE-----\n" +
               kvr::encode64({reinterpret_cast<const unsigned char*>(der.data()), der.size()}) +
               "\n-----END CERTIFICATE-----\n";
    };
    const std::string revoked = root.issue("Ann", 7), others = pem(root.certificate());
    EXPECT_EQ(verify(revoked + "\n" + others), kvr::result::certificateRevoked);
    EXPECT_EQ(verify(pem(revoked) + others), kvr::result::certificateRevoked);
    EXPECT_EQ(verify("Ann: " + pem(revoked) + others), kvr::result::certificateRevoked);
}

TEST_F(CertProcessorTest, AuthoritiesCanBeRevokedToo) {
    const Authority named("Named", &root, {}, withPoint);
    for (const auto* each : {&root, &middle, &named}) trust(*each);
    for (const auto* each : {&middle, &named}) put(CertStorage::Crls, each->revocationList({}));
    EXPECT_EQ(verify(middle.issue("Ann", 1)), 0);
    EXPECT_EQ(verify(named.issue("Ann", 1)),
              kvr::result::crlNotFound);  // says where the list is that is missing

    put(CertStorage::Crls, root.revocationList({middle.serial()}));
    EXPECT_EQ(verify(middle.issue("Ann", 1)), kvr::result::authorityRevoked);
    EXPECT_EQ(verify(named.issue("Ann", 1)), 0);
    auto authorities = processor(CertStorage::CaCerts);
    EXPECT_EQ(authorities.Verify(0), 0);
    EXPECT_EQ(authorities.Verify(1), kvr::result::authorityRevoked);
    EXPECT_EQ(authorities.Verify(1, false), 0);
    EXPECT_EQ(authorities.Verify(9), kvr::result::certificateStoreError);
}

TEST_F(CertProcessorTest, AnAuthorityWithANewCertificateIsNotRevoked) {
    const Authority reissued = middle.renewed({}, &root),
                    old = middle.renewed({-9 * day, -1}, &root);
    const std::string user = middle.issue("Ann", 1);
    for (const bool revokedFirst : {true, false}) {
        for (const auto type : {CertStorage::CaCerts, CertStorage::Crls})
            for (int index = 0; index < 3; ++index) open(type)->Del(index);
        trust(revokedFirst ? middle : reissued);
        trust(revokedFirst ? reissued : middle);
        trust(root);
        put(CertStorage::Crls, middle.revocationList({}));
        const int list = put(CertStorage::Crls, root.revocationList({middle.serial()}));
        EXPECT_EQ(verify(user), 0);
        open(CertStorage::Crls)
            ->Replace(list, bytes(root.revocationList({middle.serial(), reissued.serial()})));
        EXPECT_EQ(verify(user), kvr::result::authorityRevoked);
    }
    // One that is out of date helps nobody.
    open(CertStorage::CaCerts)->Replace(0, bytes(old.certificate()));
    EXPECT_EQ(verify(user), kvr::result::authorityRevoked);
}

TEST_F(CertProcessorTest, AListThatDoesNotTellAllClearsNobody) {
    trust(root);
    for (const auto& [extension, value] :
         {std::pair(NID_issuing_distribution_point, "critical,onlysomereasons:keyCompromise"),
          {NID_netscape_comment, "critical,nobody here knows this one"}}) {
        SCOPED_TRACE(value);
        const int list =
            put(CertStorage::Crls, root.revocationList({7}, {-60, day}, {{extension, value}}));
        EXPECT_EQ(verify(root.issue("Ann", 7)), kvr::result::certificateRevoked);
        EXPECT_EQ(verify(root.issue("Bob", 8)), kvr::result::crlNotFound);
        const int full = put(CertStorage::Crls, root.revocationList({9}, {-day, day}));
        EXPECT_EQ(verify(root.issue("Ann", 7)), kvr::result::certificateRevoked);
        EXPECT_EQ(verify(root.issue("Bob", 8)), 0);
        EXPECT_EQ(verify(root.issue("Eve", 9)), kvr::result::certificateRevoked);
        for (const int index : {list, full}) open(CertStorage::Crls)->Del(index);
    }
}

TEST_F(CertProcessorTest, ScreensNeedNoListsWhereNoPointIsNamed) {
    trust(root);
    using enum CertProcessor::ListNeeded;
    auto users = processor(CertStorage::UserCerts);
    const auto check = [&](const std::string& certificate) {
        return users.checkRevocation(bytes(certificate), IfPointNamed);
    };
    EXPECT_EQ(check(root.issue("Ann", 1)), 0);
    EXPECT_EQ(check(root.issue("Ann", 1, {}, withPoint)), kvr::result::crlNotFound);
    put(CertStorage::Crls, root.revocationList({1}));
    EXPECT_EQ(check(root.issue("Ann", 1)), kvr::result::certificateRevoked);
    EXPECT_EQ(users.checkLists(bytes(root.issue("Ann", 1))), 0);
    EXPECT_EQ(users.checkRevocation(bytes("nothing")), kvr::result::invalidCertificate);
}

TEST_F(CertProcessorTest, AnAuthorityOutOfDateVouchesForNobody) {
    const Authority old = middle.renewed({-9 * day, -day}, &root);
    trust(old);
    trust(root);
    const std::string user = middle.issue("Ann", 1);
    EXPECT_EQ(verify(user, false), kvr::result::authorityExpired);
    EXPECT_EQ(processor(CertStorage::CaCerts).Verify(0, false), kvr::result::authorityExpired);
    trust(middle);  // the same key with a new date
    EXPECT_EQ(verify(user, false), 0);
}

TEST_F(CertProcessorTest, TheWayUpEndsAtARootOrNowhere) {
    // Two that issue each other
    const Authority one("One"), two("Two", &one), again = one.renewed({}, &two);
    trust(two);
    trust(again);
    put(CertStorage::CaCerts, "nothing");
    put(CertStorage::CaCerts, testbed::bundle({}));
    const std::string user = two.issue("Ann", 1);
    EXPECT_THAT(issuers(user), ElementsAre());
    trust(one);
    EXPECT_THAT(issuers(user), ElementsAre("Two", "One"));
    EXPECT_THAT(issuers(testbed::bundle({user, root.certificate()})), ElementsAre("Two", "One"));
    EXPECT_THAT(issuers("nothing"), ElementsAre());

    auto authorities = processor(CertStorage::CaCerts);
    const auto complete = [&](const Authority& authority) {
        return CertProcessor::parseRootP7b(authorities.getFullChainP7bForShortP7b(
                                               bytes(testbed::bundle({authority.certificate()}))))
            .size();
    };
    EXPECT_EQ(complete(two), 2u);
    EXPECT_EQ(complete(root), 1u);
    EXPECT_EQ(complete(middle), 0u);
    KvrDn name;
    name.commonName = "Two";
    EXPECT_EQ(commonName(authorities.getCaCertByCertIssuer(name)), "Two");
    EXPECT_EQ(commonName(authorities.getCaCertForCrl(bytes(one.revocationList({})))), "One");
    EXPECT_TRUE(authorities.getCaCertForCrl(bytes(root.revocationList({}))).empty());
}

TEST_F(CertProcessorTest, RevocationListsHaveAStatusOfTheirOwn) {
    trust(root);
    const struct {
        std::string list;
        int status;
    } cases[] = {
        {"", kvr::result::crlNotFound},
        {"nothing", kvr::result::invalidCrl},
        {root.revocationList({}), 0},
        {root.revocationList({}, {60, day}), kvr::result::crlNotYetValid},
        {root.revocationList({}, {-9 * day, -day}), kvr::result::crlOutdated},
        {Authority("Stranger").revocationList({}), kvr::result::crlIssuerNotFound},
        {Authority("Root").revocationList({}), kvr::result::invalidCrl},
    };
    auto lists = processor(CertStorage::Crls);
    EXPECT_EQ(lists.getCrlStatus(bytes(withSerialNumber(cases[2].list))), kvr::result::invalidCrl);
    for (const auto& [list, status] : cases) EXPECT_EQ(lists.getCrlStatus(bytes(list)), status);

    settings(R"({"crl_allowed_expiration_days": 2})");
    const int old = put(CertStorage::Crls, root.revocationList({}, {-9 * day, -day}));
    EXPECT_EQ(lists.getCrlStatusForCert(old), kvr::result::crlOutdated);
    EXPECT_EQ(lists.Verify(old), 0);
    auto patient = processor(CertStorage::Crls);
    patient.options.useCrlExpirationDays = true;
    EXPECT_EQ(patient.getCrlStatusForCert(old), 0);
}

TEST_F(CertProcessorTest, TheNewestListOfAnIssuerIsChosen) {
    trust(root);
    trust(middle);
    const std::string older = root.revocationList({1}, {-3 * day, day}),
                      newest = root.revocationList({1}, {-day, day}),
                      over = root.revocationList({1}, {-60, -1});
    for (const auto& list : {newest, older, middle.revocationList({1}), std::string("nothing")})
        put(CertStorage::Crls, list);
    const auto user = bytes(root.issue("Ann", 1));
    auto users = processor(CertStorage::UserCerts);
    EXPECT_EQ(users.getCrlForCert(user, true), bytes(newest));
    EXPECT_EQ(users.getCrlForCurrentRoot(users.getRootForCert(user), false), bytes(newest));
    put(CertStorage::Crls, over);
    EXPECT_EQ(users.getCrlForCert(user, true), bytes(newest));
    EXPECT_EQ(users.getCrlForCert(user, false), bytes(over));
    EXPECT_EQ(CertProcessor::getCrlsWithIssuer(
                  CertProps(CertProcessor::parseRootCert4(user)).issuer, true)
                  .size(),
              2u);
    EXPECT_EQ(CertProcessor::CRLList(true).size(), 4u);
    EXPECT_EQ(CertProcessor::CRLList(false).size(), 5u);

    EXPECT_EQ(CertProcessor::checkCertAgainstCrl(user, bytes(newest)),
              -kvr::result::namedByRevocationList);
    EXPECT_EQ(CertProcessor::checkCertAgainstCrl(user, bytes(middle.revocationList({}))), 0);
    EXPECT_EQ(CertProcessor::checkCertAgainstCrl(bytes("no"), bytes(newest)),
              -kvr::result::invalidCertificate);
    EXPECT_EQ(CertProcessor::checkCertAgainstCrl(bytes("no"), bytes("no")),
              -kvr::result::invalidCrl);
}

TEST_F(CertProcessorTest, PrivateKeysServeFifteenMonthsOrAsLongAsTheyShould) {
    auto users = processor(CertStorage::UserCerts);
    const auto check = [&](testbed::Period period) {
        long end = -1;
        return users.checkCertPrivateKey(bytes(root.issue("Ann", 1, period)), end);
    };
    EXPECT_EQ(check({-450 * day, 900 * day}), 0);
    EXPECT_EQ(check({-460 * day, 900 * day}), kvr::result::keyExpired);
    EXPECT_EQ(check({60, 900 * day}), kvr::result::keyNotYetValid);
    long end = -1;
    EXPECT_EQ(users.checkCertPrivateKey(bytes("nothing"), end), kvr::result::keyPeriodUnknown);
    EXPECT_EQ(users.checkCertPrivateKey(5, end), kvr::result::certificateStoreError);
    EXPECT_EQ(end, -1);

    const auto rest = [&](std::time_t to) {
        return users.getCertRemainingSeconds(bytes(root.issue("Ann", 1, {-day, to})));
    };
    EXPECT_NEAR(rest(day), day, 2);
    EXPECT_EQ(rest(-1), -1);
    EXPECT_EQ(rest(80 * 365 * day), 0x7FFFFFFF);
}

// ---- lists

TEST_F(CertProcessorTest, FiltersNarrowTheList) {
    put(CertStorage::UserCerts, root.issue("Ann", 1));
    put(CertStorage::UserCerts, root.issue("Anna", 2, {-9 * day, -day}));
    put(CertStorage::UserCerts, "nothing");
    put(CertStorage::UserCerts, middle.issue("Bob", 3));
    using enum filtertype;
    const struct {
        CertProcessor::Filters filters;
        std::vector<int> left;
    } cases[] = {
        {{}, {0, 1, 3}},
        {{{SubjectName, "Ann"}}, {0}},
        {{{SubjectName, "Ann.*"}}, {0, 1}},
        {{{SubjectName, "ann"}}, {}},
        {{{SubjectName, "("}}, {}},
        {{{SubjectOrganization, ""}}, {0, 1, 3}},
        {{{IssuerName, "Root"}, {ValidNow, ""}}, {0}},
        {{{NotValidNow, ""}}, {1}},
        {{{StoreIndex, "3"}}, {3}},
        {{{SubjectName, "Bob"}, {filtertype(5), ""}}, {3}},
    };
    for (const auto& [filters, left] : cases) {
        auto users = processor(CertStorage::UserCerts);
        const int expected = filters.empty()                       ? 4
                             : filters.size() == 2 && left[0] == 3 ? -22
                                                                   : left.size();
        EXPECT_EQ(users.fillInfoList(filters), expected);
        EXPECT_EQ(users.getFilteredIndicies(), left);
    }

    auto users = processor(CertStorage::UserCerts);
    CertProcessor::InfoList list;
    users.fillInfoList(list);
    EXPECT_EQ(users.fillInfoList(list), 4);
    EXPECT_EQ(list.size(), 6u);
    EXPECT_EQ(list.front().second.subject.commonName, "Ann");
    EXPECT_EQ(users.fillInfoList({{filtertype(5), ""}}, list), kvr::result::invalidParameters);
    EXPECT_TRUE(list.empty());
    std::filesystem::remove_all("/home/ann/.kvr/cert/user");
    EXPECT_EQ(users.fillInfoList(), kvr::result::unknownError);
}

TEST_F(CertProcessorTest, RevocationListsAreListedByTheirIssuer) {
    put(CertStorage::Crls, root.revocationList({}));
    put(CertStorage::Crls, "nothing");
    auto lists = processor(CertStorage::Crls);
    EXPECT_EQ(lists.fillInfoList({{filtertype::IssuerName, "Root"}}), 1);
    EXPECT_EQ(lists.fillInfoListForCrl(), 2);
    EXPECT_EQ(lists.Del(CertProcessor::Filters{{filtertype::IssuerName, "Root"}}), 0);
    EXPECT_EQ(lists.Del(CertProcessor::Filters{{filtertype::StoreIndex, "5"}}),
              kvr::result::entryNotFound);
}

// ---- deleting

TEST_F(CertProcessorTest, CertificatesInUseStay) {
    auto users = processor(CertStorage::UserCerts);
    for (int i = 0; i < 4; ++i) put(CertStorage::UserCerts, root.issue("Ann", 0x1A0 + i));
    Config config("/home/ann/.kvr/cfg");
    write("/home/ann/.kvr/cfg", "<A>\n</A>\n");
    for (const auto& [name, cert, authType] :
         {std::tuple("one", "0000", 0u), {"two", "0001", 1u}, {"three", "", 0u}}) {
        _Account profile(name);
        profile.userConfig.cert = cert;
        profile.userConfig.authType = authType;
        profile.presentMask = _Account::Cert | _Account::AuthType;
        ASSERT_EQ(config.AddAccount(profile), 0);
    }
    write("/etc/kvr/settings-tlsGlobal.json", R"({"default_certificate_serial": "01A2"})");
    EXPECT_EQ(users.Del(0), kvr::result::certificateInUse);
    EXPECT_EQ(users.Del(1), 0);
    EXPECT_EQ(users.Del(2), kvr::result::certificateInUse);

    // The saved password of its key goes with a certificate, but not with a revocation list.
    CertMetadata metadata;
    metadata.add(CertMetadata::KeyName, "cdp");
    const KvrSecContainer password(std::string_view("secret"));
    ASSERT_TRUE(config.SaveKeyContainerPassword("cdp", password));
    write("/etc/kvr/settings-tlsGlobal.json", R"({"default_certificate_serial": ""})");
    const int list = put(CertStorage::Crls, root.revocationList({}));
    open(CertStorage::Crls)->SetMeta(metadata, list);
    EXPECT_EQ(processor(CertStorage::Crls).Del(list), 0);
    EXPECT_EQ(config.GetKeyContainerPassword("cdp"), password);
    open(CertStorage::UserCerts)->SetMeta(metadata, 3);
    EXPECT_EQ(users.Del(3), 0);
    EXPECT_TRUE(config.GetKeyContainerPassword("cdp").empty());
    EXPECT_EQ(users.Del(3), kvr::result::entryNotFound);

    // Nobody knows now whether a profile needs it.
    std::filesystem::remove("/home/ann/.kvr/cfg");
    std::filesystem::create_directory("/home/ann/.kvr/cfg");
    EXPECT_EQ(users.Del(2), kvr::result::configurationNotRead);
    trust(root);
    put(CertStorage::CaCerts, testbed::bundle({root.certificate(), middle.certificate()}));
    EXPECT_EQ(
        processor(CertStorage::CaCerts).Del(CertProcessor::Filters{{filtertype::StoreIndex, "1"}}),
        0);
}

// ---- texts

TEST(CertProcessorTextTest, DescriptionsAreReadByTheirParts) {
    const auto parse = CertProcessor::ParseCertInfoStr;
    const CertProps full = parse("x Subject: Ivanov/RU/Firm/more, issuer:  Firm CA/RU/Firm");
    EXPECT_EQ(full.subject.commonName + full.subject.country + full.subject.organization,
              "IvanovRUFirm");
    EXPECT_EQ(full.issuer.commonName, "Firm CA");
    const CertProps two = parse("Subject: Ivanov/RU, issuer:  ");
    EXPECT_EQ(two.subject.commonName + two.subject.country, "Ivanov");
    EXPECT_EQ(parse("Subject: Ivanov, issuer: CA").subject.commonName, "");
    EXPECT_THAT(CertProcessor::split("a//b/", '/'), ElementsAre("a", "", "b"));
    EXPECT_THAT(CertProcessor::split("", '/'), ElementsAre());
}

TEST(CertProcessorTextTest, CertificatesArePrintedInAFewLines) {
    const Authority root("Root");
    const std::string ann = root.issue("Ann", 1);
    EXPECT_THAT(CertProcessor::printCert4("User", SecContainer(std::string_view(ann))),
                testing::MatchesRegex("User\n  Common name: Ann\n  Organization name: \n"
                                      "  Valid from: [-0-9: ]+\n  Valid to: [-0-9: ]+\n"
                                      "  Issuer Common name: Root\n"));
    EXPECT_EQ(CertProcessor::printCert4("User", SecContainer(std::string_view("no"))), "");
    const std::string trick = root.issue("\x1b[2JBob", 2);
    EXPECT_THAT(CertProcessor::printCert4("User", SecContainer(std::string_view(trick))),
                testing::HasSubstr(": ?[2JBob\n"));
    for (const auto& [status, colour] : {std::pair(0, '2'),
                                         {kvr::result::invalidCertificate, '1'},
                                         {kvr::result::certificateStoreError, '5'},
                                         {kvr::result::certificateCheckFailed, '3'}})
        EXPECT_EQ(CertProcessor::termColorByStatus(status), std::string("\x1B[0;3") + colour + "m");
}

}  // namespace
