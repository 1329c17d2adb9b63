// What controls do when they are used.
#include <gmock/gmock.h>

#include <QClipboard>
#include <QStandardItemModel>

#include "qmlkit/tests/screen.h"

namespace {

TEST(Button, AnswersToMouseAndKeyboard) {
    Screen screen(R"(
        TWButton { width: 100; height: 32; focus: true; onClicked: hear("clicked") }
        TWButton { y: 50; width: 100; height: 32; enabled: false; onClicked: hear("disabled") })");
    screen.click({10, 10});
    EXPECT_EQ(screen.heard(), "clicked");
    screen.press(Qt::Key_Space);
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "clicked,clicked");
    screen.click({10, 60});
    EXPECT_EQ(screen.heard(), "");
}

TEST(Button, KeepsReturnForItselfHoweverLongItsCommandTakes) {
    struct Command : QStandardItemModel {
        QWindow* window = nullptr;
        bool submit() override {  // handles events meanwhile
            QTest::keyRelease(window, Qt::Key_Return);
            return true;
        }
    } command;
    Screen screen(R"(
        FocusScope {
            focus: true
            Keys.onReturnPressed: hear("panel")
            TWButton { focus: true; onClicked: { hear("button"); window.model.submit() } }
        })",
                  {{"model", QVariant::fromValue<QObject*>(&command)}});
    command.window = &screen.window();
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "button");
}

TEST(Button, LetsTabGoOnWhenItWasDisabled) {
    Screen screen(R"(
        Column {
            TWButton { text: "a" }
            TWButton { text: "b"; focus: true; onClicked: enabled = false }
            TWButton { text: "c"; onClicked: hear("c") }
        })");
    screen.press(Qt::Key_Return);
    screen.press(Qt::Key_Tab);
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "c");
}

TEST(Text, OpensLinksByKeyboard) {
    Screen screen(R"(
        TWText { textFormat: Text.StyledText; text: "See <a href='https://a.ru/?b=1'>there</a>"; onLinkActivated: hear(link) })");
    screen.press(Qt::Key_Tab);
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "https://a.ru/?b=1");
}

TEST(Text, IsReadWholeWhereItIsCutOff) {
    Screen screen(R"(
        TWText { width: 60; elide: Text.ElideRight; text: "Short" }
        TWText { y: 50; width: 60; elide: Text.ElideRight; text: "Much longer than its place" })");
    const auto hasTipAt = [&](const QPoint& place) {
        QTest::mouseMove(&screen.window(), place);
        return QTest::qWaitFor(
            [&] {
                for (const QObject* object : screen.window().findChildren<QObject*>())
                    if (object->inherits("QQuickToolTip") && object->property("opened").toBool())
                        return true;
                return false;
            },
            1500);
    };
    EXPECT_FALSE(hasTipAt({10, 8}));
    EXPECT_TRUE(hasTipAt({10, 58}));
}

TEST(TextField, TellsWhatItsUserDoes) {
    Screen screen(R"(
        TWTextField {
            objectName: "field"; width: 200; focus: true
            validator: RegExpValidator { regExp: /[a-z]{3}/ }
            onTextEdited: hear("edited " + text)
            onReturnPressed: hear("return")
            onClearButtonPressed: hear("cleared '" + text + "'")
        })");
    screen["field"].setProperty("text", "x");
    EXPECT_EQ(screen.heard(), "");
    screen.type("y");
    screen.press(Qt::Key_Return);
    screen.press(Qt::Key_Enter);
    EXPECT_EQ(screen.heard(), "edited xy,return,return");
    screen.click({185, 16});
    EXPECT_EQ(screen.heard(), "cleared ''");
    QTest::mouseMove(&screen.window(), {50, 16});
    EXPECT_EQ(screen.window().cursor().shape(), Qt::IBeamCursor);
}

TEST(TextField, PastesByRightClickAndNeverCopiesSecrets) {
    Screen screen(R"(
        TWTextField { objectName: "field"; width: 200; text: " abc"; focus: true }
        TWTextField { y: 300; width: 200; text: "secret"; echoMode: TextInput.Password })");
    const auto choose = [&](QPoint field, int row) {
        QTest::mouseClick(&screen.window(), Qt::RightButton, {}, field);
        screen.click(field + QPoint(20, 4 + 32 * row + 16));
    };
    constexpr int copy = 1, paste = 2, selectAll = 3;
    choose({50, 16}, selectAll);
    choose({50, 16}, copy);
    choose({50, 316}, selectAll);
    choose({50, 316}, copy);
    screen.press(Qt::Key_Escape);
    screen["field"].setProperty("text", "");
    choose({50, 16}, paste);
    EXPECT_EQ(screen["field"].property("text"), "abc");
}

