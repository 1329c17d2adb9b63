// What profiles need for a connection, as front ends ask for it.
#include <fstream>

#include "core/certs/certstorage.h"
#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "core/tests/hub.h"
#include "testbed/certificates/authority.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Sees which PIN the last connect has left behind.
struct Front : FrontEnd {
    using FrontEnd::connectPin;
};

// The lookups get little more from a profile than the text in userConfig.cert, an index into the
// certificate store of "ivan". The tests therefore put real certificates with metadata into that
// store and hand the hub a profile that points there.
struct LookupsTest : HubTest {
    Front hub;
    // The same authority signs what withKey() stores, so adding its one certificate to CaCerts is
    // enough to make an earlier certificate verifiable.
    const testbed::Authority authority{"Authority"};

    /// Answers the index.
    int store(CertStorage::CertType type, const std::string& certificate) {
        const std::unique_ptr<CertStorage> store(CertStorage::Open("ivan", type));
        return store->Add(SecContainer(certificate));
    }

    /// A profile with a certificate whose key is where the metadata say.
    _Account withKey(const CertMetadata& metadata, testbed::Period period = {}) {
        // The serial is raised before use, giving 1, 2 and so on, because a test may call this
        // repeatedly and its certificates should stay distinct.
        const int index =
            store(CertStorage::UserCerts,
                  authority.issue("ivan", ++serial_, period, {{NID_ext_key_usage, "clientAuth"}}));
        const std::unique_ptr<CertStorage> certificates(
            CertStorage::Open("ivan", CertStorage::UserCerts));
        // Metadata belong to an index, so they can be set no sooner than Add() has answered one.
        EXPECT_EQ(certificates->SetMeta(metadata, index), 0);
        _Account profile("key");
        // The index goes into the profile as one hexadecimal digit: 3 becomes "3" and 10 becomes
        // "a". This holds for indexes 0 to 15, so a test must not store more user certificates
        // than that.
        profile.userConfig.cert = std::string(1, "0123456789abcdef"[index]);
        profile.connections.emplace_back().address = "10.0.0.1";
        return profile;
    }

private:
    long serial_ = 0;
};

// An empty name is left out rather than stored empty. A lookup then finds no name in the metadata
// and has to turn to the key storage itself.
CertMetadata keyAt(int type, const std::string& path, const std::string& name, int index = 0) {
    CertMetadata metadata;
    metadata.add(CertMetadata::KeyStorageType, type);
    metadata.add(CertMetadata::KeyIndex, index);
    metadata.add(CertMetadata::KeyStoragePath, path);
    if (!name.empty()) metadata.add(CertMetadata::KeyName, name);
    return metadata;
}

