// What the kernel knows of a network device: its size of packets, its addresses, its routes.
#pragma once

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

private:
    class Request;
    /// 0, or an error number.
    int ask(Request&& request) const;
    void must(Request&& request, int pardoned, const char* what) const;

    const int index_, socket_;
};

}  // namespace testbed
