// The way to the gateway: records over TCP, datagrams over UDP, or records through an HTTP proxy.
// Each carries one PPP frame.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "k3proto/client.h"

namespace K3Proto {

class ConnectionObserver {
public:
    /// Why createSocket, bind or connect failed.
    virtual void onConnectionError(Error error) = 0;
    /// One PPP frame, which lives as long as the call.
    virtual void onNewData(const char* data, std::size_t length) = 0;
    /// Whether the attempt has been given up: waiting ends soon after.
    virtual bool givenUp() const = 0;

protected:
    ~ConnectionObserver() = default;
};

/// Belongs to the thread of its attempt.
class Connection {
public:
    /// TCP, UDP or proxy, as the settings say. A proxy goes over TCP whatever they say of that.
    static std::unique_ptr<Connection> create(ConnectionObserver& observer,
                                              const ConnectionParams& params);
    virtual ~Connection() = default;  // closes the socket

    /// In this order, and no further after a failure. createSocket answers the descriptor or -1.
    virtual int createSocket() = 0;
    virtual bool bind() = 0;
    virtual bool connect() = 0;

    /// What one call of the system yields: frames go to the observer. 0 is the end of a stream, -1
    /// a failure with errno.
    virtual long readData() = 0;
    /// Sends frames in as few calls of the system as possible. Answers how many left; fewer with
    /// errno EAGAIN or ENOBUFS when the system takes no more now, and with another one on failure.
    /// What remains of a half-sent record goes out first with the next call.
    virtual std::size_t writeData(std::span<const std::string> frames) = 0;
    /// Whether a half-sent record waits for the socket to become writable.
    virtual bool unfinished() const = 0;
};

}  // namespace K3Proto
