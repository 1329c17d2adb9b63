#include "testbed/k4client/tunnel.h"

#include <bit>
#include <cstdio>
#include <exception>
#include <set>

namespace k4client {

bool DeviceTunnel::up(const k4proto::IpConfig& config, std::string& error) try {
    const testbed::Address own = testbed::addressOf(config.clientAddress());
    std::set<testbed::Subnet> networks{{own, std::countl_one(config.mask())}};
    for (const auto& route : config.tunnelNets()) networks.emplace(route.ip, route.mask);
    device_.connect(own, networks, onReadPacket, [this](const std::string& text) {
        onError(k4proto::Errors::InternalFatalError, text);
    });
    std::puts("the device is up");
    return true;
} catch (const std::exception& failure) {
    error = failure.what();
    std::printf("the device stays down: %s\n", error.c_str());
    return false;
}

}  // namespace k4client
