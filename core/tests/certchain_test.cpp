#include "core/certs/certchain.h"

#include <gmock/gmock.h>
#include <openssl/x509v3.h>

#include "common/base64.h"
#include "common/tests/fulldisk.h"
#include "core/messages/codes.h"
#include "core/tests/certstores.h"
#include "testbed/certificates/authority.h"

using testbed::Authority, testbed::bundle;
using testing::ElementsAre;

namespace {

constexpr std::time_t day = 24 * 60 * 60;
const testbed::Extensions client{{NID_ext_key_usage, "clientAuth"}};
const testbed::Extensions server{{NID_ext_key_usage, "serverAuth"}};

class CertChainTest : public CertStores {
protected:
    int store(CertStorage::CertType type, const std::string& data) {
        return kvr::CertChain(&*context, bytes(data), type).Store();
    }
    std::vector<std::string> stored(CertStorage::CertType type) const {
        const auto store = open(type);
        std::list<int> indexes;
        store->List(indexes);
        std::vector<std::string> entries;
        for (const int index : indexes) entries.push_back(content(*store, index));
        return entries;
    }

    const Authority root{"Root"};
};

TEST_F(CertChainTest, UsersAndServersCertificatesAreKeptOnceAndInDer) {
    const std::string user = root.issue("Ann", 1, {}, client),
                      gate = root.issue("Gate", 2, {}, server);
    const std::string text =
        kvr::encode64({reinterpret_cast<const unsigned char*>(user.data()), user.size()});
    for (const auto& form :
         {text, user, "-----BEGIN CERTIFICATE-----\n" + text + "\n-----END CERTIFICATE-----\n"})
        EXPECT_EQ(store(CertStorage::UserCerts, form), 0);
    EXPECT_THAT(stored(CertStorage::UserCerts), ElementsAre(user));
    // Earlier versions kept it as it came.
    open(CertStorage::UserCerts)->Replace(0, bytes(text));
    EXPECT_EQ(store(CertStorage::UserCerts, user), 0);
    EXPECT_THAT(stored(CertStorage::UserCerts), ElementsAre(user));

    // Of a bundle, the one that belongs here
    const std::string all = bundle({gate, user, root.certificate()});
    EXPECT_EQ(store(CertStorage::UserCerts, all), 0);
    EXPECT_EQ(store(CertStorage::ServerCerts, all), 0);
    EXPECT_THAT(stored(CertStorage::ServerCerts), ElementsAre(gate));

    write("/home/ann/user.P7B", all);
    write("/home/ann/empty.cer", "");
    const auto file = [&](const char* path) {
        return kvr::CertChain(&*context, std::string(path), CertStorage::UserCerts).Store();
    };
    EXPECT_EQ(file("/home/ann/user.P7B"), 0);
    for (const char* none : {"/home/ann/empty.cer", "/home/ann/missing.cer", "/home/ann"})
        EXPECT_EQ(file(none), kvr::result::unknownError) << none;

    for (const auto& no : {std::string("a letter"), bundle({}), bundle({root.certificate()})})
        EXPECT_EQ(store(CertStorage::UserCerts, no), kvr::result::invalidCertificate);
    for (const auto type : {CertStorage::ResourceCerts, CertStorage::TlsCaCerts})
        EXPECT_EQ(store(type, user), kvr::result::unknownError);
    EXPECT_EQ(stored(CertStorage::UserCerts).size(), 1u);
}

TEST_F(CertChainTest, ABundleIsAboutNoneOfItsAuthorities) {
    const testbed::Extensions signs{{NID_key_usage, "digitalSignature,keyCertSign"}};
    const Authority middle("Middle", &root, {}, signs), itself("Gate", nullptr, {}, signs);
    const std::string plain = middle.issue("Ann", 1), gate = itself.certificate();
    const auto bundled = [&](const std::string& own) {
        return bundle({root.certificate(), middle.certificate(), own});
    };
    for (const auto type : {CertStorage::UserCerts, CertStorage::ServerCerts}) {
        EXPECT_EQ(store(type, bundled(plain)), 0);
        EXPECT_THAT(stored(type), ElementsAre(plain));
    }
    EXPECT_EQ(store(CertStorage::ServerCerts, bundled(middle.issue("Bob", 2, {}, client))),
              kvr::result::invalidCertificate);
    EXPECT_EQ(store(CertStorage::ServerCerts, bundle({gate})), 1);
    EXPECT_THAT(stored(CertStorage::ServerCerts), ElementsAre(plain, gate));
}

TEST_F(CertChainTest, OfSeveralInABundleTheNewestValidOneCounts) {
    std::vector<std::string> issued;
    for (const auto& [from, to] : {std::pair(-3, -1), {-2, 1}, {-1, 1}, {1, 2}})
        issued.push_back(root.issue("Ann", 1, {from * day, to * day}, client));
    EXPECT_EQ(store(CertStorage::UserCerts, bundle(issued)), 0);
    EXPECT_THAT(stored(CertStorage::UserCerts), ElementsAre(issued[2]));
    const std::string renewed = bundle({root.issue("Bob", 6), root.issue("Bob", 7)}),
                      strangers = bundle({root.issue("Bob", 8), root.issue("Gate", 9)});
    EXPECT_EQ(store(CertStorage::UserCerts, renewed), 1);  // they have no purpose
    EXPECT_EQ(store(CertStorage::UserCerts, strangers), kvr::result::invalidCertificate);

    // Bundles have the shortest one first.
    std::vector<std::string> company{root.issue("Ann", 1, {-2 * day, day}, client)};
    while (company.size() < 102) company.push_back(root.issue("Somebody else", 2, {}, client));
    kvr::CertChain chain(&*context, bytes(bundle(company)), CertStorage::UserCerts);
    EXPECT_THAT(chain.GetChainContainerList(), testing::Contains(bytes(company.front())));
}

TEST_F(CertChainTest, EachAuthorityOfABundleIsAnEntry) {
    const Authority middle("Middle", &root);
    const std::string all =
        bundle({root.certificate(), middle.certificate(), root.issue("Ann", 1)});
    EXPECT_EQ(store(CertStorage::CaCerts, all), 1);
    EXPECT_EQ(store(CertStorage::CaCerts, root.certificate()), 0);
    EXPECT_EQ(stored(CertStorage::CaCerts).size(), 2u);
    EXPECT_EQ(store(CertStorage::CaCerts, bundle({root.issue("Ann", 1)})), -1);
    EXPECT_EQ(store(CertStorage::CaCerts, "a letter"), kvr::result::unknownError);

    // The last one is there already, but the first finds no room.
    const FullDisk disk(0);
    EXPECT_EQ(
        store(CertStorage::CaCerts, bundle({Authority("New").certificate(), root.certificate()})),
        -14);
}

TEST_F(CertChainTest, ANewerRevocationListReplacesTheOneOfTheSameKey) {
    store(CertStorage::CaCerts, root.certificate());
    const Authority twin("Root");  // the authority has another key now
    store(CertStorage::CaCerts, twin.certificate());
    const std::string first = root.revocationList({1}, {-3 * day, day}),
                      second = root.revocationList({1, 2}, {-2 * day, day}),
                      twins = twin.revocationList({}, {-day, day});
    EXPECT_EQ(store(CertStorage::Crls, first), 0);
    EXPECT_EQ(store(CertStorage::Crls, twins), 1);
    EXPECT_EQ(store(CertStorage::Crls, second), 0);
    EXPECT_EQ(store(CertStorage::Crls, first), 0);  // played back, or from a lagging mirror
    EXPECT_THAT(stored(CertStorage::Crls), ElementsAre(second, twins));

    // One that is over protects nothing.
    const std::string old = root.revocationList({}, {-day, -1});
    EXPECT_EQ(store(CertStorage::Crls, old), 0);
    EXPECT_EQ(store(CertStorage::Crls, first), 0);
    EXPECT_THAT(stored(CertStorage::Crls), ElementsAre(first, twins));

    // But it still tells more than an older one that is over, too.
    const std::string older = root.revocationList({}, {-9 * day, -day});
    open(CertStorage::Crls)->Replace(0, bytes(old));
    EXPECT_EQ(store(CertStorage::Crls, older), 0);
    EXPECT_THAT(stored(CertStorage::Crls), ElementsAre(old, twins));
}

TEST_F(CertChainTest, RevocationListsOfOthersAreRefused) {
    store(CertStorage::CaCerts, root.certificate());
    EXPECT_EQ(store(CertStorage::Crls, Authority("Root").revocationList({})),
              kvr::result::invalidCrl);
    EXPECT_EQ(store(CertStorage::Crls,
                    root.revocationList({1}, {}, {{NID_delta_crl, "critical,DER:020101"}})),
              kvr::result::invalidCrl);
    EXPECT_EQ(store(CertStorage::Crls, "a login page"), kvr::result::invalidCrl);
    // Whose authority is unknown, nobody can tell.
    EXPECT_EQ(store(CertStorage::Crls, Authority("Stranger").revocationList({}, {-2 * day, -day})),
              0);
}

TEST_F(CertChainTest, RevocationListsOfStrangersHaveLittleRoom) {
    store(CertStorage::CaCerts, root.certificate());
    const auto offer = [&](const Authority& authority, double megabytes) {
        const std::string comment(static_cast<std::size_t>(megabytes * (1 << 20)), 'x');
        return store(CertStorage::Crls,
                     authority.revocationList({}, {}, {{NID_netscape_comment, comment}}));
    };
    EXPECT_EQ(offer(Authority("Long"), 4.1), kvr::result::invalidCrl);
    const std::vector<Authority> strangers{Authority("1"), Authority("2"), Authority("3"),
                                           Authority("4"), Authority("5")};
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(offer(strangers[i], 3.9), i < 4 ? i : kvr::result::invalidCrl);
    EXPECT_EQ(offer(strangers[0], 3.9), 0);
    EXPECT_EQ(offer(root, 4.1), 4);
}

}  // namespace
