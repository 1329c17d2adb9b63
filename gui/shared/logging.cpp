#include "gui/shared/logging.h"

#include <spdlog/spdlog.h>

#include <memory>

#include "core/log/log.h"
#include "core/log/sink.h"
#include "core/log/targets.h"
#include "k4proto/keys/openssl.h"
#include "k4proto/log.h"

void setUpLogging(const std::string& program, bool debug) {
    kvr::log::reset_external_logger();
    k4proto::logger = std::make_shared<spdlog::logger>(program, std::make_shared<kvr::log::Sink>());
    k4proto::logger->set_level(debug ? spdlog::level::debug : spdlog::level::info);
    kvr::log::add_target(std::make_shared<kvr::log::targets::System>());
    kvr::log::add_target(std::make_shared<kvr::log::targets::Daemon>());
    kvr::log::options().threshold = debug ? 7 : 6;
    // It was missed when the program was loaded, before there was a log.
    if (!osslwrap::hasGostEngine())
        kvr::log::error("OpenSSL has no GOST engine. Install libengine-gost-openssl");
}
