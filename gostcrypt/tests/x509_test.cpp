#include "gostcrypt/pkix/name.h"
#include "gostcrypt/tests/records.h"
#include "testbed/certificates/openssl.h"
#include "testbed/der.h"

using namespace der;
using namespace kvr::literals;
using namespace records;
using vectors::view;

namespace {

// ---- certificates made by OpenSSL

class MadeByOpenssl : public testing::TestWithParam<const char*> {
protected:
    const std::filesystem::path folder = testbed::certificates(GetParam());
    const Certificate root{testbed::read(folder / "root.cer")};
    const Certificate intermediate{testbed::read(folder / "intermediate.cer")};
    const Certificate server{testbed::read(folder / "server.cer")};
    const Certificate user{testbed::read(folder / "user.cer")};
};
INSTANTIATE_TEST_SUITE_P(X509, MadeByOpenssl,
                         testing::Values("2001", "2012-256", "2012-256-b", "2012-512"));

TEST_P(MadeByOpenssl, HasItsFields) {
    ASSERT_EQ(user.status, TWC_STATUS_OK);
    EXPECT_EQ(user.version, 2u);
    EXPECT_EQ(bytes(user.serialNumber), Bytes({0x10, 0x05}));
    EXPECT_EQ(text(user.issuer),
              "id-at-countryName=RU, id-at-organizationName=Test, id-at-commonName=Корневой");
    EXPECT_EQ(text(user.subject),
              "id-at-countryName=RU, id-at-organizationName=Test, id-at-commonName=Пользователь, "
              "pkcs9-emailAddress=user@gateway.test, INN=007700000000, ?=7700000000");

    char end[64];
    std::strftime(end, sizeof end, "notAfter=%b %e %H:%M:%S %Y GMT\n", &user.notAfter);
    EXPECT_EQ(end,
              testbed::run("openssl x509 -noout -enddate -in " + (folder / "user.pem").string()));

    ASSERT_TRUE(user.extensions.keyUsage);
    EXPECT_EQ(user.extensions.keyUsage->bits, 0x11u);
    EXPECT_EQ(user.extensions.keyUsage->ext.critical, 1);
    std::vector<const twcASNOid_t*> found;
    for (auto* record = user.extensions.first; record; record = record->next)
        found.push_back(record->oid);
    EXPECT_EQ(found,
              std::vector({&twcASNOidid_ce_keyUsage, &twcASNOidid_ce_extKeyUsage,
                           &twcASNOidid_ce_subjectAltName, &twcASNOidid_ce_subjectKeyIdentifier,
                           &twcASNOidid_ce_authorityKeyIdentifier2,
                           &twcASNOidid_ce_CRLDistributionPoints}));
    EXPECT_EQ(user.extensions.last->critical, 0);
    EXPECT_EQ(user.signatureAlgorithm, user.tbsSignatureAlgorithm);
}

TEST_P(MadeByOpenssl, VerifiesUnderItsIssuerAlone) {
    EXPECT_EQ(twcX509CertVerify(&root, &root), TWC_STATUS_OK);
    EXPECT_EQ(twcX509CertVerify(&root, &intermediate), TWC_STATUS_OK);
    EXPECT_EQ(twcX509CertVerify(&intermediate, &server), TWC_STATUS_OK);
    EXPECT_EQ(twcX509CertVerify(&root, &user), TWC_STATUS_OK);
    EXPECT_EQ(twcX509CertVerify(&intermediate, &user), TWC_STATUS_FAILED);
    EXPECT_EQ(twcX509CertVerifyBlob(&root, &user.signature, &user.signature), TWC_STATUS_FAILED);

    // The algorithm stands twice in a certificate, and only the first is signed.
    Bytes der = testbed::read(folder / "user.cer");
    const Bytes algorithm = bytes(*user.signatureAlgorithm->der);
    std::ranges::find_end(der, algorithm)[algorithm.size() - 1] ^= 1;
    const Certificate changed(der);
    EXPECT_EQ(twcX509CertVerify(&root, &changed), TWC_STATUS_FAILED);
}

TEST(X509, CopiesAreIndependent) {
    twcX509Cert_st copy;
    binstr_t raw{};
    const auto der = testbed::read(testbed::certificates("2001") / "root.cer");
    {
        const Certificate original(der);
        ASSERT_EQ(twcX509CertCopy(&copy, &original), TWC_STATUS_OK);
        ASSERT_EQ(twcX509CertCopyRaw(&raw, &original), TWC_STATUS_OK);
    }
    EXPECT_EQ(bytes(raw), der);
    EXPECT_EQ(twcX509CertVerify(&copy, &copy), TWC_STATUS_OK);
    EXPECT_EQ(twcX509NameCompare(&copy.issuer, &copy.subject), 0);
    binstr_free(&raw);
    twcX509CertFree(&copy);
}

TEST(X509, VerifiesThePublishedExample) {
    const auto examples = vectors::load("x509");
    const Request request(vectors::base64(examples[0]));
    const Certificate cert(vectors::base64(examples[1]));
    const RevocationList crl(vectors::base64(examples[2]));
    EXPECT_EQ(twcX509CertVerify(&cert, &cert), TWC_STATUS_OK);
    EXPECT_EQ(twcX509CertVerifyBlob(&cert, &request.body, &request.signature), TWC_STATUS_OK);
    EXPECT_EQ(twcX509CRLVerify(&crl, &cert), TWC_STATUS_OK);
}

// ---- certificates made by hand

Bytes extensions(std::initializer_list<Bytes> list) {
    return element(0xA3, sequence(join(list)));
}

const Bytes critical = {1, 1, 0xFF}, keyUsage = {6, 3, 0x55, 0x1D, 0x0F},
            unknown = {6, 3, 0x55, 0x1D, 0x7F};

TEST(X509, ReadsOptionalFieldsByTheirTags) {
    const Certificate cert(
        certificate({.version = {},
                     .tail = join({element(0x81, "000102"_hex), element(0x82, "0003"_hex),
                                   extensions({sequence(unknown, critical, "0401ff"_hex),
                                               sequence(keyUsage, "0404030205a0"_hex)})})}));
    ASSERT_EQ(cert.status, TWC_STATUS_OK);
    EXPECT_EQ(cert.version, 0u);
    EXPECT_EQ(bytes(cert.serialNumber), Bytes({0x00, 0x80}));
    EXPECT_EQ(bytes(cert.issuerUniqueID), Bytes({1, 2}));
    EXPECT_EQ(bytes(cert.subjectUniqueID), Bytes({3}));
    EXPECT_EQ(bytes(cert.signature), Bytes({0xAB, 0xCD}));

    const twcX509Ext_t* first = cert.extensions.first;
    EXPECT_EQ(first->oid, nullptr);
    EXPECT_EQ(first->critical, 1);
    EXPECT_EQ(bytes(first->value), Bytes({4, 1, 0xFF}));
    EXPECT_EQ(first->next, &cert.extensions.keyUsage->ext);
    EXPECT_EQ(first->next->critical, 0);
    EXPECT_EQ(cert.extensions.keyUsage->bits, 5u);

    // The key is not GOST: nothing verifies under it.
    EXPECT_EQ(cert.keyInfo.algorithm, nullptr);
    EXPECT_EQ(twcX509CertVerify(&cert, &cert), TWC_STATUS_BAD_FORMAT);
}

TEST(X509, RefusesWhatItCannotRead) {
    const Bytes constructed =
        element(0x31, sequence(Bytes{6, 3, 0x55, 4, 0x7F}, sequence("020101"_hex)));
    const struct {
        const char* what;
        CertificateFields fields;
        twcStatus_t status;
    } cases[] = {
        {"version 4", {.version = {0xA0, 3, 2, 1, 3}}, TWC_STATUS_SHORT_INPUT},
        {"long version", {.version = {0xA0, 4, 2, 2, 0, 2}}, TWC_STATUS_SHORT_INPUT},
        {"empty name", {.issuer = sequence()}, TWC_STATUS_SHORT_INPUT},
        {"constructed attribute", {.issuer = sequence(constructed)}, TWC_STATUS_BAD_FORMAT},
        {"key usage without bits",
         {.tail = extensions({sequence(keyUsage, "0403030100"_hex)})},
         TWC_STATUS_SHORT_INPUT},
    };
    for (const auto& [what, fields, status] : cases)
        EXPECT_EQ(Certificate(certificate(fields)).status, status) << what;
}

TEST(X509, SurvivesDamage) {
    damage(testbed::read(testbed::certificates("2012-256") / "user.cer"), [](const Bytes& der) {
        const Certificate cert(der);
        if (cert.status)
            EXPECT_FALSE(cert.extensions.first || cert.issuer.values.count || cert.asn.input.data);
        else
            text(cert.issuer) + text(cert.subject);
    });
}

// ---- names

class Name : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(twcX509NameInit(&name), TWC_STATUS_OK); }
    void TearDown() override { twcX509NameFree(&name); }
    static void add(twcX509Name_t& name, const twcASNOid_t& oid, const std::string& value,
                    int same_rdn = 0) {
        const binstr_t bytes = view(value);
        ASSERT_EQ(twcX509NameAddValue(&name, &oid, &twcASNTypeUTF8String, &bytes, same_rdn),
                  TWC_STATUS_OK);
    }
    twcX509Name_t name;
};

