// Private keys and the certificates that they belong to.
#include "common/base64.h"
#include "common/keyfile.h"
#include "common/tests/fulldisk.h"
#include "core/certs/certprocessor.h"
#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "core/tests/hub.h"
#include "testbed/certificates/authority.h"
#include "testbed/keys/keys.h"
#include "testbed/machine/card.h"
#include "testbed/machine/stick.h"
#include "testbed/machine/tokens.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;
using UserInterface::CertProcessor, UserInterface::ProfileKeyParams;

/// Opens the key in all files of the testbed.
constexpr const char* opening = "key";

struct KeysTest : HubTest {
    FrontEnd hub;
    const std::string files = importFiles();
    const std::string certificate = files + "/user.cer", keyFile = files + "/private.key";

    int run(int command, Bag bag) { return hub.SendCommand(command, bag); }

    std::unique_ptr<KeyStorage> storage(int type = KeyStorage::FS, const std::string& path = "",
                                        const std::string& pin = "") {
        return std::unique_ptr<KeyStorage>(KeyStorage::Open(&hub, path, pin, type));
    }
    std::list<int> keys() {
        std::list<int> indexes;
        storage()->List(indexes);
        return indexes;
    }
    std::list<int> certificates() {
        std::list<int> indexes;
        std::unique_ptr<CertStorage>(CertStorage::Open("ivan", CertStorage::UserCerts))
            ->List(indexes);
        return indexes;
    }
    /// Where the certificate's key is.
    ProfileKeyParams keyOf(int index) {
        _Account profile("any");
        profile.userConfig.cert = std::to_string(index);
        return hub.getKeyParamsForProfile(profile);
    }
    /// Whether the password opens the key of a certificate.
    bool opens(const std::string& password, int index = 0, const std::string& pin = "") {
        const ProfileKeyParams key = keyOf(index);
        return CertProcessor(&hub, CertStorage::UserCerts)
                   .checkKeyPass(key.storagePath, key.containerIndex, key.storageType, pin,
                                 password, index) == 0;
    }
    /// A certificate of somebody whose key nobody here has.
    std::string stranger() const {
        const std::string path = "/tmp/stranger.cer";
        std::ofstream(path) << testbed::Authority("Authority")
                                   .issue("anna", 1, {}, {{NID_ext_key_usage, "clientAuth"}});
        return path;
    }
    /// Adds the user's certificate with its key.
    int addPair(Bag bag = {}) { return addPair(certificate, std::move(bag)); }
    int addPair(const std::string& path, Bag bag) {
        bag.setParam(Param::CertPath, path);
        bag.setParam(Param::KeyStoragePath, keyFile);
        hub.answer = [](const std::string&) { return opening; };
        hub.entropy = std::string(40, 'e');
        return run(Command::AddKeyPair, bag);
    }
};

TEST_F(KeysTest, FilesBecomeACertificateWithItsKey) {
    const auto add = [&](const std::string& path, const std::string& key, int version = 4) {
        return run(Command::AddKeyPair,
                   bagOf({{Param::CertPath, path}, {Param::KeyStoragePath, key}},
                         {{Param::RasVersion, version}}));
    };
    EXPECT_EQ(add(certificate, keyFile, 5), kvr::result::unknownGatewayVersion);
    EXPECT_EQ(add(certificate, ""), kvr::result::invalidParameters);
    EXPECT_EQ(add("", keyFile), kvr::result::invalidParameters);
    EXPECT_EQ(add(files + "/root.p7b", keyFile), kvr::result::certificateNotLoaded);
    EXPECT_EQ(add("/nowhere", keyFile), kvr::result::certificateNotLoaded);
    EXPECT_EQ(add(certificate, "/nowhere"), -4);
    EXPECT_EQ(add(certificate, certificate), kvr::result::invalidKeyFormat);
    EXPECT_THAT(hub.asked, IsEmpty());

    hub.answer = [](const std::string&) { return "wrong"; };
    EXPECT_EQ(add(certificate, keyFile), kvr::result::wrongKeyPassword);
    EXPECT_THAT(hub.asked, AllOf(SizeIs(5), testing::Contains(EndsWith(", 5 left"))));
    hub.answer = [](const std::string&) { return opening; };
    EXPECT_EQ(add(certificate, keyFile), kvr::result::terminatedByUser);
    hub.entropy = std::string(39, 'e');
    EXPECT_EQ(add(certificate, keyFile), kvr::result::noEntropy);
    hub.entropy = std::string(40, 'e');
    EXPECT_EQ(add(stranger(), keyFile), kvr::result::keyOfAnotherCertificate);
    EXPECT_THAT(keys(), IsEmpty());
    EXPECT_THAT(certificates(), IsEmpty());

    EXPECT_EQ(add(files + "/user.p7b", keyFile), 0);
    EXPECT_EQ(keyOf(0).containerName, "Office");
    EXPECT_TRUE(opens(opening));
    EXPECT_EQ(add(certificate, keyFile, 3), 0);  // now with a key for the older gateways
    EXPECT_EQ(keyOf(0).containerIndex, 1);
    EXPECT_TRUE(opens(opening));
}

