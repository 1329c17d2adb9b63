#include "gui/shared/eventloop.h"

#include <QGuiApplication>
#include <QQuickItem>
#include <QQuickWindow>

int EventLoop::exec() {
    // Of a click that has only begun, the rest is still to come. A timer may have led here.
    if (QGuiApplication::mouseButtons()) return QEventLoop::exec();
    for (QWindow* const window : QGuiApplication::topLevelWindows()) {
        const auto* const screens = qobject_cast<QQuickWindow*>(window);
        if (QQuickItem* const holder = screens ? screens->mouseGrabberItem() : nullptr)
            holder->ungrabMouse();
    }
    return QEventLoop::exec();
}
