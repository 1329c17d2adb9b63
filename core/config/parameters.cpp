// The section PARAMETERS: what profiles start from.
#include <array>

#include "core/config/config.h"
#include "core/config/elements.h"

using namespace kvr::store;

namespace {

constexpr Range port{0, 65535}, notNegative{0};

auto fields(KvrParamsStruct& parameters) {
    _session_params& params = parameters.params;
    return std::to_array<Field>({
        {"SERVER_ADDRESS", &params.serverAddress},
        {"SERVER_PORT", &params.serverPort, port},
        {"LOCAL_ADDRESS", IpAddress{&params.localAddress}},
        {"LOCAL_PORT", &params.localPort, port},
        {"MTU", &params.mtu},
        {"LOG_TRAFFIC", &params.logTraffic},
        {"CONNECT_TRY_COUNT", &params.connectTryCount, {0, 98}},
        {"CONNECT_TRY_INTERVAL", &params.connectTryInterval, notNegative},
        {"RECONNECT_ON_LOSS", &params.reconnectOnLoss, {0, 1}},
        {"DISCONNECT_ON_TIMEOUT", &params.disconnectOnTimeout, notNegative},
        {"DISABLE_UNPROTECTED", &params.disableUnprotected, notNegative},
        {"DEF_ACCOUNT", &parameters.defAccount},
        {"KEY", &parameters.key},
    });
}

}  // namespace

int Config::GetParams(KvrParamsStruct& params) const {
    XML xml = load();
    for (XMLTag* section : xml.root.FindTag("PARAMETERS")) read(*section, fields(params));
    // Unlike the others, a bad value here counts as "off".
    if (params.params.logTraffic > 1) params.params.logTraffic = 0;
    return 0;
}

void Config::SetParams(const KvrParamsStruct& params) {
    XML xml = change();
    XMLTag& parameters = section(xml.root, "PARAMETERS");
    parameters.children.clear();
    KvrParamsStruct stored = params;
    write(parameters, fields(stored));
    store(xml);
}