TEST_F(KeysTest, NoKeyOfAnotherCertificateGoesToACardWhichWouldKeepIt) {
    const testbed::Card card;
    Bag bag = bagOf({{Param::TargetStoragePath, card.serial}, {Param::Pin, std::string(card.pin)}},
                    {{Param::KeyStorageType, KeyStorage::RUTOKEN}});
    const auto stored = [&] {
        std::list<int> indexes;
        return storage(KeyStorage::RUTOKEN, card.serial, std::string(card.pin))->List(indexes);
    };
    EXPECT_EQ(addPair(stranger(), bag), kvr::result::keyOfAnotherCertificate);
    EXPECT_EQ(stored(), 0);
    EXPECT_EQ(addPair(certificate, bag), 0);
    EXPECT_EQ(stored(), 1);
}

TEST_F(KeysTest, StoredKeysGetTheirCertificate) {
    Bag key = bagOf({{Param::KeyPassword, opening}},
                    {{Param::KeyIndex, 0}, {Param::KeyStorageType, KeyStorage::FS}});
    const auto bind = [&](const std::string& path) {
        key.setParam(Param::CertPath, path);
        return run(Command::BindCertificate, key);
    };
    EXPECT_EQ(run(Command::BindCertificate, key), kvr::result::invalidParameters);
    EXPECT_EQ(run(Command::BindCertificate, bagOf({{Param::CertPath, certificate}})),
              kvr::result::invalidParameters);
    EXPECT_EQ(bind(certificate), kvr::result::keyNotLoaded);
    // Bundles may come with a colleague's, or with the one that is replaced.
    const std::string both = "/tmp/both.p7b";
    std::ofstream(both) << testbed::bundle({read(stranger()), read(certificate)});
    ASSERT_EQ(addPair(both, {}), 0);
    EXPECT_EQ(bind(both), 0);
    EXPECT_TRUE(opens(opening));

    // A mistyped password must not cost the user a certificate that was there before.
    key.setParam(Param::KeyPassword, "wrong");
    EXPECT_EQ(bind(certificate), kvr::result::wrongKeyPassword);
    EXPECT_TRUE(opens(opening));
    key.setParam(Param::KeyPassword, opening);
    EXPECT_EQ(bind(stranger()), kvr::result::keyOfAnotherCertificate);
    EXPECT_THAT(certificates(), ElementsAre(0));
    const std::string bytes = read(certificate);
    key.setParam(
        Param::CertContent,
        kvr::encode64({reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()}));
    EXPECT_EQ(bind("/nowhere"), 0);
    EXPECT_EQ(keyOf(0).containerName, "Office");

    // A key on a disk is copied, and not when it is of no use.
    SecContainer container;
    ASSERT_GT(storage()->Get(container, 0, -1), 0);
    std::filesystem::create_directory("/tmp/disk");
    ASSERT_EQ(storage(KeyStorage::USB_FLASH, "/tmp/disk")->Add(container), 0);
    key.setParam(Param::KeyStorageType, KeyStorage::USB_FLASH);
    key.setParam(Param::KeyStoragePath, "/tmp/disk");
    key.setParam(Param::KeyPassword, "wrong");
    EXPECT_EQ(bind(""), kvr::result::wrongKeyPassword);
    EXPECT_THAT(keys(), ElementsAre(0));
    key.setParam(Param::KeyPassword, opening);
    EXPECT_EQ(bind(""), 0);
    EXPECT_THAT(keys(), ElementsAre(0, 1));
    EXPECT_EQ(keyOf(0).containerIndex, 1);
    EXPECT_EQ(keyOf(0).storagePath, "");
    EXPECT_TRUE(opens(opening));

    const testbed::Stick other("other");  // has a key of the same number
    ASSERT_EQ(storage(KeyStorage::USB_FLASH, other.path)->Add(container), 0);
    key.setParam(Param::KeyStoragePath, "/tmp/gone");
    EXPECT_EQ(bind(""), kvr::result::keyNotLoaded);
    EXPECT_THAT(keys(), ElementsAre(0, 1));
}

