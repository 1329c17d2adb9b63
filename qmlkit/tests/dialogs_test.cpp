// Pop-ups and panels: what closes them, and where the keyboard goes.
#include <gmock/gmock.h>

#include <QQuickItem>
#include <functional>

#include "qmlkit/tests/screen.h"

namespace {

constexpr int longestTransition = 150;

TEST(Popup, LeavesClosingToItsOwner) {
    Screen screen(R"(
        TWPopup {
            objectName: "popup"; footerType: TWPopupFooterType.TwoButton; contentText: "?"
            onFirstButtonClicked: hear("first")
            onSecondButtonClicked: hear("second")
        })");
    auto& popup = screen["popup"];
    QMetaObject::invokeMethod(&popup, "open");
    screen.press(Qt::Key_Return);
    screen.press(Qt::Key_Escape);
    screen.click({5, 5});
    EXPECT_EQ(screen.heard(), "first,second");
    EXPECT_EQ(popup.property("visible"), true);

    popup.setProperty("focusSecondButton", true);
    QMetaObject::invokeMethod(&popup, "close");
    QTest::qWait(longestTransition);
    QMetaObject::invokeMethod(&popup, "open");
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "second");
}

TEST(Popup, IsAnsweredByReturnInItsFieldsAndChoices) {
    Screen screen(R"(
        TWPopup {
            objectName: "popup"; contentType: TWPopupContentType.Custom; footerType: TWPopupFooterType.TwoButton
            customContentItem: Column {
                TWTextField { objectName: "field" }
                TWCheckBox { text: "c" }
                TWSwitch { text: "d" }
            }
            onFirstButtonClicked: hear("first")
            onSecondButtonClicked: hear("second")
        })");
    QMetaObject::invokeMethod(&screen["popup"], "open");
    for (int item = 0; item < 3; ++item) {
        screen.press(Qt::Key_Return);
        EXPECT_EQ(screen.heard(), "first") << item;
        screen.press(Qt::Key_Tab);
    }
    // The button for the other answer has the keyboard now.
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "second");
    screen["popup"].setProperty("firstButtonEnabled", false);
    QMetaObject::invokeMethod(&screen["field"], "forceActiveFocus");
    screen.press(Qt::Key_Enter);
    EXPECT_EQ(screen.heard(), "");
}

TEST(Popup, TellsEscapeWhereTheFooterIsTheScreens) {
    Screen screen(R"(
        TWPopup {
            objectName: "popup"; footerType: TWPopupFooterType.Custom
            customFooter: Row { TWButton { text: "a"; onClicked: hear("a") } TWButton { text: "b" } }
            onEscaped: hear("escaped")
            onFirstButtonClicked: hear("first")
        })");
    QMetaObject::invokeMethod(&screen["popup"], "open");
    screen.press(Qt::Key_Escape);
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "escaped,a");
}

TEST(Popup, StartsInItsFirstFieldAndGivesTheKeyboardBack) {
    Screen screen(R"(
        TWButton { focus: true; onClicked: popup.open() }
        TWPopup {
            id: popup
            contentType: TWPopupContentType.Custom
            customContentItem: Column {
                TWText { textFormat: Text.StyledText; text: "no link" }
                TWTextField { objectName: "field"; onReturnPressed: popup.close() }
            }
        })");
    screen.press(Qt::Key_Return);
    screen.type("ab");
    EXPECT_EQ(screen["field"].property("text"), "ab");
    screen.press(Qt::Key_Return);
    QTest::qWait(longestTransition);
    screen["field"].setProperty("text", "");
    screen.press(Qt::Key_Return);
    screen.type("c");
    EXPECT_EQ(screen["field"].property("text"), "c");
}

TEST(Popup, ShowsWhoeverUsesTheKeyboardWhereItIsAfterwards) {
    Screen screen(R"(
        TWButton { objectName: "button"; focus: true; onClicked: popup.open() }
        TWPopup { id: popup; objectName: "popup"; onFirstButtonClicked: close() })");
    const auto isShown = [&] {
        QTest::qWait(longestTransition);
        return screen["button"].property("visualFocus").toBool();
    };
    screen.press(Qt::Key_Return);
    screen.press(Qt::Key_Return);
    EXPECT_TRUE(isShown());
    screen.click({10, 10});
    screen.press(Qt::Key_Alt);  // as for another window
    QMetaObject::invokeMethod(&screen["popup"], "close");
    EXPECT_FALSE(isShown());
}

