#include "qmlkit/speech.h"

#include <QAccessible>
#include <QQuickItem>

void Speech::follow(QQuickItem* row) const {
    if (!row || !QAccessible::isActive()) return;
    QAccessibleEvent event(row, QAccessible::Focus);
    QAccessible::updateAccessibility(&event);
}
