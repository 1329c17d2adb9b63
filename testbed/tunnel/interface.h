// What the kernel knows of a network device: its size of packets, its addresses, its routes.
//
// The routes count before those of the machine. Otherwise any network that it joins could bring one
// that leads closer to the same hosts, and get their packets.
#pragma once

#include <array>
#include <set>
#include <string>

#include "testbed/tunnel/subnet.h"

namespace testbed {

/// What fails throws, except that something is already so.
class Interface {
public:
    /// A device that exists.
    explicit Interface(const std::string& name);
    Interface(const Interface&) = delete;
    Interface& operator=(const Interface&) = delete;
    ~Interface();

    /// False: the kernel refuses this size.
    bool setMtu(std::uint32_t bytes);
    void up();
    void add(Address own);
    void remove(Address own);
    void add(const Subnet& route);
    void remove(const Subnet& route);
    /// Packets to this port of these hosts, and of no others, go as if there were no such device.
    void leaveOut(const std::set<Address>& hosts, std::uint16_t port);

private:
    class Request;
    /// 0, or an error number.
    int ask(Request&& request) const;
    void must(Request&& request, int pardoned, const char* what) const;
    /// What has packets take the routes.
    std::array<Request, 3> rules(std::uint16_t type) const;

    const int index_, socket_;
    const std::uint32_t table_;  // its routes are there
    std::set<Address> leftOut_;
    std::uint16_t port_ = 0;  // theirs
};

}  // namespace testbed
