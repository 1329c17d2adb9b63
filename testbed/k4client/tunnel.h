// The tunnel device as sessions with K4 gateways know it.
#pragma once

#include <memory>
#include <string>

#include "k4proto/tunnel.h"
#include "testbed/tunnel/device.h"

namespace k4client {

/// Of one attempt. The device, which all of them share, outlives it.
class DeviceTunnel : public Tunnel {
public:
    explicit DeviceTunnel(testbed::TunDevice& device) : device_(device) {}

    bool open() override { return true; }
    bool up(const k4proto::IpConfig& config, std::string& error) override;
    void down() override { device_.disconnect(); }
    void setFd(int) override {}
    int write(const unsigned char* packet, std::size_t length) override {
        device_.write(packet, length);
        return 0;
    }
    void socketCreated(int, const std::string&) override {}

private:
    testbed::TunDevice& device_;
};

class DeviceTunnels final : public TunnelFactory {
public:
    explicit DeviceTunnels(const std::string& device) : device_(device) {}
    std::shared_ptr<Tunnel> create() override { return std::make_shared<DeviceTunnel>(device_); }

private:
    testbed::TunDevice device_;
};

}  // namespace k4client
