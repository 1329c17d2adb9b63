#include "gui/app/notifications.h"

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
    /// Empty: none is shown.
    static QString shown() {
        for (const QWidget* widget : QApplication::topLevelWidgets())
            if (qobject_cast<const PopUp*>(widget) && widget->isVisible())
                return widget->findChild<ElidedLabel*>()->text();
        return {};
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

}  // namespace
