// The list of profiles over a real store, with commands that really change it.
#include "gui/models/profilesmodel.h"

#include <gmock/gmock.h>

#include <QAbstractItemModelTester>
#include <QSignalSpy>

#include "common/tests/fulldisk.h"
#include "core/certs/certmetadata.h"
#include "core/certs/certstorage.h"
#include "core/hub/commandlock.h"
#include "core/keys/keystorage.h"
#include "gui/app/enums.h"
#include "gui/app/executor.h"
#include "gui/tests/client.h"
#include "testbed/certificates/authority.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class ProfilesTest : public ClientTest {
protected:
    void start() override {
        Executor::instance();
        QObject::connect(Executor::instance(), &Executor::getEntropy,
                         [] { Executor::instance()->setEntropyReady(QByteArray(40, 'x')); });
    }
    void TearDown() override { Executor::deleteInstance(); }

    /// A model under the eyes of Qt's tester, with what it tells the user.
    struct Watched : ProfilesModel {
        Watched() {
            connect(this, &ProfilesModel::showMessage, [this](const auto& title, const auto& text) {
                messages << title + ": " + text;
            });
        }
        QVariant cell(int row, int role) const { return data(index(row), role); }
        QStringList messages;
        QAbstractItemModelTester tester{this};
    };

    static _Account withAddresses(_Account profile, std::initializer_list<const char*> addresses) {
        for (const char* address : addresses) {
            auto& connection = profile.connections.emplace_back();
            connection.name = std::string("to ") + address;
            connection.address = address;
            connection.isTcp = true;
        }
        profile.presentMask |= _Account::RasVersion;
        EXPECT_EQ(store().ModifyAccount(profile, "", false), 0);
        return profile;
    }
    static std::vector<std::string> names(const std::string& profile) {
        std::vector<std::string> texts;
        for (const auto& one : ProfilesTest::profile(profile).connections)
            texts.push_back(one.name);
        return texts;
    }
    static QVariantMap loginMap() {
        return {{"authenticationType", 1}, {"login", "ivan@office"}, {"protocol", 1}};
    }
};

TEST_F(ProfilesTest, RowsTellWhatIsStored) {
    const testbed::Authority root("Root");
    const std::unique_ptr<CertStorage> certificates(
        CertStorage::Open("ivan", CertStorage::UserCerts));
    ASSERT_EQ(certificates->Add(SecContainer(std::string_view(root.issue("Ivan", 1)))), 0);
    CertMetadata key;
    key.add(CertMetadata::KeyIndex, 10);
    key.add(CertMetadata::KeyStorageType, KeyStorage::ESMART);
    key.add(CertMetadata::KeyStoragePath, "\x01\xab");
    ASSERT_EQ(certificates->SetMeta(key, 0), 0);

    withAddresses(addProfile("office", "secret"), {"a.ru", "", "b.ru"});
    _Account branch("branch");
    branch.userConfig.cert = "0000";
    branch.presentMask = _Account::Cert | _Account::RasVersion;
    ASSERT_EQ(store().AddAccount(branch), 0);
    branch.name = "lost";
    branch.userConfig.cert = "00ff";
    ASSERT_EQ(store().AddAccount(branch), 0);
    KvrParamsStruct parameters = ProfilesTest::parameters();
    parameters.defAccount = "branch";
    store().SetParams(parameters);

    Watched model;
    ASSERT_EQ(model.count(), 3);
    EXPECT_EQ(model.columnCount(), 3);
    EXPECT_EQ(model.columnCount(model.index(0)) + model.rowCount(model.index(0)), 0);
    EXPECT_EQ(model.cell(0, ProfilesModel::NameRole), "office");
    EXPECT_EQ(model.cell(0, ProfilesModel::AddressRole), "a.ru; ; b.ru");
    EXPECT_EQ(model.cell(0, ProfilesModel::CertificateDataRole), "");
    EXPECT_EQ(model.cell(1, ProfilesModel::CertificateDataRole), "Ivan;;;Root;;;");
    EXPECT_EQ(model.cell(2, ProfilesModel::CertificateDataRole), ";;;;;;");
    EXPECT_EQ(model.cell(1, ProfilesModel::IsDefaultRole), true);
    EXPECT_EQ(model.cell(1, ProfilesModel::IdRole), QVariant());
    EXPECT_EQ(model.defaultProfile(), "branch");
    EXPECT_EQ(model.getDefaultProfileIndex(), 1);
    EXPECT_EQ(model.getProfileName(0) + model.getProfileName(3) + model.getProfileName(-1),
              "office");

    EXPECT_TRUE(await([&] { return model.cell(1, ProfilesModel::StatusRole) != ""; }));
    EXPECT_EQ(model.cell(0, ProfilesModel::StatusRole), "Valid");
    EXPECT_EQ(model.cell(1, ProfilesModel::StatusRole), "Access server address is empty");
    EXPECT_EQ(model.getProfileStatusByName("branch"), Enums::STATE_ADDRESS_ERROR);
    EXPECT_EQ(model.getProfileStatusByName("office"), Enums::STATE_NOERROR);
    EXPECT_EQ(model.getProfileStatusByName("nowhere"), Enums::STATE_NOERROR);

    const QVariantMap login = model.get(0), certificate = model.get(1);
    EXPECT_EQ(login["password"], "secret");
    EXPECT_EQ(login["keyPassword"], "");
    EXPECT_EQ(login["hasStoredPassword"], true);
    EXPECT_EQ(login["protocol"], 1);
    EXPECT_EQ(login["connections"].toList().size(), 3);
    EXPECT_EQ(login["connections"].toList()[2].toMap()["address"], "b.ru");
    EXPECT_EQ(certificate["certificate"], "Ivan");
    EXPECT_EQ(certificate["certificateIndex"], "0000");
    EXPECT_EQ(certificate["keyContainer"], "Esmart/000a");
    EXPECT_EQ(certificate["keyStoragePath"], "Esmart [01:AB]");
    EXPECT_EQ(certificate["keyIndex"], 10);
    EXPECT_EQ(certificate["useProxyServer"], false);
    EXPECT_EQ(certificate["authentification"], "noauth");
    EXPECT_EQ(model.get(-1)["profileName"], "NewProfile");
    EXPECT_THAT(model.get(3), IsEmpty());
    EXPECT_THAT(model.get(-2), IsEmpty());
}

