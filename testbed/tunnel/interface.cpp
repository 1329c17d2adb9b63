/*
 * Talks to the kernel over a netlink socket to set a device's MTU, state, addresses and routes,
 * and the rules that send packets to its routing table. A Request gathers one message, ask() sends
 * it and waits for the answer, and must() turns an error into an exception. Routes go into a table
 * of the device's own, which has no effect until up() adds the rules. The destructor takes the
 * rules back.
 */
#include "testbed/tunnel/interface.h"

#include <linux/fib_rules.h>
#include <linux/rtnetlink.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>
#include <span>
#include <utility>

#include "testbed/gateway/program.h"

namespace testbed {
namespace {

/// The rules by which packets find their way, in this order and before the machine's own.
enum Rule : std::uint32_t {
    // The values are priorities, and the kernel asks the lowest first.
    ToGateways = 100,  // past the device
    ToNetworks,        // through it, but for a route to everywhere
    ToNeighbours,      // in the networks that the machine has joined
    ToEverywhere,      // through the device, if it has such a route
};

}  // namespace

/// A message to the kernel: a header, what it is about, and attributes of 4 bytes.
class Interface::Request {
public:
    Request(std::uint16_t type, const auto& subject) {
        // The kernel would keep the same rule twice.
        const std::uint16_t once = type == RTM_NEWRULE ? NLM_F_EXCL : 0;
        const std::uint16_t flags = NLM_F_REQUEST | NLM_F_ACK | NLM_F_CREATE | once;
        // The length is still 0 here; bytes() fills it in once all attributes are there.
        append(nlmsghdr{0, type, flags, 0, 0});
        append(subject);
    }
    /// Packets of this kind look for their way in this table.
    static Request rule(std::uint16_t type, Rule rule, std::uint32_t table) {
        // Only rules for gateways name a destination, and a whole address at that. The others
        // match any.
        const std::uint8_t prefix = rule == ToGateways ? 32 : 0;
        return Request(type, fib_rule_hdr{AF_INET, prefix, 0, 0, 0, 0, 0, FR_ACT_TO_TBL, 0})
            .with(FRA_PRIORITY, rule)
            .with(FRA_TABLE, table);
    }
    /// Those to this port of a host go past the device.
    static Request past(std::uint16_t type, Address host, std::uint32_t port) {
        // The range holds its first and last port in two halves of 16 bits. Both are the same:
        // 4433, or 0x1151, gives 0x11511151.
        return rule(type, ToGateways, RT_TABLE_MAIN)
            .with(FRA_DST, htonl(host))
            .with(FRA_DPORT_RANGE, port << 16 | port);
    }
    Request&& with(std::uint16_t attribute, std::uint32_t value) && {
        append(rtattr{RTA_LENGTH(sizeof value), attribute});
        append(value);
        return std::move(*this);
    }
    std::span<const char> bytes() {
        std::memcpy(bytes_.data(), &size_, sizeof size_);  // the header begins with it
        return {bytes_.data(), size_};
    }

private:
    void append(const auto& part) {
        // Parts follow each other without padding, so each has to keep the next one aligned.
        static_assert(sizeof part % NLMSG_ALIGNTO == 0);
        std::memcpy(&bytes_[size_], &part, sizeof part);
        size_ += sizeof part;
    }

    // The longest message is that of past(): 16 bytes of header, 12 of rule and 4 attributes of 8
    // make 60. append() checks no bound, so longer messages need more room here.
    std::array<char, 96> bytes_{};
    std::uint32_t size_ = 0;
};

namespace {

// The flags stand twice, as values and as the mask of what changes. With 0 the device's state
// stays as it is.
ifinfomsg linkOf(int device, std::uint32_t newFlags) {
    return {AF_UNSPEC, 0, 0, device, newFlags, newFlags};
}

// With a prefix of 32 the kernel adds no network route by itself; routes come from add() alone.
ifaddrmsg addressOf(int device) {
    return {AF_INET, 32, 0, RT_SCOPE_UNIVERSE, static_cast<std::uint32_t>(device)};
}

// The table's number does not fit into the one byte here, so it goes into an attribute of its own.
rtmsg messageOf(const Subnet& route) {
    return {AF_INET,
            static_cast<unsigned char>(route.prefix),
            0,
            0,
            RT_TABLE_UNSPEC,
            RTPROT_STATIC,
            RT_SCOPE_LINK,
            RTN_UNICAST,
            0};
}

}  // namespace

// The index makes the table's number the device's own: index 7 gives 1'000'007.
Interface::Interface(const std::string& name)
    : index_(static_cast<int>(if_nametoindex(name.c_str()))),
      socket_(checked(socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_ROUTE), "netlink")),
      table_(1'000'000 + static_cast<std::uint32_t>(index_)) {}