TEST(Popup, LeavesTheKeyboardToThePanelBelowAlsoWhileAnotherWindowIsActive) {
    Screen screen(R"(
        TWButton { focus: true; onClicked: hear("behind") }
        TWPanel { objectName: "panel"; TWTextField { objectName: "field" } }
        TWPopup { objectName: "popup"; onFirstButtonClicked: hear("popup") })");
    const auto call = [&](const char* dialog, const char* function) {
        QMetaObject::invokeMethod(&screen[dialog], function);
    };
    const auto awayFor = [&](const std::function<void()>& change) {
        QWindow other;
        other.show();
        other.requestActivate();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
        change();
        screen.window().requestActivate();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&screen.window()));
    };
    call("panel", "open");
    QTest::qWait(longestTransition);
    // On its way in
    awayFor([&] { call("popup", "open"); });
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "popup");
    QTest::qWait(longestTransition);
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "popup");

    awayFor([&] {
        call("popup", "close");
        QTest::qWait(longestTransition);
    });
    screen.type("a");
    EXPECT_EQ(screen["field"].property("text"), "a");
    screen.press(Qt::Key_Return);
    EXPECT_EQ(screen.heard(), "");

    // On its way out
    call("popup", "open");
    QTest::qWait(longestTransition);
    awayFor([&] { call("popup", "close"); });
    screen.type("b");
    EXPECT_EQ(screen["field"].property("text"), "ab");
}

TEST(Popup, IsAsHighAsItsContentUnlessToldOtherwise) {
    Screen screen(R"(
        TWPopup { objectName: "short"; headerText: "a"; contentText: "b" }
        TWPopup { objectName: "long"; headerText: "a"; contentText: "b ".repeat(500) }
        TWPopup { objectName: "set"; height: 220 })");
    const auto height = [&](const char* name) {
        return screen[name].property("height").toDouble();
    };
    EXPECT_GT(height("long"), height("short") + 50);
    EXPECT_EQ(height("set"), 220);
}

TEST(Popup, IsNoLargerThanItsWindowAndScrollsToTheFocus) {
    Screen screen(R"(
        TWPopup {
            objectName: "popup"; implicitWidth: 700; headerText: "a"; contentType: TWPopupContentType.Custom
            customContentItem: Column {
                Repeater { model: 12; TWTextField { Accessible.name: index } }
            }
        })");
    const auto& popup = screen["popup"];
    QMetaObject::invokeMethod(&screen["popup"], "open");
    EXPECT_LT(popup.property("width").toDouble(), 600);
    for (int field = 0; field < 12; ++field) {
        QTest::qWait(10);
        const QQuickItem& item = *screen.window().activeFocusItem();
        const double top = item.mapToScene({}).y();
        EXPECT_GT(top, 50) << field;
        EXPECT_LT(top + item.height(), 400 - 64) << field;
        screen.press(Qt::Key_Tab);
    }
}

TEST(Panel, HasItsStateAtOnceAndAsksBeforeItsHeaderCloses) {
    Screen screen(R"(
        TWPanel {
            objectName: "panel"; panelOpenedWidth: 300
            property bool keeps: true
            function aboutToCloseByHeaderButton() { hear("asked"); return keeps }
            onStateChanged: hear(state)
            Item { objectName: "content"; anchors.fill: parent }
        })");
    auto& panel = screen["panel"];
    const auto call = [&](const char* function) { QMetaObject::invokeMethod(&panel, function); };
    EXPECT_EQ(panel.property("opened"), false);
    call("open");
    EXPECT_EQ(panel.property("opened"), true);
    EXPECT_EQ(screen["content"].property("width"), 300);
    call("openToFull");
    EXPECT_EQ(screen["content"].property("width"), 600);
    EXPECT_EQ(screen.heard(), "open,fullOpen");

    screen.press(Qt::Key_Escape);
    EXPECT_EQ(screen.heard(), "asked");
    panel.setProperty("keeps", false);
    screen.press(Qt::Key_Escape);
    EXPECT_EQ(screen.heard(), "asked,close");
    EXPECT_EQ(panel.property("opened"), false);
}

}  // namespace
