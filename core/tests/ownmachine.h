// Tests that take place on a machine of their own, with its user ivan.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>

#include "testbed/machine/machine.h"

class OwnMachine : public testing::Test {
protected:
    static constexpr uid_t ivan = 1000;

    static void SetUpTestSuite() {
        if (ready_) return;
        try {
            testbed::enterOwnMachine();
            testbed::addUser("ivan", ivan);
            ready_ = true;
        } catch (const std::exception& error) {
            std::puts(error.what());
        }
    }
    void SetUp() override {
        if (!ready_) GTEST_SKIP() << "needs the right to have a machine of its own";
    }

private:
    static inline bool ready_ = false;
};
