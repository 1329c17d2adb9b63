// Certificates and keys as users of both generations of gateways have them.
#include <gtest/gtest.h>
#include <twcrypt.h>

#include "core/certs/certprocessor.h"
#include "core/certs/twcryptname.h"
#include "core/cryptoloader.h"
#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "core/tests/certstores.h"
#include "k4proto/keys/pkey_container.h"
#include "testbed/certificates/openssl.h"
#include "testbed/keys/profiles.h"

using UserInterface::CertProcessor;

namespace {

/// The files are made outside of the root directory that the test has.
class CertGostTest : public CertStores {
protected:
    void SetUp() override {
        folder = testbed::certificates("2012-256");
        others = testbed::certificates("2012-256-b");
        user = testbed::userOf(folder);
        for (const char* name : {"server.cer", "revoked.cer", "expired.cer", "root.p7b",
                                 "intermediate.cer", "intermediate.crl"})
            files[name] = file(folder / name);
        forged = file(others / "intermediate.crl");
        CryptoLoader::init();
        CertStores::SetUp();
    }
    void TearDown() override {
        CertStores::TearDown();
        CryptoLoader::destroy();
    }

    static SecContainer file(const std::filesystem::path& path) {
        return SecContainer(std::span<const unsigned char>(testbed::read(path)));
    }
    CertProcessor processor(CertStorage::CertType type) { return CertProcessor(&*context, type); }

    /// In the user's key folder; the key part is followed by the name.
    int addKey(std::string container) {
        const std::unique_ptr<KeyStorage> storage(
            KeyStorage::Open(&*context, "", "", KeyStorage::FS));
        return storage ? storage->Add(SecContainer(std::string_view(container += "work"))) : -1;
    }
    int bind(int key, const std::string& password, const std::string& index) {
        return processor(CertStorage::UserCerts)
            .Add("/tmp/user.cer", "", KeyStorage::FS, key, "", "work", password, index);
    }

    std::filesystem::path folder, others;
    std::map<std::string, SecContainer> files;
    SecContainer forged;
    testbed::User user;
};

TEST_F(CertGostTest, EachGatewayGetsItsAnswer) {
    auto authorities = processor(CertStorage::CaCerts);
    for (const char* name : {"root.p7b", "intermediate.cer"})
        EXPECT_GE(authorities.Add(files[name]), 0) << name;
    auto servers = processor(CertStorage::ServerCerts);
    EXPECT_EQ(servers.extendedVerify(files["server.cer"], true), kvr::result::crlNotFound);
    EXPECT_EQ(processor(CertStorage::Crls).Add(forged), kvr::result::invalidCrl);
    EXPECT_EQ(processor(CertStorage::Crls).Add(files["intermediate.crl"]), 0);
    EXPECT_EQ(servers.extendedVerify(files["server.cer"], true), 0);
    EXPECT_EQ(servers.extendedVerify(files["revoked.cer"], true), kvr::result::certificateRevoked);
    EXPECT_EQ(servers.extendedVerify(files["expired.cer"], true), kvr::result::certificateExpired);

    // The older gateways' rules
    const SecContainer own(std::span<const unsigned char>(user.certificate));
    auto users = processor(CertStorage::UserCerts);
    EXPECT_EQ(users.Verify(own), 0);
    EXPECT_EQ(users.Verify(files["expired.cer"]), kvr::result::certificateExpired);
    EXPECT_EQ(CertProcessor::parseRootCert(own).subject.commonName, "Пользователь");
    EXPECT_NE(CertProcessor::printCert("User", own).find("Пользователь"), std::string::npos);
    EXPECT_EQ(users.verifyBinaryChain({"nothing"}), kvr::result::gatewayNotAuthentic);
}

TEST_F(CertGostTest, AttributesHaveTheirNumbers) {
    const Cert certificate(SecContainer(std::span<const unsigned char>(user.certificate)));
    AttributeMap fields;
    EXPECT_EQ(twcrypt_convert_name(&certificate.record().subject, fields), 0);
    std::string numbers;
    for (const auto& [number, value] : fields) numbers += std::to_string(number) + " ";
    EXPECT_EQ(numbers, "3 6 10 191 ");
    const auto& name = fields.at(3);
    EXPECT_EQ(name.kind, Crypto::X509Cert::DirectoryString::Utf8);
    EXPECT_EQ(std::string(name.bytes.get(), name.bytes.get() + name.length), "Пользователь");
}

TEST_F(CertGostTest, ACertificateIsStoredWithItsKeyOnly) {
    const auto salt = testbed::Bytes(32, 1);
    const auto older = testbed::storedKey("secret", salt, user.key, user.seed);
    const auto box = crypto::createPcks15Container();
    ASSERT_TRUE(box->generate(K4MaskedSecContainer<32>(std::span(user.key).first<32>()),
                              K4MaskedSecContainer<40>(std::span(user.seed).first<40>()),
                              K4SecContainer(std::string_view("secret")),
                              K4SecContainer(std::span<const unsigned char>(salt).first(24)), 0));
    const auto newer = box->getBinary();
    const int keys[] = {addKey({older.begin(), older.end()}), addKey({newer.begin(), newer.end()})};
    write("/tmp/user.cer", std::string(user.certificate.begin(), user.certificate.end()));
    const SecContainer other = files["server.cer"];

    for (const int key : keys) {
        EXPECT_EQ(bind(key, "wrong", ""), kvr::result::wrongKeyPassword);
        EXPECT_FALSE(std::filesystem::exists("/home/ann/.kvr/cert/user/0000"));
        const int index = bind(key, "secret", "");
        ASSERT_EQ(index, 0);
        CertMetadata metadata;
        auto users = processor(CertStorage::UserCerts);
        ASSERT_EQ(users.getMetadataForCert(index, metadata), 0);
        EXPECT_EQ(SecContainer(metadata),
                  SecContainer(std::string_view(
                      std::string("\2\0\0\0\4\0\0\0\2\0\0\0\0\0\0\0\4\0\0\0", 20) +
                      static_cast<char>(key) +
                      std::string("\0\0\0\1\0\0\0\0\0\0\0\3\0\0\0\4\0\0\0work", 23))));

        EXPECT_EQ(users.checkKeyPass("", key, KeyStorage::FS, "", "secret", index), 0);
        EXPECT_EQ(users.checkKeyPass("", key, KeyStorage::FS, "", "Secret", index),
                  kvr::result::wrongKeyPassword);
        EXPECT_EQ(users.checkKeyPass("", 99, KeyStorage::FS, "", "secret", index),
                  kvr::result::keyNotLoaded);
        EXPECT_EQ(users.checkKeyPass("", key, KeyStorage::DEFAULT, "", "secret", index),
                  kvr::result::keyStorageNotOpened);

        const auto store = open(CertStorage::UserCerts);
        ASSERT_EQ(store->Add(other), 1);
        EXPECT_EQ(bind(key, "secret", "0001"), kvr::result::keyOfAnotherCertificate);
        EXPECT_EQ(bind(key, "wrong", "0001"), kvr::result::wrongKeyPassword);
        EXPECT_EQ(bind(key, "secret", "0000"), 0);
        for (const int each : {0, 1}) EXPECT_EQ(store->Del(each), 0);
    }
    EXPECT_EQ(processor(CertStorage::UserCerts)
                  .checkKeyPass("", keys[1], KeyStorage::FS, "", "secret", 0),
              kvr::result::certificateNotLoaded);
    std::filesystem::remove("/tmp/user.cer");
    EXPECT_EQ(bind(keys[0], "secret", ""), kvr::result::keyOfAnotherCertificate);
}

}  // namespace
