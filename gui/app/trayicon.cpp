#include "gui/app/trayicon.h"

#include <xcb/xcb.h>

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusVariant>
#include <QTimer>
#include <chrono>
#include <cstdlib>

#include "gui/app/autostart.h"

using namespace std::chrono_literals;

namespace {

/// Trays of the older kind are found through the X server.
bool hasOlderTray() {
    int screen = 0;
    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> server(
        xcb_connect(nullptr, &screen), &xcb_disconnect);
    const auto reply = [&](auto answer, auto cookie) {
        auto* const data = answer(server.get(), cookie, nullptr);
        return std::unique_ptr<std::remove_pointer_t<decltype(data)>, decltype(&std::free)>(
            data, &std::free);
    };
    if (xcb_connection_has_error(server.get())) return false;
    const std::string name = "_NET_SYSTEM_TRAY_S" + std::to_string(screen);
    const auto atom =
        reply(xcb_intern_atom_reply, xcb_intern_atom(server.get(), true, name.size(), name.data()));
    if (!atom || !atom->atom) return false;
    const auto owner =
        reply(xcb_get_selection_owner_reply, xcb_get_selection_owner(server.get(), atom->atom));
    return owner && owner->owner;
}

}  // namespace

void TrayIcon::setVisible(bool visible) {
    visible_ = visible;
    if (shown_) {
        shown_->setVisible(visible);
    } else if (visible && !looking_.isValid()) {
        looking_.start();
        look();
    }
}

void TrayIcon::setIcon(const QIcon& icon) {
    icon_ = icon;
    if (shown_) shown_->setIcon(icon);
}

void TrayIcon::setToolTip(const QString& text) {
    toolTip_ = text;
    if (shown_) shown_->setToolTip(text);
}

bool TrayIcon::isMissing() const {
    return !shown_ || !QSystemTrayIcon::isSystemTrayAvailable();
}

/// Qt asks only once, for the first icon, whether the desktop has a tray of the newer kind, and
/// keeps to the older kind if not.
void TrayIcon::look() {
    const QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) return decide(hasOlderTray());  // calls would never end
    const QString watcher = "org.kde.StatusNotifierWatcher";
    QDBusMessage question = QDBusMessage::createMethodCall(
        watcher, "/StatusNotifierWatcher", "org.freedesktop.DBus.Properties", "Get");
    question << watcher << "IsStatusNotifierHostRegistered";
    auto* const answer = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        answer->deleteLater();
        const QDBusPendingReply<QDBusVariant> reply = *answer;
        decide(reply.isError() ? hasOlderTray() : reply.value().variant().toBool());
    });
}

void TrayIcon::decide(bool trayFound) {
    const bool patient = !looking_.hasExpired(std::chrono::milliseconds(10s).count());
    const bool trayMayCome = patient && QCoreApplication::arguments().contains(autostart::argument);
    if (!trayFound && !trayMayCome && !std::exchange(toldMissing_, true)) emit missing();
    if (trayFound || !patient)
        create();
    else
        QTimer::singleShot(500ms, this, &TrayIcon::look);
}

void TrayIcon::create() {
    shown_ = std::make_unique<QSystemTrayIcon>(icon_);
    shown_->setToolTip(toolTip_);
    shown_->setContextMenu(&menu_);
    connect(shown_.get(), &QSystemTrayIcon::activated, this, &TrayIcon::activated);
    shown_->setVisible(visible_);
}
