#include "gui/app/systemtray.h"

#include "core/log/log.h"

namespace {

SystemTray* theInstance = nullptr;

}  // namespace

SystemTray* SystemTray::instance() {
    if (!theInstance) theInstance = new SystemTray;
    return theInstance;
}

void SystemTray::deleteInstance() {
    delete std::exchange(theInstance, nullptr);
}

SystemTray::SystemTray() = default;
SystemTray::~SystemTray() = default;

// The icon and its menu are not built yet: notifications go into the log.
void SystemTray::showTray() {}
void SystemTray::hideTray() {}
void SystemTray::updateTrayIcon(const QString&) {}
void SystemTray::updateToolTip(const QString&) {}
void SystemTray::updateDefaultActionText(const QString&) {}
void SystemTray::enableConnectionsMenu() {}
void SystemTray::disableConnectionsMenu() {}
void SystemTray::updateConnections(QAbstractItemModel*) {}
void SystemTray::refreshFavorites() {}

void SystemTray::showMessage(const QString& title, const QString& text, int, bool) {
    kvr::log::info("SystemTray::%s: title=\"%s\" text=\"%s\"") % "showMessage" %
        title.toStdString() % text.toStdString();
}