TEST_F(KeysTest, KeyFilesAreImportedFromStorages) {
    const std::string home = "/home/ivan/topsecretkeys";
    std::filesystem::create_directories(home);
    std::filesystem::copy_file(keyFile, home + "/private.key",
                               std::filesystem::copy_options::overwrite_existing);
    std::ofstream(home + "/letter") << "a letter";
    const auto import = [&](const std::string& name, const std::string& password, int version = 4,
                            int to = KeyStorage::FS, int from = KeyStorage::FS) {
        return run(Command::ImportKey, bagOf({{Param::KeyName, home + "/" + name},
                                              {Param::KeyPassword, password},
                                              {Param::NewKeyName, "My key"}},
                                             {{Param::KeyStorageType, from},
                                              {Param::TargetStorageType, to},
                                              {Param::RasVersion, version}}));
    };
    EXPECT_EQ(import("private.key", opening, 5), kvr::result::unknownGatewayVersion);
    EXPECT_EQ(import("private.key", opening, 4, KeyStorage::FS, KeyStorage::DEFAULT),
              kvr::result::keyStorageNotOpened);
    EXPECT_EQ(import("private.key", opening, 4, KeyStorage::IBUTTON),
              kvr::result::keyStorageNotOpened);
    EXPECT_EQ(import("nothing", opening), kvr::result::keyNotLoaded);
    EXPECT_EQ(import("letter", opening), kvr::result::invalidKeyFormat);
    EXPECT_EQ(import("private.key", "wrong"), kvr::result::wrongKeyPassword);
    const auto tag = kvr::keyfile::bytes<64>("magic");
    const auto body = kvr::keyfile::bytes<32>("internal_key"),
               mixer = kvr::keyfile::bytes<32>("new_key");
    const std::string endless(66, 'x');
    const testbed::Bytes start(8), key(32, 'k');
    const auto file = testbed::keyFile({tag, body, mixer}, endless, start, key, u"Endless");
    std::ofstream(home + "/endless.key") << std::string(file.begin(), file.end());
    EXPECT_EQ(import("endless.key", endless), kvr::result::passwordTooLong);
    EXPECT_EQ(import("private.key", opening), kvr::result::terminatedByUser);
    hub.entropy = std::string(41, 'e');
    EXPECT_EQ(import("private.key", opening), kvr::result::unknownError);
    EXPECT_THAT(keys(), IsEmpty());

    hub.entropy = std::string(40, 'e');
    for (const int version : {4, 3}) {
        EXPECT_EQ(import("private.key", opening, version), 0);
        std::string name;
        storage()->TakeNameByIndex(name, 4 - version);
        EXPECT_EQ(name, "My key");
        EXPECT_EQ(storage()->GetKeyContainerFormat(4 - version), version == 3);
    }
}

