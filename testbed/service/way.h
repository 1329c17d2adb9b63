// The way to a gateway, which never leads through the tunnel.
#pragma once

#include <map>
#include <stop_token>
#include <string>

#include "testbed/tunnel/subnet.h"

namespace service {

/// Belongs to one thread.
class Way {
public:
    /// From now on, the way is that to this host. Answers its addresses; none when it isn't found.
    const std::set<testbed::Address>& lookUp(const std::string& host, std::uint16_t port,
                                             const std::stop_token& stop);
    /// Its name, or an address from before when there is no name server: that one may be behind the
    /// tunnel, which is down.
    const std::string& host() const { return host_; }
    /// False: the machine is in no network that leads there.
    bool exists() const { return here_ != 0; }
    /// The machine has come to another network since then, or to one at all.
    bool hasChanged() const;

private:
    std::map<std::string, std::set<testbed::Address>> known_;
    std::string host_;
    testbed::Address there_ = 0, here_ = 0;  // 0: nowhere
    std::uint16_t port_ = 0;
};

}  // namespace service
