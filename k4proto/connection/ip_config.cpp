/*
 * Reads the gateway's network configuration from JSON and decides which packets from the tunnel
 * may go out. Parsing turns each tunnel route into an address range, and the packet check compares
 * destinations with those ranges. Both hold the same lock, since packets may be checked on another
 * thread. Copies share that lock and the ranges but have their own addresses, lists and flags.
 */
#include "k4proto/connection/ip_config.h"

#include <arpa/inet.h>

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "common/ipaddress.h"
#include "common/json.h"
#include "k4proto/keys/platform.h"
#include "k4proto/log.h"

namespace k4proto {
namespace {

using nlohmann::json;

// Both ends belong to the range and are in host byte order, so plain comparison works.
struct Range {
    std::uint32_t first, last;
};

/// Masks come signed or unsigned, so the low 32 bits count.
std::uint32_t number(const json& value) {
    if (value.is_boolean()) return value.get<bool>();
    // -1 and 4294967295 both become 0xFFFFFFFF. A value that is not a number throws, which
    // fromJsonString catches.
    return static_cast<std::uint32_t>(value.get<std::int64_t>());
}

Range rangeOf(const Route& route) {
    in_addr address{};  // stays 0.0.0.0 when the text is no address
    inet_pton(AF_INET, route.ip.c_str(), &address);
    const auto length = static_cast<std::uint32_t>(route.mask);
    const std::uint32_t mask = length == 0 ? 0 : ~0U << (-length & 31);
    const std::uint32_t ip = ntohl(address.s_addr);
    return {ip & mask, ip | ~mask};
}

template <typename Add>
void readRoutes(const json& document, const char* name, Add add) {
    const auto routes = document.find(name);
    // Without the key the list just stays empty, but an entry that lacks ip or mask throws.
    if (routes == document.end()) return;
    for (const json& route : *routes)
        add(Route{route.at("ip").get<std::string>(),
                  static_cast<std::int32_t>(number(route.at("mask")))});
}

}  // namespace

struct IpConfig::details {
    std::mutex mutex;
    std::vector<Range> protectedRanges;
};

IpConfig::IpConfig() : details_(std::make_shared<details>()) {}

const std::string& IpConfig::clientAddress() const {
    return clientAddress_;
}
const std::string& IpConfig::serverAddress() const {
    return serverAddress_;
}
const std::list<std::string>& IpConfig::dnsServers() const {
    return dnsServers_;
}
const std::list<Route>& IpConfig::tunnelNets() const {
    return tunnelNets_;
}
const std::list<Route>& IpConfig::trustNets() const {
    return trustNets_;
}

std::uint32_t IpConfig::mask() const {
    const std::lock_guard lock(details_->mutex);
    return mask_;
}
bool IpConfig::onlyProtectNet() const {
    const std::lock_guard lock(details_->mutex);
    return onlyProtectNet_;
}

std::list<std::string> IpConfig::allowedDomains() const {
    return allowedDomains_;
}
void IpConfig::setAllowedDomains(std::list<std::string> domains) {
    allowedDomains_ = std::move(domains);
}

bool IpConfig::validateDns(const std::string& server) {
    return server.find("0.0.0.0") == std::string::npos;
}

bool IpConfig::fromJsonString(const std::string& text) {
    const std::lock_guard lock(details_->mutex);
    // The lists are appended to below, so without clearing them the routes of an earlier
    // connection would stay in force.
    dnsServers_.clear();
    tunnelNets_.clear();
    trustNets_.clear();
    details_->protectedRanges.clear();
    try {
        const json document = kvr::parseJson(text);
        mask_ = number(document.at("mask"));
        clientAddress_ = document.at("clientAddress").get<std::string>();
        serverAddress_ = document.at("serverAddress").get<std::string>();
        for (const char* name : {"primaryDns", "secondaryDns", "thirdDns"}) {
            auto server = document.at(name).get<std::string>();
            if (validateDns(server)) dnsServers_.push_back(std::move(server));
        }
        onlyProtectNet_ = document.at("blockUnprotectedConnections").get<bool>();
        readRoutes(document, "routes", [&](Route route) {
            // The range has to be computed before the next line moves the route away.
            details_->protectedRanges.push_back(rangeOf(route));
            tunnelNets_.push_back(std::move(route));
        });
        // Trusted networks get no range, so they don't widen what validateIpPacket lets through.
        readRoutes(document, "trustedNetworks",
                   [&](Route route) { trustNets_.push_back(std::move(route)); });
        return true;
    } catch (const std::exception& error) {
        log::error("IpConfig::fromJsonString {}", error.what());
        return false;
    }
}

bool IpConfig::validateIpPacket(const char* packet, std::size_t length) const {
    std::uint32_t destination = 0;
    if (!platform::isIpPacketValidPlatform(packet, length, &destination)) {
        log::error("IpConfig::isIpPacketValid error");
        return false;
    }
    // The lambda limits the lock to the comparison, so logging happens without it.
    const auto allowed = [&] {
        const std::lock_guard lock(details_->mutex);
        return !onlyProtectNet_ ||
               std::ranges::any_of(details_->protectedRanges, [&](const Range& range) {
                   return range.first <= destination && destination <= range.last;
               });
    };
    if (allowed()) return true;
    log::error("IpConfig::isIpPacketValid drop {} ", kvr::dotted(destination));
    return false;
}

}  // namespace k4proto
