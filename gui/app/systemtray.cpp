#include "gui/app/systemtray.h"

#include <QAbstractItemModel>
#include <QGuiApplication>
#include <QQuickItem>
#include <QQuickWindow>
#include <QThread>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <set>
#include <utility>

#include "core/log/log.h"
#include "core/settings/publicsettings.h"
#include "core/settings/usersettings.h"
#include "gui/app/enums.h"
#include "gui/app/xserver.h"
#include "gui/shared/realuser.h"
#include "gui/shared/texts.h"

using namespace std::chrono_literals;

namespace {

SystemTray* theInstance = nullptr;

/// A menu takes "&" for the mark of a shortcut.
QString entry(QString name) {
    return name.replace('&', "&&");
}

Notifications::Message prepare(const QString& title, QString text, int type) {
    kvr::log::debug("SystemTray::%s: title=\"%s\" text=\"%s\"") % "showMessage" %
        title.toStdString() % text.toStdString();
    const QString prefix = "Error: ";
    if (text.startsWith(prefix)) text.remove(0, prefix.size());
    return {title, text, type};
}

bool showsWindow() {
    return std::ranges::any_of(QGuiApplication::topLevelWindows(), &QWindow::isVisible);
}

}  // namespace

SystemTray* SystemTray::instance() {
    if (!theInstance) theInstance = new SystemTray;
    return theInstance;
}

void SystemTray::deleteInstance() {
    delete std::exchange(theInstance, nullptr);
}

SystemTray::SystemTray() {
    defaultAction_ = menu_.addAction("...", this, &SystemTray::signalDefaultConnect);
    defaultAction_->setFont(QFont("Open Sans", 10, QFont::Bold));
    defaultAction_->setVisible(false);
    connectionsMenu_ = menu_.addMenu(tr("Establish a connection"));
    favoritesMenu_ = menu_.addMenu(tr("Favorite resources"));
    favoritesMenu_->setEnabled(false);
    menu_.addAction(tr("Break all TLS connections"), this, &SystemTray::signalBreakTlsConnections);
    menu_.addAction(tr("Settings"), this, &SystemTray::signalSettings);
    menu_.addAction(tr("Quit"), this, &SystemTray::signalQuit);

    // Before the other handlers, which may lead to a dialog. A submenu has its own turn first.
    for (const QMenu* const menu : {&menu_, connectionsMenu_})
        connect(menu, &QMenu::triggered, this, [this] { lastUse_ = Clock::now(); });
    qGuiApp->installEventFilter(this);
    connect(connectionsMenu_, &QMenu::triggered, this,
            [this](QAction* action) { emit signalConnect(action->data().toInt()); });
    connect(favoritesMenu_, &QMenu::triggered, this,
            [this](QAction* action) { emit signalGoToLink(action->data().toString()); });

    // Qt takes a window that follows a menu for the one before it, whose items have the keyboard.
    connect(qGuiApp, &QGuiApplication::focusWindowChanged, this, [this](QWindow* window) {
        lastUse_ = Clock::now();
        if (const auto* const screen = qobject_cast<QQuickWindow*>(window))
            screen->contentItem()->setFocus(true);
    });

    pause_.setSingleShot(true);
    connect(&pause_, &QTimer::timeout, this, &SystemTray::showLatestOfConnection);

    icon_.setIcon(QIcon(":/images/tray/velt-disconnected.png"));
    connect(&icon_, &TrayIcon::activated, this, &SystemTray::iconActivated);
    // Nobody could reach a program without an icon and a window.
    connect(&icon_, &TrayIcon::missing, this, [this] {
        if (!showsWindow()) emit signalShow();
    });
}

void SystemTray::showTray() {
    icon_.setVisible(true);
}

void SystemTray::hideTray() {
    icon_.setVisible(false);
}

void SystemTray::updateTrayIcon(const QString& path) {
    icon_.setIcon(QIcon(path));
}

void SystemTray::updateToolTip(const QString& text) {
    icon_.setToolTip(text);
}

void SystemTray::updateDefaultActionText(const QString& text) {
    defaultAction_->setText(text.isEmpty() ? "..." : entry(text));
    defaultAction_->setVisible(!text.isEmpty());
}

void SystemTray::bringHere(QObject* window) {
    lastUse_ = Clock::now();  // the keyboard comes a little later
    auto* const shown = qobject_cast<QWindow*>(window);
    if (!shown || !shown->isVisible() || shown->isActive()) return;
    xserver::bringHere(*shown);  // first: none is opened on another desktop
    shown->setWindowStates(shown->windowStates() & ~Qt::WindowMinimized);
}

bool SystemTray::isUserElsewhere() const {
    if (menu_.isVisible()) return true;  // a dialog over it would leave it open, and get its keys
    constexpr auto pause = 2s;           // longer than between two words
    constexpr auto release = 250ms;      // of the key that has closed a window
    const auto sinceKey = xserver::timeSinceLastKey();
    return sinceKey < pause && sinceKey + release < Clock::now() - lastUse_ &&
           !xserver::hasKeyboard();
}

