#include "gui/app/notifications.h"

#include "gui/app/popup.h"
#include "gui/tests/application.h"

namespace {

/// Administrators often have none.
TEST(Notifications, AreSeenWithoutASessionBus) {
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    startApplication();
    Notifications notifications;
    notifications.show({"Title", "text", 1});
    EXPECT_TRUE(await([] {
        for (const QWidget* widget : QApplication::topLevelWidgets())
            if (qobject_cast<const PopUp*>(widget) && widget->isVisible()) return true;
        return false;
    }));
}

}  // namespace
