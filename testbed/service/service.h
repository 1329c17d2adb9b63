// The privileged service that the front ends talk to, as far as they need it. Tests run it inside
// their own process, everybody else as the program `kvrd`.
//
// It is for tests: any user may change the machine's settings through it, and add authorities that
// all others then trust. A real service asks for an administrator first, and does more for tunnels:
// it has the machine ask the gateway's DNS servers, and with "Forbid unprotected connections" it
// blocks all traffic beside the tunnel.
#pragma once

#include "core/cryptoloader.h"
#include "core/log/server.h"
#include "testbed/service/channel.h"
#include "testbed/service/configuration.h"
#include "testbed/service/options.h"
#include "testbed/service/tlsgateways.h"
#include "testbed/service/tunnels.h"

namespace service {

class Service {
public:
    /// At work until the object goes. Throws when a socket cannot be bound.
    explicit Service(const Options& options = {});

private:
    const CryptoLoader::Use crypto_;
    Tunnels tunnels_;
    kvr::log::Server log_;
    Configuration configuration_;
    TlsGateways tlsGateways_;
    Channel forTunnels_, forConfiguration_, forTlsGateways_;
};

}  // namespace service
