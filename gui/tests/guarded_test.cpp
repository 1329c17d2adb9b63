#include "gui/shared/guarded.h"

#include <gtest/gtest.h>

#include <QQmlContext>
#include <QQmlEngine>
#include <QQmlExpression>
#include <stdexcept>

#include "gui/tests/application.h"

class Thrower : public QObject {
    Q_OBJECT

public:
    Q_INVOKABLE int count() { throw std::runtime_error("no profiles"); }
};

TEST(Guarded, ScreensOutliveTheExceptionsOfWhatTheyCall) {
    startApplication();
    QQmlEngine engine;
    Guarded<Thrower> thrower;
    engine.rootContext()->setContextProperty("thrower", &thrower);
    QQmlExpression script(engine.rootContext(), nullptr, "thrower.count()");
    EXPECT_EQ(script.evaluate().toInt(), -4);
}

#include "guarded_test.moc"
