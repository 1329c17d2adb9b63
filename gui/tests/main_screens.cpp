// The main window with its pages, panels and questions, as people see them.
#include <gtest/gtest.h>

#include <QApplication>
#include <QQuickWindow>

#include "gui/app/language.h"
#include "gui/tests/doubles/screens.h"
#include "qmlkit/languagechooser.h"
#include "qmlkit/screentest/screentest.h"

namespace {

TEST(MainWindow, HasNoFaults) {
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
    screens.window().show();
    EXPECT_EQ(inspector.look(screens.window(), "profiles"), "");
}

}  // namespace
