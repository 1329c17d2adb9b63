// A request to change the configuration of the machine, which only the service may do.
#pragma once

#include <cstdint>
#include <nlohmann/json.hpp>
#include <string>

#include "common/api.h"
#include "core/hub/message.h"

struct KVR_API CfgCommand {
    std::int32_t type;    // MessageType::AddCaCert and those after it
    std::string user;     // on whose behalf
    nlohmann::json data;  // null when there is nothing to tell

    nlohmann::json toJson() const;
    /// Throws when a text is not UTF-8.
    Message toMessage() const;
};
