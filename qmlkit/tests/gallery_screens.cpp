// Every control in every state, as people see it.
#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QQuickWindow>

#include "qmlkit/gallery/gallery.h"
#include "qmlkit/screentest/screentest.h"

namespace {

TEST(Gallery, HasNoFaults) {
    int arguments = 1;
    char program[] = "gallery", *values[] = {program, nullptr};
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QGuiApplication application(arguments, values);
    if (!screentest::prepare()) GTEST_SKIP() << "no OpenGL here";

    screentest::Inspector inspector;
    const Gallery gallery;
    ASSERT_TRUE(gallery.window());
    auto& window = *gallery.window();
    window.setProperty("russian", screentest::isRussian());
    window.setProperty("dark", screentest::isDark());
    const auto look = [&](const std::string& picture) {
        const std::string faults = inspector.look(window, picture);
        EXPECT_TRUE(faults.empty()) << picture << '\n' << faults;
    };

    const QStringList pages = window.property("pages").toStringList();
    for (int page = 0; page < pages.size(); ++page) {
        const auto name = pages[page].toLower().toStdString();
        window.setProperty("page", page);
        look(name);

        // What the page offers to open, one after another.
        auto* pageItem = window.property("pageItem").value<QObject*>();
        ASSERT_TRUE(pageItem) << name;
        int number = 0;
        for (const auto& value : pageItem->property("dialogs").toList()) {
            auto* dialog = value.value<QObject*>();
            QMetaObject::invokeMethod(dialog, "open");
            look(name + std::to_string(++number));
            QMetaObject::invokeMethod(dialog, "close");
        }
    }
}

}  // namespace
