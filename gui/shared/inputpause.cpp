#include "gui/shared/inputpause.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QQuickItem>
#include <QQuickWindow>
#include <algorithm>
#include <chrono>
#include <utility>
#include <vector>

using namespace std::chrono_literals;

namespace {

constexpr auto patience = 15s;  // longer than commands wait for their turn

/// Of all windows: those that hold up what lies below them.
std::vector<QQuickItem*> openDialogs() {
    std::vector<QQuickItem*> found;
    for (QWindow* const window : QGuiApplication::topLevelWindows()) {
        const auto* const screens = qobject_cast<QQuickWindow*>(window);
        if (!screens) continue;
        for (const QQuickItem* const layer : screens->contentItem()->childItems())
            for (QQuickItem* const item : layer->childItems())
                if (item->inherits("QQuickPopupItem") && item->isVisible() &&
                    item->parent()->property("modal").toBool())
                    found.push_back(item);
    }
    return found;
}

bool isMeantFor(const QQuickItem* item, const QEvent& event) {
    if (!item || !item->isVisible()) return false;
    switch (event.type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick: {
            const QPointF place = static_cast<const QMouseEvent&>(event).localPos();
            return item->contains(item->mapFromScene(place));
        }
        case QEvent::KeyPress:
        case QEvent::KeyRelease: {
            const int key = static_cast<const QKeyEvent&>(event).key();
            return item->hasActiveFocus() || key == Qt::Key_Tab || key == Qt::Key_Backtab;
        }
        default:
            return false;
    }
}

}  // namespace

InputPause::InputPause() : end_(patience) {
    for (QQuickItem* const dialog : openDialogs()) {
        before_.insert(dialog);
        // The same one may come back with another question.
        connect(dialog, &QQuickItem::visibleChanged, this,
                [this, dialog] { before_.erase(dialog); });
    }
    connect(&timer_, &QTimer::timeout, this, &InputPause::look);
    timer_.start(300ms);
    qApp->installEventFilter(this);
}

InputPause::~InputPause() {
    if (isTold_) QGuiApplication::restoreOverrideCursor();
}

/// The user takes his time.
bool InputPause::isAsking() const {
    return std::ranges::any_of(openDialogs(),
                               [this](QQuickItem* dialog) { return !before_.contains(dialog); });
}

bool InputPause::isOn() const {
    return !end_.hasExpired() && !isAsking();
}

void InputPause::look() {
    if (isAsking()) end_.setRemainingTime(patience);
    if (std::exchange(isTold_, isOn()) == isTold_) return;
    if (isTold_)
        QGuiApplication::setOverrideCursor(Qt::BusyCursor);
    else
        QGuiApplication::restoreOverrideCursor();
}

bool InputPause::eventFilter(QObject* receiver, QEvent* event) {
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::Wheel:
        case QEvent::TouchBegin:
        case QEvent::TabletPress: {
            const auto* const window = qobject_cast<QQuickWindow*>(receiver);
            return window && isOn() &&
                   !isMeantFor(window->property("alwaysUsable").value<QQuickItem*>(), *event);
        }
        default:
            return false;
    }
}