TEST(TextField, PastesOneLineWithoutTheBlanksAroundIt) {
    Screen screen(R"(
        TWTextField { objectName: "field"; width: 200; focus: true; validator: RegExpValidator { regExp: /[a-z. ]*/ } })");
    const auto text = [&] { return screen["field"].property("text").toString().toStdString(); };
    const std::pair<const char*, const char*> cases[] = {
        {"\tvpn.example.ru \r\n", "vpn.example.ru"},
        {"one  two\n\n three", "one  two three"},
        {"443", "one  two three"}};  // refused
    for (const auto& [copied, pasted] : cases) {
        QGuiApplication::clipboard()->setText(copied);
        screen.press(Qt::Key_A, Qt::ControlModifier);
        screen.press(Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ(text(), pasted);
    }

    QGuiApplication::clipboard()->setText("b\n");
    screen["field"].setProperty("text", "");
    screen.type("a");
    screen.press(Qt::Key_Insert, Qt::ShiftModifier);
    screen.type("c");
    for (const char* const left : {"abc", "ab", "a", ""}) {
        EXPECT_EQ(text(), left);
        screen.press(Qt::Key_Z, Qt::ControlModifier);
    }
}

TEST(TextField, CountsByButtonsAndArrowsWithoutChangingAnything) {
    for (const QByteArray type : {"Compact", "Regular"}) {
        Screen screen(R"(
            TWTextField {
                objectName: "field"; width: 100; text: "7"; focus: true
                content: TWTextFieldContent.CounterButton; counterType: TWTextFieldCounterType.)" +
                      type + R"(
                onCounterIncreasePressed: hear("+")
                onCounterDecreasePressed: hear("-")
            })");
        screen.press(Qt::Key_Up);
        screen.press(Qt::Key_Down);
        screen.click(type == "Compact" ? QPoint(90, 5) : QPoint(90, 16));
        screen.click(type == "Compact" ? QPoint(90, 25) : QPoint(60, 16));
        EXPECT_EQ(screen.heard(), "+,-,+,-") << type.data();
        EXPECT_EQ(screen["field"].property("text"), "7");
    }
}

TEST(TextField, ShowsItsErrorOrElseItsHint) {
    Screen screen(R"(
        TWTextField { objectName: "field"; errorMessage: "wrong"; infoMessage: "hint" })");
    auto& field = screen["field"];
    EXPECT_EQ(field.property("implicitHeight"), 32);
    field.setProperty("infoMessageVisible", true);
    EXPECT_GT(field.property("implicitHeight").toInt(), 45);
    field.setProperty("infoMessageVisible", false);
    field.setProperty("isError", true);
    EXPECT_GT(field.property("implicitHeight").toInt(), 45);
    field.setProperty("visible", false);  // on a page that comes back with everything in its place
    EXPECT_GT(field.property("implicitHeight").toInt(), 45);
}

class ComboBox : public testing::Test {
protected:
    void fill(const QStringList& names) {
        certificates.clear();
        for (const auto& name : names) certificates.appendRow(new QStandardItem(name));
    }

    QStandardItemModel certificates;
};

TEST_F(ComboBox, KeepsItsChoiceWhileRowsChange) {
    fill({"a", "b", "c"});
    Screen screen(R"(TWComboBox { objectName: "box"; model: window.model; textRole: "display" })",
                  {{"model", QVariant::fromValue(&certificates)}});
    auto& box = screen["box"];
    const auto choice = [&] { return box.property("currentText").toString().toStdString(); };
    EXPECT_EQ(choice(), "a");

    box.setProperty("currentIndex", 1);
    certificates.insertRow(0, new QStandardItem("new"));
    EXPECT_EQ(box.property("currentIndex"), 2);
    EXPECT_EQ(choice(), "b");
    fill({"c", "b"});
    EXPECT_EQ(choice(), "b");
    fill({"a", "c"});
    EXPECT_EQ(box.property("currentIndex"), -1);
    fill({"a", "b"});
    EXPECT_EQ(choice(), "b");

    box.setProperty("currentIndex", -1);
    fill({"a", "b", "c"});
    EXPECT_EQ(box.property("currentIndex"), -1);
}