TEST_F(LookupsTest, KeysAreFoundThroughTheCertificate) {
    // A path already written as hexadecimal pairs is shown as it is, while raw bytes are turned
    // into pairs: "\x0a\x1b" gives [0A:1B], and "/" is the byte 0x2F, hence [2F]. An empty path
    // leaves the brackets empty, except for FS, which shows none.
    const struct {
        int type;
        const char* path;
        const char* shown;
    } storages[] = {
        {KeyStorage::FS, "", "System"},
        {KeyStorage::RUTOKEN, "00:1A", "Rutoken [00:1A]"},
        {KeyStorage::RUTOKEN, "\x0a\x1b", "Rutoken [0A:1B]"},
        {KeyStorage::RUTOKEN_P11, "", "Rutoken []"},
        {KeyStorage::USB_FLASH, "/", "Unknown [2F]"},
    };
    for (const auto& [type, path, shown] : storages) {
        const _Account profile = withKey(keyAt(type, path, "my key", 5));
        EXPECT_EQ(hub.getKeyStorTypeForProfile(profile), type);
        EXPECT_EQ(hub.getKeyStorNameForProfile(profile), shown);
        EXPECT_EQ(hub.getKeyContNameForProfile(profile), "my key");
        EXPECT_EQ(hub.getKeyParamsForProfile(profile).containerIndex, 5);
    }
    // Type, path, index and name all stood in the metadata, so even the token types are answered
    // without asking for a PIN.
    EXPECT_THAT(hub.asked, IsEmpty());

    _Account none("none");
    CertMetadata metadata;
    // Three ways to have no key: no certificate bound, a well-formed index with nothing behind it
    // (hexadecimal 3e7 is 999), and text that is no hexadecimal number.
    for (const std::string cert : {"", "3e7", "zz"}) {
        none.userConfig.cert = cert;
        EXPECT_EQ(hub.getKeyStorTypeForProfile(none), KeyStorage::DEFAULT);
        // The parameters carry the error in their storageType field, whereas the plain type lookup
        // answers DEFAULT. A caller of getKeyParamsForProfile() has to check that field before
        // using the rest.
        EXPECT_EQ(hub.getKeyParamsForProfile(none).storageType, kvr::result::keyInfoNotLoaded);
        EXPECT_EQ(hub.getKeyStorNameForProfile(none), "");
        EXPECT_EQ(hub.getKeyContNameForProfile(none), "");
        EXPECT_EQ(hub.getCertMetaForProfile(none, metadata), kvr::result::keyInfoNotLoaded);
    }
}

TEST_F(LookupsTest, NamesThatOnlyTheStorageKnowsAreReadThere) {
    const std::unique_ptr<KeyStorage> storage(KeyStorage::Open(&hub, "", "", KeyStorage::FS));
    // The name is expected right behind the first 905 bytes of the container. The two bytes
    // written at the front replace zeros, so the length stays 905.
    std::string container(905, '\0');
    container.replace(0, 2, "\x30\x82");
    const int index = storage->Add(SecContainer(container + "stored name"));
    ASSERT_GE(index, 0);
    // The metadata give the index but no name, so "stored name" can only have come from the
    // container.
    EXPECT_EQ(hub.getKeyContNameForProfile(withKey(keyAt(KeyStorage::FS, "", "", index))),
              "stored name");

    // A token wants its PIN: that of this connect, else the stored one, else the user's.
    _Account token = withKey(keyAt(KeyStorage::JACARTA, "none", ""));
    // No name comes back for this token, but the question recorded next shows that a PIN was
    // sought for it.
    EXPECT_EQ(hub.getKeyContNameForProfile(token), "");
    EXPECT_THAT(hub.asked, ElementsAre("Enter a PIN"));
    token.userConfig.pin.assign(KvrSecContainer("1234"));
    EXPECT_EQ(hub.getKeyContNameForProfile(token), "");
    // The count is still one: the PIN stored in the profile took the place of a second question.
    EXPECT_EQ(hub.asked.size(), 1);

    // The PIN of the last connect would bring another profile's token closer to being locked.
    addProfile("office", "secret");
    Bag connect = bagOf({{Param::Name, "office"}, {Param::Pin, "4321"}});
    // No service is set up in this test, so the results of both connects are left unchecked. What
    // counts is the PIN that each leaves in connectPin.
    hub.SendCommand(Command::Connect, connect);
    EXPECT_TRUE(hub.connectPin.load());
    connect.delParam(Param::Pin);
    hub.SendCommand(Command::Connect, connect);
    EXPECT_FALSE(hub.connectPin.load());
}

