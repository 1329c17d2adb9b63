// Opens a tunnel to a gateway through an HTTP proxy.
#pragma once

#include <boost/system/error_code.hpp>

#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "common/api.h"
#include "k4proto/k4proto_errors.h"
#include "k4proto/params.h"

namespace kvr {
class ProxyTunnel;
}

namespace k4proto::connection::proxy {

/// Knows no sockets: its owner sends and reads for it, and may do so from inside the callbacks.
/// One object opens one tunnel.
class KVR_API proxyAuthenticator {
public:
    /// The tunnel leads to `serverIp` and `serverPort`; the proxy's own address is not used.
    explicit proxyAuthenticator(const ConnectionParams& params);
    proxyAuthenticator(const proxyAuthenticator&) = delete;
    proxyAuthenticator& operator=(const proxyAuthenticator&) = delete;
    ~proxyAuthenticator();

    /// Sends the first request. The argument stays as it is: onAuthenticationComplete tells errors.
    void startAuthentication(boost::system::error_code& error);
    /// Takes what the proxy has sent.
    void feedData(const char* data, std::size_t length);

    // Set them before the start.
    std::function<int(const std::vector<char>&)> onSendBinary;  // called by nothing
    std::function<int(const std::string&)> onSendText;          // negative: not sent
    std::function<void()> onNeedMoreData;
    /// Once, at the end. 0: the tunnel stands. Otherwise the value is one of Errors: ServerUnreach,
    /// LoginFailOnProxy or InternalFatalError.
    std::function<void(boost::system::error_code&)> onAuthenticationComplete;

private:
    bool send(const std::string& request);
    void finish(Errors error);

    const bool ntlm_;
    std::unique_ptr<kvr::ProxyTunnel> tunnel_;  // none: the login cannot be one
};

}  // namespace k4proto::connection::proxy
