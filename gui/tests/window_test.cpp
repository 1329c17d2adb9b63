// What the main window does, in front of doubles of everything behind it.
#include <gtest/gtest.h>

#include <QApplication>
#include <QTest>

#include "gui/tests/doubles/screens.h"
#include "qmlkit/screentest/screentest.h"

namespace {

class Program : public testing::Environment {
    void SetUp() override {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        application_ = std::make_unique<QApplication>(count_, values_);
        screentest::prepare();
    }
    void TearDown() override { application_.reset(); }

    int count_ = 1;
    char name_[5] = "test", *values_[2] = {name_, nullptr};
    std::unique_ptr<QApplication> application_;
};

auto* const program = testing::AddGlobalTestEnvironment(new Program);

class Window : public testing::Test {
protected:
    /// Whether the dialog gets there.
    bool opens(const char* id) {
        return QTest::qWaitFor([&] { return screens[id].property("opened").toBool(); });
    }
    bool closes(const char* id) {
        return QTest::qWaitFor([&] { return !screens[id].property("visible").toBool(); });
    }
    void press(Qt::Key key) { QTest::keyClick(&screens.window(), key); }
    QVariant call(const char* function, const QVariant& first = {}, const QVariant& second = {}) {
        QVariant result;
        const bool called = first.isValid()
                                ? QMetaObject::invokeMethod(
                                      &screens.window(), function, Q_RETURN_ARG(QVariant, result),
                                      Q_ARG(QVariant, first), Q_ARG(QVariant, second))
                                : QMetaObject::invokeMethod(&screens.window(), function,
                                                            Q_RETURN_ARG(QVariant, result));
        EXPECT_TRUE(called) << function;
        return result;
    }

    Screens screens;
};

TEST_F(Window, MessagesWaitInLineAndBringTheWindowForward) {
    EXPECT_FALSE(screens.window().isVisible());
    call("tell", "First", "one");
    call("tell", "Second", "two");
    ASSERT_TRUE(opens("msgBox"));
    EXPECT_TRUE(screens.window().isVisible());
    EXPECT_EQ(screens["msgBox"].property("headerText"), "First");
    press(Qt::Key_Escape);
    ASSERT_TRUE(
        QTest::qWaitFor([&] { return screens["msgBox"].property("headerText") == "Second"; }));
    ASSERT_TRUE(opens("msgBox"));
    press(Qt::Key_Escape);
    EXPECT_TRUE(closes("msgBox"));
}

}  // namespace