TEST_F(LookupsTest, StatusTellsWhatIsMissing) {
    // No revocation list is provided here, so the check against it is switched off to let the
    // status depend on the profile and its certificates.
    std::ofstream("/etc/kvr/settings-general.json") << R"({"cert_check_against_crl":false})";
    const CertMetadata key = keyAt(KeyStorage::FS, "", "key");
    _Account profile = withKey(key);
    EXPECT_LT(hub.getProfileStatus(profile), 0);  // nobody vouches for the certificate
    // CaCerts counts apart from UserCerts: this is index 0 although a user certificate has been
    // stored before.
    ASSERT_EQ(store(CertStorage::CaCerts, testbed::bundle({authority.certificate()})), 0);
    EXPECT_EQ(hub.getProfileStatus(profile), 0);
    EXPECT_EQ(hub.getProfileStatus(withKey(key, {-100, -10})), kvr::result::certificateExpired);

    // Each change is made to a copy, so a result can be traced to that change alone. The profile
    // is captured by reference, so after its reassignment further down the same helper starts from
    // the new one.
    const auto changed = [&](auto change) {
        _Account other = profile;
        change(other);
        return hub.getProfileStatus(other);
    };
    EXPECT_EQ(changed([](auto& other) { other.userConfig.cert.clear(); }),
              kvr::result::certificateNotBound);
    EXPECT_EQ(changed([](auto& other) { other.userConfig.cert = "3e7"; }),
              kvr::result::certificateStoreError);
    EXPECT_EQ(changed([](auto& other) { other.userConfig.authType = 2; }),
              kvr::result::invalidValue);
    // This type of authentication needs a login, which the profile lacks.
    EXPECT_EQ(changed([](auto& other) { other.userConfig.authType = 1; }), kvr::result::noLogin);
    // The address moves from the list into the profile's own connection. That is enough for
    // version 3, while version 4 reports noAddress once the list is empty. The inner lambda copies
    // the version because it outlives this call.
    const auto withOwnAddress = [](int version) {
        return [=](auto& other) {
            other.connections.clear();
            other.connection.address = "10.0.0.1";
            other.connection.params.rasVersion = version;
            other.userConfig.authType = 1;
            other.userConfig.login = "ivan";
        };
    };
    EXPECT_EQ(changed(withOwnAddress(3)), 0);
    EXPECT_EQ(changed(withOwnAddress(4)), kvr::result::noAddress);

    const std::unique_ptr<KeyStorage> storage(KeyStorage::Open(&hub, "", "", KeyStorage::FS));
    // Two bytes and 903 zeros again put the name behind byte 905. A key of this form serves
    // version 4, and the same profile set to version 3 gets keyStorageNotFound.
    const int newer = storage->Add(SecContainer("\x30\x82" + std::string(903, '\0') + "key"));
    profile = withKey(keyAt(KeyStorage::FS, "", "key", newer));
    EXPECT_EQ(changed([](auto& other) { other.connection.params.rasVersion = 4; }), 0);
    EXPECT_EQ(changed([](auto& other) { other.connection.params.rasVersion = 3; }),
              kvr::result::keyStorageNotFound);
}

TEST_F(LookupsTest, ProfilesAreFoundByName) {
    EXPECT_EQ(hub.getKeyStorTypeForProfile("office"), kvr::result::profileNotFound);
    addProfile("office");
    EXPECT_EQ(hub.getProfileLogin("office"), "ivan@office");
    EXPECT_EQ(hub.getProfileLogin("home"), "");
    EXPECT_EQ(hub.getKeyStorTypeForProfile("office"), KeyStorage::DEFAULT);
    EXPECT_EQ(hub.getKeyStorTypeForProfile(""), kvr::result::profileNotFound);
    std::filesystem::remove("/home/ivan/.kvr/cfg");
    // A directory in place of the file makes reading fail even for root, whom missing permissions
    // would not stop.
    std::filesystem::create_directory("/home/ivan/.kvr/cfg");  // nobody can read that
    EXPECT_EQ(hub.getProfileLogin("office"), "");

    DistinguishedName name;
    name.commonName = "gw1";
    // The length is given because the text starts with a zero byte, at which a plain C string
    // would end. The four bytes are two characters of two bytes each and come out as "RU".
    name.countryName = std::string("\0R\0U", 4);
    EXPECT_EQ(hub.formatAsInfo(name), "CN = gw1; C = RU; ");
}

}  // namespace
