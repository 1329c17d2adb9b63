// The GUI thread of a test.
#pragma once

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>
#include <chrono>
#include <functional>

/// One for the whole process, as Qt wants it. Call it before anything else of Qt.
inline void startApplication() {
    static int count = 1;
    static char name[] = "test", *arguments[] = {name, nullptr};
    if (!QCoreApplication::instance()) new QCoreApplication(count, arguments);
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
