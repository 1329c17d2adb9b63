// What clients want of tunnels. There is one at a time on a machine.
#pragma once

#include <memory>

#include "testbed/service/client.h"
#include "testbed/service/options.h"
#include "testbed/service/reader.h"
#include "testbed/service/session.h"

namespace service {

class Tunnels {
public:
    explicit Tunnels(const Options& options) : options_(options) {}

    /// Messages to /tmp/kvrcmdm.soc, one at a time.
    void handle(const std::shared_ptr<Client>& client, std::uint32_t type, Reader content);

private:
    void connect(Request request, Reader content);
    void disconnect(const std::shared_ptr<Client>& client, Reader content);
    void tellStatistics(Request request) const;
    static void log(Request request, Reader content);

    const Options options_;
    std::unique_ptr<Session> session_;
};

}  // namespace service
