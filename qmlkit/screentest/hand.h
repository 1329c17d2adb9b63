// Uses screens as people do, by what is written on them. For tests:
//
//     screentest::Hand hand(window);
//     hand.press("Request");
//     hand.choose("Keys using", "Extended set");
//     hand.type("Common name", "Иванов Иван");
#pragma once

#include <QPoint>
#include <QString>
#include <string>

class QQuickItem;
class QQuickWindow;

namespace screentest {

/// Waits a moment for what it is asked for, and throws when that doesn't come.
class Hand {
public:
    explicit Hand(QQuickWindow& window) : window_(window) {}

    /// Whether this text, or one that holds it, can be read now.
    bool reads(const QString& text);
    /// Waits until it can. False: it doesn't come.
    bool awaits(const QString& text);

    // Controls and rows of lists, by their accessible names. Of several, the one on top.

    /// Whether it is there and enabled.
    bool canUse(const QString& name) const;
    bool isChecked(const QString& name) const;
    /// What stands in a field.
    std::string read(const QString& field) const;
    void press(const QString& name);
    void pressTwice(const QString& name);
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {});
    /// In place of what stands in the field.
    void type(const QString& field, const QString& text);
    /// A row of a combo box.
    void choose(const QString& comboBox, const QString& row);

private:
    /// Null: not there.
    QQuickItem* see(const QString& name, const char* type = "QQuickItem") const;
    /// The middle of the control once it has come to rest, in sight.
    QPoint reach(const QString& name);

    QQuickWindow& window_;
};

}  // namespace screentest
