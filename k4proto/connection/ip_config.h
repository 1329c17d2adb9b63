// The network configuration that a gateway sends, and which packets may go to it.
#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <string>

#include "common/api.h"

namespace k4proto {

struct Route {
    std::string ip;
    std::int32_t mask;  // length of the prefix
};

/// Copies share the lock and the ranges that packets are checked against.
class KVR_API IpConfig {
public:
    IpConfig();

    // Read them while no configuration arrives: inside onConnected, or with the tunnel up.
    const std::string& clientAddress() const;
    const std::string& serverAddress() const;
    std::uint32_t mask() const;
    const std::list<std::string>& dnsServers() const;
    const std::list<Route>& tunnelNets() const;
    const std::list<Route>& trustNets() const;
    /// Packets to anywhere but tunnelNets are to be blocked.
    bool onlyProtectNet() const;
    std::list<std::string> allowedDomains() const;
    void setAllowedDomains(std::list<std::string> domains);

    static bool validateDns(const std::string& server);
    /// False leaves the configuration partly filled.
    bool fromJsonString(const std::string& text);
    /// Whether a packet from the tunnel may go to the gateway.
    bool validateIpPacket(const char* packet, std::size_t length) const;

private:
    struct details;
    std::shared_ptr<details> details_;
    std::string clientAddress_, serverAddress_;
    std::uint32_t mask_ = 0xFFFFFFFF;
    std::list<std::string> dnsServers_;
    std::list<Route> tunnelNets_, trustNets_;
    bool onlyProtectNet_ = false;
    std::list<std::string> allowedDomains_;
};

}  // namespace k4proto
