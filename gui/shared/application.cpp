#include "gui/shared/application.h"

#include <QIcon>
#include <QQmlApplicationEngine>

#include "gui/shared/guarded.h"
#include "gui/shared/language.h"
#include "gui/shared/logging.h"
#include "gui/shared/product.h"
#include "gui/shared/qmltypes.h"
#include "gui/shared/theme.h"
#include "qmlkit/kit.h"

void prepareQt() {
    // Windows of Wayland can neither place themselves nor stay on top.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "xcb");
    // These caches are mapped unchecked: one that a full disk has cut ends every start.
    qputenv("QML_DISABLE_DISK_CACHE", "1");
    qputenv("MESA_SHADER_CACHE_DISABLE", "true");
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(
        Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
    // At a log-out Qt would close the windows, and take one that only hides for "not now".
    QGuiApplication::setFallbackSessionManagementEnabled(false);
}

bool Application::notify(QObject* receiver, QEvent* event) {
    bool result = false;
    guarded("Event handler", [&] { result = QApplication::notify(receiver, event); });
    return result;
}

bool showWindow(QQmlApplicationEngine& engine) {
    registerSingleton<Product>("Product", "Product");
    paintWidgets(engine, storedColorTheme());
    engine.load(QUrl("qrc:/main.qml"));
    if (engine.rootObjects().isEmpty()) {
        kvr::log::error("Cannot load application main view");
        return false;
    }
    return true;
}

int run(const WindowProgram& program, int argc, char** argv) {
    prepareQt();
    Application application(argc, argv);
    speak(QLocale::system(), program.catalogue);
    bool debug = false;
    for (QString argument : QCoreApplication::arguments()) {
        while (argument.startsWith('-')) argument.remove(0, 1);
        debug = debug || argument == "debug";
    }
    setUpLogging(program.name, debug);

    program.registerTypes();
    QQmlApplicationEngine engine;
    twcomponents::addTo(engine);
    if (!showWindow(engine)) return -1;
    QApplication::setWindowIcon(QIcon(program.icon));
    return QApplication::exec();
}
