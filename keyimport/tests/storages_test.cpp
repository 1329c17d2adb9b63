// Storages with the keys in them, a real token among them.
#include <gmock/gmock.h>

#include <QAbstractItemModelTester>
#include <QSignalSpy>

#include "core/certs/certstorage.h"
#include "core/messages/codes.h"
#include "gui/tests/client.h"
#include "k4proto/keys/pkey_container.h"
#include "keyimport/models/keysstoragesmodel.h"
#include "keyimport/models/storagesmodel.h"
#include "testbed/certificates/authority.h"
#include "testbed/machine/stick.h"
#include "testbed/machine/tokens.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::UnorderedElementsAre;
using Tree = KeysStoragesModel;

constexpr const char* pin = "1234";

class StoragesTest : public ClientTest {
protected:
    void start() override {
        token_ = tokens_.emplace().add(pin);
        context_.username = "ivan";
    }
    void open() {
        tree_ = std::make_unique<Tree>();
        tester_ = std::make_unique<QAbstractItemModelTester>(tree_.get());
        QObject::connect(tree_.get(), &Tree::showMessage,
                         [this](const QString& text) { told_ = text.toStdString(); });
        awaitRows();
    }
    void TearDown() override {
        tester_.reset();
        tree_.reset();
        list_.reset();
    }

    void awaitRows() {
        QSignalSpy refreshed(tree_.get(), &Tree::modelDataRefreshed);
        EXPECT_TRUE(await([&] { return refreshed.count() > 0; }));
    }
    std::unique_ptr<KeyStorage> storage(int type = KeyStorage::FS, const std::string& path = "") {
        const bool isToken = type == KeyStorage::ESMART;
        return std::unique_ptr<KeyStorage>(
            KeyStorage::Open(&context_, isToken ? token_ : path, isToken ? pin : "", type));
    }
    static SecContainer key(std::size_t size, const char* name) {
        return KeyStorage::makeContainer(SecContainer(std::string(size, 'k')), name);
    }
    std::vector<std::string> keysOn(int type) {
        std::vector<std::string> names;
        for (const auto& key : storage(type)->containers()) names.push_back(key.name);
        return names;
    }
    /// Names and dates of the keys that the tree shows.
    std::vector<std::string> rows() const {
        std::vector<std::string> texts;
        for (int row = 0; row < tree_->rowCount(); ++row)
            for (int child = 0; child < tree_->rowCount(tree_->index(row, 0)); ++child) {
                const QVariantMap key = tree_->getItem(shownKey(child, row));
                texts.push_back((key["name"].toString() + ": " + key["expirationDate"].toString())
                                    .toStdString());
            }
        return texts;
    }
    QModelIndex shownKey(int child, int row = 0) const {
        return tree_->index(child, 0, tree_->index(row, 0));
    }
    QVariantMap toToken(const char* pin) const {
        return {{"mount_point", QByteArray::fromStdString(token_)},
                {"kstype", KeyStorage::ESMART},
                {"pin", pin}};
    }

    Context context_;
    std::optional<testbed::Tokens> tokens_;
    std::string token_, told_;
    std::unique_ptr<StoragesModel> list_;
    std::unique_ptr<Tree> tree_;
    std::unique_ptr<QAbstractItemModelTester> tester_;
};

TEST_F(StoragesTest, AreOfferedForAChoice) {
    list_ = std::make_unique<StoragesModel>();
    const QAbstractItemModelTester tester(list_.get());
    ASSERT_TRUE(await([&] { return list_->count() > 0; }));
    EXPECT_EQ(list_->count(), 2);

    const int token = list_->isPinRequired(0) ? 0 : 1;
    EXPECT_EQ(list_->tryPin(token, "4321"), "Wrong PIN, or the token is locked");
    EXPECT_EQ(list_->tryPin(token, pin), "");
    list_->setPin(pin);
    list_->setImportedKeys(false);
    EXPECT_EQ(list_->pin(), pin) << "nothing has changed";
    list_->setImportedKeys(true);
    EXPECT_EQ(list_->count(), 0);
    EXPECT_EQ(list_->pin(), "");
    EXPECT_EQ(list_->checkKeyPassword(0, "", "zz", 0), kvr::result::certificateNotLoaded);
    EXPECT_EQ(list_->checkKeyPassword("", "0", 0), -1);
}

