// The log of the library: every line goes through one logger, which a program may replace.
#pragma once

#include <spdlog/logger.h>

#include <functional>
#include <memory>
#include <utility>

#include "common/api.h"

namespace k4proto {

/// Named "k4proto". Replace it before the first session starts.
extern KVR_API std::shared_ptr<spdlog::logger>& logger;

/// One line each, with {} for the arguments. Lines are lost while there is no logger, as when other
/// static objects start before it.
namespace log {

/// Where the library's own logger passes its lines; an empty function loses them. The function is
/// called on all threads, also on several at once.
KVR_API void setReceiver(std::function<void(const char* line)> function);
/// Lets go of the logger and the receiver, for the end of the process.
KVR_API void close();

template <typename... Args>
void write(spdlog::level::level_enum level, spdlog::format_string_t<Args...> text, Args&&... args) {
    if (const auto& target = logger) target->log(level, text, std::forward<Args>(args)...);
}
template <typename... Args>
void debug(spdlog::format_string_t<Args...> text, Args&&... args) {
    write(spdlog::level::debug, text, std::forward<Args>(args)...);
}
template <typename... Args>
void info(spdlog::format_string_t<Args...> text, Args&&... args) {
    write(spdlog::level::info, text, std::forward<Args>(args)...);
}
template <typename... Args>
void warning(spdlog::format_string_t<Args...> text, Args&&... args) {
    write(spdlog::level::warn, text, std::forward<Args>(args)...);
}
template <typename... Args>
void error(spdlog::format_string_t<Args...> text, Args&&... args) {
    write(spdlog::level::err, text, std::forward<Args>(args)...);
}
/// Writes why something failed and passes the outcome on.
template <typename Outcome>
Outcome fail(Outcome outcome, const char* text) {
    error("{}", text);
    return outcome;
}

}  // namespace log
}  // namespace k4proto
