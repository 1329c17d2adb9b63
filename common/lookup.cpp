#include "common/lookup.h"

#include <netdb.h>
#include <netinet/in.h>

#include "common/unlessgivenup.h"

namespace kvr {
namespace {

using Addresses = std::vector<std::uint32_t>;

Addresses ask(const std::string& host) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0) return {};
    Addresses addresses;
    for (const addrinfo* one = found; one; one = one->ai_next)
        addresses.push_back(ntohl(reinterpret_cast<sockaddr_in*>(one->ai_addr)->sin_addr.s_addr));
    freeaddrinfo(found);
    return addresses;
}

}  // namespace

Addresses lookUp(const std::string& host, const std::function<bool()>& givenUp) {
    return unlessGivenUp([host] { return ask(host); }, givenUp).value_or(Addresses());
}

}  // namespace kvr
