// Qt without a display, for all tests of a program that includes this.
#pragma once

#include <gtest/gtest.h>

#include <QGuiApplication>

#include "qmlkit/screentest/screentest.h"

class Application : public testing::Environment {
    void SetUp() override {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        application_ = new QGuiApplication(arguments_, values_);
        screentest::prepare();
    }
    void TearDown() override { delete application_; }

    int arguments_ = 1;
    char name_[5] = "test", *values_[2] = {name_, nullptr};
    QGuiApplication* application_ = nullptr;
};

inline auto* const application = testing::AddGlobalTestEnvironment(new Application);
