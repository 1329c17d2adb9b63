#include "testbed/tunnel/device.h"

#include <arpa/inet.h>
#include <net/if.h>
#include <net/route.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>
#include <stdexcept>
#include <utility>

#include "testbed/gateway/program.h"

namespace testbed {
namespace {

sockaddr ipv4(in_addr_t address) {
    const sockaddr_in from{AF_INET, 0, {address}, {}};
    sockaddr to;
    std::memcpy(&to, &from, sizeof to);
    return to;
}

in_addr_t addressOf(const Network& network) {
    in_addr address;
    if (!inet_aton(network.address.c_str(), &address))
        throw std::invalid_argument(network.address + " is no IPv4 address");
    return address.s_addr;
}

in_addr_t maskOf(const Network& network) {
    return network.prefix == 0 ? 0 : htonl(~0U << (32 - network.prefix));
}

/// The kernel's settings of one device.
class Settings {
public:
    explicit Settings(std::string device) : device_(std::move(device)) {}
    ~Settings() { close(socket_); }

    void address(const Network& own) {
        ifreq request = named();
        request.ifr_addr = ipv4(addressOf(own));
        set(SIOCSIFADDR, &request, "address");
        request.ifr_netmask = ipv4(maskOf(own));
        set(SIOCSIFNETMASK, &request, "mask");
    }
    void up() {
        ifreq request = named();
        request.ifr_flags = IFF_UP | IFF_RUNNING;
        set(SIOCSIFFLAGS, &request, "device");
    }
    void route(const Network& to) {
        rtentry route{};
        route.rt_dst = ipv4(addressOf(to) & maskOf(to));
        route.rt_genmask = ipv4(maskOf(to));
        route.rt_flags = RTF_UP;
        route.rt_dev = device_.data();
        set(SIOCADDRT, &route, "route");
    }

private:
    ifreq named() const {
        ifreq request{};
        device_.copy(request.ifr_name, IFNAMSIZ - 1);
        return request;
    }
    void set(unsigned long what, void* request, const char* name) {
        checked(ioctl(socket_, what, request), name);
    }

    std::string device_;
    const int socket_ = checked(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0), "socket");
};

}  // namespace

TunDevice::TunDevice(const std::string& name)
    : name_(name), device_(openTun(name)), wakeUp_(eventfd(0, EFD_CLOEXEC)) {}

TunDevice::~TunDevice() {
    reader_.request_stop();
    eventfd_write(wakeUp_, 1);
    if (reader_.joinable()) reader_.join();
    close(wakeUp_);
    close(device_);
}

void TunDevice::up(const Network& own, const std::vector<Network>& routed, OnPacket onPacket,
                   OnError onError) {
    Settings settings(name_);
    settings.address(own);
    settings.up();
    for (const auto& network : routed) settings.route(network);
    reader_ = std::jthread([this, onPacket = std::move(onPacket), onError = std::move(onError)](
                               const std::stop_token& stop) { read(stop, onPacket, onError); });
}

void TunDevice::read(const std::stop_token& stop, const OnPacket& onPacket,
                     const OnError& onError) const {
    unsigned char packet[65536];
    pollfd polled[] = {{device_, POLLIN, 0}, {wakeUp_, POLLIN, 0}};
    while (!stop.stop_requested()) {
        const auto length = ::read(device_, packet, sizeof packet);
        if (length >= 0) {
            onPacket(packet, static_cast<std::size_t>(length));
        } else if (errno == EAGAIN) {
            poll(polled, 2, -1);
        } else {
            return onError(std::strerror(errno));
        }
    }
}

void TunDevice::write(const unsigned char* packet, std::size_t length) {
    [[maybe_unused]] const auto written = ::write(device_, packet, length);
}

}  // namespace testbed
