// kvrg, the graphical client.
#include <QApplication>
#include <QQmlApplicationEngine>
#include <QQmlContext>

#include "gui/app/enums.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    // Questions may come and go while the program lives in the tray only.
    application.setQuitOnLastWindowClosed(false);

    qmlRegisterSingletonType<QmlExecutor>(
        "QmlExecutor", 1, 0, "Executor", [](QQmlEngine* engine, QJSEngine*) -> QObject* {
            engine->setObjectOwnership(QmlExecutor::instance(), QQmlEngine::CppOwnership);
            return QmlExecutor::instance();
        });
    qmlRegisterUncreatableType<Enums>("Enums", 1, 0, "Enums",
                                      "You cannot create an instance of the Enums.");
    int result = -1;
    {
        QQmlApplicationEngine engine;
        engine.rootContext()->setContextProperty("systemTray", SystemTray::instance());
        engine.load(QUrl("qrc:/main.qml"));
        if (!engine.rootObjects().isEmpty()) result = application.exec();
    }
    Executor::deleteInstance();
    SystemTray::deleteInstance();
    return result;
}
