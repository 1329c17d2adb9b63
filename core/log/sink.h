// Takes what a library logs through spdlog into the log of the process.
#pragma once

#include <spdlog/sinks/sink.h>

#include <memory>
#include <string>

#include "common/api.h"

namespace kvr::log {

/// Passes on the bare text, under the facility LOCAL4. The writer lays out its records itself, so
/// patterns have no effect.
class KVR_API Sink final : public spdlog::sinks::sink {
public:
    void log(const spdlog::details::log_msg& message) override;
    void flush() override {}
    void set_pattern(const std::string&) override {}
    void set_formatter(std::unique_ptr<spdlog::formatter>) override {}
};

}  // namespace kvr::log
