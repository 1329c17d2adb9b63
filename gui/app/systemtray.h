// The program's icon in the tray of the desktop, its menu, and all notifications.
//
// It decides nothing: what the user chooses becomes a signal, which the main screen handles. In QML
// it is called systemTray.
#pragma once

#include <QMenu>
#include <QObject>
#include <QString>
#include <QTimer>
#include <chrono>
#include <optional>

#include "gui/app/notifications.h"
#include "gui/app/trayicon.h"

class QAbstractItemModel;

class SystemTray : public QObject {
    Q_OBJECT

    /// On such a desktop, a hidden window could not be had again.
    Q_PROPERTY(bool missing READ isMissing)

public:
    /// Created by the first call, in the GUI thread.
    static SystemTray* instance();
    /// Before the application object goes.
    static void deleteInstance();

    bool isMissing() const { return icon_.isMissing(); }

    enum MessageType { None, Information, Warning, Critical };

public slots:
    void showTray();
    void hideTray();
    void updateTrayIcon(const QString& path);
    void updateToolTip(const QString& text);
    /// The first entry of the menu; an empty text hides it.
    void updateDefaultActionText(const QString& text);
    void enableConnectionsMenu();
    void disableConnectionsMenu();
    void updateConnections(QAbstractItemModel* profiles);  // a ProfilesModel
    void refreshFavorites();

    /// For an open window that nobody sees: it is minimized, or on another virtual desktop.
    void bringHere(QObject* window);
    /// Whether the user types in another program, or has the menu open: a dialog would take the
    /// rest. Not while he rests, nor when this program was the last that he used.
    bool isUserElsewhere() const;

    /// Notifications, from any thread. `resizable` makes no difference.
    void showMessage(const QString& text, bool resizable = false) {
        showMessage({}, text, Information, resizable);
    }
    void showMessage(const QString& text, int type, bool resizable = false) {
        showMessage({}, text, type, resizable);
    }
    void showMessage(const QString& title, const QString& text, int type, bool resizable = false);

    /// About the connection, in place of the last such message.
    void showConnection(const QString& title, const QString& text, int type);
    /// Takes it away.
    void forgetConnection();

public:
    /// Would take the text for `resizable`.
    void showMessage(const QString& title, const char* text) = delete;

signals:
    void signalShow();
    void signalQuit();
    void signalConnect(int index);  // row of the profile
    void signalDefaultConnect();
    void signalTrayDoubleClicked();
    void signalGoToLink(QString link);
    void signalSettings();
    void signalBreakTlsConnections();

private:
    using Clock = std::chrono::steady_clock;

    SystemTray();
    ~SystemTray() override = default;

    bool eventFilter(QObject* receiver, QEvent* event) override;
    void iconActivated(QSystemTrayIcon::ActivationReason reason);
    void letConnect(bool enabled);
    void showLatestOfConnection();
    void notify(const QString& title, const QString& text, int type);

    QMenu menu_;
    QAction* defaultAction_;
    QMenu *connectionsMenu_, *favoritesMenu_;
    TrayIcon icon_{menu_};
    std::optional<Clock::time_point> lastClick_;
    Clock::time_point lastUse_ = Clock::now();  // of this program

    Notifications notifications_;
    std::optional<Clock::time_point> lastMessage_;
    Notifications::Message ofConnection_;  // the latest
    QString shownOfConnection_;
    QTimer pause_;  // after a message about the connection
};
