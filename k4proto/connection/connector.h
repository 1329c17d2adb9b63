// What carries a session to its gateway. One object serves one attempt.
#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "k4proto/k4proto_errors.h"
#include "k4proto/params.h"
#include "k4proto/tls/cred_provider.h"

namespace k4proto::connection {

class connector {
public:
    /// A websocket over mutual TLS.
    static std::shared_ptr<connector> createWssConnector(const ConnectionParams& params);
    /// A websocket over TLS in which the user logs in. A one-time password, when there is one,
    /// takes the password's place.
    static std::shared_ptr<connector> createWssConnector(const ConnectionParams& params,
                                                         const K4SecContainer& login,
                                                         const K4SecContainer& password,
                                                         const K4SecContainer& oneTimePassword);

    virtual ~connector() = default;

    /// NoError when the attempt has begun. The rest is told by the callbacks, on the connector's
    /// own thread.
    virtual Errors startConnect(std::shared_ptr<crypto::credProvider> provider) = 0;
    /// Returns when the connector's threads have ended: never call it from a callback.
    virtual bool doDisconnect() = 0;
    /// Queue a packet. They never wait; with a full queue the packet is dropped.
    virtual void sendBinary(const std::vector<unsigned char>& packet) = 0;
    virtual void sendBinary(const unsigned char* packet, std::size_t length) = 0;
    virtual void sendText(const std::string& text) = 0;
    /// From now on a gateway that stays silent ends the connection.
    virtual void startHeartbeat() = 0;

    // Set them before startConnect. What is not set is passed over.
    std::function<void(const unsigned char*, std::size_t)> onBinaryData;  // an IP packet
    std::function<void(const std::string&)> onTextData;  // the network configuration
    std::function<void(int descriptor, const std::string& address)> onSocketCreated;
    std::function<void(int descriptor)> onSocketConnected;
    std::function<void()> onConnected;            // TLS stands and the websocket has been requested
    std::function<void(Errors)> onDisconnecting;  // once; NoError after doDisconnect
    /// Asked for each of the gateway's certificates; `needApprove` when OpenSSL refused it.
    std::function<bool(crypto::x509Cert&, bool needApprove)> onStartVerifyServer;
    /// Asked when the first answer was true; the last word.
    std::function<bool(crypto::x509Cert&)> onFinishVerifyServer;

protected:
    explicit connector(const ConnectionParams& params) : params_(params) {}

    const ConnectionParams params_;
};

}  // namespace k4proto::connection
