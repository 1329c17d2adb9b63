#include "testbed/service/wish.h"

#include <algorithm>

namespace service {
namespace {

KvrPasswd secret(std::span<const unsigned char> bytes) {
    KvrPasswd result;
    if (!result.assign(bytes.data(), bytes.size())) throw std::length_error("a secret is too long");
    return result;
}

}  // namespace

Wish::Wish(Reader content) {
    const auto length = [&] { return content.number<std::uint64_t>(); };
    const auto ofUser = length(), ofProfile = length();
    user = content.text(ofUser);
    profile = content.text(ofProfile);
    const auto ofPassword = length(), ofPin = length();
    password = secret(content.take(ofPassword));
    pin = secret(content.take(ofPin));
    address = content.number<std::int32_t>();
    storePassword = content.number<std::uint8_t>() != 0;
    storePin = content.number<std::uint8_t>() != 0;
}

std::vector<ConnectionConfigStruct> addressesOf(const _Account& profile, std::int32_t wanted) {
    std::vector<ConnectionConfigStruct> all(profile.connections.begin(), profile.connections.end());
    for (auto& address : all)
        if (address.proxy.address.empty()) address.proxy = profile.connection.proxy;
    // Profiles for the older gateways have an address of their own. The list may lack it, and
    // begins with it then on the screens, where the wanted one is counted.
    ConnectionConfigStruct own = profile.connection;
    if (!own.address.empty() &&
        !std::ranges::count(all, own.address, &ConnectionConfigStruct::address)) {
        own.tcpPort = own.udpPort = own.params.serverPort;
        all.insert(all.begin(), own);
    }
    if (wanted >= 0 && static_cast<std::size_t>(wanted) < all.size())
        return {all[static_cast<std::size_t>(wanted)]};
    return all;
}

}  // namespace service
