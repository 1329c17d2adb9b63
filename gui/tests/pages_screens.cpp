// The pages and panels behind the window's other tabs and buttons, as people see them.
#include <gtest/gtest.h>

#include <QApplication>
#include <QQuickWindow>
#include <QTest>

#include "gui/app/qmlexecutor.h"
#include "gui/shared/language.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/screentest/screentest.h"

namespace {

TEST(Pages, HaveNoFaults) {
    int arguments = 1;
    char program[] = "kvrg", *values[] = {program, nullptr};
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication application(arguments, values);
    if (!screentest::prepare()) GTEST_SKIP() << "no OpenGL here";
    speak(QLocale(screentest::isRussian() ? "ru_RU" : "en_US"));

    screentest::Inspector inspector;
    Screens screens;
    if (screentest::isDark()) screens.executor.set("colorTheme", QmlExecutor::DarkColorTheme);
    screens.window().show();
    const auto look = [&](const char* picture) {
        QWindow* const modal = QGuiApplication::modalWindow();
        auto& window = modal ? *qobject_cast<QQuickWindow*>(modal) : screens.window();
        const std::string faults = inspector.look(window, picture);
        EXPECT_TRUE(faults.empty()) << picture << '\n' << faults;
    };

    // Everything is reached by what is written on it, in the language of this look.
    screentest::Hand hand(screens.window());
    const auto say = [](const char* screen, const char* text) {
        return QCoreApplication::translate(screen, text);
    };
    const auto press = [&](const char* screen, const char* text) { hand.press(say(screen, text)); };
    const auto escape = [&] { hand.press(Qt::Key_Escape); };

    press("main", "Resources");
    look("resources-tree");
    press("TlsResourcesPage", "Add");
    press("TlsResourcesPage", "Resource");
    hand.type(say("TlsResourcePanel", "Address"), "wiki.example.ru");
    look("resource");
    escape();
    press("TlsResourcesPage", "List/tree");
    press("TlsResourcesPage", "List");
    look("resources-list");

    press("main", "Certificates");
    look("certificates-user");
    hand.pressTwice("ООО «Ромашка»");
    look("certificate");
    escape();
    press("CertificatesPage", "Root");
    look("certificates-root");
    press("CertificatesPage", "CDP");
    look("cdp");
    press("CDPCertificatePage", "Add");
    look("cdp-address");
    escape();
    screens.run("certificatesPage.item.currentTab = 0");  // its title stands in the table, too

    screens.executor.results["openFileDialog"] = "/home/ivanov/ivanov.cer";
    press("CertificatesTab", "Import");
    look("import-certificate");
    press("Wizard", "Next");
    hand.choose(say("KeyContainerSelectionTab", "Container source"),
                say("KeyContainerSelectionTab", "Storage"));
    hand.choose(say("KeyContainerSelectionTab", "Storage"), "KINGSTON");
    look("import-key");
    escape();
    press("Wizard", "Yes");

    press("CertificatesTab", "Request");
    hand.choose(say("CryptoVendorTab", "Keys using"), say("CryptoVendorTab", "Extended set"));
    look("request-provider");
    press("Wizard", "Next");
    hand.choose(say("CertificateParamertersTab", "Subejct type"),
                say("CertificateParamertersTab", "Natural person"));
    look("request-subject");
    for (const auto& [field, value] : {std::pair("Surname", "Иванов"),
                                       {"Name", "Иван Иванович"},
                                       {"Organization", "ООО «Ромашка»"},
                                       {"INN", "781234567890"},
                                       {"SNILS", "12345678901"}})
        hand.type(say("CertificateParamertersTab", field), value);
    press("Wizard", "Next");
    look("request-usage");
    press("Wizard", "Next");
    look("request-container");
    press("Wizard", "Next");
    look("request-check");
    press("RequestMasterPanel", "Create");
    look("entropy");
    escape();
    escape();
    press("Wizard", "Yes");

    press("main", "Settings");
    for (const char* tab : {"Common", "Certificates", "TLS", "VPN", "Proxy", "Configuration"}) {
        press("SettingsPanel", tab);
        look(("settings-" + QString(tab).toLower()).toUtf8());
    }
    press("SettingsPanel", "TLS");
    press("TlsSettingsTab", "Default certificate");
    look("default-certificate");
    QGuiApplication::modalWindow()->close();
    escape();

    screens.executor.ask("getTlsUserCertInfo", {"Портал"});
    QTest::qWait(50);
    look("resource-certificate");
    screens.executor.answer();
    screens.executor.ask("foundUnboundUserCertificate", {"Иванов Иван"});
    look("key-binding");
    escape();
    look("key-binding-cancel");
}

}  // namespace
