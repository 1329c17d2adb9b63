// The way to the gateway: records over TCP, datagrams over UDP, or records through an HTTP proxy.
// Each carries one PPP frame.
#pragma once

#include <chrono>
#include <cstddef>
#include <memory>
#include <span>
#include <string>

#include "k3proto/client.h"

namespace K3Proto {

class ConnectionObserver {
public:
    /// Why createSocket, bind or connect failed, once. An attempt given up has no error.
    virtual void onConnectionError(Error error) = 0;
    /// PPP frames that came together. They live as long as the call, which may change them.
    virtual void onNewData(std::span<const std::span<char>> frames) = 0;
    /// Whether the attempt has been given up: waiting ends soon after.
    virtual bool givenUp() const = 0;

protected:
    ~ConnectionObserver() = default;
};

/// How long the others may take. Tests have less time.
struct Patience {
    std::chrono::milliseconds connect{5000};  // until a TCP connection stands
    std::chrono::milliseconds proxy{10'000};  // for each of a proxy's answers
};

/// Belongs to the thread of its attempt.
class Connection {
public:
    /// TCP, UDP or proxy, as the settings say. A proxy goes over TCP whatever they say of that.
    static std::unique_ptr<Connection> create(ConnectionObserver& observer,
                                              const ConnectionParams& params,
                                              Patience patience = {});
    virtual ~Connection() = default;  // closes the socket

    /// In this order, and no further after a failure. createSocket answers the descriptor or -1.
    virtual int createSocket() = 0;
    virtual bool bind() = 0;
    virtual bool connect() = 0;

    /// Takes what has come, with one call of the system: frames go to the observer. 0 is the end of
    /// a stream, -1 a failure with errno: EAGAIN when nothing has come after all, EPROTO when the
    /// stream is not made of records.
    virtual long readData() = 0;
    /// Sends frames in as few calls of the system as possible. Answers how many left; fewer with
    /// errno EAGAIN or ENOBUFS when the system takes no more now, and with another one on failure.
    /// What remains of a half-sent record goes out first with the next call.
    virtual std::size_t writeData(std::span<const std::string> frames) = 0;
    /// Whether a half-sent record waits for the socket to become writable.
    virtual bool unfinished() const = 0;
};

}  // namespace K3Proto
