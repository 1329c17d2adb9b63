#pragma once

#include <string>

#include "k3proto/connection/records.h"
#include "k3proto/connection/socket.h"

namespace K3Proto {

class TcpConnection : public SocketConnection {
public:
    TcpConnection(ConnectionObserver& observer, const ConnectionParams& params, Patience patience);

    int createSocket() override;
    long readData() override;
    bool unfinished() const override { return !rest_.empty(); }

private:
    long send(std::span<const std::string> frames) override;

    RecordReader records_;
    std::string rest_;  // of the record that was sent in part
};

}  // namespace K3Proto
