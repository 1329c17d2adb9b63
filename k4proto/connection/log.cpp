#include "k4proto/connection/log.h"

namespace k4proto {

std::shared_ptr<spdlog::logger> logger;

}  // namespace k4proto
