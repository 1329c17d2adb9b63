// What the controller keeps and tells for the screens beside the tunnel.
#include <gmock/gmock.h>

#include <sys/stat.h>

#include "core/certs/certstorage.h"
#include "core/log/log.h"
#include "core/settings/guisettings.h"
#include "core/settings/usersettings.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/tests/client.h"
#include "testbed/certificates/authority.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// Notifications, as the log has them.
class Notifications final : public kvr::log::Target {
public:
    std::string id() const override { return "notifications"; }
    void write(int, const std::string& text, const std::string&) override {
        const std::string start = "SystemTray::showMessage: ";
        if (text.starts_with(start)) shown.push_back(text.substr(start.size()));
    }
    std::vector<std::string> shown;
};

class ServicesTest : public ClientTest {
protected:
    void start() override {
        controller_ = QmlExecutor::instance();
        kvr::log::options().threshold = 7;
        kvr::log::add_target(notifications_);
    }
    void TearDown() override {
        if (controller_) controller_->disconnect();
        kvr::log::drop_targets();
    }

    static GuiSettingsData saved() {
        GuiSettings settings("ivan");
        EXPECT_TRUE(settings.loadConfig());
        return settings.getData();
    }

    QmlExecutor* controller_ = nullptr;
    const std::shared_ptr<Notifications> notifications_ = std::make_shared<Notifications>();
};

TEST_F(ServicesTest, PreferencesAreSavedWhenTheyChange) {
    int changes = 0;
    const auto count = [&] { ++changes; };
    QObject::connect(controller_, &QmlExecutor::colorThemeChanged, count);
    QObject::connect(controller_, &QmlExecutor::autoConnectSettingsChanged, count);
    controller_->setAutoConnect(false);
    EXPECT_EQ(changes, 0);
    EXPECT_FALSE(GuiSettings("ivan").loadConfig()) << "there was nothing to save";

    controller_->setColorTheme(QmlExecutor::DarkColorTheme);
    controller_->setAutoConnect(true);
    EXPECT_EQ(changes, 2);
    EXPECT_EQ(saved().color_theme, 1);
    EXPECT_TRUE(saved().auto_connect);

    GuiSettings imported("ivan");
    imported.saveConfig();
    controller_->refreshGUISettings();
    EXPECT_EQ(changes, 4);
    EXPECT_FALSE(controller_->autoConnect());
}

TEST_F(ServicesTest, PreferencesThatCannotBeSavedAreToldOnce) {
    const std::string path = GuiSettings("ivan").getPath();
    std::vector<std::string> told;
    QObject::connect(controller_, &QmlExecutor::showMessage, [&](auto, const QString& text) {
        told.push_back(text.toStdString());
        controller_->userAction();
    });
    std::ofstream(path) << "damaged";
    for (const int theme : {1, 0, 1}) controller_->setColorTheme(theme);
    controller_->setAutoDisconnect(true);
    EXPECT_TRUE(await([&] { return controller_->question() == 0; }));
    EXPECT_THAT(told, ElementsAre(HasSubstr(path)));
    std::filesystem::remove(path);
}

TEST_F(ServicesTest, FilesThatCannotBeReadAreNotSilentlyEmpty) {
    const std::string path = Personals("ivan", "").CfgPath();
    const std::string resources = UserSettings("ivan").getPath();
    std::vector<std::string> told;
    QObject::connect(controller_, &QmlExecutor::showMessage, [&](auto, const QString& text) {
        told.push_back(text.toStdString());
        controller_->userAction();
    });
    std::filesystem::remove(path);
    std::filesystem::create_symlink(path, path);  // tests may read any file and folder
    std::ofstream(resources) << "damaged";
    controller_->onApplicationInitialized();
    EXPECT_TRUE(await([&] { return told.size() == 2 && controller_->question() == 0; }));
    EXPECT_THAT(told, ElementsAre(HasSubstr(path), HasSubstr(resources)));
    for (const std::string& file : {path, resources}) std::filesystem::remove(file);

    // Connecting would end without a word, too.
    std::ofstream(path) << "damaged";
    controller_->connectWithProfile("office");
    controller_->connectWithDefaultProfile();
    EXPECT_TRUE(await([&] { return told.size() == 4 && controller_->question() == 0; }));
    EXPECT_THAT(told, testing::Each(testing::AnyOf(HasSubstr(path), HasSubstr(resources))));
    std::filesystem::remove(path);
}

