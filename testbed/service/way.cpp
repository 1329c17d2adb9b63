#include "testbed/service/way.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <random>
#include <utility>

#include "common/ipaddress.h"
#include "common/lookup.h"
#include "core/log/log.h"

namespace service {
namespace {

using testbed::Address;

constexpr Address anywhere = 0xc0000201;  // an address of nobody's

/// As which address this machine would speak to another one. 0: it has no way there.
Address sourceTowards(Address there, std::uint16_t port) {
    if (there == 0) return 0;
    const int probe = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{AF_INET, htons(port), {htonl(there)}, {}};
    socklen_t size = sizeof address;
    auto* const generic = reinterpret_cast<sockaddr*>(&address);
    // Over UDP that sends nothing.
    const bool found =
        connect(probe, generic, size) == 0 && getsockname(probe, generic, &size) == 0;
    close(probe);
    return found ? ntohl(address.sin_addr.s_addr) : 0;
}

}  // namespace

const std::set<Address>& Way::lookUp(const std::string& host, std::uint16_t port,
                                     const std::stop_token& stop) {
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now();
    std::set<Address>& known = known_[host];
    const auto found = kvr::lookUp(host, [&] {
        return stop.stop_requested() ||
               (!known.empty() && Clock::now() - start > std::chrono::seconds(1));
    });
    const std::set<Address> answer(found.begin(), found.end());
    if (!answer.empty() && std::exchange(known, answer) != answer)
        for (const Address one : known)  // a wrong one looks like a dead gateway
            if (const std::string text = kvr::dotted(one); text != host)
                kvr::log::info("The address of %s is %s") % host % text;
    there_ = anywhere;
    // Any of them, since nobody knows which are alive.
    std::ranges::sample(known, &there_, 1, std::random_device());
    host_ = found.empty() && !known.empty() ? kvr::dotted(there_) : host;
    port_ = port;
    here_ = sourceTowards(there_, port_);
    return known;
}

bool Way::hasChanged() const {
    const Address now = sourceTowards(there_, port_);
    return now != 0 && now != here_;
}

}  // namespace service
