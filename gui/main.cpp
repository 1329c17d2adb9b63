// kvrg, the graphical client.
#include <QApplication>
#include <QIcon>
#include <QMessageBox>
#include <QQmlApplicationEngine>
#include <QQmlContext>
#include <QSessionManager>
#include <QWindow>
#include <cstdlib>
#include <exception>

#include "common/keyfile.h"
#include "core/log/log.h"
#include "core/messages/messages.h"
#include "core/users/personals.h"
#include "gui/app/enums.h"
#include "gui/app/executor.h"
#include "gui/app/instancelock.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/app/unixsignals.h"
#include "gui/app/xserver.h"
#include "gui/models/registration.h"
#include "gui/shared/application.h"
#include "gui/shared/language.h"
#include "gui/shared/logging.h"
#include "gui/shared/mydevice.h"
#include "gui/shared/qmltypes.h"
#include "gui/shared/theme.h"
#include "qmlkit/kit.h"

namespace {

struct Options {
    bool debug = false;
    QLocale locale = QLocale::system();
};

/// "debug" or a locale such as "ru_RU", with any number of dashes before it.
Options readArguments(int argc, char** argv) {
    Options options;
    for (int i = 0; i < argc; ++i) {
        QString argument = argv[i];
        while (argument.startsWith('-')) argument.remove(0, 1);
        if (argument == "debug") options.debug = true;
        if (argument.contains('_')) options.locale = QLocale(argument);
    }
    return options;
}

/// What the screens import.
void registerTypes() {
    registerSingleton<QmlExecutor>("QmlExecutor", "Executor");
    registerSingleton<MyDevice>("MyDevice", "MyDevice");
    qmlRegisterUncreatableType<Enums>("Enums", 1, 0, "Enums",
                                      "You cannot create an instance of the Enums.");
    qRegisterMetaType<Enums::ConnectionState>("Enums::ConnectionState");
    qRegisterMetaType<Enums::ProfileState>("Enums::ProfileState");
    registerModels();
}

int showScreens(QApplication& application) {
    QQmlApplicationEngine engine;
    twcomponents::addTo(engine);
    engine.rootContext()->setContextProperty("systemTray", SystemTray::instance());
    if (!showWindow(engine)) return -1;
    QObject::connect(QmlExecutor::instance(), &QmlExecutor::colorThemeChanged, &engine,
                     [&](int theme) { paintWidgets(engine, theme); });
    application.setWindowIcon(
        QIcon(Personals::IsRoot() ? ":/images/veltadm.ico" : ":/images/velt.ico"));
    unixsignals::showProgramWith([&] {
        emit SystemTray::instance()->signalShow();
        const auto* const window = qobject_cast<QWindow*>(engine.rootObjects().first());
        if (window && window->isVisible()) xserver::bringForward(*window);
    });
    std::atexit(QmlExecutor::quitWithoutDisplay);
    return application.exec();
}

/// The application, from its first object to its last.
int runApplication(int argc, char** argv, InstanceLock& lock) {
    QApplication::setDesktopSettingsAware(false);
    Application application(argc, argv);
    // Who logs in finds the program as its settings say, and not as it was left.
    QObject::connect(
        &application, &QGuiApplication::saveStateRequest, &application,
        [](QSessionManager& session) { session.setRestartHint(QSessionManager::RestartNever); },
        Qt::DirectConnection);
    // Windows come and go while the program lives in the tray.
    QApplication::setQuitOnLastWindowClosed(false);
    const Options options = readArguments(argc, argv);
    speak(options.locale);
    kvr::keyfile::demand();  // no password, profile or message can be read without
    setUpLogging("kvrg", options.debug);
    unixsignals::traceCrashes(lock);
    kvr::log::info("Kavrel Velt Client GUI is starting, version: %s, mode: %s") %
        kvr::messages::version() % (Personals::IsRoot() ? "administrator" : "user");

    // Each part ends before what it stands on: the screens, then the way to the service, then the
    // tray, which needs the application.
    struct Ending {
        ~Ending() {
            Executor::deleteInstance();
            SystemTray::deleteInstance();
        }
    } ending;
    registerTypes();
    const int result = showScreens(application);
    kvr::log::info("Application event loop terminated");
    return result;
}

/// Without a reason, another client keeps this one from starting.
void alertAboutFailedStart(int argc, char** argv, const char* reason = nullptr) {
    unixsignals::unblock();
    QApplication application(argc, argv);
    speak(readArguments(argc, argv).locale);
    const QString text =
        reason ? QCoreApplication::translate("main", "The client cannot start.") + "\n\n" + reason
               : QCoreApplication::translate("main",
                                             "The client cannot start. You or another user may be "
                                             "running it in another session.");
    QMessageBox::critical(nullptr, QCoreApplication::translate("main", "Kavrel Velt Client"), text);
}

}  // namespace

int main(int argc, char** argv) {
    unixsignals::block();
    prepareQt();
    static InstanceLock lock;  // a signal may need it to the very end
    switch (lock.take()) {
        case InstanceLock::Taken:
            break;
        case InstanceLock::Failed:
            alertAboutFailedStart(argc, argv);
            [[fallthrough]];
        case InstanceLock::Running:
            return -1;
    }
    unixsignals::endProgramWith(QmlExecutor::quitOnSignal, lock);
    try {
        return runApplication(argc, argv, lock);
    } catch (const std::exception& error) {
        kvr::log::error("Runtime exception detected: %s") % error.what();
        alertAboutFailedStart(argc, argv, error.what());
    } catch (...) {
        kvr::log::error("Runtime exception detected");
    }
    return -1;
}
