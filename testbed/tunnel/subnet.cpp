/*
 * Reads dotted IPv4 addresses into numbers in host byte order and cuts them down to the start of
 * their network.
 */
#include "testbed/tunnel/subnet.h"

#include <arpa/inet.h>

#include <stdexcept>

namespace testbed {

Address addressOf(const std::string& dotted) {
    in_addr address;
    if (inet_pton(AF_INET, dotted.c_str(), &address) != 1)
        throw std::invalid_argument(dotted + " is no IPv4 address");
    return ntohl(address.s_addr);
}

Subnet::Subnet(Address address, int prefix) : first(address), prefix(prefix) {
    if (prefix < 0 || prefix > 32)
        throw std::invalid_argument("no network has a prefix of " + std::to_string(prefix));
    first &= prefix == 0 ? 0 : ~Address{0} << (32 - prefix);
}

}  // namespace testbed
