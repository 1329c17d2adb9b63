// The settings of a session.
#pragma once

#include <cstdint>
#include <string>

#include "common/api.h"

namespace k4proto {

enum AuthType : std::uint32_t { NoAuth = 0, BasicAuth = 1, NTLMAuth = 2 };

struct KVR_API ConnectionParams {
    std::string serverIp;  // or its name
    std::int32_t serverPort = 0;
    bool useProxy = false;
    AuthType authType = NoAuth;
    std::string proxyIp;
    std::int32_t proxyPort = 0;
    std::string proxyLogin, proxyPassword;
    std::int32_t reconnectCount = 0;      // refilled by every TLS handshake that succeeds
    std::int32_t reconnectDelaySec = 0;   // at least this long between attempts
    bool persistentConnect = false;       // reconnect without a limit
    std::int32_t inactiveTimeoutSec = 0;  // without traffic; 0 switches it off
    bool needCrl = false;

    /// One line for each setting, without the password.
    std::string toString() const;
};

}  // namespace k4proto