TEST_F(ProfilesTest, StatesFollowTheAuthorities) {
    const testbed::Authority root("Root");
    const auto put = [](CertStorage::CertType type, const std::string& entry) {
        std::unique_ptr<CertStorage>(CertStorage::Open("ivan", type))
            ->Add(SecContainer(std::string_view(entry)));
    };
    put(CertStorage::UserCerts, root.issue("Ivan", 1));
    _Account office("office");
    office.userConfig.cert = "0000";
    office.presentMask = _Account::Cert;
    ASSERT_EQ(store().AddAccount(office), 0);
    withAddresses(profile("office"), {"a.ru"});
    Watched model;
    const auto state = [&] { return model.cell(0, ProfilesModel::StatusRole).toString(); };
    EXPECT_TRUE(await([&] { return state() != ""; }));
    const QString before = state();
    put(CertStorage::CaCerts, testbed::bundle({root.certificate()}));
    emit Executor::instance()->updateCertificatesList();
    EXPECT_TRUE(await([&] { return state() != before; })) << before.toStdString();

    // What has changed by itself a connection may find out first.
    std::unique_ptr<CertStorage>(CertStorage::Open("ivan", CertStorage::CaCerts))->Del(0);
    emit Executor::instance()->connectionFailed(0);
    EXPECT_TRUE(await([&] { return state() == before; })) << state().toStdString();
}

TEST_F(ProfilesTest, RowsStayWhileTheyAreLockedAndCatchUpAfterwards) {
    addProfile("office");
    Watched model;
    model.setProfileLocked(true);
    addProfile("home");
    emit Executor::instance()->updateProfilesList();
    EXPECT_EQ(model.count(), 1);
    QSignalSpy changed(&model, &ProfilesModel::profilesChanged);
    QSignalSpy defaultChanged(&model, &ProfilesModel::defaultProfileChanged);
    model.setProfileLocked(false);
    EXPECT_EQ(model.count(), 2);
    EXPECT_EQ(changed.size(), 1);
    EXPECT_EQ(defaultChanged.size(), 0);

    // Of a store that cannot be read, the last rows stay.
    std::filesystem::remove(Personals("ivan", "").CfgPath());
    model.refresh();
    EXPECT_EQ(model.count(), 2);
    EXPECT_FALSE(model.isProfileLocked());
}

