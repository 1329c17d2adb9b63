// While work runs that the user has started, the screens take no input. Whoever waits for it goes
// on with what they show: a second press would save what is half saved, or close another editor.
#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <QTimer>
#include <set>

class QQuickItem;

/// From its making to its end, for the GUI thread. Dialogs that open meanwhile can be used, as can
/// the tray, what the desktop puts around windows, and the item that a window names `alwaysUsable`.
/// The cursor tells of work that takes long. Nothing is held up by a service, disk or token that
/// has stopped: after a while the screens are open again.
class InputPause : public QObject {
public:
    InputPause();
    ~InputPause() override;

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool isAsking() const;
    bool isOn() const;
    void look();

    std::set<QQuickItem*> before_;  // the dialogs that have been open all the time
    QDeadlineTimer end_;
    QTimer timer_;
    bool isTold_ = false;
};
