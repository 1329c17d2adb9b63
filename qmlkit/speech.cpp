#include "qmlkit/speech.h"

#include <QAccessible>
#include <QQuickItem>

namespace {

void tell(QQuickItem* item, QAccessible::Event what) {
    if (!item || !QAccessible::isActive()) return;
    QAccessibleEvent event(item, what);
    QAccessible::updateAccessibility(&event);
}

}  // namespace

void Speech::follow(QQuickItem* row) const {
    tell(row, QAccessible::Focus);
}

void Speech::announce(QQuickItem* notification) const {
    tell(notification, QAccessible::ObjectShow);
}
