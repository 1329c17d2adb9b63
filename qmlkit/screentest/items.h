// What a screen consists of.
#pragma once

#include <QAccessible>
#include <QQuickItem>

namespace screentest {

/// The item and all that stands in it, as far as it is visible; dialogs only if wanted.
inline void collect(QQuickItem* item, QList<QQuickItem*>& items, bool withDialogs = false) {
    if (!item->isVisible() || (item->inherits("QQuickOverlay") && !withDialogs)) return;
    items += item;
    for (auto* child : item->childItems()) collect(child, items, withDialogs);
}

/// How people who don't see an item are told about it. Null: not at all.
inline QAccessibleInterface* spoken(QQuickItem* item) {
    for (const QObject* child : item->children())
        if (child->inherits("QQuickAccessibleAttached") && child->property("ignored").toBool())
            return nullptr;
    return QAccessible::queryAccessibleInterface(item);
}

}  // namespace screentest
