// What the panel of settings keeps, and what it asks before.
#include <gmock/gmock.h>

#include <QTest>
#include <algorithm>

#include "core/messages/codes.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/tests/application.h"

namespace {

class Settings : public testing::Test {
protected:
    Settings() {
        screens.executor.results["askAndVerifyAdminCredentials"] = true;
        screens.window().show();
        hand.press("Settings");
        screens.executor.takeCalls();
    }
    bool isClosed() {
        const auto* panel = &screens["settingsPanel"];
        return panel->property("state") == "close";
    }
    QObject* proxyModel() {
        for (auto* object : screens["settingsPanel"].findChildren<QObject*>())
            if (QByteArray(object->metaObject()->className()).startsWith("ProxySettingsModel"))
                return object;
        return nullptr;
    }

    Screens screens;
    screentest::Hand hand{screens.window()};
};

TEST_F(Settings, AreSavedOnlyWhenSomethingIsDifferent) {
    EXPECT_FALSE(hand.canUse("Save"));
    hand.press("At system start");
    EXPECT_TRUE(hand.canUse("Save"));
    hand.press("At system start");
    EXPECT_FALSE(hand.canUse("Save"));
    hand.press("At system start");
    hand.press("Save");
    EXPECT_THAT(screens.executor.takeCalls(), testing::HasSubstr("autoStart = true"));
    EXPECT_TRUE(isClosed());
    hand.press("Settings");
    EXPECT_FALSE(hand.canUse("Save"));
}

TEST_F(Settings, OfTheMachineNeedAnAdministratorAndSayWhenTheyArentKept) {
    hand.press("Certificates");
    EXPECT_FALSE(hand.canUse("CRL loading frequency"));
    hand.press("Unlock settings");
    hand.type("CRL loading frequency", "99");
    EXPECT_EQ(hand.read("CRL loading frequency"), "48");
    hand.type("CRL loading frequency", "30");
    EXPECT_EQ(hand.read("CRL loading frequency"), "30");
    hand.press("Verify the authenticity of certificates");
    hand.press("Cancel");
    auto& model = screens["generalSettingsModel"];
    model.setProperty("result", kvr::result::busy);
    hand.press("Save");
    EXPECT_TRUE(hand.awaits("Something went wrong"));
    EXPECT_TRUE(model.property("certCheckAgainstCrl").toBool());
    EXPECT_FALSE(isClosed());
}

TEST_F(Settings, AreThoseOfNowAndUndoNothing) {
    auto& model = screens["generalSettingsModel"];
    const auto change = [&](const QVariantMap& file) { model.setProperty("file", file); };
    const QString days = "Block work when CRL expires after", hours = "CRL loading frequency";
    change({{"crlAllowedExpirationDays", 3}});
    hand.press("Certificates");
    hand.press("Unlock settings");
    hand.type(hours, "30");
    hand.press("Save");
    EXPECT_TRUE(isClosed());
    EXPECT_EQ(model.property("crlAllowedExpirationDays"), 3);
    EXPECT_EQ(model.property("crlUpdatePeriod"), 30);

    change({{"crlAllowedExpirationDays", 4}});
    hand.press("Settings");
    hand.press("Certificates");
    EXPECT_EQ(hand.read(days), "4");
    EXPECT_FALSE(hand.canUse("Save"));
}

TEST_F(Settings, OfTheProxyAreNotSavedWhileTheyAreWrong) {
    hand.press("Proxy");
    hand.type("Domain", "office.");
    hand.press("Common");
    hand.press("At system start");
    hand.press("Save");
    EXPECT_FALSE(isClosed());
    EXPECT_EQ(screens.executor.takeCalls(), "");
    // The wrong field is where typing goes on.
    for (const auto key : {Qt::Key_End, Qt::Key_R, Qt::Key_U}) hand.press(key);
    EXPECT_EQ(hand.read("Domain"), "office.ru");
    hand.press("Save");
    EXPECT_TRUE(isClosed());
}

TEST_F(Settings, OfTheProxyFitTogether) {
    hand.press("Proxy");
    hand.type("Address", "proxy");
    EXPECT_TRUE(hand.reads("Value does not match required format"));
    EXPECT_FALSE(hand.canUse("Save"));
    hand.press("Detect proxy settings automatically");
    EXPECT_FALSE(hand.canUse("Address"));
    EXPECT_TRUE(hand.canUse("Save"));
    hand.press("Detect proxy settings automatically");
    EXPECT_TRUE(hand.canUse("Address"));
    hand.type("Address", "proxy.example.ru");
    EXPECT_FALSE(hand.canUse("Save"));
    hand.type("Domain", "OFFICE");
    EXPECT_TRUE(hand.canUse("Save"));
}

TEST_F(Settings, TakeTheAddressOfTheProxyFromABrowser) {
    hand.press("Proxy");
    hand.type("Address", "http://proxy.example.ru:3128");
    EXPECT_FALSE(hand.canUse("Save")) << "the port has its own field";
    hand.type("Address", "http://proxy.example.ru/");
    hand.press("Save");
    EXPECT_TRUE(isClosed());
    EXPECT_EQ(proxyModel()->property("proxyAddress"), "proxy.example.ru");
}

TEST_F(Settings, OfTheProxyStayToBeTriedAgainWhenTheServiceIsBusy) {
    QObject* const proxy = proxyModel();
    ASSERT_TRUE(proxy);
    proxy->setProperty("file", QVariantMap{{"proxyAddress", "proxy.example.ru"}});
    proxy->setProperty("result", kvr::result::busy);
    hand.press("Proxy");
    hand.type("Address", "other.example.ru");
    hand.press("Save");
    hand.press("Close");
    EXPECT_FALSE(isClosed());
    EXPECT_EQ(hand.read("Address"), "other.example.ru");
    proxy->setProperty("file", QVariantMap());
    proxy->setProperty("result", 0);
    hand.press("Save");
    EXPECT_TRUE(isClosed());
    EXPECT_EQ(proxy->property("proxyAddress"), "other.example.ru");
}

TEST_F(Settings, ForgetAPasswordThatIsNotSaved) {
    const auto isKept = [&] {
        const auto objects = screens["settingsPanel"].findChildren<QObject*>();
        return std::ranges::any_of(
            objects, [](const QObject* object) { return object->property("text") == "Ab7"; });
    };
    hand.press("Proxy");
    hand.type("Password", "Ab7");
    EXPECT_TRUE(isKept());
    hand.press("Cancel");
    EXPECT_FALSE(isKept());
}

TEST_F(Settings, KeepExceptionsThatAreLongerThanCanBeTyped) {
    QObject* const proxy = proxyModel();
    ASSERT_TRUE(proxy);
    const QString stored = QString("intra.example.ru;").repeated(10) + "10.0.0.1";
    proxy->setProperty("exceptions", stored);
    hand.press("Cancel");
    hand.press("Settings");
    EXPECT_FALSE(hand.canUse("Save"));
    hand.press("Proxy");
    hand.type("Address", "other.example.ru");
    hand.press("Save");
    EXPECT_EQ(proxy->property("exceptions"), stored);
}

/// Arabic ones, for instance.
TEST(Numbers, HaveNoDigitsThatTheSettingsDontKnow) {
    QLocale::setDefault(QLocale("ar_EG"));
    Screens screens;
    screens.executor.results["askAndVerifyAdminCredentials"] = true;
    screens.window().show();
    screentest::Hand hand(screens.window());
    for (const char* const button : {"Settings", "Certificates", "Unlock settings"})
        hand.press(button);
    hand.type("CRL loading frequency", "3٣");
    EXPECT_EQ(hand.read("CRL loading frequency"), "3");
    QLocale::setDefault(QLocale::c());
}

TEST_F(Settings, SimplifiedModeStopsCheckingServersAndBack) {
    const QString check = "Verify the authenticity of certificates";
    hand.press("TLS");
    hand.press("Unlock settings");
    hand.type("Connection timeout", "");
    EXPECT_EQ(hand.read("Connection timeout"), "");
    hand.press("Inspection frequency");
    EXPECT_EQ(hand.read("Connection timeout"), "1");
    hand.press("Connection timeout");
    hand.press(Qt::Key_Down);
    EXPECT_EQ(hand.read("Connection timeout"), "999");
    hand.press("Simplified connection mode");
    hand.press("Yes");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !hand.canUse(check); }));
    EXPECT_FALSE(hand.isChecked(check));
    hand.press("Simplified connection mode");
    EXPECT_TRUE(hand.isChecked(check));
}

}  // namespace
