// The socket under every way to the gateway, and how it gets connected.
#pragma once

#include <cstdint>
#include <optional>

#include "k3proto/connection/connection.h"

namespace K3Proto {

class SocketConnection : public Connection {
public:
    SocketConnection(const SocketConnection&) = delete;
    SocketConnection& operator=(const SocketConnection&) = delete;
    ~SocketConnection() override;

    int createSocket() override;
    bool bind() override { return true; }
    bool connect() override { return connectTo(params_.serverAddress, params_.serverPort); }
    std::size_t writeData(std::span<const std::string> frames) final;
    bool unfinished() const override { return false; }

protected:
    SocketConnection(ConnectionObserver& observer, const ConnectionParams& params,
                     Patience patience, int type)
        : observer_(observer), params_(params), patience_(patience), type_(type) {}

    static constexpr std::size_t batch = 64;
    /// Sends up to so many frames with one call of the system. Answers how many left, or -1.
    virtual long send(std::span<const std::string> frames) = 0;

    using Clock = std::chrono::steady_clock;
    enum class Wait { ready, late, givenUp };

    /// Over TCP to the first of its addresses that accepts, over UDP to any of them.
    bool connectTo(const std::string& host, int port);
    /// For one of poll's events.
    Wait waitFor(short event, Clock::time_point end) const;
    /// Always false.
    bool fail(Error error) const;

    ConnectionObserver& observer_;
    const ConnectionParams params_;
    const Patience patience_;
    int socket_ = -1;

private:
    // They answer what went wrong.
    std::optional<Error> connectTo(std::uint32_t address, int port);
    std::optional<Error> finishConnecting() const;

    const int type_;  // SOCK_STREAM or SOCK_DGRAM
};

}  // namespace K3Proto