TEST_F(Name, KeepsItsPartsTogetherWhileItGrows) {
    std::string expected;
    for (int i = 0; i < 40; ++i) {
        add(name, twcASNOidid_at_title, std::to_string(i), i % 3);
        if (i) expected += i % 3 ? "+" : ", ";
        expected += "id-at-title=" + std::to_string(i);
    }
    EXPECT_EQ(text(name), expected);

    twcX509Name_t copy;
    ASSERT_EQ(twcX509NameCopy(&copy, &name), TWC_STATUS_OK);
    EXPECT_EQ(text(copy), expected);
    twcX509NameFree(&copy);

    int calls = 0;
    const auto stopAtSecond = [](const twcX509NameValue_t*, void* calls) {
        return ++*static_cast<int*>(calls) == 2 ? 7 : 0;
    };
    EXPECT_EQ(twcX509NameForEach(&name, stopAtSecond, &calls), 7);
    EXPECT_EQ(calls, 2);
}

TEST_F(Name, ComparesStringsAndGroupingButNotAttributes) {
    add(name, twcASNOidid_at_title, "a");
    add(name, twcASNOidid_at_title, "b", 1);
    const auto compare = [&](const twcASNOid_t& oid, const char* second, int same_rdn,
                             int count = 2) {
        twcX509Name_t other;
        twcX509NameInit(&other);
        add(other, oid, "a");
        if (count == 2) add(other, oid, second, same_rdn);
        const int result = twcX509NameCompare(&name, &other);
        twcX509NameFree(&other);
        return result;
    };
    EXPECT_EQ(compare(twcASNOidid_at_commonName, "b", 1), 0);
    EXPECT_EQ(compare(twcASNOidid_at_title, "b", 0), 1);
    EXPECT_EQ(compare(twcASNOidid_at_title, "c", 1), 1);
    EXPECT_EQ(compare(twcASNOidid_at_title, "", 1, 1), 1);
}

