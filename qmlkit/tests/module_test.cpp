// The module as a program's engine finds it.
#include <gmock/gmock.h>

#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>

#include "qmlkit/kit.h"

namespace {

using testing::IsEmpty;

class Module : public testing::TestWithParam<const char*> {
protected:
    static void SetUpTestSuite() {
        static int arguments = 1;
        static char name[] = "test", *values[] = {name, nullptr};
        qputenv("QT_QPA_PLATFORM", "offscreen");
        application = new QGuiApplication(arguments, values);
    }
    static void TearDownTestSuite() { delete application; }

private:
    static inline QGuiApplication* application;
};

INSTANTIATE_TEST_SUITE_P(Versions, Module, testing::Values("1.0", "2.0"));

TEST_P(Module, HasEveryType) {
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

TEST_P(Module, SharesItsThemeAmongVersions) {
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

}  // namespace
