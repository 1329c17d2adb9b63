#include "gui/app/trayicon.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusReply>
#include <QDBusVariant>
#include <QTimer>
#include <chrono>

#include "gui/app/autostart.h"
#include "gui/app/xserver.h"

using namespace std::chrono_literals;

namespace {

constexpr auto watcher = "org.kde.StatusNotifierWatcher";
constexpr auto watcherPath = "/StatusNotifierWatcher";

/// Whether the desktop has a tray of the newer kind.
QDBusMessage question() {
    QDBusMessage question = QDBusMessage::createMethodCall(
        watcher, watcherPath, "org.freedesktop.DBus.Properties", "Get");
    question << QString(watcher) << "IsStatusNotifierHostRegistered";
    return question;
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

/// Each call of QSystemTrayIcon::isSystemTrayAvailable() would leave connections to the bus behind.
bool TrayIcon::isMissing() const {
    if (!shown_) return true;
    const QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) return !xserver::hasTray();
    constexpr int patience = 500;  // milliseconds, for which the screens stand still
    const QDBusReply<QDBusVariant> reply = bus.call(question(), QDBus::Block, patience);
    if (reply.error().type() == QDBusError::NoReply) return false;  // a busy tray is one, too
    const bool isNewer = reply.isValid() && reply.value().variant().toBool();
    return !isNewer && !xserver::hasTray();
}

/// Qt asks only once, for the first icon, whether the desktop has a tray of the newer kind, and
/// keeps to the older kind if not.
void TrayIcon::look() {
    const QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) return decide(xserver::hasTray());  // calls would never end
    auto* const answer = new QDBusPendingCallWatcher(bus.asyncCall(question()), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        answer->deleteLater();
        const QDBusPendingReply<QDBusVariant> reply = *answer;
        decide(reply.isError() ? xserver::hasTray() : reply.value().variant().toBool());
    });
}

void TrayIcon::decide(bool trayFound) {
    const bool patient = !looking_.hasExpired(std::chrono::milliseconds(10s).count());
    // A tray of the newer kind that never gets ready keeps nobody from the other one.
    if (trayFound || (!patient && xserver::hasTray())) return create();
    const bool trayMayCome = patient && QCoreApplication::arguments().contains(autostart::argument);
    if (!trayMayCome && !std::exchange(toldMissing_, true)) emit missing();
    QTimer::singleShot(patient ? 500ms : 5s, this, &TrayIcon::look);
}

void TrayIcon::create() {
    shown_ = std::make_unique<QSystemTrayIcon>(icon_);
    shown_->setToolTip(toolTip_);
    shown_->setContextMenu(&menu_);
    connect(shown_.get(), &QSystemTrayIcon::activated, this, &TrayIcon::activated);
    shown_->setVisible(visible_);
    QDBusConnection::sessionBus().connect(watcher, watcherPath, watcher,
                                          "StatusNotifierItemUnregistered", this,
                                          SLOT(onRemoved(QString)));
}

/// Right after the icon came back, such a notice may still be about the time before.
void TrayIcon::onRemoved(const QString& name) {
    const QString own = QString("StatusNotifierItem-%1-").arg(QCoreApplication::applicationPid());
    const bool isNews =
        !restored_.isValid() || restored_.hasExpired(std::chrono::milliseconds(1s).count());
    if (!visible_ || !name.contains(own) || !isNews) return;
    restored_.start();
    shown_->hide();
    shown_->show();
}