TEST_F(ProfilesTest, AProfileIsMadeEditedAndDeleted) {
    Watched model;
    model.setCurrentProfile(-1);
    model.addConnection(-1, "one", "a.ru", "8443", 1, "main");
    model.addConnection(-1, "two", "b.ru", "5000", 0, "");
    model.addConnection(-1, "three", "c.ru", "443", 1, "");
    model.removeConnection(-1, "three");
    model.addConnection(7, "nowhere", "", "", 0, "");
    EXPECT_THAT(model.getConnections(), ElementsAre(QStringList({"one", "a.ru", "8443", "main"}),
                                                    QStringList({"two", "b.ru", "5000", ""})));
    QVariantMap values = loginMap();
    EXPECT_FALSE(model.set(-1, values)) << "it has no name";
    values["profileName"] = "Офис";
    values["password"] = "secret";
    EXPECT_TRUE(model.set(-1, values));
    EXPECT_THAT(connections("Офис"),
                ElementsAre("one a.ru 8443 4433 TCP", "two b.ru 443 5000 UDP"));
    EXPECT_EQ(password(profile("Офис").userConfig.password), "secret");
    EXPECT_EQ(model.count(), 1);

    QSignalSpy taken(&model, &ProfilesModel::renameProfile);
    EXPECT_FALSE(model.set(-1, values));
    EXPECT_EQ(taken.size(), 1);
    EXPECT_FALSE(model.checkNameIsFree("Офис"));
    const QPersistentModelIndex selected = model.index(0);
    model.setDefaultProfile("Офис");
    EXPECT_EQ(parameters().defAccount, "Офис");
    EXPECT_TRUE(selected.isValid()) << "it stays selected";

    // The editor is open, so the rows wait for its end.
    model.setProfileLocked(true);
    model.setCurrentProfile(0);
    model.setConnectionParams(0, "two", "b2.ru", "6000", 1, "");
    model.upConnection(0, 0);
    model.upConnection(0, 1);
    model.downConnection(0, 1);
    model.addConnection(0, "four", "d.ru", "443", 1, "");
    model.addConnection(0, "five", "e.ru", "443", 1, "");
    model.removeConnection(0, "one");
    model.removeConnection(0, "five");
    EXPECT_EQ(model.get(0)["connections"].toList().size(), 2);
    values = loginMap();
    values["profileNewName"] = "Дом";
    values["keyPassword"] = "key";  // another name is no reason to store it
    QSignalSpy defaultChanged(&model, &ProfilesModel::defaultProfileChanged);
    EXPECT_TRUE(model.set(0, values));
    model.setProfileLocked(false);
    EXPECT_EQ(defaultChanged.size(), 0) << "it has another name, but is the same";
    EXPECT_THAT(connections("Дом"),
                ElementsAre("two b2.ru 6000 5000 TCP", "four d.ru 443 4433 TCP"));
    EXPECT_EQ(password(profile("Дом").userConfig.password), "secret");
    EXPECT_EQ(parameters().defAccount, "Дом");
    EXPECT_EQ(model.defaultProfile(), "Дом");

    model.remove(0);
    EXPECT_EQ(model.count(), 0);
    EXPECT_EQ(defaultChanged.size(), 1);
    EXPECT_EQ(parameters().defAccount, "");
    model.remove(0);
    EXPECT_EQ(model.messages, QStringList({"Profile saving: Cannot save profile",
                                           "Profile deleting: Profile has been deleted",
                                           "Profile deleting: Invalid profile index"}));
}

TEST_F(ProfilesTest, AStoreThatCannotBeWrittenIsNamed) {
    const std::string path = store().Path();
    std::ofstream(path) << "damaged";
    Watched model;
    EXPECT_FALSE(model.set(-1, {{"profileName", "office"}}));
    ASSERT_EQ(model.messages.size(), 1);
    EXPECT_TRUE(model.messages[0].endsWith(path.c_str())) << model.messages[0].toStdString();
    std::filesystem::remove(path);
}

