/*
 * Photographs a window once it has settled, then checks its visible items and returns the faults
 * as lines of text, empty if there are none. While an Inspector lives, Qt's warnings collect in a
 * list shared by the whole file, and each look() takes them over and empties it. The environment
 * variable LOOK selects renderer, language and theme by parts of its value. prepare() has to run
 * before the first window exists, since the renderer can't be changed later.
 */
#include "qmlkit/screentest/screentest.h"

#include <QDir>
#include <QOpenGLContext>
#include <QQuickWindow>
#include <QSet>
#include <QTest>

#include "common/api.h"
#include "qmlkit/screentest/items.h"

/// Qt leaves much to the end of the process, among which leaks of ours would not be seen.
extern "C" KVR_API const char* __asan_default_options() {
    return "detect_leaks=0";
}

namespace screentest {

namespace {

QString look() {
    return qEnvironmentVariable("LOOK", "software-en-light");
}

// At file scope because Qt's message handler is a plain function that is handed no object of ours.
QStringList complaints;

void complain(QtMsgType type, const QMessageLogContext&, const QString& text) {
    if (type == QtDebugMsg || type == QtInfoMsg)
        fprintf(stderr, "%s\n", qPrintable(text));
    else
        complaints += text;
}

bool isA(const QObject* object, const char* type) {
    return object->inherits(type);
}

/// What a person who doesn't see the screen is told about an item.
struct Told {
    int role = QAccessible::NoRole;
    QString name;
};

Told told(QQuickItem* item) {
    auto* interface = spoken(item);
    if (!interface) return {};
    // Passwords have a description only.
    return {interface->role(),
            interface->text(QAccessible::Name) + interface->text(QAccessible::Description)};
}

bool isControl(int role) {
    static const QSet<int> roles = {
        QAccessible::PushButton, QAccessible::CheckBox, QAccessible::RadioButton,
        QAccessible::ComboBox,   QAccessible::PageTab,  QAccessible::EditableText,
        QAccessible::Link,       QAccessible::SpinBox,  QAccessible::Slider,
        QAccessible::ListItem,   QAccessible::TreeItem, QAccessible::MenuItem,
        QAccessible::Table,      QAccessible::Tree,     QAccessible::ButtonMenu};
    return roles.contains(role);
}

/// Where arrow keys lead from one control to the next.
bool isGroup(const QQuickItem* item) {
    return isA(item, "QQuickContainer") || isA(item, "QQuickItemView");
}

QString describe(const QQuickItem* item) {
    QString text = item->property("text").toString();
    if (text.isEmpty()) text = item->objectName();
    QStringList path;
    // At most four class names, the outermost first; "Button_QMLTYPE_12" becomes "Button".
    for (; item && path.size() < 4; item = item->parentItem())
        path.prepend(QString(item->metaObject()->className()).section("_QML", 0, 0));
    return path.join('/') + " \"" + text + '"';
}

/// The dialog that has the window's attention, or all of the window.
QQuickItem* attended(QQuickWindow& window) {
    // Starting from the focus finds the innermost popup around it. If there is none, look() leaves
    // out open dialogs, as collect() skips the overlay by default.
    for (auto* item = window.activeFocusItem(); item; item = item->parentItem())
        if (isA(item, "QQuickPopupItem")) return item;
    return window.contentItem();
}

bool isCutOff(const QQuickItem* text, const QQuickWindow& window) {
    const double width = text->property("contentWidth").toDouble();
    // One pixel of slack allows for rounding: at a width of 100, a content of 101 passes and one
    // of 102 doesn't.
    if (text->property("truncated").toBool() || width > text->width() + 1) return true;
    // Lists scroll, but not sideways.
    const QRectF place = text->mapRectToScene({0, 0, text->width(), text->height()});
    if (place.left() < -1 || place.right() > window.width() + 1) return true;
    for (auto* parent = text->parentItem(); parent; parent = parent->parentItem())
        if (parent->clip()) {
            // Just left and right are compared, so the height of 1 has no effect. In a clipping
            // parent 200 wide, a text from 150 to 210 counts as cut off.
            const QRectF inside = text->mapRectToItem(parent, {0, 0, text->width(), 1});
            if (inside.left() < -1 || inside.right() > parent->width() + 1) return true;
        }
    return false;
}

bool isCell(QQuickItem* item) {
    for (; item; item = item->parentItem())
        if (told(item).role == QAccessible::Cell) return true;
    return false;
}

/// Everything that the keyboard gets to with Tab alone.
QSet<const QQuickItem*> reached(QQuickWindow& window) {
    if (!window.activeFocusItem()) window.contentItem()->forceActiveFocus(Qt::TabFocusReason);
    QSet<const QQuickItem*> items;
    // Ends at the first item met twice, which need not be the one it started from. Without a focus
    // item, null goes into the set, so isReached() has to test for it.
    do {
        items += window.activeFocusItem();
        QTest::keyClick(&window, Qt::Key_Tab);
    } while (!items.contains(window.activeFocusItem()));
    return items;
}

bool isReached(const QQuickItem* control, const QSet<const QQuickItem*>& reached) {
    if (reached.contains(control)) return true;
    for (auto* group = control->parentItem(); group; group = group->parentItem()) {
        if (!isGroup(group)) continue;
        // The nearest group decides: one reached item in it is enough, as arrow keys lead to the
        // rest.
        return std::any_of(reached.begin(), reached.end(), [&](const QQuickItem* item) {
            return item && (item == group || group->isAncestorOf(item));
        });
    }
    return false;
}

/// Once nothing has changed for a few frames, what was moving has come to rest. Some things turn
/// for as long as they are seen.
void photograph(QQuickWindow& window, const std::string& name) {
    QImage picture, previous;
    int tries = 20;
    // The first grab is compared with an empty picture, so it can't end the loop by itself. After
    // 20 rounds, about a second of waiting, the last grab is kept even if something still moves.
    do {
        previous = picture;
        QTest::qWait(50);
        picture = window.grabWindow();
    } while (picture != previous && --tries);
    const QDir folder(qEnvironmentVariable("SCREENSHOTS", "."));
    folder.mkpath(".");
    // PNG loses nothing at any quality; a high number means less compression, which is faster.
    constexpr int quickly = 85;
    picture.save(folder.filePath(QString::fromStdString(name) + ".png"), nullptr, quickly);
}

}  // namespace

bool prepare() {
    // Fields that exist by then would forget how they are called.
    QAccessible::setActive(true);
    if (!look().contains("software")) return QOpenGLContext().create();
    QQuickWindow::setSceneGraphBackend(QSGRendererInterface::Software);
    return true;
}

bool isRussian() {
    return look().contains("-ru");
}

bool isDark() {
    return look().contains("-dark");
}

Inspector::Inspector() {
    // The list outlives each inspector, so what came in under an earlier one is dropped.
    complaints.clear();
    qInstallMessageHandler(complain);
}

Inspector::~Inspector() {
    qInstallMessageHandler(nullptr);
}

std::string Inspector::look(QQuickWindow& window, const std::string& picture) {
    // The picture and the items are taken first, because tabbing moves the focus and can change
    // what the window shows.
    photograph(window, picture);
    QList<QQuickItem*> items;
    collect(attended(window), items);
    const auto reachedByTab = reached(window);
    // Taken after the tabbing, so that warnings it causes count for this look.
    QStringList faults = std::exchange(complaints, {});
    for (auto* item : items) {
        if (isA(item, "QQuickText") && isCutOff(item, window) && !isCell(item))
            faults += "cut off: " + describe(item);
        const auto [role, name] = told(item);
        if (!isControl(role)) continue;
        if (name.isEmpty()) faults += "no name: " + describe(item);
        // Tab passes over disabled controls, so these are excused.
        if (item->isEnabled() && !isReached(item, reachedByTab))
            faults += "not reached by Tab: " + describe(item);
    }
    return faults.join('\n').toStdString();
}

}  // namespace screentest
