// The HTTP proxy that this machine is set up to use.
#pragma once

#include <optional>
#include <string>

namespace platform {

struct Proxy {
    std::string host;
    int port = 0;  // 0: not given
};

struct SystemProxies {
    std::optional<Proxy> http, https;
};

/// From the environment, or from /etc/environment for programs whose environment was stripped.
SystemProxies systemProxy();

}  // namespace platform
