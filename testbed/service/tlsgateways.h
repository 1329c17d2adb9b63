// The records of TLS gateways and of the resources behind them. No connection is ever made to them.
#pragma once

#include <memory>

#include "testbed/service/client.h"
#include "testbed/service/reader.h"

namespace service {

class TlsGateways {
public:
    /// Messages to /tmp/kvrtlscmdm.soc, one at a time.
    void handle(const std::shared_ptr<Client>& client, std::uint32_t type, Reader content);
};

}  // namespace service
