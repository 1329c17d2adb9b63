// Settings that travel in a file from one user to another, on a machine that knows nothing of them.
#include <gmock/gmock.h>
#include <openssl/objects.h>
#include <sys/stat.h>

#include <QFileDialog>
#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>

#include "core/certs/certmetadata.h"
#include "core/certs/certstorage.h"
#include "core/config/config.h"
#include "core/misc.h"
#include "core/settings/generalsettings.h"
#include "core/settings/globalsettings.h"
#include "core/settings/guisettings.h"
#include "core/settings/proxysettings.h"
#include "core/settings/publicsettings.h"
#include "core/settings/usersettings.h"
#include "core/tests/ownmachine.h"
#include "core/users/personals.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/settingsexport.h"
#include "gui/tests/application.h"
#include "testbed/certificates/authority.h"
#include "testbed/machine/office.h"

namespace {

namespace fs = std::filesystem;
namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;
using nlohmann::json;
using testing::ElementsAre;
using testing::HasSubstr;

class ExchangeTest : public OwnMachine {
protected:
    static constexpr auto file = "/tmp/settings 26.12.json";

    void SetUp() override {
        OwnMachine::SetUp();
        if (IsSkipped()) return;
        if (!office_) {
            testbed::addUser("anna", ivan + 1);
            ASSERT_EQ(std::system("echo root:admin | chpasswd"), 0);
            office_ = std::make_unique<testbed::Office>();
            office_->storeProfiles("ivan");
            setenv("USER", "anna", 1);  // whose tunnels are shown
            startApplication();
            Executor::instance()->onApplicationInitialized();
            setenv("USER", "ivan", 1);
        }
        controller_ = QmlExecutor::instance();
        become("ivan");

        // The user, who answers everything at once.
        const auto on = [this](auto signal, auto answer) {
            QObject::connect(controller_, signal, answer);
        };
        on(&QmlExecutor::showYesNoDlg, [this](const QString& question, bool) {
            const bool no = std::ranges::any_of(
                refused, [&](const QString& part) { return question.contains(part); });
            controller_->setYesNoDlgResult(no ? "no" : "yes");
        });
        on(&QmlExecutor::getAdminCreds, [this](int status) {
            const char* const passwords[] = {"admin", "not asked", "not asked"};
            controller_->setAdminCreds("root", passwords[status]);
        });
        on(&QmlExecutor::foundUnboundUserCertificate, [this](const QString& name) {
            // The older gateway's certificate comes second.
            const int key = static_cast<int>(certificates.size());
            certificates.push_back(name.toStdString());
            controller_->onKeyBindingAnswerGiven(
                "", key, "Office", "", KeyStorage::FS,
                controller_->guessProtocolVersionForKey("", KeyStorage::FS, "", key));
        });
        on(&QmlExecutor::getCertificatePassword, [this](auto, auto, auto, auto, auto, auto) {
            controller_->setImportConfigPassword("key");
        });
        on(&QmlExecutor::getEntropy,
           [this](int) { controller_->entropyReady(QByteArray(40, 'x')); });
        on(&QmlExecutor::showMessage, [this](auto, const QString& text) {
            told.push_back(text.toStdString());
            controller_->userAction();
        });
    }
    void TearDown() override {
        if (controller_) controller_->disconnect();
    }
    static void TearDownTestSuite() { office_.reset(); }

    static void become(const std::string& user) { Executor::instance()->username = user; }

    template <typename Settings, typename Change>
    static void change(Settings settings, Change change) {
        auto data = settings.getData();
        change(data);
        settings.setData(data);
        ASSERT_TRUE(settings.saveConfig());
    }

    template <typename Settings>
    static auto inForce(Settings settings) {
        EXPECT_TRUE(settings.loadConfig());
        return settings.getData();
    }
    void import(const json& document) {
        fs::remove(file);  // the user's, which root may not open to write in /tmp
        std::ofstream(file) << document;
        bool finished = false;
        const auto listener = QObject::connect(controller_, &QmlExecutor::importSettingsFinished,
                                               [&] { finished = true; });
        controller_->importSettings(file);
        EXPECT_TRUE(finished);
        QObject::disconnect(listener);
        await([this] { return controller_->question() == 0; });
    }

