#include "testbed/k4client/tunnel.h"

#include <bit>
#include <cstdio>
#include <exception>
#include <vector>

namespace k4client {

bool DeviceTunnel::open() try {
    device_ = std::make_unique<testbed::TunDevice>(name_);
    return true;
} catch (const std::exception& error) {
    std::printf("no device: %s\n", error.what());
    return false;
}

bool DeviceTunnel::up(const k4proto::IpConfig& config, std::string& error) try {
    std::vector<testbed::Network> routed;
    for (const auto& route : config.tunnelNets()) routed.push_back({route.ip, route.mask});
    device_->up(
        {config.clientAddress(), std::countl_one(config.mask())}, routed, onReadPacket,
        [this](const std::string& text) { onError(k4proto::Errors::InternalFatalError, text); });
    up_ = device_.get();
    std::printf("device %s is up\n", name_.c_str());
    return true;
} catch (const std::exception& failure) {
    error = failure.what();
    std::printf("device %s stays down: %s\n", name_.c_str(), error.c_str());
    return false;
}

void DeviceTunnel::down() {
    up_ = nullptr;
    device_.reset();
}

int DeviceTunnel::write(const unsigned char* packet, std::size_t length) {
    if (testbed::TunDevice* const device = up_) device->write(packet, length);
    return 0;
}

}  // namespace k4client
