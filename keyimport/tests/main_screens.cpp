// The key manager as people see it.
#include <gtest/gtest.h>

#include <QApplication>

#include "gui/shared/language.h"
#include "keyimport/tests/keymanager.h"
#include "qmlkit/screentest/hand.h"
#include "qmlkit/screentest/screentest.h"

namespace {

TEST(KeyManager, HasNoFaults) {
    int arguments = 1;
    char program[] = "kvrkeyimportg", *values[] = {program, nullptr};
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication application(arguments, values);
    if (!screentest::prepare()) GTEST_SKIP() << "no OpenGL here";
    speak(QLocale(screentest::isRussian() ? "ru_RU" : "en_US"), "keyimportg");

    screentest::Inspector inspector;
    KeyManager manager;
    const auto look = [&](const char* picture) {
        const std::string faults = inspector.look(manager.window(), picture);
        EXPECT_TRUE(faults.empty()) << picture << '\n' << faults;
    };
    if (screentest::isDark()) manager.window().setProperty("colorTheme", 1);
    look("start");

    QObject& import = manager["importPanel"];
    QMetaObject::invokeMethod(&import, "open");
    look("import");

    screentest::Hand hand(manager.window());
    const auto say = [](const char* screen, const char* text) {
        return QCoreApplication::translate(screen, text);
    };
    hand.press(say("ImportPanel", "Key storage"));
    hand.press("Rutoken 0821");
    hand.press(say("Picker", "Select"));
    hand.type(say("PinDialog", "PIN"), "1234");
    hand.press(say("PinDialog", "Continue"));
    EXPECT_TRUE(hand.awaits(say("StoragesList", "Wrong PIN, or the token is locked")));
    look("wrong-pin");
    hand.press(Qt::Key_Escape);
    QMetaObject::invokeMethod(&manager["importKeyModel"], "importKey");
    look("password");
}

}  // namespace
