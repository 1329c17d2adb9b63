// The tunnel device as sessions with K4 gateways know it.
#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "k4proto/tunnel.h"
#include "testbed/tunnel/device.h"

namespace k4client {

class DeviceTunnel : public Tunnel {
public:
    explicit DeviceTunnel(std::string device) : name_(std::move(device)) {}

    bool open() override;
    bool up(const k4proto::IpConfig& config, std::string& error) override;
    void down() override;
    void setFd(int) override {}
    /// What comes before the device is up is lost.
    int write(const unsigned char* packet, std::size_t length) override;
    void socketCreated(int, const std::string&) override {}

private:
    const std::string name_;
    std::unique_ptr<testbed::TunDevice> device_;
    std::atomic<testbed::TunDevice*> up_ = nullptr;  // packets come on another thread
};

class DeviceTunnels final : public TunnelFactory {
public:
    explicit DeviceTunnels(std::string device) : device_(std::move(device)) {}
    std::shared_ptr<Tunnel> create() override { return std::make_shared<DeviceTunnel>(device_); }

private:
    const std::string device_;
};

}  // namespace k4client
