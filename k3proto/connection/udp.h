#pragma once

#include <sys/socket.h>

#include <memory>

#include "k3proto/connection/socket.h"

namespace K3Proto {

class UdpConnection : public SocketConnection {
public:
    UdpConnection(ConnectionObserver& observer, const ConnectionParams& params, Patience patience);

    bool bind() override;
    long readData() override;

private:
    long send(std::span<const std::string> frames) override;
    /// How many frames at the front leave as one message: those of one size.
    std::size_t neighbours(std::span<const std::string> frames) const;

    static constexpr std::size_t longest = 1 << 16, most = 16;  // for one call of the system

    // Only the pages that datagrams reach take memory.
    const std::unique_ptr<char[]> buffer_ = std::make_unique_for_overwrite<char[]>(most * longest);
    bool joins_ = true;  // until the system refuses such a message
};

}  // namespace K3Proto