Interface::~Interface() {
    leaveOut({}, 0);
    for (Request& rule : rules(RTM_DELRULE)) ask(std::move(rule));
    close(socket_);
}

int Interface::ask(Request&& request) const {
    const auto bytes = request.bytes();
    if (send(socket_, bytes.data(), bytes.size(), 0) < 0) return errno;
    struct {
        nlmsghdr header;
        nlmsgerr result;
    } answer{};
    if (recv(socket_, &answer, sizeof answer, 0) < 0) return errno;
    // The kernel answers success too, with 0, since every request asks for it. Errors come
    // negated: -17 becomes 17, EEXIST.
    return -answer.result.error;
}

void Interface::must(Request&& request, int pardoned, const char* what) const {
    const int error = ask(std::move(request));
    if (error != 0 && error != pardoned)
        throw std::system_error(error, std::generic_category(), what);
}

bool Interface::setMtu(std::uint32_t bytes) {
    return ask(Request(RTM_NEWLINK, linkOf(index_, 0)).with(IFLA_MTU, bytes)) == 0;
}

void Interface::up() {
    must({RTM_NEWLINK, linkOf(index_, IFF_UP)}, 0, "device");
    // Each connection calls this again, so the rules may be there already.
    for (Request& rule : rules(RTM_NEWRULE)) must(std::move(rule), EEXIST, "rule");
}

std::array<Interface::Request, 3> Interface::rules(std::uint16_t type) const {
    return {Request::rule(type, ToNetworks, table_).with(FRA_SUPPRESS_PREFIXLEN, 0),
            Request::rule(type, ToNeighbours, RT_TABLE_MAIN).with(FRA_SUPPRESS_PREFIXLEN, 0),
            Request::rule(type, ToEverywhere, table_)};
}

void Interface::add(Address own) {
    must(Request(RTM_NEWADDR, addressOf(index_)).with(IFA_LOCAL, htonl(own)), EEXIST, "address");
}

void Interface::remove(Address own) {
    must(Request(RTM_DELADDR, addressOf(index_)).with(IFA_LOCAL, htonl(own)), EADDRNOTAVAIL,
         "address");
}

void Interface::add(const Subnet& route) {
    must(Request(RTM_NEWROUTE, messageOf(route))
             .with(RTA_TABLE, table_)
             .with(RTA_DST, htonl(route.first))
             .with(RTA_OIF, static_cast<std::uint32_t>(index_)),
         EEXIST, "route");
}

void Interface::remove(const Subnet& route) {
    must(Request(RTM_DELROUTE, messageOf(route))
             .with(RTA_TABLE, table_)
             .with(RTA_DST, htonl(route.first))
             .with(RTA_OIF, static_cast<std::uint32_t>(index_)),
         ESRCH, "route");
}

void Interface::leaveOut(const std::set<Address>& hosts, std::uint16_t port) {
    // The old rules go first, while port_ still tells their port. Errors are ignored, as a rule
    // may be gone.
    for (const Address host : leftOut_) ask(Request::past(RTM_DELRULE, host, port_));
    // Noted before the rules are made: if one of them fails, the next call or the destructor still
    // removes the others.
    leftOut_ = hosts;
    port_ = port;
    for (const Address host : hosts) must(Request::past(RTM_NEWRULE, host, port), EEXIST, "rule");
}

}  // namespace testbed
