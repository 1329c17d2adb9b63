// One session with a K4 gateway: the tunnel that users see as "connected".
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "common/api.h"
#include "k4proto/connection/connection_fsm.h"
#include "k4proto/connection/ip_config.h"
#include "k4proto/cryptobundle.h"
#include "k4proto/k4proto_errors.h"
#include "k4proto/params.h"
#include "k4proto/tunnel.h"

namespace k4proto {

/// Traffic since the object was made, over all its connections.
struct SessionStat {
    std::atomic<std::uint64_t> sentPackets{0}, receivedPackets{0}, droppedPackets{0};
    std::atomic<std::uint64_t> sentBytes{0}, receivedBytes{0}, droppedBytes{0};
};

/// Set the callbacks, call startConnect once, wait for onDisconnected after disconnect, and only
/// then let go of the object, which waits for the end of the session. onDisconnected and onIdle may
/// do it themselves, and the other of the two may still come. Every callback may call disconnect.
class KVR_API client {
public:
    using Bytes = std::vector<char>;
    class details;

    /// Mutual TLS: the user has a certificate. The CA bundle is PKCS #7.
    client(const ConnectionParams& params, const Bytes& userCert, const Bytes& caBundle,
           const Bytes& crl, std::shared_ptr<TunnelFactory> tunnelFactory);
    /// The user has a login and a password.
    client(const ConnectionParams& params, const Bytes& caBundle, const Bytes& crl,
           const K4SecContainer& login, const K4SecContainer& password,
           std::shared_ptr<TunnelFactory> tunnelFactory);
    /// For the library itself.
    explicit client(std::shared_ptr<details> session);
    client(const client&) = delete;
    client& operator=(const client&) = delete;
    ~client();

    bool startConnect();
    /// Returns at once; onDisconnected and onIdle tell the end.
    bool disconnect();
    /// Sends a packet of the caller's own.
    void sendIpData(const std::vector<unsigned char>& packet);
    bool setTunFd(int descriptor);
    ConnectingStage getConnectingStage() const;
    void getSessionStat(SessionStat& stat) const;
    /// That of the present attempt; null before the first.
    std::shared_ptr<Tunnel> getTunnel() const;
    /// Receives every line of the library's log, for all sessions.
    static void setOnLog(std::function<void(const char*)> function);

    // Each callback may be left out. A question then counts as answered with null or false, unless
    // its setter says otherwise.

    // On the session's thread.
    void setOnIdle(std::function<void()> function);
    void setOnReconnecting(std::function<void(Errors)> function);
    void setOnDisconnected(std::function<void(Errors)> function);
    /// For mutual TLS and for a login. No session connects without its own.
    void setGetCryptoBundle(std::function<std::shared_ptr<CryptoBundle_t>()> function);
    void setGetSeedOnly(std::function<std::shared_ptr<CryptoBundle_t>()> function);
    /// Asked before each reconnect. Without it, there always is one.
    void setOnNetworkAvailable(std::function<bool()> function);
    void setOnWipe(std::function<void()> function);
    void setGetOTP(std::function<std::shared_ptr<K4SecContainer>()> function);

    // On the connector's thread; onConnecting on either.
    void setOnConnecting(std::function<void(ConnectingStage)> function);
    void setOnConnected(std::function<void(const IpConfig&)> function);
    void setOnIpPacket(std::function<void(std::vector<unsigned char>)> function);
    void setOnSocketCreated(std::function<void(int, const std::string&)> function);
    /// Whether to trust a certificate for which no authority of the bundle vouches. Without it,
    /// none of them is trusted.
    void setOnServerVerify(std::function<bool(const Bytes&)> function);
    /// Whether a certificate that is trusted belongs to this gateway: the session compares no names
    /// and addresses, so without it, whoever has a certificate of the same authorities can pose as
    /// the gateway. It is called for each certificate of the chain, the gateway's own comes last.
    void setOnServerVerified(std::function<bool(const Bytes&)> function);

    // On the thread that wanted random bytes. False: not stored, which ends the attempt.
    void setOnUpdateCryptoContainer(std::function<bool(const Bytes&)> function);
    void setOnUpdateSeed(std::function<bool(const K4SecContainer&)> function);

private:
    std::shared_ptr<details> details_;
};

}  // namespace k4proto
