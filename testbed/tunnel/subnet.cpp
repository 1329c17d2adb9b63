#include "testbed/tunnel/subnet.h"

#include <arpa/inet.h>

#include <algorithm>
#include <stdexcept>

namespace testbed {
namespace {

Address maskOf(int prefix) {
    return prefix == 0 ? 0 : ~Address{0} << (32 - prefix);
}

void add(const Subnet& network, const std::set<Address>& hosts, std::set<Subnet>& to) {
    const auto inside = [&](Address host) { return network.holds(host); };
    if (std::ranges::none_of(hosts, inside)) {
        to.insert(network);
    } else if (network.prefix < 32) {
        const int half = network.prefix + 1;
        add({network.first, half}, hosts, to);
        add({network.first | Address{1} << (32 - half), half}, hosts, to);
    }
}

}  // namespace

Address addressOf(const std::string& dotted) {
    in_addr address;
    if (inet_pton(AF_INET, dotted.c_str(), &address) != 1)
        throw std::invalid_argument(dotted + " is no IPv4 address");
    return ntohl(address.s_addr);
}

Subnet::Subnet(Address address, int prefix) : first(address), prefix(prefix) {
    if (prefix < 0 || prefix > 32)
        throw std::invalid_argument("no network has a prefix of " + std::to_string(prefix));
    first &= maskOf(prefix);
}

bool Subnet::holds(Address host) const {
    return (host & maskOf(prefix)) == first;
}

std::set<Subnet> without(const std::set<Address>& hosts, const std::set<Subnet>& networks) {
    std::set<Subnet> rest;
    for (const Subnet& network : networks) add(network, hosts, rest);
    return rest;
}

}  // namespace testbed
