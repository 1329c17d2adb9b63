/*
 * Checks the osslwrap layer over OpenSSL with GOST keys and certificates from the testbed: object
 * identifiers, signatures, DER and PEM, names, extensions and private keys. watchMemory has to run
 * before anything else touches OpenSSL, because it replaces the allocator.
 * LeavesNoCopiesOfPrivateKeysInMemory relies on that, since testbed::copiesLeft counts secrets in
 * blocks that are given back. Certificates of the older gateways are made on the spot from testbed
 * keys.
 */
#include <gmock/gmock.h>
#include <openssl/x509v3.h>

#include "k4proto/tests/gostkeys.h"
#include "testbed/secrets.h"

namespace {

// Static objects of other files may come first and use OpenSSL already.
const int oldKey = osslwrap::oldKeyNid();

/// Has OpenSSL's memory searched for secrets when it is given back. Possible only before its first
/// use.
[[gnu::constructor(101)]] void watchMemory() {
    // Constructors with a priority run before ordinary static objects such as oldKey, and 101 is
    // the first priority that is not reserved. Freed blocks pass through testbed::release, where
    // they can be searched.
    CRYPTO_set_mem_functions(
        [](std::size_t size, const char*, int) { return std::malloc(size); },
        [](void* block, std::size_t size, const char*, int) { return std::realloc(block, size); },
        [](void* block, const char*, int) { testbed::release(block); });
}

std::vector<char> certificate(const std::string& set, const std::string& name) {
    return gostkeys::read(testbed::certificates(set) / (name + ".cer"));
}

TEST(OpenSsl, KnowsTheOlderGatewaysIdentifiersAsObjectsOfTheirOwn) {
    const struct {
        const char* oid;
        int nid;
    } cases[] = {
        {"1.2.643.2.1.3.1.2", oldKey},
        {"1.2.643.2.1.3.1.2.1", osslwrap::oldSignatureNid()},
        {"1.2.643.2.1.3.1.1.1", osslwrap::old2001SignatureNid()},
        {"1.2.643.100.5", osslwrap::ogrnipNid()},
    };
    for (const auto& [oid, nid] : cases) {
        // Two identifiers that are both unknown would be equal as NID_undef, so this has to be
        // checked before the comparison.
        EXPECT_NE(nid, NID_undef) << oid;
        EXPECT_EQ(nid, OBJ_txt2nid(oid)) << oid;
    }
}

TEST(OpenSsl, VerifiesCertificatesOfEveryGostKey) {
    for (const auto set : {"2001", "2012-256", "2012-256-b", "2012-512"}) {
        const osslwrap::Certificate user(osslwrap::getX509(certificate(set, "user")));
        const osslwrap::Certificate root(osslwrap::getX509(certificate(set, "root")));
        const osslwrap::Certificate other(osslwrap::getX509(certificate(set, "intermediate")));
        ASSERT_TRUE(user && root && other) << set;
        EXPECT_EQ(X509_verify(user.get(), X509_get0_pubkey(root.get())), 1)
            << osslwrap::lastError();
        // X509_verify gives 0 for a wrong signature and may give a negative number for other
        // errors, so anything but 1 counts as refused.
        EXPECT_NE(X509_verify(user.get(), X509_get0_pubkey(other.get())), 1) << set;
    }
}

TEST(OpenSsl, ExportsWhatItParsed) {
    const auto der = certificate("2012-256", "user");
    const osslwrap::Certificate parsed(osslwrap::getX509(der));
    std::vector<char> back;
    EXPECT_TRUE(osslwrap::exportToDer(parsed.get(), back));
    // The export has to match the file byte for byte.
    EXPECT_EQ(back, der);

    std::string pem;
    const auto bytes = reinterpret_cast<const unsigned char*>(der.data());
    EXPECT_TRUE(osslwrap::exportToPem(bytes, der.size(), pem));
    const auto file = testbed::read(testbed::certificates("2012-256") / "user.pem");
    EXPECT_THAT(std::string(file.begin(), file.end()), testing::StartsWith(pem));  // issuers follow

    EXPECT_FALSE(osslwrap::exportToDer(nullptr, back));
    // One byte short, the certificate no longer parses, so there is nothing to export.
    EXPECT_FALSE(osslwrap::exportToPem(bytes, der.size() - 1, pem));
    EXPECT_FALSE(osslwrap::getX509({}));
}

TEST(OpenSsl, BuildsNamesAndExtensions) {
    const osslwrap::Owned<X509_NAME, X509_NAME_free> name(X509_NAME_new());
    EXPECT_EQ(osslwrap::x509NameAddEntryByNID(name.get(), NID_commonName, MBSTRING_UTF8, "Имя"), 0);
    // An empty value is reported as a success but adds no entry. With the unknown field refused,
    // the common name and OGRNIP make the count of 2.
    EXPECT_EQ(osslwrap::x509NameAddEntryByNID(name.get(), NID_title, MBSTRING_UTF8, ""), 0);
    EXPECT_EQ(osslwrap::x509NameAddEntryByTxt(name.get(), "OGRNIP", V_ASN1_NUMERICSTRING,
                                              "123456789012345"),
              0);
    EXPECT_EQ(osslwrap::x509NameAddEntryByTxt(name.get(), "no such field", MBSTRING_UTF8, "x"), -1);
    EXPECT_EQ(X509_NAME_entry_count(name.get()), 2);

    STACK_OF(X509_EXTENSION)* extensions = sk_X509_EXTENSION_new_null();
    EXPECT_EQ(osslwrap::add_ext(extensions, NID_key_usage, "critical,digitalSignature"), 0);
    EXPECT_EQ(osslwrap::add_ext(extensions, NID_certificate_policies, "1.2.643.100.113.1"), 0);
    EXPECT_EQ(osslwrap::add_ext_by_name(extensions, "extendedKeyUsage", "clientAuth"), 0);
    EXPECT_EQ(osslwrap::add_ext(extensions, NID_key_usage, "no such usage"), -1);
    EXPECT_EQ(osslwrap::add_ext_by_name(extensions, "no such name", "x"), -1);
    // The two refused extensions must leave nothing on the stack.
    EXPECT_EQ(sk_X509_EXTENSION_num(extensions), 3);
    // Frees the extensions together with the stack that holds them.
    sk_X509_EXTENSION_pop_free(extensions, X509_EXTENSION_free);
}

TEST(OpenSsl, MakesThePrivateKeyOfACertificate) {
    // The number comes from the key and the curve from the certificate, so the same number can be
    // tried with certificates it does not belong to.
    const auto make = [](const K4SecContainer& number, const std::vector<char>& der) {
        K4MaskedSecContainer<32> key;
        key.assign(number);
        return osslwrap::Key(osslwrap::makeOpenSSLKey(key, der));
    };
    const auto fits = [&](const K4SecContainer& number, const std::vector<char>& der) {
        const osslwrap::Certificate certificate(osslwrap::getX509(der));
        const auto key = make(number, der);
        // A key that could not be made counts as not fitting. Otherwise OpenSSL compares its
        // public half with the one in the certificate.
        return key && X509_check_private_key(certificate.get(), key.get()) == 1;
    };
    for (const auto set : {"2001", "2012-256", "2012-256-b"}) {
        const auto key = gostkeys::openKey(testbed::certificates(set) / "user.key");
        EXPECT_TRUE(fits(gostkeys::number(key), certificate(set, "user"))) << set;
        EXPECT_FALSE(fits(gostkeys::number(key), certificate(set, "root"))) << set;
    }
    // The text has exactly 32 bytes, so the refusals below are due to the certificate: one with a
    // 512-bit key, and none at all.
    const K4SecContainer number(std::string_view("a number of 32 bytes for any key"));
    EXPECT_FALSE(make(number, certificate("2012-512", "user")));
    EXPECT_FALSE(make(number, {}));
    // In turn, the parameter set is missing, the kind of key is missing, and a kind of key is
    // given where a parameter set belongs.
    for (const auto& [kind, paramset] :
         {std::pair{NID_id_GostR3410_2012_256, NID_undef},
          std::pair{NID_undef, NID_id_GostR3410_2001_CryptoPro_A_ParamSet},
          std::pair{NID_id_GostR3410_2012_256, NID_id_GostR3410_2012_256}})
        EXPECT_FALSE(osslwrap::convertToEVP_PKEY(number.data(), 32, kind, paramset));
}

TEST(OpenSsl, LeavesNoCopiesOfPrivateKeysInMemory) {
    const auto file = testbed::certificates("2012-256") / "user.key";
    const K4SecContainer number = gostkeys::number(gostkeys::openKey(file));
    // Big numbers may lie in memory with either end first, so both orders are searched for.
    const std::string forwards(number.begin(), number.end()),
        backwards(forwards.rbegin(), forwards.rend());
    const std::string_view secrets[] = {forwards, backwards};
    // This is the control: opening the key file does leave copies, which proves that the search
    // finds them. Without it the 0 below would mean little.
    EXPECT_GT(testbed::copiesLeft(secrets, [&] { gostkeys::openKey(file); }), 0);

    const auto der = certificate("2012-256", "user");
    K4MaskedSecContainer<32> key;
    key.assign(number);
    // The key is freed inside the lambda, so its memory has been given back by the time copies are
    // counted.
    EXPECT_EQ(testbed::copiesLeft(
                  secrets, [&] { EXPECT_TRUE(osslwrap::Key(osslwrap::makeOpenSSLKey(key, der))); }),
              0);
}

TEST(OpenSsl, TakesCertificatesOfTheOlderGateways) {
    const auto folder = testbed::certificates("2012-256");
    const auto rootKey = gostkeys::openKey(folder / "root.key");
    const auto userKey = gostkeys::openKey(folder / "user.key");
    // The user's certificate is issued by the root, and the root's below by itself. Hence the
    // root's key verifies the user's certificate, but the user's key does not verify the root's.
    const auto der = gostkeys::oldCertificate(userKey, "User", rootKey, "Root");
    const osslwrap::Certificate user(osslwrap::getX509(der));
    const osslwrap::Certificate root(
        osslwrap::getX509(gostkeys::oldCertificate(rootKey, "Root", rootKey, "Root")));
    ASSERT_TRUE(user && root);
    EXPECT_EQ(X509_verify(user.get(), X509_get0_pubkey(root.get())), 1) << osslwrap::lastError();
    EXPECT_NE(X509_verify(root.get(), X509_get0_pubkey(user.get())), 1);

    K4MaskedSecContainer<32> number;
    number.assign(gostkeys::number(userKey));
    // The older form of certificate must also do for making the matching private key.
    const osslwrap::Key key(osslwrap::makeOpenSSLKey(number, der));
    EXPECT_EQ(X509_check_private_key(user.get(), key.get()), 1);

    // True for the certificate in the older form, false for an ordinary one and for no certificate
    // at all.
    EXPECT_TRUE(osslwrap::useTlsV_1_0(der));
    EXPECT_FALSE(osslwrap::useTlsV_1_0(certificate("2012-256", "user")));
    EXPECT_FALSE(osslwrap::useTlsV_1_0({}));
}

}  // namespace
