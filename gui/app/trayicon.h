// The icon in the tray. Started at login, the program may be there before the desktop has a tray.
#pragma once

#include <QElapsedTimer>
#include <QIcon>
#include <QObject>
#include <QSystemTrayIcon>
#include <memory>

class QMenu;

class TrayIcon : public QObject {
    Q_OBJECT

public:
    /// The menu outlives the icon.
    explicit TrayIcon(QMenu& menu) : menu_(menu) {}

    void setVisible(bool visible);
    void setIcon(const QIcon& icon);
    void setToolTip(const QString& text);
    /// Whether the user sees no icon now.
    bool isMissing() const;

signals:
    void activated(QSystemTrayIcon::ActivationReason reason);
    /// It will be so for a while: at login, that takes some time to be sure of.
    void missing();

private slots:
    /// Some desktops take a new icon out again.
    void onRemoved(const QString& name);

private:
    void look();
    void decide(bool trayFound);
    void create();

    QMenu& menu_;
    QIcon icon_;
    QString toolTip_;
    bool visible_ = false;
    QElapsedTimer looking_;
    bool toldMissing_ = false;
    std::unique_ptr<QSystemTrayIcon> shown_;
    QElapsedTimer restored_;
};
