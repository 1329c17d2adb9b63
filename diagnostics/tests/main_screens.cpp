// The diagnostics program as people see it.
#include <gtest/gtest.h>

#include <QQmlApplicationEngine>
#include <QQmlContext>
#include <QQuickWindow>

#include "diagnostics/diagnosticmodel.h"
#include "gui/shared/application.h"
#include "gui/shared/language.h"
#include "gui/shared/mydevice.h"
#include "gui/shared/qmltypes.h"
#include "qmlkit/kit.h"
#include "qmlkit/screentest/screentest.h"

namespace {

TEST(Diagnostics, HasNoFaults) {
    int arguments = 1;
    char program[] = "kvrdiagnosticsg", *values[] = {program, nullptr};
    // Qt heeds this attribute only if it is set before the application object exists.
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    Application application(arguments, values);
    if (!screentest::prepare()) GTEST_SKIP() << "no OpenGL here";
    speak(QLocale(screentest::isRussian() ? "ru_RU" : "en_US"), "kvrdiagnostics");

    screentest::Inspector inspector;
    // QML can use the types only if they are registered before the window is loaded.
    registerModel<MyDevice>("MyDevice");
    registerModel<DiagnosticModel>("DiagnosticModel");
    QQmlApplicationEngine engine;
    twcomponents::addTo(engine);
    ASSERT_TRUE(showWindow(engine));
    auto& window = *qobject_cast<QQuickWindow*>(engine.rootObjects()[0]);
    const auto look = [&](const char* picture) {
        const std::string faults = inspector.look(window, picture);
        EXPECT_TRUE(faults.empty()) << picture << '\n' << faults;
    };
    // contextProperty() finds QML ids as well as properties, so an object in the window's context
    // is reached by its id. An unknown id gives null.
    const auto object = [&](const char* id) {
        return QQmlEngine::contextForObject(&window)->contextProperty(id).value<QObject*>();
    };

    // Set before the first picture, so that all of them show the dark theme.
    if (screentest::isDark()) window.setProperty("colorTheme", 1);
    look("start");
    // One dialog serves both outcomes; it is closed after each look so that the next picture
    // starts from the bare window.
    for (const bool success : {true, false}) {
        object("resultDialog")->setProperty("isSuccess", success);
        QMetaObject::invokeMethod(object("resultDialog"), "open");
        look(success ? "success" : "failure");
        QMetaObject::invokeMethod(object("resultDialog"), "close");
    }
    // This dialog comes from a property of the window, not by its id.
    QMetaObject::invokeMethod(window.property("about").value<QObject*>(), "open");
    look("about");
}

}  // namespace
