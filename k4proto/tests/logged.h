// What the library logs during a test.
#pragma once

#include <gmock/gmock.h>
#include <spdlog/sinks/base_sink.h>

#include <mutex>
#include <string>
#include <vector>

#include "k4proto/log.h"

// Puts a logger of its own into the global k4proto::logger for the length of one test. The lines
// hold the bare message, without time or level.
class Logged : public testing::Test {
protected:
    Logged() {
        k4proto::logger = std::make_shared<spdlog::logger>("k4proto", std::make_shared<Sink>(this));
        k4proto::logger->set_level(spdlog::level::debug);
    }
    // The sink points to this object, so the logger must not stay in place after it.
    ~Logged() override { k4proto::logger = nullptr; }

    std::vector<std::string> lines;

private:
    struct Sink : spdlog::sinks::base_sink<std::mutex> {
        explicit Sink(Logged* test) : test(test) {}
        void sink_it_(const spdlog::details::log_msg& message) override {
            // The payload carries its own length.
            test->lines.emplace_back(message.payload.data(), message.payload.size());
        }
        void flush_() override {}
        Logged* test;
    };
};
