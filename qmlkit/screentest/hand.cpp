/*
 * Finds controls by their accessible names among the window's visible items and drives them with
 * synthetic mouse and key events. A press by name goes through reach(), which waits until the
 * control is enabled and no dialog is moving, and throws when that takes too long; typing and
 * choosing are built from such presses. Most queries look just once at the current state.
 */
#include "qmlkit/screentest/hand.h"

#include <QQuickWindow>
#include <QTest>
#include <stdexcept>

#include "qmlkit/screentest/items.h"

namespace screentest {

namespace {

// Milliseconds: on a busy machine, drawing takes its time.
constexpr int patience = 20000;

// A static text yields no name, so a label isn't taken for the control it describes. The
// description steps in where the name is empty, as with passwords.
QString nameOf(QQuickItem* item) {
    const auto* interface = spoken(item);
    if (!interface || interface->role() == QAccessible::StaticText) return {};
    const QString name = interface->text(QAccessible::Name);
    return name.isEmpty() ? interface->text(QAccessible::Description) : name;
}

/// Rows of a table are named by all their cells.
bool isCalled(QQuickItem* item, const QString& name) {
    // A row called "Key 1, RSA, 2030" answers to "RSA" as well as to the whole.
    const QString own = nameOf(item);
    return own == name || own.split(", ").contains(name);
}

QPointF middle(const QQuickItem& item) {
    return item.mapToScene({item.width() / 2, item.height() / 2});
}

bool isInSight(const QQuickItem& item) {
    for (const auto* parent = item.parentItem(); parent; parent = parent->parentItem())
        if (parent->clip() && !parent->contains(parent->mapFromScene(middle(item)))) return false;
    return true;
}

/// Whether a dialog is on its way in or out.
bool isMoving(const QQuickWindow& window) {
    QList<QQuickItem*> items;
    collect(window.contentItem(), items, true);
    return std::any_of(items.begin(), items.end(), [](const QQuickItem* item) {
        // A popup's item is visible during its transitions too, while "opened" holds only between
        // them. The property belongs to the popup, which is the item's parent.
        return item->inherits("QQuickPopupItem") && !item->parent()->property("opened").toBool();
    });
}

}  // namespace

QQuickItem* Hand::see(const QString& name, const char* type) const {
    QList<QQuickItem*> items;
    collect(window_.contentItem(), items, true);
    // collect() lists parents before children and earlier siblings before later ones, so searching
    // from the end prefers what is drawn on top.
    const auto item = std::find_if(items.rbegin(), items.rend(), [&](QQuickItem* item) {
        return item->inherits(type) && isCalled(item, name);
    });
    return item == items.rend() ? nullptr : *item;
}

bool Hand::canUse(const QString& name) const {
    const auto* item = see(name);
    return item && item->isEnabled();
}

bool Hand::isChecked(const QString& name) const {
    const auto* item = see(name);
    return item && item->property("checked").toBool();
}

std::string Hand::read(const QString& field) const {
    const auto* item = see(field, "QQuickTextInput");
    return item ? item->property("text").toString().toStdString() : "";
}

bool Hand::reads(const QString& text) {
    QList<QQuickItem*> items;
    collect(window_.contentItem(), items, true);
    return std::any_of(items.begin(), items.end(), [&](const QQuickItem* item) {
        return item->property("text").toString().contains(text);
    });
}

bool Hand::awaits(const QString& text) {
    return QTest::qWaitFor([&] { return reads(text); }, patience);
}

QPoint Hand::reach(const QString& name) {
    QQuickItem* item;
    // Waiting lets events run, which can start a dialog or disable the control, so both conditions
    // are tested again afterwards and the round repeats if either fails.
    do {
        if (!QTest::qWaitFor([&] { return !isMoving(window_) && canUse(name); }, patience))
            throw std::runtime_error("can't be used: " + name.toStdString());
        item = see(name);
        // Focus given as if by Tab lets a view that follows it scroll the item in.
        if (!isInSight(*item)) item->forceActiveFocus(Qt::TabFocusReason);
        QTest::qWait(10);
        window_.grabWindow();  // everything lies where it is shown, however busy the machine is
    } while (isMoving(window_) || !canUse(name));  // the end of one dialog can be that of another
    return middle(*see(name)).toPoint();
}

void Hand::press(const QString& name) {
    QTest::mouseClick(&window_, Qt::LeftButton, {}, reach(name));
    QTest::qWait(0);
}

void Hand::pressTwice(const QString& name) {
    const QPoint place = reach(name);
    QTest::mouseClick(&window_, Qt::LeftButton, {}, place);
    QTest::mouseDClick(&window_, Qt::LeftButton, {}, place);
    QTest::qWait(0);
}

// The key goes to whatever has the focus. Unlike reach(), this doesn't throw when a dialog is
// still moving after the wait.
void Hand::press(Qt::Key key, Qt::KeyboardModifiers modifiers) {
    (void)QTest::qWaitFor([&] { return !isMoving(window_); }, patience);
    QTest::keyClick(&window_, key, modifiers);
}

void Hand::type(const QString& field, const QString& text) {
    press(field);
    press(Qt::Key_A, Qt::ControlModifier);
    press(Qt::Key_Backspace);
    // The event carries the text itself instead of a key code, so Cyrillic letters arrive as well.
    for (const QChar letter : text)
        QTest::sendKeyEvent(QTest::Click, &window_, Qt::Key_unknown, QString(letter), {});
}

void Hand::choose(const QString& comboBox, const QString& row) {
    press(comboBox);
    press(row);
}

}  // namespace screentest