TEST_F(StoragesTest, KeysAreCopiedMovedAndRemoved) {
    ASSERT_EQ(storage()->Add(key(120, "older")), 0);
    // Containers keep the start of it.
    const std::string name(240, 'n'), kept = name.substr(0, 230);
    ASSERT_EQ(storage()->Add(key(905, name.c_str())), 1);
    open();
    EXPECT_EQ(tree_->rowCount(), 2);
    EXPECT_THAT(testbed::run("pkcs11-tool --module /usr/lib64/libisbc_pkcs11_main.so -L"),
                Not(HasSubstr("PIN count low")))
        << "looking costs a token no attempt";
    EXPECT_THAT(rows(), ElementsAre("older: Unavailable", kept + ": Unavailable"));
    EXPECT_EQ(tree_->getItem(tree_->index(0, 0)), (QVariantMap{{"name", "System"}, {"type", 0}}));

    tree_->copyKey(shownKey(0), toToken(""));
    EXPECT_THAT(told_, HasSubstr("Failed to add"));
    awaitRows();
    tree_->copyKey(shownKey(0), toToken(pin));
    EXPECT_THAT(told_, HasSubstr("successfully copied"));
    EXPECT_THAT(keysOn(KeyStorage::ESMART), ElementsAre("older"));
    awaitRows();

    // The certificates of a key that moves know where it has gone, the renewed one, too.
    const std::unique_ptr<CertStorage> certificates(
        CertStorage::Open("ivan", CertStorage::UserCerts));
    CertMetadata metadata;
    metadata.add(CertMetadata::KeyIndex, 1);
    metadata.add(CertMetadata::KeyStorageType, KeyStorage::FS);
    metadata.add(CertMetadata::KeyStoragePath, "");
    metadata.add(CertMetadata::KeyName, name);
    const testbed::Authority authority("Root");
    for (const int index : {0, 1}) {
        ASSERT_EQ(
            certificates->Add(SecContainer(std::string_view(authority.issue("Ivan", index + 1)))),
            index);
        ASSERT_EQ(certificates->SetMeta(metadata, index), 0);
    }
    EXPECT_TRUE(tree_->isInUse(shownKey(1)));
    EXPECT_FALSE(tree_->isInUse(shownKey(0)));
    _Account office("office");
    office.userConfig.cert = "0000";
    office.userConfig.password.assign(KvrSecContainer(std::string_view("Secret1!")));
    office.userConfig.pin.assign(KvrSecContainer(std::string_view("1111")));
    office.presentMask = _Account::Cert | _Account::KeyPassword | _Account::KeyPin;
    ASSERT_EQ(store().AddAccount(office), 0);
    tree_->moveKey(shownKey(1), toToken(pin));
    EXPECT_THAT(told_, HasSubstr("successfully moved"));
    EXPECT_THAT(keysOn(KeyStorage::ESMART), UnorderedElementsAre("older", kept));
    EXPECT_THAT(keysOn(KeyStorage::FS), ElementsAre("older"));
    for (const int index : {0, 1}) {
        ASSERT_EQ(certificates->GetMeta(metadata, index), 0);
        EXPECT_EQ(metadata.getRecordData(CertMetadata::KeyStoragePath).text(), token_);
    }
    EXPECT_EQ(getCertFromKey(1, kept), 0);
    EXPECT_EQ(profile("office").presentMask & _Account::secrets, _Account::KeyPassword)
        << "the PIN was that of another place";
    awaitRows();

    // Another program has given the number to another key.
    storage()->Del(0);
    ASSERT_EQ(storage()->Add(key(905, "precious")), 0);
    tree_->removeKey(shownKey(0));
    EXPECT_THAT(told_, HasSubstr("no longer in its place"));
    EXPECT_THAT(keysOn(KeyStorage::FS), ElementsAre("precious"));
    awaitRows();
    told_.clear();
    tree_->removeKey({});
    EXPECT_THAT(told_, HasSubstr("no longer in its place"));
    tree_->removeKey(shownKey(0));
    EXPECT_THAT(keysOn(KeyStorage::FS), IsEmpty());
}

TEST_F(StoragesTest, KeysOfAPulledDiskAreNotThoseOfAnother) {
    std::optional<testbed::Stick> mine("mine");
    const testbed::Stick others("others");
    for (const std::string& disk : {mine->path, others.path})
        ASSERT_EQ(storage(KeyStorage::USB_FLASH, disk)->Add(key(905, "Office")), 0);
    open();
    ASSERT_THAT(rows(), testing::SizeIs(2));
    mine.reset();
    tree_->copyKey(shownKey(0, 1), {{"mount_point", ""}, {"kstype", KeyStorage::FS}});
    EXPECT_THAT(told_, HasSubstr("no longer in its place"));
    EXPECT_THAT(keysOn(KeyStorage::FS), IsEmpty());
}

TEST_F(StoragesTest, ACertificateStaysWithItsKeyWhenANamesakeMoves) {
    const testbed::Stick mine("mine"), others("others");
    for (const std::string& disk : {mine.path, others.path})
        ASSERT_EQ(storage(KeyStorage::USB_FLASH, disk)->Add(key(905, "Office")), 0);
    const std::unique_ptr<CertStorage> certificates(
        CertStorage::Open("ivan", CertStorage::UserCerts));
    const auto bind = [&](const std::string& disk) {
        CertMetadata metadata;
        metadata.add(CertMetadata::KeyIndex, 0);
        metadata.add(CertMetadata::KeyStorageType, KeyStorage::USB_FLASH);
        metadata.add(CertMetadata::KeyStoragePath, disk);
        metadata.add(CertMetadata::KeyName, "Office");
        EXPECT_EQ(certificates->SetMeta(metadata, 0), 0);
    };
    ASSERT_EQ(certificates->Add(
                  SecContainer(std::string_view(testbed::Authority("Root").issue("Ivan", 1)))),
              0);
    bind(mine.path);
    open();
    ASSERT_THAT(rows(), testing::SizeIs(2));
    const int other = tree_->index(1, 0).data(Tree::NameRole).toString().contains("others") ? 1 : 2;
    EXPECT_TRUE(tree_->isInUse(shownKey(0, 3 - other)));
    EXPECT_FALSE(tree_->isInUse(shownKey(0, other)));
    tree_->moveKey(shownKey(0, other), {{"mount_point", ""}, {"kstype", KeyStorage::FS}});
    EXPECT_THAT(told_, HasSubstr("successfully moved"));
    CertMetadata metadata;
    ASSERT_EQ(certificates->GetMeta(metadata, 0), 0);
    EXPECT_EQ(metadata.getRecordData(CertMetadata::KeyStoragePath).text(), mine.path);
    awaitRows();

    bind("/tmp/before");  // a disk may be in another place than last time
    EXPECT_TRUE(tree_->isInUse(shownKey(0, 3 - other)));
}