TEST_F(KeysTest, PasswordsOfProfilesKeysAreChanged) {
    ASSERT_EQ(addPair(), 0);
    const auto change = [&](const std::string& from, const std::string& to) {
        return run(Command::ChangeKeyPassword, bagOf({{Param::Profile, "office"},
                                                      {Param::KeyPassword, from},
                                                      {Param::NewKeyPassword, to}}));
    };
    EXPECT_EQ(change(opening, "New1!"), kvr::result::profileNotFound);
    addProfile("login");
    EXPECT_EQ(run(Command::ChangeKeyPassword, bagOf({{Param::Name, "login"}})),
              kvr::result::keyPasswordNotSupported);
    EXPECT_EQ(run(Command::AddProfile, bagOf({{Param::Name, "office"}})), 0);
    EXPECT_EQ(change(opening, "New1!"), kvr::result::keyInfoNotLoaded);
    EXPECT_EQ(
        run(Command::ModifyProfile, bagOf({{Param::Name, "office"}, {Param::CertIndex, "0000"}})),
        0);

    EXPECT_EQ(change(opening, opening), kvr::result::keyPasswordNotChanged);
    EXPECT_EQ(change(opening, "weak"), kvr::result::passwordTooWeak);
    EXPECT_EQ(change(opening, "Ёлка1!a"), kvr::result::forbiddenInPassword);
    EXPECT_EQ(change(opening, "New1!" + std::string(61, 'w')), kvr::result::passwordTooLong);
    EXPECT_EQ(change("wrong", "New1!"), kvr::result::wrongKeyPassword);
    EXPECT_TRUE(opens(opening));
    EXPECT_EQ(change(opening, "New1!"), 0);
    EXPECT_TRUE(opens("New1!"));
    EXPECT_TRUE(profile("office").userConfig.password.isEmpty());

    // What is stored follows, and is not asked for, in all profiles with that key.
    for (const char* name : {"home", "guest"})
        EXPECT_EQ(
            run(Command::AddProfile, bagOf({{Param::Name, name}, {Param::CertIndex, "0000"}})), 0);
    EXPECT_EQ(
        run(Command::ModifyProfile, bagOf({{Param::Name, "home"}, {Param::KeyPassword, "New1!"}},
                                          {{Param::StorePassword, 1}})),
        0);
    Bag bag = bagOf({{Param::Name, "office"}, {Param::KeyPassword, "New1!"}},
                    {{Param::StorePassword, 1}});
    hub.asked.clear();
    hub.storeAnswers = true;
    hub.answer = [](const std::string&) { return "Newer1!"; };
    EXPECT_EQ(run(Command::ChangeKeyPassword, bag), 0);
    hub.storeAnswers = false;
    hub.answer = [](const std::string&) { return "Newest1!"; };
    EXPECT_EQ(run(Command::ChangeKeyPassword, bagOf({{Param::Name, "office"}})), 0);
    EXPECT_EQ(password(profile("office").userConfig.password), "Newest1!");
    EXPECT_EQ(password(profile("home").userConfig.password), "Newest1!");
    EXPECT_TRUE(profile("guest").userConfig.password.isEmpty());
    EXPECT_TRUE(opens("Newest1!"));
    EXPECT_THAT(hub.asked, ElementsAre("new password of Office", "new password of Office"));
}

/// In place of a removable disk that is missing, another one gives its key of the same number.
TEST_F(KeysTest, KeysOfOtherCertificatesKeepTheirPassword) {
    ASSERT_EQ(addPair(), 0);
    const std::unique_ptr<CertStorage> store(CertStorage::Open("ivan", CertStorage::UserCerts));
    CertMetadata place;
    ASSERT_EQ(store->GetMeta(place, 0), 0);
    ASSERT_EQ(store->Add(SecContainer(std::string_view(read(stranger())))), 1);
    ASSERT_EQ(store->SetMeta(place, 1), 0);
    Bag office =
        bagOf({{Param::Name, "office"}, {Param::CertIndex, "0001"}, {Param::KeyPassword, opening}},
              {{Param::StorePassword, 1}});
    ASSERT_EQ(run(Command::AddProfile, office), 0);
    Bag ofProfile = bagOf({{Param::KeyPassword, opening}, {Param::NewKeyPassword, "New1!"}});
    Bag ofTls = ofProfile;
    ofProfile.setParam(Param::Name, "office");
    ofTls.setParam(Param::KeyStorageType, KeyStorage::FS);
    ofTls.setParam(Param::KeyIndex, 0);

    EXPECT_EQ(run(Command::ChangeKeyPassword, ofProfile), kvr::result::keyNotLoaded);
    ASSERT_EQ(store->SetMeta({}, 0), 0);  // only the stranger's key is known to be there
    EXPECT_EQ(run(Command::ChangeKeyPassword, ofTls), kvr::result::keyNotLoaded);
    ASSERT_EQ(store->SetMeta(place, 0), 0);
    EXPECT_TRUE(opens(opening));
    EXPECT_EQ(run(Command::ChangeKeyPassword, ofTls), 0);
    EXPECT_TRUE(opens("New1!"));
    EXPECT_EQ(password(profile("office").userConfig.password), opening);
}

