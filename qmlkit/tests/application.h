// Qt without a display, for all tests of a program that includes this.
#pragma once

#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QQuickWindow>

class Application : public testing::Environment {
    void SetUp() override {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        QQuickWindow::setSceneGraphBackend(QSGRendererInterface::Software);
        application_ = new QGuiApplication(arguments_, values_);
    }
    void TearDown() override { delete application_; }

    int arguments_ = 1;
    char name_[5] = "test", *values_[2] = {name_, nullptr};
    QGuiApplication* application_ = nullptr;
};

inline auto* const application = testing::AddGlobalTestEnvironment(new Application);
