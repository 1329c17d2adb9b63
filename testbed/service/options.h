// How the service runs. Without any option it serves the machine as it is.
#pragma once

#include <string>

namespace service {

struct Options {
    std::string device = "kvr0";  // the tunnel's
    bool fake = false;            // connections are played, without gateways and tunnels
};

}  // namespace service
