// Networks of the test's own, in which it may make devices and addresses. Needs root.
#pragma once

#include <fcntl.h>
#include <sched.h>
#include <unistd.h>

#include <fstream>
#include <future>
#include <string>

#include "testbed/certificates/openssl.h"
#include "testbed/gateway/program.h"

namespace testbed {

/// Moves this thread, and whatever it starts from now on, into a new network that has nothing but
/// the loopback device.
inline void enterNewNetwork() {
    checked(unshare(CLONE_NEWNET), "the right to have a network of its own");
    // The kernel's own packets would upset the counters.
    std::ofstream("/proc/sys/net/ipv6/conf/default/disable_ipv6") << 1;
    run("ip link set lo up");
}

class Network {
public:
    Network() {
        const auto make = [this] {
            enterNewNetwork();
            network_ = checked(open("/proc/thread-self/ns/net", O_RDONLY | O_CLOEXEC), "network");
        };
        std::async(std::launch::async, make).get();
    }
    Network(const Network&) = delete;
    Network& operator=(const Network&) = delete;
    ~Network() { close(network_); }

    /// Calls a function in this network. Sockets that it makes stay there.
    auto inside(const auto& function) const {
        const auto enterAndCall = [&] {
            checked(setns(network_, CLONE_NEWNET), "network");
            return function();
        };
        return std::async(std::launch::async, enterAndCall).get();
    }
    /// Takes a device out of the caller's network.
    void take(const std::string& device) const {
        run("ip link set " + device + " netns " + file());
    }
    /// By which other programs can enter it, such as nsenter.
    std::string file() const {
        return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(network_);
    }

private:
    int network_ = -1;
};

}  // namespace testbed
