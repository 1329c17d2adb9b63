// The end of the program, and what the tray shows until then.
#include <QCoreApplication>
#include <chrono>

#include "core/log/log.h"
#include "core/settings/globalsettings.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/app/unixsignals.h"

using namespace std::chrono_literals;

void QmlExecutor::quitApplication(bool disconnect) {
    end(disconnect);
    QCoreApplication::quit();
}

void QmlExecutor::quitOnSignal(int signal) {
    const auto quit = [=] {
        kvr::log::info("Kavrel Velt Client GUI terminated on signal %d") % signal;
        instance()->onApplicationAboutToQuit();
        QCoreApplication::exit(signal);
    };
    if (qApp) QMetaObject::invokeMethod(qApp, quit, Qt::QueuedConnection);
}

void QmlExecutor::quitWithoutDisplay() {
    instance()->end(instance()->autoDisconnect_, 2s);
}

/// When something else quits the application.
void QmlExecutor::onApplicationAboutToQuit() {
    end(autoDisconnect_);
}

void QmlExecutor::end(bool disconnect, std::chrono::milliseconds patience) {
    if (std::exchange(ended_, true)) return;
    unixsignals::endWithin(10);
    executor_->questions().close();
    if (disconnect) {
        kvr::log::debug("Disconnecting on exit...");
        executor_->endTunnel(patience);
    }
    executor_->stop();
    kvr::log::debug("Application is terminating...");
}

void QmlExecutor::updateSystemTrayIcon() {
    GlobalSettings settings;
    const bool simple = settings.loadConfig() && settings.getData().simple_mode;

    QString toolTip = tr("Kavrel Velt Client");
    if (!checkCrl_) toolTip += ". " + tr("CRL checking disabled");
    if (simple) toolTip += ". " + tr("Simplified connection mode enabled");
    SystemTray::instance()->updateToolTip(toolTip);

    const QString state = connectionState_ == Enums::STATE_CONNECTED ? "connected" : "disconnected";
    const QString warning = !checkCrl_ || simple ? "-warn" : "";
    SystemTray::instance()->updateTrayIcon(":/images/tray/velt-" + state + warning + ".png");
}
