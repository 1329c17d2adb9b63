// The screens of kvrg with nothing behind them: for tests, and to look at while models and
// controller are still to come. What they import are doubles, those of the models in models/*.qml.
//
//     Screens screens;
//     screens.executor.ask("getPin", {"Token"});
//     ...
//     EXPECT_EQ(screens.executor.takeCalls(), "setImportConfigPassword(1234)\n");
#pragma once

#include <QQmlEngine>
#include <QQuickWindow>
#include <memory>

#include "gui/tests/doubles/double.h"

/// The controller, as far as the screens see it.
class ExecutorDouble : public Double {
public:
    ExecutorDouble();

    /// Raises the signal as a question. The first answer ends it.
    void ask(const QByteArray& signal, const QVariantList& arguments = {});
    /// Ends the open question as if somebody had answered it.
    void answer() { set("question", 0); }

private:
    void called(const QByteArray& name) override;

    int questions_ = 0;
};

class Screens {
public:
    Screens();
    ~Screens();

    QQuickWindow& window() const { return *window_; }
    /// An object that main.qml gives an id.
    QObject& operator[](const char* id) const;
    /// A script that knows those ids.
    QVariant run(const QString& script) const;

    ExecutorDouble executor;
    Double tray;

private:
    QQmlEngine engine_;
    std::unique_ptr<QQuickWindow> window_;
};
