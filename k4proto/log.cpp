/*
 * Owns the library's logger and passes its lines to one replaceable receiver. A line goes from the
 * logger to Sink, which takes hold of the receiver, formats under its own lock and calls the
 * function with no lock held.
 */
#include "k4proto/log.h"

#include <spdlog/pattern_formatter.h>
#include <spdlog/sinks/sink.h>

#include <mutex>

namespace k4proto {
namespace {

using Function = std::function<void(const char*)>;

struct Receiver {
    std::mutex mutex;
    std::shared_ptr<const Function> function;

    // The returned pointer shares ownership, so a function that setReceiver replaces meanwhile
    // lives until the running call ends.
    std::shared_ptr<const Function> get() {
        const std::lock_guard lock(mutex);
        return function;
    }
};

/// Ready before any static object and never destroyed, because they all may log.
template <typename T>
union Lasting {
    T value;
    constexpr Lasting() : value() {}
    ~Lasting() {}
};
constinit Lasting<std::shared_ptr<spdlog::logger>> theLogger;
constinit Lasting<Receiver> theReceiver;

class Sink final : public spdlog::sinks::sink {
public:
    void log(const spdlog::details::log_msg& message) override {
        const auto receiver = theReceiver.value.get();
        if (!receiver) return;
        spdlog::memory_buf_t line;
        {
            const std::lock_guard lock(mutex_);
            formatter_->format(message, line);
        }
        // The receiver expects a C string, and the formatter adds no terminator.
        line.push_back('\0');
        (*receiver)(line.data());
    }
    void flush() override {}
    void set_pattern(const std::string& pattern) override {
        set_formatter(std::make_unique<spdlog::pattern_formatter>(pattern));
    }
    void set_formatter(std::unique_ptr<spdlog::formatter> formatter) override {
        const std::lock_guard lock(mutex_);
        formatter_ = std::move(formatter);
    }

private:
    std::mutex mutex_;  // formatters keep the time of their last line
    std::unique_ptr<spdlog::formatter> formatter_ = std::make_unique<spdlog::pattern_formatter>();
};

// `logger` is defined further down, but as a constinit reference it is bound before this runs.
[[maybe_unused]] const bool started = [] {
    logger = std::make_shared<spdlog::logger>("k4proto", std::make_shared<Sink>());
    logger->set_level(spdlog::level::debug);
    return true;
}();

}  // namespace

constinit std::shared_ptr<spdlog::logger>& logger = theLogger.value;

void log::setReceiver(Function function) {
    // Declared before the lock, so the old function, which the swap leaves here, is destroyed
    // after the mutex is released.
    auto fresh = function ? std::make_shared<const Function>(std::move(function)) : nullptr;
    const std::lock_guard lock(theReceiver.value.mutex);
    theReceiver.value.function.swap(fresh);
}

void log::close() {
    setReceiver({});
    logger.reset();
}

}  // namespace k4proto
