// A TUN device: what programs send into it goes to a tunnel, and what the tunnel brings goes to
// them. Its MTU is the kernel's 1500 bytes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <thread>
#include <vector>

namespace testbed {

struct Network {
    std::string address;  // dotted
    int prefix;           // bits of the address that all have in common
};

class TunDevice {
public:
    using OnPacket = std::function<void(const unsigned char* packet, std::size_t length)>;
    using OnError = std::function<void(const std::string& text)>;

    /// Makes the device. What fails throws, here and below.
    explicit TunDevice(const std::string& name);
    TunDevice(const TunDevice&) = delete;
    TunDevice& operator=(const TunDevice&) = delete;
    /// Removes it, and its routes with it.
    ~TunDevice();

    /// Gives it an address and leads the networks through it. From now on packets come, on a thread
    /// of the device's own; an error is the last that it tells.
    void up(const Network& own, const std::vector<Network>& routed, OnPacket onPacket,
            OnError onError);
    /// On any thread. A packet that the kernel refuses is lost.
    void write(const unsigned char* packet, std::size_t length);

private:
    void read(const std::stop_token& stop, const OnPacket& onPacket, const OnError& onError) const;

    const std::string name_;
    const int device_, wakeUp_;
    std::jthread reader_;
};

}  // namespace testbed
