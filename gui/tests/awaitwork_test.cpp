// What the user can do while the screens wait for work that he has started.
#include "gui/shared/awaitwork.h"

#include <gtest/gtest.h>

#include <QQuickItem>

#include "qmlkit/tests/screen.h"

namespace {

class AwaitWork : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(QTest::qWaitForWindowActive(&screen.window())); }

    /// What answers when everything is pressed, by mouse and by keyboard.
    std::string press() {
        for (const char* name : {"save", "cancel", "question"}) {
            const auto* const item = qobject_cast<QQuickItem*>(&screen[name]);
            if (!item->window()) continue;
            const QPointF middle(item->width() / 2, item->height() / 2);
            screen.click(item->mapToScene(middle).toPoint());
        }
        for (int button = 0; button < 2; ++button) {
            screen.press(Qt::Key_Space);
            screen.press(Qt::Key_Tab);
        }
        return screen.heard();
    }
    /// The same while work runs.
    std::string pressMeanwhile(const std::function<void()>& before = [] {}) {
        return awaitUndisturbed([&] {
            std::string heard;
            QMetaObject::invokeMethod(
                &screen.window(),
                [&] {
                    before();
                    heard = press();
                },
                Qt::BlockingQueuedConnection);
            return heard;
        });
    }
    void call(const char* function) { QMetaObject::invokeMethod(&screen["dialog"], function); }

    Screen screen{R"(
        property Item alwaysUsable: cancel

        Row {
            TWButton { objectName: "save"; text: "Save"; focus: true; onClicked: hear("save") }
            TWButton {
                id: cancel
                objectName: "cancel"; text: "Cancel"; focusPolicy: Qt.TabFocus; onClicked: hear("cancel")
            }
        }
        TWPopup {
            objectName: "dialog"; enter: null; exit: null; contentType: TWPopupContentType.Custom
            customContentItem: TWButton { objectName: "question"; text: "?"; onClicked: hear("question") }
        })"};
};

TEST_F(AwaitWork, ScreensTakeNoInput) {
    const std::string all = "save,cancel,save,cancel";
    EXPECT_EQ(press(), all);
    EXPECT_EQ(pressMeanwhile(), "cancel,cancel") << "the work may wait for the connection";
    EXPECT_EQ(press(), all);
    EXPECT_THROW(awaitUndisturbed([] { throw 1; }), int);
    EXPECT_EQ(press(), all);
}

TEST_F(AwaitWork, AClickThatHasBegunGoesOn) {
    QTest::mousePress(&screen.window(), Qt::LeftButton, {}, {10, 10});
    awaitWork([] { return true; }, [] {});
    QTest::mouseRelease(&screen.window(), Qt::LeftButton, {}, {10, 10});
    EXPECT_EQ(screen.heard(), "save");
}

TEST_F(AwaitWork, DialogsThatOpenMeanwhileCanBeUsed) {
    const std::string used = "question,question";
    EXPECT_EQ(pressMeanwhile([&] { call("open"); }), used);
    EXPECT_EQ(press(), used);
    EXPECT_EQ(pressMeanwhile(), "") << "the work was started there";
    const auto again = [&] {
        call("close");
        call("open");
    };
    EXPECT_EQ(pressMeanwhile(again), used) << "with another question";
    EXPECT_EQ(pressMeanwhile([&] { call("close"); }), "cancel,cancel");
}

TEST_F(AwaitWork, TheCursorTellsOfLongWork) {
    const auto isBusy = [] { return QGuiApplication::overrideCursor() != nullptr; };
    bool wasBusy = false, wasAsked = true;
    awaitUndisturbed([&] {
        const auto look = [&](bool& answer) {
            QMetaObject::invokeMethod(
                &screen.window(), [&] { answer = isBusy(); }, Qt::BlockingQueuedConnection);
        };
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        look(wasBusy);
        QMetaObject::invokeMethod(&screen["dialog"], "open", Qt::BlockingQueuedConnection);
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        look(wasAsked);
    });
    EXPECT_TRUE(wasBusy);
    EXPECT_FALSE(wasAsked);
    EXPECT_FALSE(isBusy());
}

}  // namespace
