#pragma once

#include "common/proxy/tunnel.h"
#include "k3proto/connection/tcp.h"

namespace K3Proto {

/// Records through a tunnel that an HTTP proxy opens.
class ProxyConnection final : public TcpConnection {
public:
    ProxyConnection(ConnectionObserver& observer, const ConnectionParams& params,
                    Patience patience);

    bool connect() override;

private:
    bool openTunnel();
    /// `unfinished`: there is none, and the observer knows why.
    kvr::ProxyTunnel::Progress readAnswer(kvr::ProxyTunnel& tunnel);
};

}  // namespace K3Proto
