/*
 * Hands packets from a TUN device to a callback, on a thread that runs from connect() to
 * disconnect(). connect() sets addresses and routes through the Interface, drops what has waited,
 * then starts the thread. disconnect() stops only the thread, so the next connect() finds the old
 * address and networks and removes what is no longer wanted.
 */
#include "testbed/tunnel/device.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <utility>

#include "testbed/gateway/program.h"

namespace testbed {

// The device is opened first, because interface_ looks it up by name.
TunDevice::TunDevice(const std::string& name, std::uint32_t mtu)
    : device_(openTun(name)), wakeUp_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)), interface_(name) {
    interface_.setMtu(mtu);
}

TunDevice::~TunDevice() {
    // The thread must end before the descriptors it uses are closed.
    disconnect();
    close(wakeUp_);
    close(device_);
}

void TunDevice::connect(Address own, const std::set<Subnet>& networks, OnPacket onPacket,
                        OnError onError) {
    disconnect();
    interface_.up();
    // Without any address the device would lose its routes, so the new one comes first.
    const Address old = std::exchange(own_, own);
    interface_.add(own);
    for (const Subnet& network : networks) interface_.add(network);
    for (const Subnet& network : std::exchange(networks_, networks))
        if (!networks.contains(network)) interface_.remove(network);
    if (old != 0 && old != own) interface_.remove(old);

    // What was sent meanwhile is too old.
    unsigned char packet[1];
    while (::read(device_, packet, sizeof packet) >= 0) continue;
    reader_ = std::jthread([this, onPacket = std::move(onPacket), onError = std::move(onError)](
                               const std::stop_token& stop) { read(stop, onPacket, onError); });
}

void TunDevice::disconnect() {
    if (!reader_.joinable()) return;
    reader_.request_stop();
    // Ends a poll that no packet may ever end. The event stays until it is read, so it also works
    // if it comes just before the poll.
    eventfd_write(wakeUp_, 1);
    reader_.join();
    eventfd_t unused;
    // Left set, it would keep the next thread's poll from ever waiting.
    eventfd_read(wakeUp_, &unused);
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

void TunDevice::write(const unsigned char* packet, std::size_t length) const {
    [[maybe_unused]] const auto written = ::write(device_, packet, length);
}

}  // namespace testbed
