// The tunnel device, which the owner of a session supplies.
#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>

#include "k4proto/connection/ip_config.h"
#include "k4proto/k4proto_errors.h"

class Tunnel {
public:
    virtual ~Tunnel() = default;

    // On the session's thread. False ends the attempt.
    virtual bool open() = 0;
    virtual bool up(const k4proto::IpConfig& config, std::string& error) = 0;

    /// At the end of every attempt.
    virtual void down() = 0;
    virtual void setFd(int descriptor) = 0;
    /// A packet from the gateway, on the connector's thread. Negative ends the attempt.
    virtual int write(const unsigned char* packet, std::size_t length) = 0;
    virtual void socketCreated(int descriptor, const std::string& address) = 0;

    // The session sets them for each attempt; the tunnel calls them from any thread.
    std::function<void(k4proto::Errors, const std::string&)> onError;
    std::function<void(const unsigned char* packet, std::size_t length)> onReadPacket;
};

class TunnelFactory {
public:
    virtual ~TunnelFactory() = default;
    /// One for each attempt, never null.
    virtual std::shared_ptr<Tunnel> create() = 0;
};
