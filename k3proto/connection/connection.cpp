#include "k3proto/connection/connection.h"

#include "common/require.h"
#include "k3proto/connection/proxy.h"
#include "k3proto/connection/udp.h"

namespace K3Proto {

std::unique_ptr<Connection> Connection::create(ConnectionObserver& observer,
                                               const ConnectionParams& params, Patience patience) {
    if (params.useProxy) return std::make_unique<ProxyConnection>(observer, params, patience);
    if (params.transport == Transport::Tcp)
        return std::make_unique<TcpConnection>(observer, params, patience);
    KVR_REQUIRE(params.transport == Transport::Udp, "Invalid transport type");
    return std::make_unique<UdpConnection>(observer, params, patience);
}

}  // namespace K3Proto
