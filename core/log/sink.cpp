#include "core/log/sink.h"

#include <syslog.h>

#include <string_view>

#include "core/log/log.h"

namespace kvr::log {
namespace {

int priorityOf(spdlog::level::level_enum level) {
    switch (level) {
        case spdlog::level::info:
            return LOG_INFO;
        case spdlog::level::warn:
            return LOG_WARNING;
        case spdlog::level::err:
            return LOG_ERR;
        case spdlog::level::critical:
            return LOG_CRIT;
        default:
            return LOG_DEBUG;
    }
}

}  // namespace

void Sink::log(const spdlog::details::log_msg& message) {
    Writer::app().makeMessage(priorityOf(message.level), LOG_LOCAL4, "%s") %
        std::string_view(message.payload.data(), message.payload.size());
}

}  // namespace kvr::log