TEST_F(KeysTest, AKeyThatCameMeanwhileIsNotReplaced) {
    ASSERT_EQ(addPair(), 0);
    ASSERT_EQ(addPair(), 0);
    ASSERT_EQ(
        run(Command::AddProfile, bagOf({{Param::Name, "office"}, {Param::CertIndex, "0000"}})), 0);
    const int index = keyOf(0).containerIndex;
    SecContainer other, left;
    ASSERT_GT(storage()->Get(other, 1 - index, -1), 0);
    hub.answer = [&](const std::string&) {
        EXPECT_EQ(storage()->Update(other, index, -1), 0);
        return "New1!";
    };
    EXPECT_EQ(run(Command::ChangeKeyPassword,
                  bagOf({{Param::Name, "office"}, {Param::KeyPassword, opening}})),
              kvr::result::keyNotSaved);
    storage()->Get(left, index, -1);
    EXPECT_EQ(left, other);
}

TEST_F(KeysTest, StoredSecretsGoWithTheirKey) {
    ASSERT_EQ(addPair(), 0);
    ASSERT_EQ(addPair(), 0);  // another key for the same certificate
    Bag bag = bagOf({{Param::Name, "office"},
                     {Param::CertIndex, "0000"},
                     {Param::KeyPassword, opening},
                     {Param::Pin, "1234"}},
                    {{Param::StorePassword, 1}});
    ASSERT_EQ(run(Command::AddProfile, bag), 0);
    const auto choose = [&](int index) {
        EXPECT_EQ(run(Command::ModifyProfile,
                      bagOf({{Param::Name, "office"},
                             {Param::KeyName, "Office"},
                             {Param::KeyPassword, opening}},
                            {{Param::KeyStorageType, KeyStorage::FS}, {Param::KeyIndex, index}})),
                  0);
        return password(profile("office").userConfig.pin);
    };
    EXPECT_EQ(choose(1), "1234");
    EXPECT_EQ(choose(0), "");
    EXPECT_TRUE(profile("office").userConfig.password.isEmpty());
}

TEST_F(KeysTest, NoCertificateIsLeftWithAKeyThatWasDeleted) {
    ASSERT_EQ(addPair(), 0);
    SecContainer container;
    ASSERT_GT(storage()->Get(container, 0, -1), 0);
    std::filesystem::create_directory("/tmp/disk");
    const int index = storage(KeyStorage::USB_FLASH, "/tmp/disk")->Add(container);
    // Neither the profiles, which have to forget a password, nor the old place can be stored.
    const std::string longest(4096, 'x');
    CertMetadata before;
    before.add(CertMetadata::KeyStoragePath, longest);
    std::unique_ptr<CertStorage>(CertStorage::Open("ivan", CertStorage::UserCerts))
        ->SetMeta(before, 0);
    ASSERT_EQ(run(Command::AddProfile, bagOf({{Param::Name, longest},
                                              {Param::CertIndex, "0000"},
                                              {Param::KeyPassword, opening}},
                                             {{Param::StorePassword, 1}})),
              0);
    {
        const FullDisk disk(4096);
        run(Command::BindCertificate,
            bagOf({{Param::CertPath, certificate},
                   {Param::KeyStoragePath, "/tmp/disk"},
                   {Param::KeyPassword, opening}},
                  {{Param::KeyStorageType, KeyStorage::USB_FLASH}, {Param::KeyIndex, index}}));
    }
    EXPECT_TRUE(opens(opening));
}

