// The records of TLS gateways. The service stores them, and tells the program what came of it.
#include <nlohmann/json.hpp>

#include "core/hub/hui.h"
#include "core/log/log.h"
#include "core/messages/codes.h"

namespace UserInterface {

namespace {

int tell(const std::shared_ptr<CmdIssuer>& issuer, std::int32_t type, const nlohmann::json& data) {
    if (!issuer) return kvr::result::serviceUnavailable;
    const Message message(type, data.dump());
    return issuer->Send(message) == static_cast<int>(message.bytes().size())
               ? 0
               : kvr::result::invalidParameters;
}

int refuse(const char* command, const std::exception& error) {
    kvr::log::error("HUI::%s: Exception: %s") % command % error.what();
    return kvr::result::invalidParameters;
}

}  // namespace

int HUI::saveTLSServerInfoHandler(ParameterBag& bag) try {
    nlohmann::json server{{"name", bag.getStrValue(Param::TlsServerName)},
                          {"host", bag.getStrValue(Param::TlsServerHost)}};
    if (bag.isParamExists(Param::TlsServerId))
        server["serverId"] = std::stoll(bag.getStrValue(Param::TlsServerId));
    return tell(tlsIssuer, MessageType::SaveTlsServer, server);
} catch (const std::exception& error) {
    return refuse("saveTLSServerInfoHandler", error);
}

int HUI::deleteTLSServerHandler(ParameterBag& bag) try {
    return tell(tlsIssuer, MessageType::DeleteTlsServer,
                {{"serverId", std::stoull(bag.getStrValue(Param::TlsServerId))}});
} catch (const std::exception& error) {
    return refuse("deleteTLSServerHandler", error);
}

}  // namespace UserInterface