TEST_F(ProfilesTest, AnAddressThatCannotBeSavedIsNotLostWithItsForm) {
    addProfile("office");
    Watched model;
    model.setCurrentProfile(0);
    model.addConnection(0, "one", "a.ru", "443", 1, "");
    std::optional<FullDisk> full;
    // Events run while the profile itself is saved, and its addresses wait for their end.
    QTimer::singleShot(0, [&] {
        for (_Account home("home"); store().GetAccount(home) != 0;) std::this_thread::yield();
        CommandLock saved;
        ASSERT_TRUE(saved.tryAcquireFor(std::chrono::seconds(10)));
        full.emplace(0);
    });
    int questions = 0;
    QObject::connect(Executor::instance(), &Executor::askYesNoShow, [&](const QString& question) {
        EXPECT_TRUE(question.contains("a.ru")) << question.toStdString();
        if (++questions == 2) full.reset();
        Executor::instance()->setYesNoDlgResult("yes");
    });
    QVariantMap values = loginMap();
    values["profileNewName"] = "home";
    EXPECT_TRUE(model.set(0, values));
    EXPECT_EQ(questions, 2);
    EXPECT_THAT(names("home"), ElementsAre("one"));
    EXPECT_THAT(model.messages, IsEmpty());
}

TEST_F(ProfilesTest, TheKeyOfADiskIsCopiedOnlyForAProfileThatIsSaved) {
    QObject::connect(Executor::instance(), &Executor::requireKeyPassword,
                     [] { Executor::instance()->setProfilePassword("key"); });
    const std::string files = importFiles(), disk = "/tmp/disk";
    std::filesystem::create_directory(disk);
    UserInterface::ParameterBag pair =
        bagOf({{UserInterface::Param::CertPath, files + "/user.cer"},
               {UserInterface::Param::KeyStoragePath, files + "/private.key"},
               {UserInterface::Param::TargetStoragePath, disk}},
              {{UserInterface::Param::KeyStorageType, KeyStorage::USB_FLASH}});
    ASSERT_EQ(Executor::instance()->run(UserInterface::Command::AddKeyPair, pair), 0);
    addProfile("taken", "secret");

    Watched model;
    QVariantMap values{{"profileName", "taken"},
                       {"authenticationType", 0},
                       {"certificateIndex", "0000"},
                       {"keyStorageType", KeyStorage::USB_FLASH},
                       {"keyStoragePath", disk.c_str()},
                       {"keyContainer", "Office"},
                       {"keyIndex", 0},
                       {"keyPassword", "key"}};
    const std::string copy = "/home/ivan/.kvr/key/0000/key";
    EXPECT_FALSE(model.set(-1, values));
    EXPECT_FALSE(std::filesystem::exists(copy));
    values["profileName"] = "office";
    EXPECT_TRUE(model.set(-1, values));
    EXPECT_TRUE(std::filesystem::exists(copy));
    EXPECT_EQ(model.get(1)["keyContainer"], "System/Office");
}

TEST_F(ProfilesTest, NoAddressIsEverLost) {
    _Account office = addProfile("office");
    for (const auto port : {443, 8443, 9443}) {  // as older imports stored them
        auto& connection = office.connections.emplace_back();
        connection.name = port == 9443 ? "other" : "host";
        connection.address = "host";
        connection.tcpPort = static_cast<std::uint16_t>(port);
        connection.proxy.address = port == 443 ? "" : "proxy.ru";
        connection.proxy.port = 3128;
    }
    office.presentMask |= _Account::RasVersion;
    ASSERT_EQ(store().ModifyAccount(office, "", false), 0);

    Watched model;
    // Whenever events run, all must be there. The service refreshes the rows meanwhile.
    const auto ports = [] {
        std::set<int> found;
        for (const auto& one : profile("office").connections) found.insert(one.tcpPort);
        return found;
    };
    std::size_t fewest = 3;
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, [&] {
        fewest = std::min(fewest, ports().size());
        emit Executor::instance()->updateProfilesList();
    });
    look.start(0);
    model.setCurrentProfile(0);
    EXPECT_TRUE(model.set(0, loginMap()));
    EXPECT_EQ(ports(), std::set({443, 8443, 9443}));
    EXPECT_THAT(names("office"), ElementsAre("host 2", "host 3", "other"));
    const auto renamed = *std::next(profile("office").connections.begin());
    EXPECT_EQ(renamed.proxy.address, "proxy.ru");
    EXPECT_EQ(renamed.proxy.port, 3128);

    model.setProfileLocked(true);
    model.setCurrentProfile(0);
    model.upConnection(0, 2);
    model.upConnection(0, 1);
    EXPECT_TRUE(model.set(0, loginMap()));
    model.setProfileLocked(false);
    EXPECT_THAT(names("office"), ElementsAre("other", "host 2", "host 3"));
    EXPECT_EQ(profile("office").connections.front().proxy.address, "proxy.ru");
    EXPECT_EQ(fewest, 3);
    EXPECT_THAT(model.messages, IsEmpty());
}

