// The module as a program's engine finds it.
#include <gmock/gmock.h>

#include <QPalette>
#include <QQmlComponent>
#include <QQmlEngine>

#include "qmlkit/kit.h"
#include "qmlkit/languagechooser.h"
#include "qmlkit/tests/application.h"

namespace {

/// This one comes first: Qt keeps to what it knows when it is asked for them.
TEST(Theme, LeavesTheScreensToTheWindows) {
    QQmlEngine engine;
    twcomponents::addTo(engine);
    twcomponents::palette(engine, false);
    QQmlComponent component(&engine);
    component.setData(
        "import QtQuick 2.15; import QtQuick.Window 2.15;"
        "QtObject { property int count: Qt.application.screens.length }",
        QUrl());
    const std::unique_ptr<QObject> window(component.create());
    EXPECT_EQ(window->property("count").toInt(), 1);
}

class Version : public testing::TestWithParam<const char*> {};

INSTANTIATE_TEST_SUITE_P(Versions, Version, testing::Values("1.0", "2.0"));

TEST_P(Version, HasEveryType) {
    QQmlEngine engine;
    QStringList warnings;
    QObject::connect(&engine, &QQmlEngine::warnings, [&](const QList<QQmlError>& errors) {
        for (const auto& error : errors) warnings += error.toString();
    });
    twcomponents::addTo(engine);
    for (const char* type : {"TWButton",
                             "TWTButton",
                             "TWText",
                             "TWTextField",
                             "TWComboBox",
                             "TWCheckBox",
                             "TWSwitch",
                             "TWRadioButton",
                             "TWThemeSwitch",
                             "TWIcon",
                             "TWDropDown",
                             "TWContextMenu",
                             "TWContextMenuItem",
                             "TWToolBar",
                             "TWSegmentBar",
                             "TWSegmentTitle",
                             "TWTabBar",
                             "TWTabButton",
                             "TWFlowLayout",
                             "TWProgressBar",
                             "TWProgressIndicatorBar",
                             "TWProgressIndicatorItem",
                             "TWListViewTextDelegate",
                             "TWPanel",
                             "TWPopup",
                             "TWAbout",
                             "TWTableView",
                             "TWTableViewColumn",
                             "TWTreeView",
                             "TWTreeViewColumn"}) {
        QQmlComponent component(&engine);
        component.setData(QByteArray("import twcomponents ") + GetParam() + "; " + type + " {}",
                          QUrl());
        const std::unique_ptr<QObject> object(component.create());
        EXPECT_TRUE(object) << type << ": " << component.errorString().toStdString();
    }
    EXPECT_EQ(warnings.join("\n").toStdString(), "");
}

TEST_P(Version, SharesItsThemeAmongVersions) {
    QQmlEngine engine;
    twcomponents::addTo(engine);
    QQmlComponent component(&engine);
    component.setData(QByteArray("import QtQuick 2.15; import twcomponents ") + GetParam() + R"(
        TWText {
            Component.onCompleted: ThemeState.currentTheme = ThemeState.darkSardenaTheme
        })",
                      QUrl());
    const std::unique_ptr<QObject> text(component.create());
    ASSERT_TRUE(text) << component.errorString().toStdString();
    EXPECT_EQ(text->property("color").toString().toStdString(), "#e9edf4");
}

TEST(Language, SpeaksRussianAndEnglish) {
    auto& language = TWLanguageChooser::getInstance();
    QQmlEngine engine;
    twcomponents::addTo(engine);
    QQmlComponent component(&engine);
    component.setData("import twcomponents 2.0; TWPopup {}", QUrl());
    const std::unique_ptr<QObject> popup(component.create());
    const auto text = [&] {
        engine.retranslate();
        return popup->property("secondButtonText").toString().toStdString();
    };
    EXPECT_TRUE(language.updateTranslation(QLocale("ru_RU")));
    EXPECT_EQ(text(), "Отмена");
    EXPECT_TRUE(language.updateTranslation(QLocale("en_US")));
    EXPECT_EQ(text(), "Cancel");
    EXPECT_FALSE(language.updateTranslation(QLocale("fr_FR")));
}

}  // namespace
