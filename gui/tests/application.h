// The GUI thread of a test.
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QEventLoop>
#include <QString>
#include <QTimer>
#include <chrono>
#include <functional>
#include <ostream>

/// How failed tests show texts.
inline void PrintTo(const QString& text, std::ostream* out) {
    *out << '"' << text.toStdString() << '"';
}

/// One for the whole process, as Qt wants it. Call it before anything else of Qt. Its windows are
/// seen by nobody unless QT_QPA_PLATFORM says more.
inline void startApplication() {
    static int count = 1;
    static char name[] = "test", *arguments[] = {name, nullptr};
    if (QCoreApplication::instance()) return;
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    new QApplication(count, arguments);
}

/// Handles events until the condition holds. False: that did not happen within 10 seconds.
inline bool await(const std::function<bool()>& condition) {
    bool holds = false;
    QEventLoop loop;
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, &loop, [&] {
        holds = holds || condition();
        if (holds) loop.quit();
    });
    look.start(1);
    QTimer::singleShot(std::chrono::seconds(10), &loop, &QEventLoop::quit);
    loop.exec();
    return holds;
}
