#pragma once

#include <QObject>

class QKeyEvent;
class QQuickWindow;
class QWindow;

/// Whoever uses the keyboard sees where it is, also after a dialog, a menu or another window: Qt
/// shows it only where Tab has led. And Tab goes on from a button that was disabled under it.
/// Behind an open dialog it never is.
class Keyboard : public QObject {
public:
    explicit Keyboard(QObject* parent);

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool press(const QQuickWindow& window, const QKeyEvent& key);
    void show(QObject* focused) const;
    void enter(QWindow* window) const;

    bool isUsed_ = false;  // and not the mouse
};
