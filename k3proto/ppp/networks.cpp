#include "k3proto/ppp/networks.h"

#include <algorithm>

#include "common/ipaddress.h"
#include "k3proto/ppp/packet.h"

namespace PPP {
namespace {

constexpr std::size_t destination = 16, ipHeader = 20;

}  // namespace

Networks::Networks(const std::list<K3Proto::Route>& routes) {
    for (const auto& [net, prefix] : routes) {
        std::uint32_t address = 0;
        kvr::parseIpAddress(net, address);
        const std::uint32_t host = prefix <= 0 ? ~0u : prefix >= 32 ? 0 : ~0u >> prefix;
        ranges_.push_back({address & ~host, address | host});
    }
}

bool Networks::contains(std::uint32_t address) const {
    return std::ranges::any_of(ranges_, [address](const Range& range) {
        return range.first <= address && address <= range.last;
    });
}

bool Networks::take(std::string_view packet) const {
    const bool ipv4 = !packet.empty() && static_cast<unsigned char>(packet[0]) >> 4 == 4;
    return ipv4 && packet.size() >= ipHeader && contains(number(packet.substr(destination), 4));
}

}  // namespace PPP
