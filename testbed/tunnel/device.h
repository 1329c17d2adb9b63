// A TUN device: what programs send into it goes to a tunnel, and what the tunnel brings goes to
// them.
//
// It outlives connections. While none stands, its routes stay, and packets for the networks behind
// them are lost: on any other way, strangers could read them.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <thread>

#include "testbed/tunnel/interface.h"

namespace testbed {

class TunDevice {
public:
    using OnPacket = std::function<void(const unsigned char* packet, std::size_t length)>;
    using OnError = std::function<void(const std::string& text)>;

    /// Makes the device. What fails throws, here and below. The kernel's 1500 bytes remain the MTU
    /// if it refuses the other.
    explicit TunDevice(const std::string& name, std::uint32_t mtu = 1500);
    TunDevice(const TunDevice&) = delete;
    TunDevice& operator=(const TunDevice&) = delete;
    /// Removes it, and its routes with it.
    ~TunDevice();

    // One call at a time.

    /// A connection stands: gives the device its address and leads its networks here, in place of
    /// those of the connection before. From now on packets come, on a thread of the device's own;
    /// an error is the last that it tells.
    void connect(Address own, const std::set<Subnet>& networks, OnPacket onPacket, OnError onError);
    /// No packets come when this returns.
    void disconnect();
    /// The gateway that is wanted now has to be reached on another way, whatever networks it wants
    /// in the tunnel. All else on these hosts stays behind the device: a strange name server may
    /// have chosen them.
    void leaveOut(const std::set<Address>& gateways, std::uint16_t port) {
        interface_.leaveOut(gateways, port);
    }

    /// On any thread. A packet that the kernel refuses is lost.
    void write(const unsigned char* packet, std::size_t length) const;

private:
    void read(const std::stop_token& stop, const OnPacket& onPacket, const OnError& onError) const;

    const int device_, wakeUp_;
    Interface interface_;
    Address own_ = 0;
    std::set<Subnet> networks_;
    std::jthread reader_;
};

}  // namespace testbed
