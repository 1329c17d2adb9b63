#include "testbed/tunnel/interface.h"

#include <linux/rtnetlink.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cstring>
#include <span>
#include <utility>

#include "testbed/gateway/program.h"

namespace testbed {

/// A message to the kernel: a header, what it is about, and attributes of 4 bytes.
class Interface::Request {
public:
    Request(std::uint16_t type, const auto& subject) {
        append(nlmsghdr{0, type, NLM_F_REQUEST | NLM_F_ACK | NLM_F_CREATE, 0, 0});
        append(subject);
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
        static_assert(sizeof part % NLMSG_ALIGNTO == 0);
        std::memcpy(&bytes_[size_], &part, sizeof part);
        size_ += sizeof part;
    }

    std::array<char, 64> bytes_{};
    std::uint32_t size_ = 0;
};

namespace {

ifinfomsg linkOf(int device, std::uint32_t newFlags) {
    return {AF_UNSPEC, 0, 0, device, newFlags, newFlags};
}

ifaddrmsg addressOf(int device) {
    return {AF_INET, 32, 0, RT_SCOPE_UNIVERSE, static_cast<std::uint32_t>(device)};
}

rtmsg messageOf(const Subnet& route) {
    return {AF_INET,
            static_cast<unsigned char>(route.prefix),
            0,
            0,
            RT_TABLE_MAIN,
            RTPROT_STATIC,
            RT_SCOPE_LINK,
            RTN_UNICAST,
            0};
}

}  // namespace

Interface::Interface(const std::string& name)
    : index_(static_cast<int>(if_nametoindex(name.c_str()))),
      socket_(checked(socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_ROUTE), "netlink")) {}

Interface::~Interface() {
    close(socket_);
}

int Interface::ask(Request&& request) const {
    const auto bytes = request.bytes();
    checked(send(socket_, bytes.data(), bytes.size(), 0), "netlink");
    struct {
        nlmsghdr header;
        nlmsgerr result;
    } answer{};
    checked(recv(socket_, &answer, sizeof answer, 0), "netlink");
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
             .with(RTA_DST, htonl(route.first))
             .with(RTA_OIF, static_cast<std::uint32_t>(index_)),
         EEXIST, "route");
}

void Interface::remove(const Subnet& route) {
    must(Request(RTM_DELROUTE, messageOf(route))
             .with(RTA_DST, htonl(route.first))
             .with(RTA_OIF, static_cast<std::uint32_t>(index_)),
         ESRCH, "route");
}

}  // namespace testbed