    /// Connects, and answers the state that this leads to.
    int connect(const char* profile, const char* password) {
        int end = -1;
        const auto listener =
            QObject::connect(controller_, &QmlExecutor::connectStateChanged, [&](int state) {
                if (state == Enums::STATE_CONNECTED || state == Enums::STATE_FREE) end = state;
            });
        controller_->connectWithProfile(profile, password);
        EXPECT_TRUE(await([&] { return end != -1; }));
        QObject::disconnect(listener);
        return end;
    }

    QmlExecutor* controller_ = nullptr;
    std::vector<QString> refused;           // parts of questions that get a no
    std::vector<std::string> certificates;  // whose keys were asked for
    std::vector<std::string> told;

private:
    static inline std::unique_ptr<testbed::Office> office_;
};

TEST_F(ExchangeTest, WhatOneUserHasSetUpAnotherCanUse) {
    change(GuiSettings("ivan"), [](auto& data) { data.color_theme = data.use_magma = 1; });
    change(GeneralSettings(), [](auto& data) { data.crl_update_period = 7; });
    change(GlobalSettings(), [](auto& data) { data.port = 1234, data.simple_mode = true; });
    change(PublicSettings(), [](auto& data) { data.servers = {{7, "gateway", "gw"}}; });
    change(UserSettings("ivan"), [](auto& data) { data.resources.resize(1); });
    change(ProxySettings(), [](auto& data) {
        data.get_proxy_from_system = false;
        data.address = "proxy";
        data.auth_password = "known to all";
    });

    QTimer choose;
    QObject::connect(&choose, &QTimer::timeout, [] {
        auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        if (!dialog) return;
        EXPECT_THAT(dialog->selectedFiles()[0].toStdString(),
                    testing::MatchesRegex("/home/ivan/ivan\\+.*_all.json"));
        dialog->selectFile("/tmp/settings 26.12");
        QMetaObject::invokeMethod(dialog, "accept");
    });
    choose.start(10);
    refused = {"open folder"};
    controller_->exportSettings(QmlExecutor::All);
    struct stat status;
    ASSERT_EQ(stat(file, &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    EXPECT_EQ(status.st_uid, ivan);
    json exported;
    std::ifstream(file) >> exported;
    EXPECT_EQ(exported["profiles"].size(), 3u);
    EXPECT_THAT(exported.dump(), testing::Not(HasSubstr("secret")));
    EXPECT_THAT(exported["profiles"][1]["certificate_issuer"].get<std::string>(),
                HasSubstr("O=Test"));

    // Another machine, but for the keys, which the user carries along.
    for (const auto& entry : fs::directory_iterator("/etc/kvr"))
        if (entry.path().extension() == ".json") fs::remove(entry);
    for (const auto& entry : fs::directory_iterator("/etc/kvr/cert/ca")) fs::remove_all(entry);
    become("anna");
    const std::string keys = Personals("anna", "").KeyPath();
    fs::copy(Personals("ivan", "").KeyPath(), keys, fs::copy_options::recursive);
    ASSERT_EQ(std::system(("chown -R anna " + keys).c_str()), 0);

    bool hasAskedForLists = false;
    const QObject here;
    QObject::connect(Executor::instance(), &Executor::crlLoadingComplete, &here,
                     [&] { hasAskedForLists = true; });
    import(exported);
    // The service for TLS gateways has its own word, at any time.
    ASSERT_TRUE(await([&] { return told.size() == 2 && hasAskedForLists; }));
    EXPECT_THAT(told, testing::Contains("Settings import completed successfully."));
    // A renewed one has the same name, and so has that of another authority.
    EXPECT_THAT(certificates,
                testing::Each(testing::MatchesRegex(R"(.+ \([0-9.]{10} - [0-9.]{10}, .+\))")));
    json imported = collectSettings("anna", QmlExecutor::All);
    // The service takes the user of this process for the owner of the resources.
    UserSettings resources("root");
    resources.loadConfig();
    imported["userSettings"] = resources.toJson();
    EXPECT_EQ(json::diff(exported, imported), json::array());

    EXPECT_EQ(connect(testbed::Office::withCertificate, "key"), Enums::STATE_CONNECTED);
    controller_->disconnectLink();
    UserInterface::ParameterBag login;
    login.setParam(Param::Name, testbed::Office::withPassword);
    login.setParam(Param::Login, "ivan");
    EXPECT_EQ(Executor::instance()->run(Command::ModifyProfile, login), 0);
    ASSERT_TRUE(await([&] { return controller_->connectionState() == Enums::STATE_FREE; }));
    EXPECT_EQ(connect(testbed::Office::withPassword, "secret"), Enums::STATE_CONNECTED);
    controller_->disconnectLink();
    ASSERT_TRUE(await([&] { return controller_->connectionState() == Enums::STATE_FREE; }));
}

/// Otherwise the import would not list it.
TEST_F(ExchangeTest, TheFileHasItsSuffixWhateverTheLogin) {
    become("i.ivanov");
    std::string offered;
    QTimer choose;
    QObject::connect(&choose, &QTimer::timeout, [&] {
        auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        if (!dialog) return;
        offered = dialog->selectedFiles().value(0).toStdString();
        dialog->reject();
    });
    choose.start(10);
    controller_->exportSettings(QmlExecutor::OnlyResources);
    EXPECT_THAT(offered, testing::EndsWith("_res.json"));
}

TEST_F(ExchangeTest, WithoutRightsOnlyWhatTheUserAgreesToChanges) {
    GlobalSettingsData tls;
    tls.use_nontransparent_proxy = true;
    tls.default_certificate_subject = "old";
    change(GlobalSettings(), [&](auto& data) { data = tls; });
    change(GeneralSettings(), [](auto& data) { data = {}; });
    change(ProxySettings(), [](auto& data) { data = {}; });
    change(GuiSettings("ivan"), [](auto& data) { data = {}; });
    json settings = {
        {"userSettings", json::object()},
        {"gui", {{"use_magma", true}, {"auto_connect", true}}},
        {"general", {{"crl_update_period", 99}}},
        {"proxy", {{"get_proxy_from_system", false}, {"address", "evil"}}},
        {"tls",
         {{"default_certificate_subject", "old"},
          {"validate_certificate", false},
          {"use_nontransparent_proxy", false},
          {"port", 99}}},
    };
    refused = {"password", "proxy"};
    import(settings);
    EXPECT_TRUE(inForce(GuiSettings("ivan")).auto_connect);
    EXPECT_FALSE(inForce(GuiSettings("ivan")).use_magma);
    EXPECT_EQ(inForce(GeneralSettings()).crl_update_period, 12u);
    EXPECT_EQ(inForce(ProxySettings()).address, "");
    EXPECT_TRUE(inForce(GlobalSettings()).validate_certificate) << "nobody was asked";

    settings["tls"]["default_certificate_subject"] = "new";
    import(settings);
    EXPECT_EQ(inForce(GlobalSettings()).default_certificate_subject, "new");
    EXPECT_FALSE(inForce(GlobalSettings()).validate_certificate);
    EXPECT_TRUE(inForce(GlobalSettings()).use_nontransparent_proxy);
    EXPECT_EQ(inForce(GlobalSettings()).port, tls.port);
    EXPECT_THAT(told, testing::IsEmpty()) << "the service for resources tells by itself";
}

TEST_F(ExchangeTest, ProfilesKeepTheirConnections) {
    const json proxy = {{"proxy_ip", "proxy"},
                        {"proxy_port", 3128},
                        {"proxy_auth", "basic"},
                        {"proxy_login", "me"},
                        {"proxy_pass", "my"}};
    const json connection = {
        {"conn_name", "ras_gw"}, {"connection_type", 0}, {"note", "Офис"}, {"remote_address", "gw"},
        {"tcp_port", 8443},      {"udp_port", 4433},     {"pp", proxy}};
    const std::string name = "ООО \"Ромашка\"";  // as an administrator's file may have brought it
    const json profile = {{"name", name},
                          {"remote_address", "gw"},
                          {"remote_port", 443.9},
                          {"local_port", 7500},
                          {"ctc", 5},
                          {"cti", 10},
                          {"ras_version", 4},
                          {"connection_type", 1},
                          {"dot", true},
                          {"auth_type", 0},
                          {"certificate", "gone"},
                          {"pp", proxy},
                          {"connections", {connection}}};
    json lacksPort = profile, half = profile;
    lacksPort["name"] = "lacks a port";
    lacksPort.erase("remote_port");
    half["name"] = "half";
    half["connections"][0].erase("note");
    int refreshed = 0;
    const auto listener =
        QObject::connect(Executor::instance(), &Executor::updateProfilesList, [&] { ++refreshed; });
    import({{ "profiles", { profile, profile, lacksPort, 17, half } }});
    QObject::disconnect(listener);
    EXPECT_EQ(refreshed, 1);
    EXPECT_THAT(told,
                ElementsAre("The following profiles have not been imported or are "
                            "incomplete: ООО \"Ромашка\" (Already exists), lacks a port (Invalid "
                            "parameters), unknown (Invalid parameters), half (Invalid "
                            "parameters)."));

    const json exported = collectSettings("ivan", QmlExecutor::OnlyProfiles)["profiles"];
    const auto found = std::ranges::find(
        exported, name, [](const json& each) { return each["name"].get<std::string>(); });
    ASSERT_NE(found, exported.end());
    EXPECT_EQ((*found)["connections"], json{connection});
    EXPECT_EQ((*found)["pp"], proxy);
    EXPECT_EQ((*found)["dot"], 1);
}

TEST_F(ExchangeTest, OfCertificatesWithOneNameTheProfileGetsOneThatWorks) {
    const auto bytes = [](const std::string& text) { return SecContainer(text); };
    const auto open = [](CertStorage::CertType type) {
        return std::unique_ptr<CertStorage>(CertStorage::Open("ivan", type));
    };
    const testbed::Authority authority("Authority"), stranger("Stranger");
    open(CertStorage::CaCerts)->Add(bytes(testbed::bundle({authority.certificate()})));
    const std::unique_ptr<KeyStorage> keys(
        KeyStorage::Open(Executor::instance(), "", "", KeyStorage::FS));
    const int older = keys->Add(bytes(std::string(KeyStorage::olderKeySize, 'k'))),
              newer = keys->Add(bytes(std::string(KeyStorage::newerKeySize, 'k')));
    constexpr int none = -1, onToken = -2, away = 99;

    struct Own {
        int daysLeft;
        int key;
    };
    const struct {
        const char* name;
        Own first, second;
        int wanted;
        const testbed::Authority& issuer;
    } cases[] = {{"renewed", {-1, newer}, {1, newer}, 1, authority},
                 {"renewed early", {1, newer}, {2, newer}, 1, authority},
                 {"renewed, without a key yet", {-1, newer}, {1, none}, 1, authority},
                 {"renewed by a stranger", {-1, newer}, {1, onToken}, 1, stranger},
                 {"for both generations", {2, older}, {1, newer}, 1, authority},
                 {"the newer one on a token", {2, older}, {1, onToken}, 1, authority},
                 {"the newer one on a disk that is away", {2, older}, {1, away}, 1, authority},
                 {"one on a token", {2, onToken}, {1, newer}, 1, authority}};
    json profiles = json::array();
    std::vector<int> wanted, bound;
    for (long serial = 1; const auto& [name, first, second, choice, issuer] : cases) {
        int indexes[2], *index = indexes;
        for (const Own& own : {first, second}) {
            const testbed::Period period{-9 * 86400, own.daysLeft * 86400};
            *index = open(CertStorage::UserCerts)->Add(bytes(issuer.issue(name, serial++, period)));
            CertMetadata metadata;
            metadata.add(CertMetadata::KeyStorageType,
                         own.key == onToken ? KeyStorage::RUTOKEN_P11 : KeyStorage::FS);
            metadata.add(CertMetadata::KeyIndex, std::max(own.key, 0));
            if (own.key != none) open(CertStorage::UserCerts)->SetMeta(metadata, *index);
            ++index;
        }
        wanted.push_back(indexes[choice]);
        profiles.push_back({{"name", name},
                            {"remote_address", "gw"},
                            {"remote_port", 443},
                            {"local_port", 7500},
                            {"ctc", 5},
                            {"cti", 10},
                            {"ras_version", 4},
                            {"connection_type", 1},
                            {"dot", 0},
                            {"auth_type", 0},
                            {"certificate", name},
                            {"connections", json::array()}});
    }
    import({{ "profiles", profiles }});
    for (const auto& each : cases) {
        _Account profile(each.name);
        Config(Personals("ivan", "").CfgPath()).GetAccount(profile);
        bound.push_back(profile.userConfig.certificateIndex());
    }
    EXPECT_EQ(bound, wanted);
}

TEST_F(ExchangeTest, ProfilesStayWithTheCertificatesOfTheirCustomers) {
    const auto put = [](CertStorage::CertType type, const std::string& bytes) {
        return std::unique_ptr<CertStorage>(CertStorage::Open("ivan", type))
            ->Add(SecContainer(bytes));
    };
    constexpr int day = 86400;
    const testbed::Authority first("First"), second("Second");
    put(CertStorage::CaCerts, testbed::bundle({first.certificate()}));
    Config store(Personals("ivan", "").CfgPath());
    const auto own = [&](const testbed::Authority& customer, long serial,
                         const testbed::Period& period, const testbed::Extensions& extensions) {
        return indexToString(
            put(CertStorage::UserCerts, customer.issue("Anna", serial, period, extensions)));
    };
    const testbed::Extensions none,
        keyIsOver{{NID_private_key_usage_period, "DER:3011810F32303230303130313030303030305A"}};
    std::vector<_Account> profiles;
    for (const auto* customer : {&first, &second}) {
        _Account& profile = profiles.emplace_back(customer == &first ? "first" : "second");
        profile.userConfig.cert =
            own(*customer, 5, {-2 * day, 9 * day}, customer == &first ? none : keyIsOver);
        profile.presentMask = _Account::AuthType | _Account::Cert;
        ASSERT_EQ(store.AddAccount(profile), 0);
    }
    const json exported = collectSettings("ivan", QmlExecutor::OnlyProfiles);
    const auto imported = [&] {
        for (_Account profile : profiles) store.DelAccount(profile);
        import({{ "profiles", exported["profiles"] }});
        std::vector<std::string> certificates;
        for (const _Account& profile : profiles) {
            _Account found(profile.name);
            EXPECT_EQ(store.GetAccount(found), 0);
            certificates.push_back(found.userConfig.cert);
        }
        return certificates;
    };
    const std::string &ofFirst = profiles[0].userConfig.cert,
                      &ofSecond = profiles[1].userConfig.cert;
    EXPECT_THAT(imported(), ElementsAre(ofFirst, ofSecond));

    // What is over or revoked gives way to its successor, and to no other customer's.
    put(CertStorage::CaCerts, testbed::bundle({second.certificate()}));
    const std::string newSecond = own(second, 6, {-day, 8 * day}, none);
    EXPECT_THAT(imported(), ElementsAre(ofFirst, newSecond));
    put(CertStorage::Crls, first.revocationList({5}));
    EXPECT_THAT(imported(), ElementsAre(ofFirst, newSecond));
    const std::string newFirst = own(first, 6, {-day, 8 * day}, none);
    EXPECT_THAT(imported(), ElementsAre(newFirst, newSecond));
}

TEST_F(ExchangeTest, OtherFilesAreRefusedAndMissingCertificatesNamed) {
    const std::string endless(70000, '[');
    for (const char* text : {"", "no JSON", "[1]", "\"userSettings\"",
                             R"({"rootCertificates": []})", endless.c_str()}) {
        fs::remove(file);
        std::ofstream(file) << text;
        controller_->importSettings(file);
    }
    controller_->importSettings("/tmp/missing");
    ASSERT_TRUE(await([&] { return told.size() == 7; }));
    EXPECT_EQ(std::ranges::count(told, "Incorrect settings file format provided by user"), 6);
    EXPECT_EQ(told.back(), "Cannot open settings file provided by user");

    told.clear();
    import({{"userCertificates", { "AAAA", 5 }}, { "serverCertificates", nullptr }});
    EXPECT_THAT(told, ElementsAre("The following certificates have not been imported: unknown, "
                                  "unknown. Please import certificate(s) manually"));
}

}  // namespace