TEST_F(ProfilesTest, OldProfilesKeepTheAddressThatStandsOutsideTheirList) {
    _Account old("old");
    old.connection.address = "k3.ru";
    old.connection.params.serverPort = 7000;
    old.connection.params.rasVersion = 3;
    old.presentMask = _Account::ServerAddress | _Account::ServerPort | _Account::RasVersion;
    ASSERT_EQ(store().AddAccount(old), 0);

    Watched model;
    EXPECT_EQ(model.cell(0, ProfilesModel::AddressRole), "k3.ru");
    model.setCurrentProfile(0);
    model.get(0, true);
    model.addConnection(0, "other", "other.ru", "7001", 0, "");
    EXPECT_TRUE(model.set(0, {{"authenticationType", 0}, {"address", "k3.ru"}}));
    EXPECT_THAT(connections("old"),
                ElementsAre("k3.ru k3.ru 7000 7000 UDP", "other other.ru 443 7001 UDP"));

    for (const char* address : {"k3.ru", "other"}) model.removeConnection(0, address);
    EXPECT_TRUE(model.set(0, {{"authenticationType", 0}, {"address", ""}}));
    EXPECT_EQ(model.cell(0, ProfilesModel::AddressRole), "");
}

TEST_F(ProfilesTest, NamesakesStayWhenOneOfThemIsRefused) {
    _Account office = addProfile("office");
    for (const char* address : {"first", "second"}) {
        auto& connection = office.connections.emplace_back();
        connection.name = "host";
        connection.address = address;
    }
    office.presentMask |= _Account::RasVersion;
    ASSERT_EQ(store().ModifyAccount(office, "", false), 0);

    Watched model;
    model.setCurrentProfile(0);
    model.setConnectionParams(0, "host", "", "443", 1, "");
    EXPECT_TRUE(model.set(0, loginMap()));
    EXPECT_EQ(model.messages.size(), 1);
    std::set<std::string> addresses;
    for (const auto& one : profile("office").connections) addresses.insert(one.address);
    EXPECT_EQ(addresses, std::set<std::string>({"first", "second"}));
}

TEST_F(ProfilesTest, DeletedPasswordsStayDeleted) {
    addProfile("office", "secret");
    addProfile("home", "secret");
    Watched model;
    _Account office = profile("office");
    office.omitMask = _Account::UserPassword;
    ASSERT_EQ(store().ModifyAccount(office, "", false), 0);
    EXPECT_EQ(model.get(0)["password"], "secret");
    EXPECT_EQ(model.get(0, true)["password"], "");

    model.removePasswords(1, 0);
    EXPECT_EQ(model.get(1)["password"], "secret");
    model.removePasswords(1);
    EXPECT_EQ(model.get(1)["password"], "");
    model.removePasswords(2);
    EXPECT_EQ(model.messages,
              QStringList({"Success: Deleting password has been successfully done",
                           "Success: Deleting passwords has been successfully done"}));
}

TEST_F(ProfilesTest, FieldsOfARowCanBeChanged) {
    addProfile("office");
    Watched model;
    EXPECT_TRUE(model.setProperty(0, "remotePort", 70000));
    EXPECT_TRUE(model.setProperty(0, "login", "Иван"));
    EXPECT_FALSE(model.setProperty(0, "authenticationType", 2));
    EXPECT_FALSE(model.setProperty(0, "note", "x"));
    EXPECT_FALSE(model.setProperty(1, "login", "x"));
    EXPECT_TRUE(model.setData(model.index(0), "Офис", ProfilesModel::NameRole));
    EXPECT_FALSE(model.setData(model.index(0), "x", Qt::DisplayRole));
    EXPECT_EQ(model.get(0)["remotePort"], 4464);
    EXPECT_EQ(model.get(0)["login"], "Иван");
    EXPECT_EQ(model.getProfileName(0), "Офис");
}

}  // namespace