/// A window that closes doesn't tell that it had the keyboard.
bool SystemTray::eventFilter(QObject* receiver, QEvent* event) {
    if (event->type() == QEvent::KeyPress) lastUse_ = Clock::now();
    return QObject::eventFilter(receiver, event);
}

void SystemTray::enableConnectionsMenu() {
    letConnect(true);
}

void SystemTray::disableConnectionsMenu() {
    letConnect(false);
}

void SystemTray::letConnect(bool enabled) {
    defaultAction_->setEnabled(enabled);
    for (QAction* const action : connectionsMenu_->actions()) action->setEnabled(enabled);
}

/// Entries stay where they are: each change is told to the desktop, and there may be hundreds.
void SystemTray::updateConnections(QAbstractItemModel* profiles) {
    const int nameRole = profiles->roleNames().key("name");
    const QList<QAction*> before = connectionsMenu_->actions();
    int count = 0;
    connectionsMenu_->setEnabled(profiles->rowCount() > 0);
    for (int row = 0; row < profiles->rowCount(); ++row) {
        const QString name = profiles->index(row, 0).data(nameRole).toString();
        int state = Enums::STATE_NOERROR;
        QMetaObject::invokeMethod(profiles, "getProfileStatusByName", Q_RETURN_ARG(int, state),
                                  Q_ARG(QString, name));
        if (state >= Enums::STATE_CERT_NOT_BOUND && state <= Enums::STATE_PROFILE_LOGIN_ERROR)
            continue;
        QAction* const action =
            count < before.size() ? before[count] : connectionsMenu_->addAction("");
        action->setText(entry(name));
        action->setData(row);
        ++count;
    }
    qDeleteAll(before.mid(count));
}

void SystemTray::refreshFavorites() {
    PublicSettings gateways;
    gateways.loadConfig();
    std::set<std::uint64_t> known = {0};  // stands for none
    for (const TlsServer& server : gateways.getData().servers) known.insert(server.tlsServerId);

    UserSettings user(getRealUserName());
    user.loadConfig();
    UserSettingsData data = user.getData();
    data.resources.splice(data.resources.end(), data.tunnels);

    favoritesMenu_->clear();
    for (const Resource& resource : data.resources) {
        constexpr int proxied = 1;
        if (resource.type != proxied || !resource.isFavorite || !known.count(resource.tlsServerId))
            continue;
        favoritesMenu_->addAction(entry(qt(resource.name)))
            ->setData(qt(resource.host + ":" + std::to_string(resource.remotePort)));
    }
    favoritesMenu_->setEnabled(!favoritesMenu_->isEmpty());
}

/// Some trays report a double click as two clicks.
void SystemTray::iconActivated(QSystemTrayIcon::ActivationReason reason) {
    const auto now = Clock::now();
    if (reason == QSystemTrayIcon::Trigger) {
        const auto before = std::exchange(lastClick_, now);
        if (!before || now - *before >= 400ms) return;
    } else if (reason != QSystemTrayIcon::DoubleClick) {
        return;
    }
    lastClick_.reset();
    lastUse_ = now;
    emit signalTrayDoubleClicked();
}

void SystemTray::showMessage(const QString& title, const QString& text, int type, bool) {
    if (QThread::currentThread() == thread())
        notify(title, text, type);
    else
        QMetaObject::invokeMethod(this, [=, this] { notify(title, text, Warning); });
}

/// Leaves two seconds between a message and the one before it.
void SystemTray::notify(const QString& title, const QString& text, int type) {
    const Notifications::Message message = prepare(title, text, type);
    const auto now = Clock::now();
    const auto before = std::exchange(lastMessage_, now);
    const auto delay = before ? std::max(2000ms - (now - *before), Clock::duration::zero())
                              : Clock::duration::zero();
    QTimer::singleShot(std::chrono::duration_cast<std::chrono::milliseconds>(delay), this,
                       [=, this] { notifications_.show(message); });
}

void SystemTray::showConnection(const QString& title, const QString& text, int type) {
    const auto before = std::exchange(ofConnection_, prepare(title, text, type));
    // It may fail again in the same words, but not at once, nor without a step in between.
    if (type == Warning && (!pause_.isActive() || before.text != ofConnection_.text))
        shownOfConnection_.clear();
    // A lost connection may tell of several steps a second. Only what stands for a moment is shown.
    if (type == Warning)
        showLatestOfConnection();
    else if (!pause_.isActive())
        pause_.start(300ms);
}

void SystemTray::showLatestOfConnection() {
    if (std::exchange(shownOfConnection_, ofConnection_.text) == ofConnection_.text) return;
    notifications_.replace(ofConnection_);
    pause_.start(2s);
}

void SystemTray::forgetConnection() {
    pause_.stop();
    shownOfConnection_.clear();
    notifications_.replace({});
}
