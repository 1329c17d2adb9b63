// What people hear who don't see the screen.
#include <gmock/gmock.h>

#include <QAccessible>
#include <QQuickItem>
#include <QStandardItemModel>

#include "qmlkit/tests/screen.h"

using testing::Contains;
using testing::ElementsAre;

namespace {

/// Everything that a screen reader finds there: the name, or else the description.
void collect(QAccessibleInterface* place, std::vector<std::string>& found, bool onlyFocused) {
    if (place->state().invisible) return;
    const QString name = place->text(QAccessible::Name);
    const QString text = name.isEmpty() ? place->text(QAccessible::Description) : name;
    if (!text.isEmpty() && (!onlyFocused || place->state().focused))
        found.push_back(text.toStdString());
    for (int i = 0; i < place->childCount(); ++i) collect(place->child(i), found, onlyFocused);
}

std::vector<std::string> readable(Screen& screen, bool onlyFocused = false) {
    std::vector<std::string> found;
    collect(QAccessible::queryAccessibleInterface(&screen.window()), found, onlyFocused);
    return found;
}

TEST(Speech, NamesFieldsEvenIfTheReaderStartsLater) {
    QAccessible::setActive(false);
    Screen screen(R"(
        TWTextField { Accessible.name: "Login" }
        TWTextField {
            objectName: "password"; Accessible.name: "Password"; echoMode: TextInput.Password
            isError: errorMessage
        })");
    QAccessible::setActive(true);
    EXPECT_THAT(readable(screen), ElementsAre("Login", "Password"));
    screen["password"].setProperty("errorMessage", "Wrong password");
    EXPECT_THAT(readable(screen), Contains("Password, Wrong password"));
}

TEST(Speech, TellsWhatIsMissingFromTheStart) {
    QAccessible::setActive(false);
    Screen screen(R"(
        TWTextField { focus: true; Accessible.name: "Name"; isError: true; errorMessage: "Fill in" })");
    QAccessible::setActive(true);
    auto* const field = QAccessible::queryAccessibleInterface(screen.window().activeFocusItem());
    EXPECT_EQ(field->text(QAccessible::Description), "Fill in");
}

TEST(Speech, KeepsPasswords) {
    Screen screen(R"(
        TWTextField { objectName: "field"; focus: true; echoMode: TextInput.Password })");
    screen.type("Ab7");
    auto* const field = QAccessible::queryAccessibleInterface(screen.window().activeFocusItem());
    for (const auto& [echoMode, told] : {std::pair(2, "●●●"), {0, "Ab7"}}) {
        screen["field"].setProperty("echoMode", echoMode);
        EXPECT_EQ(field->text(QAccessible::Value), told);
        EXPECT_EQ(field->textInterface()->text(0, 3), told);
    }
    EXPECT_EQ(screen["field"].property("text"), "Ab7");
}

TEST(Speech, ReadsDialogsWithTheirTexts) {
    Screen screen(R"(
        TWPopup { objectName: "popup"; headerText: "Deleting"; contentText: "Are you sure?" })");
    QMetaObject::invokeMethod(&screen["popup"], "open");
    (void)QTest::qWaitFor([&] { return !readable(screen).empty(); });  // it fades in
    EXPECT_THAT(readable(screen), ElementsAre("Deleting", "Are you sure?", "OK"));
}

/// Readers remember by its number what something is, and don't read tool tips unasked.
TEST(Speech, NothingGetsTheNumberOfATip) {
    Screen screen(R"(
        TWButton { toolTipText: "Tip" }
        Loader { objectName: "next"; active: false; sourceComponent: TWText { text: "Sure?" } })");
    const auto numberOf = [](QObject* object) {
        return QAccessible::uniqueId(QAccessible::queryAccessibleInterface(object));
    };
    QAccessible::Id tip = 0;
    QTest::mouseMove(&screen.window(), {10, 10});
    ASSERT_TRUE(QTest::qWaitFor([&] {
        for (const QObject* object : screen.window().findChildren<QObject*>())
            if (object->inherits("QQuickToolTip") && object->property("opened").toBool())
                tip = numberOf(object->property("contentItem").value<QQuickItem*>()->parentItem());
        return tip;
    }));
    QTest::mouseMove(&screen.window(), {300, 300});
    QTest::qWait(50);
    screen["next"].setProperty("active", true);
    EXPECT_NE(numberOf(screen["next"].property("item").value<QObject*>()), tip);
}

TEST(Speech, FollowsArrowKeysThroughRows) {
    QStandardItemModel model;
    for (const char* name : {"a", "b", "c"}) model.appendRow(new QStandardItem(name));
    model.item(1)->setToolTip("yes");
    Screen screen(R"(
        TWTableView {
            objectName: "table"; width: 400; height: 300; focus: true; sourceModel: window.model
            TWTableViewColumn { role: "display"; title: "Name" }
            TWTableViewColumn {
                role: "toolTip"; textOf: function(value) { return value ? "favorite" : "" }
                customDelegate: TWIcon { name: "base-actions_favorite" }
            }
        })",
                  {{"model", QVariant::fromValue<QObject*>(&model)}});
    screen.press(Qt::Key_Down);
    screen.press(Qt::Key_Down);
    EXPECT_THAT(readable(screen, true), Contains("b, favorite"));

    // What a search has taken away isn't read any more.
    screen["table"].setProperty("filterString", "c");
    QTest::qWait(0);
    EXPECT_THAT(readable(screen), testing::Not(Contains("a")));
}

}  // namespace
