#include "core/hub/cfgcommand.h"

nlohmann::json CfgCommand::toJson() const {
    return {{"type", type}, {"user", user}, {"data", data}};
}

Message CfgCommand::toMessage() const {
    return Message(type, toJson().dump());
}