TEST_F(ComboBox, StartsWithTheFirstRowUnlessToldOtherwise) {
    Screen screen(R"(
        TWComboBox { objectName: "first"; model: window.model; textRole: "display" }
        TWComboBox { objectName: "none"; model: window.model; textRole: "display"; currentIndex: -1 }
        TWComboBox { objectName: "second"; model: window.model; textRole: "display"; currentIndex: 1 }
        TWComboBox { objectName: "list"; model: [{ n: "x", v: 5 }, { n: "y", v: 6 }]; textRole: "n"; valueRole: "v" })",
                  {{"model", QVariant::fromValue(&certificates)}});
    EXPECT_EQ(screen["first"].property("currentIndex"), -1);
    fill({"a", "b"});
    EXPECT_EQ(screen["first"].property("currentIndex"), 0);
    EXPECT_EQ(screen["none"].property("currentIndex"), -1);
    EXPECT_EQ(screen["second"].property("currentIndex"), 1);
    EXPECT_EQ(screen["list"].property("currentText"), "x");
    EXPECT_EQ(screen["list"].property("currentValue"), 5);
}

TEST_F(ComboBox, TellsOnlyWhatItsUserChooses) {
    Screen screen(R"(
        TWComboBox { objectName: "box"; focus: true; width: 200; model: ["a", "b", "c"]; onActivated: hear(index) })");
    screen["box"].setProperty("currentIndex", 1);
    EXPECT_EQ(screen.heard(), "");
    screen.press(Qt::Key_Down);
    EXPECT_EQ(screen.heard(), "2");
    screen.click({20, 16});
    screen.click({20, 32 + 4 + 4 + 16});
    EXPECT_EQ(screen.heard(), "0");
}

TEST_F(ComboBox, TypingLeadsToTheRowThatBeginsSo) {
    QStringList names;
    for (int i = 0; i < 300; ++i) names << QString("Ivanov %1").arg(i);
    fill(names << "Petrov"
               << "Pushkin");
    Screen screen(R"(
        TWComboBox {
            focus: true; model: window.model; textRole: "display"
            onActivated: hear(index)
        })",
                  {{"model", QVariant::fromValue(&certificates)}});
    const std::pair<const char*, const char*> cases[] = {
        {"Ivanov 25", "25"}, {"p", "300"}, {"pp", "300"}, {"Pu", "301"}, {"pe ", "300"}};
    for (const auto& [typed, row] : cases) {
        screen.press(Qt::Key_Space);  // opens the list
        screen.type(typed);
        screen.press(Qt::Key_Return);
        EXPECT_EQ(screen.heard(), row) << typed;
    }
    // The pointer may rest over the list, which turns below it.
    screen.press(Qt::Key_Space);
    QTest::mouseMove(&screen.window(), {20, 100});
    screen.type("Ivanov 25");
    QTest::qWait(100);
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "25");
    screen.type("Ivanov 25");  // into the closed box
    EXPECT_THAT(screen.heard(), testing::EndsWith(",25"));
}

TEST(TabBar, IsOneStopOfTabWithArrowsInside) {
    Screen screen(R"(
        TWTabBar {
            objectName: "bar"; width: 300
            TWTabButton { text: "a" } TWTabButton { text: "b" }
        }
        TWButton { y: 100; onClicked: hear("button") })");
    screen.press(Qt::Key_Tab);
    screen.press(Qt::Key_Right);
    EXPECT_EQ(screen["bar"].property("currentIndex"), 1);
    screen.press(Qt::Key_Tab);
    screen.press(Qt::Key_Space);
    EXPECT_EQ(screen.heard(), "button");
}

TEST(DropDown, OpensAMenuForMouseAndKeyboard) {
    Screen screen(R"(
        TWDropDown {
            focus: true; text: "Add"; menuWidth: 180
            menu: TWContextMenu {
                TWContextMenuItem { text: "Resource"; onClicked: hear("resource") }
                TWContextMenuItem { text: "Server"; onClicked: hear("server") }
            }
        })");
    // Keys come first, as a menu that opens under the pointer begins with the row there.
    screen.press(Qt::Key_Space);
    screen.press(Qt::Key_Down);
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "resource");
    screen.click({10, 10});
    screen.click({20, 32 + 4 + 4 + 32 + 16});
    EXPECT_EQ(screen.heard(), "server");
}

}  // namespace