TEST_F(StoragesTest, PasswordsOfKeysHaveADate) {
    const auto sealed = crypto::createPcks15Container();
    ASSERT_TRUE(sealed->generate({}, {}, K4SecContainer(std::string_view("Secret1!")),
                                 K4SecContainer(24), 1700000000));
    const auto& bytes = sealed->getBinary();
    const SecContainer newer(std::string_view(bytes.data(), bytes.size()));
    ASSERT_EQ(storage()->Add(KeyStorage::makeContainer(newer, "newer")), 0);
    ASSERT_EQ(storage()->Add(key(120, "older")), 1);
    const std::unique_ptr<CertStorage> certificates(
        CertStorage::Open("ivan", CertStorage::UserCerts));
    const testbed::Authority authority("Root");
    for (const int index : {0, 1}) {
        ASSERT_EQ(
            certificates->Add(SecContainer(std::string_view(authority.issue("I", index + 1)))),
            index);
        CertMetadata metadata;
        metadata.add(CertMetadata::KeyIndex, index);
        metadata.add(CertMetadata::KeyName, index ? "older" : "newer");
        ASSERT_EQ(certificates->SetMeta(metadata, index), 0);
    }
    const auto secret = [](const char* text) { return KvrSecContainer(std::string_view(text)); };
    for (const char* name : {"newer", "older", "other"})
        ASSERT_TRUE(store().SaveKeyContainerPassword(name, secret("Secret1!")));

    open();
    const std::string date = "22:13:20, 12 May 2024 ";
    EXPECT_THAT(rows(),
                ElementsAre("newer: " + date, "older: This type of container is not supported"));

    std::vector<int> asked;
    const char* wrong = "wrong";
    QObject::connect(tree_.get(), &Tree::requirePkeyPassword, [&](const QString&, int left) {
        asked.push_back(left);
        left > 3 ? tree_->setPkeyPassword(wrong) : tree_->rejectPkeyPassword();
    });
    const QVariantMap newerKey = tree_->getItem(shownKey(0));
    EXPECT_EQ(tree_->updateExpirationDate(newerKey), "Wrong key password");
    EXPECT_THAT(asked, ElementsAre(5, 4, 3));
    wrong = "Secret1!";
    EXPECT_EQ(tree_->updateExpirationDate(newerKey).toStdString(), date);

    // Profiles with the certificate, or with the renewed one, keep the password, too.
    certificates->Del(1);
    ASSERT_EQ(certificates->Add(SecContainer(std::string_view(authority.issue("I", 3)))), 1);
    CertMetadata metadata;
    ASSERT_EQ(certificates->GetMeta(metadata, 0), 0);
    ASSERT_EQ(certificates->SetMeta(metadata, 1), 0);
    for (const auto& [name, certificate] : {std::pair("office", "0000"), {"renewed", "0001"}}) {
        _Account profile(name);
        profile.userConfig.cert = certificate;
        profile.userConfig.password.assign(secret("Secret1!"));
        profile.presentMask = _Account::Cert | _Account::KeyPassword;
        ASSERT_EQ(store().AddAccount(profile), 0);
    }
    for (const int row : {0, 1}) tree_->deleteKeyPassword(shownKey(row));
    for (const char* name : {"newer", "older"})
        EXPECT_TRUE(store().GetKeyContainerPassword(name).empty()) << name;
    for (const char* name : {"office", "renewed"})
        EXPECT_FALSE(profile(name).presentMask & _Account::secrets) << name;
    EXPECT_FALSE(store().GetKeyContainerPassword("other").empty());

    // Nothing is written over a damaged store.
    const std::string path = Personals("ivan", "").CfgPath();
    const auto size = std::filesystem::file_size(path);
    std::ofstream(path, std::ios::app) << "<";
    EXPECT_EQ(told_, "");
    tree_->deleteAllKeyPasswords();
    EXPECT_EQ(told_, "Failed to delete passwords");
    std::filesystem::resize_file(path, size);
    tree_->deleteAllKeyPasswords();
    EXPECT_TRUE(store().GetKeyContainerPassword("other").empty());
}

}  // namespace