TEST(X509, NamesNeedToBeInitialised) {
    twcX509Name_t zeroed{};
    const std::string text = "a";
    const binstr_t value = view(text);
    EXPECT_EQ(twcX509NameAddValue(&zeroed, &twcASNOidid_at_title, &twcASNTypeUTF8String, &value, 0),
              TWC_STATUS_BAD_ARGUMENT);
}

// ---- lists of certificates

TEST(X509, ChainOwnsItsCertificates) {
    twcX509CertChain_t chain;
    twcX509CertChainInit(&chain);
    for (const std::uint8_t serial : {2, 3, 1}) {
        auto* cert = static_cast<twcX509Cert_st*>(std::malloc(sizeof(twcX509Cert_st)));
        const Bytes der = certificate({.issuer = name(std::to_string(serial))});
        const binstr_t input = view(der);
        ASSERT_EQ(twcX509CertParseBinary(cert, &input), TWC_STATUS_OK);
        (serial == 1 ? twcX509CertChainAddHead : twcX509CertChainAddTail)(&chain, cert);
    }
    std::string seen;
    const auto visit = [](twcX509Cert_st* cert, void* seen) {
        *static_cast<std::string*>(seen) += text(cert->issuer).back();
        return text(cert->issuer).back() == '2' ? 7 : 0;
    };
    EXPECT_EQ(twcX509CertChainForEach(&chain, visit, &seen), 7);
    EXPECT_EQ(seen, "12");
    twcX509CertChainFree(&chain);
    EXPECT_EQ(chain.next, &chain);
}

}  // namespace
