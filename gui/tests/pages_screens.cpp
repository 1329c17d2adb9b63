// The pages and panels behind the window's other tabs and buttons, as people see them.
#include <gtest/gtest.h>

#include <QApplication>
#include <QQuickWindow>
#include <QTest>

#include "gui/app/qmlexecutor.h"
#include "gui/shared/language.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/languagechooser.h"
#include "qmlkit/screentest/screentest.h"

namespace {

TEST(Pages, HaveNoFaults) {
    int arguments = 1;
    char program[] = "kvrg", *values[] = {program, nullptr};
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication application(arguments, values);
    if (!screentest::prepare()) GTEST_SKIP() << "no OpenGL here";
    const QLocale locale(screentest::isRussian() ? "ru_RU" : "en_US");
    speak(locale);
    TWLanguageChooser::getInstance().updateTranslation(locale);

    screentest::Inspector inspector;
    Screens screens;
    if (screentest::isDark()) screens.executor.set("colorTheme", QmlExecutor::DarkColorTheme);
    screens.window().show();
    const auto look = [&](const std::string& picture) {
        const std::string faults = inspector.look(screens.window(), picture);
        EXPECT_TRUE(faults.empty()) << picture << '\n' << faults;
    };

    const auto call = [](QObject& object, const char* function) {
        if (!QMetaObject::invokeMethod(&object, function)) ADD_FAILURE() << function;
    };

    screens["tabBar"].setProperty("currentIndex", 1);
    look("resources-tree");
    auto& resources = *screens["resourcesPage"].property("item").value<QObject*>();
    QMetaObject::invokeMethod(&resources, "showView", Q_ARG(QVariant, false));
    look("resources-list");

    screens["tabBar"].setProperty("currentIndex", 2);
    auto& certificates = *screens["certificatesPage"].property("item").value<QObject*>();
    const char* const tabs[] = {"user", "server", "root", "cdp"};
    for (int tab = 0; tab < 4; ++tab) {
        certificates.setProperty("currentTab", tab);
        look(std::string("certificates-") + tabs[tab]);
    }
    for (const char* panel : {"certificatePanel"}) {
        call(screens[panel], "open");
        look(panel);
        call(screens[panel], "close");
    }

    // Importing a certificate
    auto& master = screens["certImportMaster"];
    QMetaObject::invokeMethod(&master, "open", Q_ARG(QVariant, "/home/ivanov/ivanov.cer"),
                              Q_ARG(QVariant, QVariant::fromValue(&screens["userCertsModel"])));
    look("import-certificate");
    auto& panel = *master.property("item").value<QObject*>();
    call(panel, "accepted");
    look("import-key");
    call(panel, "close");

    // Requesting one
    call(screens["certificateRequestMaster"], "openToFull");
    auto& request = *screens["certificateRequestMaster"].property("item").value<QObject*>();
    look("request-provider");
    for (const char* step : {"subject", "container", "check"}) {
        call(request, "accepted");
        look(std::string("request-") + step);
    }
    call(request, "close");

    call(screens["settingsPanel"], "open");
    auto& settings = *screens["settingsPanel"].property("item").value<QObject*>();
    const char* const groups[] = {"common", "certificates", "tls", "vpn", "proxy", "configuration"};
    for (int group = 0; group < 6; ++group) {
        settings.setProperty("currentTab", group);
        look(std::string("settings-") + groups[group]);
    }
}

}  // namespace
