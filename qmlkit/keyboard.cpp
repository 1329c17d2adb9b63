#include "qmlkit/keyboard.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QQuickItem>
#include <QQuickWindow>

Keyboard::Keyboard(QObject* parent) : QObject(parent) {
    connect(qGuiApp, &QGuiApplication::focusObjectChanged, this, &Keyboard::show);
    connect(qGuiApp, &QGuiApplication::focusWindowChanged, this, &Keyboard::enter);
}

bool Keyboard::eventFilter(QObject* receiver, QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress) isUsed_ = false;
    if (event->type() != QEvent::KeyPress) return false;
    const auto* const window = qobject_cast<QQuickWindow*>(receiver);
    return window && press(*window, *static_cast<QKeyEvent*>(event));
}

bool Keyboard::press(const QQuickWindow& window, const QKeyEvent& key) {
    // Whoever uses the mouse presses Alt for another window, or a key for the volume.
    if (key.key() < Qt::Key_Shift) isUsed_ = true;
    show(window.activeFocusItem());
    if (key.key() != Qt::Key_Tab && key.key() != Qt::Key_Backtab) return false;
    // From a disabled item the keyboard falls back to what that stands in.
    const QQuickItem* const place = window.activeFocusItem();
    QQuickItem* const last = place && place->isFocusScope() ? place->scopedFocusItem() : nullptr;
    if (!last || last->isEnabled()) return false;
    last->nextItemInFocusChain(key.key() == Qt::Key_Tab)->forceActiveFocus();
    return true;
}

void Keyboard::show(QObject* focused) const {
    if (isUsed_ && qobject_cast<QQuickItem*>(focused))
        focused->setProperty("focusReason", Qt::TabFocusReason);
}

/// A dialog that closes while another window is active leaves the keyboard to no other.
void Keyboard::enter(QWindow* window) const {
    const auto* const screen = qobject_cast<QQuickWindow*>(window);
    if (!screen) return;
    QQuickItem* top = nullptr;
    for (const QQuickItem* const layer : screen->contentItem()->childItems())
        for (QQuickItem* const item : layer->childItems())
            if (item->inherits("QQuickPopupItem") && item->parent()->property("focus").toBool() &&
                // On its way in it has the focus already, and on its way out no more.
                (item->parent()->property("opened").toBool() || item->hasFocus()))
                top = item;
    if (top && !top->hasActiveFocus()) top->forceActiveFocus(Qt::ActiveWindowFocusReason);
}
