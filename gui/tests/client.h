// The client of the user ivan on a machine of its own, where services do what the test says.
#pragma once

#include "core/tests/hub.h"
#include "gui/tests/application.h"

class ClientTest : public HubTest {
protected:
    void SetUp() override {
        HubTest::SetUp();
        if (IsSkipped()) return;
        setenv("USER", "ivan", 1);
        startApplication();
        start();
    }
    virtual void start() = 0;
};
