#include "gui/app/notifications.h"

#include <QtTest>

#include "gui/app/popup.h"
#include "gui/tests/application.h"

namespace {

/// Administrators often have no session bus.
class NotificationsWithoutAService : public testing::Test {
protected:
    static void SetUpTestSuite() {
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
        startApplication();
    }
    static QWidget* popUp() {
        for (QWidget* widget : QApplication::topLevelWidgets())
            if (qobject_cast<PopUp*>(widget) && widget->isVisible()) return widget;
        return nullptr;
    }
    /// Empty: none is shown.
    static QString shown() {
        return popUp() ? popUp()->findChild<ElidedLabel*>()->text() : QString();
    }

    Notifications notifications;
};

/// Many certificates may run out on one day.
TEST_F(NotificationsWithoutAService, ThoseOfTheConnectionPassAllThatWait) {
    for (int i = 0; i < 100; ++i) notifications.show({"", QString::number(i), 1});
    EXPECT_EQ(shown(), "0");
    for (const char* news : {"lost", "connected"}) notifications.replace({"", news, 1});
    EXPECT_TRUE(await([] { return shown() != "0"; }));
    EXPECT_EQ(shown(), "connected");
    notifications.replace({"", "lost again", 1});
    EXPECT_EQ(shown(), "lost again");
    notifications.replace({});
    EXPECT_EQ(shown(), "1");
}

/// On a small screen it covers the buttons of dialogs.
TEST_F(NotificationsWithoutAService, AClickTakesItAway) {
    notifications.show({"", "imported", 1});
    ASSERT_EQ(shown(), "imported");
    QTest::mouseClick(popUp()->findChild<ElidedLabel*>(), Qt::LeftButton);
    EXPECT_EQ(shown(), "");
}

}  // namespace