TEST_F(ServicesTest, TheProgramStartsAtLogin) {
    const std::string entry = "/home/ivan/.config/autostart/ru.trelwick.kavrelvelt.desktop";
    controller_->setAutoStart(true);
    const std::string on = read(entry);
    EXPECT_EQ(on, "[Desktop Entry]\nType=Application\nName=Kavrel Velt Client\nIcon=kvrg\nExec=\"" +
                      QCoreApplication::applicationFilePath().toStdString() + "\" -autostart\n");
    struct stat status;
    ASSERT_EQ(stat(entry.c_str(), &status), 0);
    EXPECT_EQ(status.st_uid, ivan);
    EXPECT_TRUE(saved().auto_start);

    controller_->setAutoStart(false);
    EXPECT_EQ(read(entry), on + "Hidden=true\n");

    // Settings from another machine bring the entry with them, and an update may have moved the
    // program.
    GuiSettings stored("ivan");
    GuiSettingsData data;
    data.auto_start = true;
    for (const auto& before : std::vector<std::string>{
             on + "Hidden=true\n", "[Desktop Entry]\nExec=\"/opt/old/kvrg\" -autostart\n"}) {
        controller_->setAutoStart(false);
        std::ofstream(entry) << before;
        stored.setData(data);
        stored.saveConfig();
        controller_->refreshGUISettings();
        EXPECT_EQ(read(entry), on);
    }
}

TEST_F(ServicesTest, WarnsOfWhatExpires) {
    constexpr std::time_t day = 24 * 60 * 60;
    const testbed::Authority authority("Authority");
    const auto store = [&](const std::string& name, testbed::Period period) {
        const std::unique_ptr<CertStorage> certificates(
            CertStorage::Open("ivan", CertStorage::UserCerts));
        return certificates->Add(SecContainer(authority.issue(name, 1, period)));
    };
    const int good = store("good", {-day, 400 * day});
    const int ending = store("ending", {-day, 3 * day + 60});
    // Without a period of its own, the key ends a year and three months after its certificate
    // began.
    store("over", {-1000 * day, -day});
    store("old key", {-449 * day, 400 * day});

    controller_->checkCertKeys(good);
    EXPECT_THAT(notifications_->shown, IsEmpty());
    controller_->checkCertKeys(ending);
    EXPECT_THAT(notifications_->shown,
                ElementsAre(R"(title="" text="Certificate "ending" expires in 3 day(s).")"));
    notifications_->shown.clear();
    controller_->checkCertKeys();
    EXPECT_THAT(notifications_->shown,
                ElementsAre(HasSubstr(R"("ending" expires in 3 day(s))"),
                            HasSubstr(R"("over" has been expired)"),
                            HasSubstr(R"(Private key for certificate "over" has been expired)"),
                            HasSubstr("old key certificate private key expires in ")));
}

TEST_F(ServicesTest, PasswordsAreJudgedWhileTheyAreTyped) {
    const std::pair<const char*, int> cases[] = {
        {"", QmlExecutor::Intermediate},          {"12345", QmlExecutor::Intermediate},
        {"123456", QmlExecutor::Acceptable},      {"№№№№№№", QmlExecutor::Acceptable},
        {"a\"b`c|[]{}", QmlExecutor::Acceptable}, {"1234 56", QmlExecutor::Invalid},
        {"пароль", QmlExecutor::Invalid},         {"1234\\56", QmlExecutor::Invalid},
    };
    for (const auto& [password, state] : cases)
        EXPECT_EQ(controller_->validateProfilePassword(password), state) << password;
}

TEST_F(ServicesTest, StoredPasswordsAreForgotten) {
    addProfile("office", "secret");
    for (int i = 0; i < 2; ++i) controller_->deleteSavedPassword("office");
    EXPECT_EQ(password(profile("office").userConfig.password), "");
    EXPECT_THAT(notifications_->shown, IsEmpty()) << "none was stored the second time";
    controller_->deleteSavedPassword("gone");
    EXPECT_THAT(notifications_->shown, ElementsAre(HasSubstr("Failed to delete")));

    addProfile("branch", "secret");
    controller_->deleteAllSavedPassword();
    EXPECT_EQ(password(profile("branch").userConfig.password), "");
    EXPECT_EQ(notifications_->shown.size(), 1u);

    // What is left of a damaged store may hold some.
    std::ofstream(Personals("ivan", "").CfgPath()) << "<CFG>";
    controller_->deleteAllSavedPassword();
    EXPECT_EQ(notifications_->shown.size(), 2u);
}

}  // namespace