/// Profiles that keep the PIN of a token.
struct StoredPinsTest : KeysTest {
    std::optional<testbed::Tokens> tokens{std::in_place};

    /// Puts the certificate's key on a token.
    void addPairTo(const std::string& serial, const std::string& pin) {
        ASSERT_EQ(addPair(bagOf({{Param::TargetStoragePath, serial}, {Param::Pin, pin}},
                                {{Param::KeyStorageType, KeyStorage::ESMART}})),
                  0);
    }
    void addProfileWith(const std::string& name, const std::string& pin) {
        ASSERT_EQ(run(Command::AddProfile, bagOf({{Param::Name, name},
                                                  {Param::CertIndex, "0000"},
                                                  {Param::KeyPassword, opening},
                                                  {Param::Pin, pin}},
                                                 {{Param::StorePassword, 1}})),
                  0);
    }
    void storePin(const std::string& name, const std::string& pin) {
        ASSERT_EQ(run(Command::ModifyProfile,
                      bagOf({{Param::Name, name}, {Param::Pin, pin}}, {{Param::StorePassword, 1}})),
                  0);
    }
    static std::uint32_t kept(const std::string& name) {
        return profile(name).presentMask & _Account::secrets;
    }
};

TEST_F(StoredPinsTest, OpenNoOtherToken) {
    addPairTo(tokens->add("1234"), "1234");
    for (const char* name : {"office", "home"}) addProfileWith(name, "1234");
    EXPECT_EQ(kept("home"), _Account::KeyPassword | _Account::KeyPin);
    addPairTo(tokens->add("5678"), "5678");
    EXPECT_EQ(kept("office"), 0u);
    EXPECT_EQ(kept("home"), 0u);

    storePin("home", "5678");
    const ProfileKeyParams key = keyOf(0);
    ASSERT_EQ(run(Command::BindCertificate, bagOf({{Param::CertPath, certificate},
                                                   {Param::KeyStoragePath, key.storagePath},
                                                   {Param::KeyName, key.containerName},
                                                   {Param::KeyPassword, opening},
                                                   {Param::Pin, "5678"}},
                                                  {{Param::KeyStorageType, key.storageType},
                                                   {Param::KeyIndex, key.containerIndex}})),
              0);
    EXPECT_EQ(kept("home"), _Account::KeyPin);  // the same place again
}

TEST_F(StoredPinsTest, AreForgottenWhenTheTokenRefusesThem) {
    const ServiceSocket service("/tmp/kvrcmdm.soc", [](service::Client& client, const auto&) {
        ServiceSocket::finish(client, kvr::result::keyStorageNotOpened);
    });
    hub.initCmdIface();
    const auto keepsPinAfter = [&](int command, Bag bag) {
        bag.setParam(Param::Name, "office");
        EXPECT_EQ(run(command, bag), kvr::result::keyStorageNotOpened);
        return (kept("office") & _Account::KeyPin) != 0;
    };
    addPairTo(tokens->add("1234"), "1234");
    for (const char* name : {"office", "home"}) addProfileWith(name, "4321");
    EXPECT_TRUE(keepsPinAfter(Command::Connect, bagOf({{Param::Pin, "1111"}})));  // mistyped
    EXPECT_FALSE(keepsPinAfter(Command::Connect, {}));
    EXPECT_EQ(kept("home"), _Account::KeyPassword);

    storePin("office", "4321");
    EXPECT_FALSE(keepsPinAfter(Command::Connect, bagOf({{Param::Pin, "4321"}})));  // as windows do
    storePin("office", "4321");
    EXPECT_FALSE(keepsPinAfter(Command::ChangeKeyPassword, {}));

    storePin("office", "4321");
    tokens.reset();
    EXPECT_TRUE(keepsPinAfter(Command::Connect, {}));  // nobody has refused it
}

