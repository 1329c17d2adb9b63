// The main window with its pages, panels and questions, as people see them.
#include <gtest/gtest.h>

#include <QApplication>
#include <QQuickWindow>
#include <QTest>

#include "gui/app/enums.h"
#include "gui/app/qmlexecutor.h"
#include "gui/shared/language.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/screentest/screentest.h"

namespace {

TEST(MainWindow, HasNoFaults) {
    int arguments = 1;
    char program[] = "kvrg", *values[] = {program, nullptr};
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication application(arguments, values);
    if (!screentest::prepare()) GTEST_SKIP() << "no OpenGL here";
    speak(QLocale(screentest::isRussian() ? "ru_RU" : "en_US"));

    screentest::Inspector inspector;
    Screens screens;
    if (screentest::isDark()) screens.executor.set("colorTheme", QmlExecutor::DarkColorTheme);
    const auto look = [&](const std::string& picture, QWindow* window = nullptr) {
        auto& shown = window ? *qobject_cast<QQuickWindow*>(window) : screens.window();
        const std::string faults = inspector.look(shown, picture);
        EXPECT_TRUE(faults.empty()) << picture << '\n' << faults;
    };
    // A question that comes before anybody has opened the window.
    screens.executor.ask("getNewPassword", {"Set a new password", "Change password", "ivanov"});
    look("new-password");
    screentest::Hand(screens.window())
        .press(screentest::isRussian() ? "Требования к паролю" : "Password requirements");
    look("password-requirements");
    screens.executor.answer();
    look("profiles");

    screens.executor.set("currentConnection", "Офис Москва");
    for (const auto& [state, picture] : {std::pair(Enums::STATE_CONNECTING, "connecting"),
                                         std::pair(Enums::STATE_CONNECTED, "connected")}) {
        screens.executor.set("connectionState", state);
        look(picture);
    }

    // Every question, in the main window or in one of its own.
    const std::tuple<const char*, const char*, QVariantList> questions[] = {
        {"user-password", "getPasswordCustom", {"Enter password", "", true, "Login", "ivanov", 5}},
        {"wrong-password", "getPasswordCustom", {"Enter password", "", true, "Login", "ivanov", 3}},
        {"pin", "getPin", {"Rutoken 0821", true}},
        {"string", "getPassword", {"Password", "Enter the password of the file", true, true, ""}},
        {"key-password", "getCertificatePassword", {"Enter password", "", true, "", "ivanov", 3}},
        {"one-time-password", "getOneTimePassword", {}},
        {"administrator", "getAdminCreds", {QmlExecutor::WrongCredentials}},
        {"proxy", "askProxyCredentials", {true}},
        {"yes-no", "showYesNoDlg", {"Continue?", false}},
        {"yes-no-window", "showYesNoDlg", {"Continue?", true}},
        {"config-update", "askUserToAcceptConfigUpdate", {}},
        {"message", "showMessage", {"Information", "Profile has been registered"}},
        {"trust",
         "connectMessageChanged",
         {"Trust the server?\n\nCN=Удостоверяющий центр федерального учреждения, O=Федеральное "
          "государственное бюджетное учреждение, L=Санкт-Петербург, C=RU",
          QmlExecutor::REPLY_NEED_USER_ACT_TYPE}},
    };
    for (const auto& [picture, signal, arguments] : questions) {
        screens.executor.ask(signal, arguments);
        QTest::qWait(50);
        look(picture, QGuiApplication::modalWindow());
        screens.executor.answer();
        QTest::qWait(200);
    }

    // Panels, and what they open.
    const auto call = [](QObject& object, const char* method) {
        QMetaObject::invokeMethod(&object, method);
        QTest::qWait(50);
    };
    const auto edit = [&](int profile, const std::string& picture) {
        QMetaObject::invokeMethod(&screens["profilesPage"], "editProfile",
                                  Q_ARG(QVariant, profile));
        look(picture);
        call(screens["profilePanel"], "close");
        QTest::qWait(200);  // out of sight, its layouts rest
    };
    edit(-1, "new-profile");
    edit(0, "certificate-profile");
    edit(1, "login-profile");
    edit(4, "older-profile");
    call(screens["storagesPanel"], "open");
    look("storages");
    call(screens["storagesPanel"], "close");
    call(screens["aboutPageLoader"], "open");
    look("about");
    QTest::keyClick(&screens.window(), Qt::Key_Escape);

    // The smallest window.
    screens.window().resize(800, 540);
    look("small");
    edit(4, "small-profile");
}

}  // namespace
