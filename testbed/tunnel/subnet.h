// IPv4 networks as routes name them.
#pragma once

#include <compare>
#include <cstdint>
#include <set>
#include <string>

namespace testbed {

/// The first octet of an address stands in the highest byte.
using Address = std::uint32_t;

/// Throws when the text is no address.
Address addressOf(const std::string& dotted);

struct Subnet {
    /// The address may be any of the network's.
    Subnet(Address address, int prefix);
    Subnet(const std::string& dotted, int prefix) : Subnet(addressOf(dotted), prefix) {}

    auto operator<=>(const Subnet&) const = default;

    Address first;
    int prefix;  // bits that all its addresses have in common
};

}  // namespace testbed