TEST_F(StoredPinsTest, AreAskedForUntilTheTokenOpens) {
    ServiceSocket service("/tmp/kvrcmdm.soc");
    hub.initCmdIface();
    const std::string serial = tokens->add("1234"), pin = "PIN of Esmart [" + serial + "]";
    addPairTo(serial, "1234");
    ASSERT_EQ(
        run(Command::AddProfile, bagOf({{Param::Name, "office"}, {Param::CertIndex, "0000"}})), 0);
    hub.asked.clear();
    hub.answer = [&](const std::string& question) {
        return question == pin ? "4321" : question.starts_with(pin) ? "1234" : opening;
    };
    EXPECT_EQ(run(Command::Connect, bagOf({{Param::Name, "office"}})), 0);
    EXPECT_THAT(hub.asked, ElementsAre("password of Office", pin, pin + ", not 4321"));
    EXPECT_THAT(service.heard(),
                ElementsAre(testing::Pair(MessageType::Connect, testing::HasSubstr("key1234"))));
}

/// Programs may know no other PIN than the one that was refused, and cards lock themselves.
TEST_F(KeysTest, RefusedPinsAreNotTriedAgain) {
    const testbed::Card card;
    ASSERT_EQ(addPair(bagOf(
                  {{Param::TargetStoragePath, card.serial}, {Param::Pin, std::string(card.pin)}},
                  {{Param::KeyStorageType, KeyStorage::RUTOKEN}})),
              0);
    ASSERT_EQ(
        run(Command::AddProfile, bagOf({{Param::Name, "office"}, {Param::CertIndex, "0000"}})), 0);
    std::list<std::string> pins{"1111", "2222", "1111", "3333", std::string(card.pin)};
    hub.answer = [&](const std::string& question) {
        if (!question.starts_with("PIN")) return std::string(opening);
        const std::string pin = pins.front();
        pins.pop_front();
        return pin;
    };
    EXPECT_EQ(run(Command::Connect, bagOf({{Param::Name, "office"}})),
              kvr::result::keyStorageNotOpened);
    EXPECT_EQ(card.commands.wrongPins, 2);
}

TEST_F(KeysTest, KeysOnTokensKeepTheirPlace) {
    const testbed::Tokens tokens;
    const std::string serial = tokens.add("1234");
    const Bag token = bagOf({{Param::TargetStoragePath, serial}, {Param::Pin, "1234"}},
                            {{Param::KeyStorageType, KeyStorage::ESMART}});
    ASSERT_EQ(addPair(token), 0);
    ASSERT_EQ(addPair(token), 0);
    const int index = keyOf(0).containerIndex;

    Bag bag = bagOf({{Param::KeyPassword, opening},
                     {Param::NewKeyPassword, "New1!"},
                     {Param::KeyStoragePath, serial}},
                    {{Param::KeyStorageType, KeyStorage::ESMART}});
    EXPECT_EQ(run(Command::ChangeKeyPassword, bag), kvr::result::invalidKeyInfo);
    bag.setParam(Param::KeyIndex, index);
    hub.asked.clear();
    hub.answer = [](const std::string& question) {
        return question == "PIN of System" ? "4321" : "1234";
    };
    EXPECT_EQ(run(Command::ChangeKeyPassword, bag), 0);
    EXPECT_THAT(hub.asked, ElementsAre("PIN of System", "PIN of System, not 4321"));
    EXPECT_TRUE(opens("New1!", 0, "1234"));

    // The profile keeps a PIN that was asked for.
    EXPECT_EQ(
        run(Command::AddProfile, bagOf({{Param::Name, "office"}, {Param::CertIndex, "0000"}})), 0);
    hub.asked.clear();
    hub.storeAnswers = true;
    EXPECT_EQ(run(Command::ChangeKeyPassword, bagOf({{Param::Name, "office"},
                                                     {Param::KeyPassword, "New1!"},
                                                     {Param::NewKeyPassword, "Newer1!"}})),
              0);
    EXPECT_THAT(hub.asked, ElementsAre(StartsWith("PIN of Esmart [")));
    EXPECT_EQ(password(profile("office").userConfig.pin), "1234");
    EXPECT_TRUE(opens("Newer1!", 0, "1234"));
}

}  // namespace
