// For tests that need the libraries running.
#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "k3crypto/log.h"
#include "k3crypto/sharedkeys.h"
#include "k3crypto/system.h"

/// The cryptography with the keys of the key file, and what the tunnel engine logs.
class EngineStarted : public testing::Test {
protected:
    EngineStarted() {
        lines.clear();
        Log::create("k3proto_test.txt");
        Log::setCallback([](const char* line) { lines.emplace_back(line); });
        K3Proto::System::setSharedKeys(K3Proto::readSharedKeys());
        EXPECT_TRUE(K3Proto::System::initialize());
    }
    ~EngineStarted() override {
        K3Proto::System::deinitialize();
        Log::destroy();
    }

    static inline std::vector<std::string> lines;
};
