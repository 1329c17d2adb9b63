// One connection to a K3 gateway, run by a thread of its own.
#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <string>

#include "common/api.h"
#include "k3crypto/types.h"
#include "k3proto/enums.h"

namespace K3Proto {

struct ProxyParams {
    std::string address;
    std::int32_t port = 0;
    ProxyAuth auth = ProxyAuth::NoAuth;
    std::string user, password;  // for NTLM the user is DOMAIN\name
};

struct ConnectionParams {
    std::string serverAddress;   // a name, or IPv4
    std::int32_t localPort = 0;  // for UDP; 0 takes any
    std::int32_t serverPort = 0;
    Transport transport = Transport::Udp;
    bool useProxy = false;  // goes over TCP
    ProxyParams proxyParams;
    std::string localServerText;             // for a local VPN server, which Linux has not
    bool alwaysOn = false;                   // the same
    std::list<std::string> localDnsServers;  // the same
    ProtoVersion protoVersion = ProtoVersion::Gost2012;
};

struct Route {
    std::string net;  // IPv4
    std::int32_t prefix;
};

/// What the gateway assigns.
struct IpConfig {
    std::string address;      // the client's in the tunnel
    std::string peerAddress;  // the gateway's
    std::list<std::string> dnsServers;
    std::list<Route> protectedNetworks, unprotectedNetworks;
    bool filter = false;  // only packets to the protected networks may leave
};

/// The traffic of one attempt.
struct SessionStat {
    std::uint64_t sentPackets = 0, receivedPackets = 0, droppedPackets = 0;
    std::uint64_t sentBytes = 0, receivedBytes = 0, droppedBytes = 0;
};

/// Called from the engine's thread, without a lock: any operation of the client but its destructor
/// may be called from inside.
class IStatusMonitor {
public:
    virtual void onSocketCreated(int descriptor) = 0;
    virtual void onDisconnected() = 0;  // the client is idle
    virtual void onConnecting(ConnectingStage stage) = 0;
    virtual void onConnected(const IpConfig& config) = 0;
    virtual void onReconnecting(Error error) = 0;  // another attempt follows
    virtual void onFailed(Error error) = 0;        // onDisconnected follows
    virtual void onNotify(Error error) = 0;        // the connection stays

protected:
    ~IStatusMonitor() = default;
};

class IDataMonitor {
public:
    /// An IP packet from the gateway.
    virtual void onData(const char* data, std::size_t length) = 0;

protected:
    ~IDataMonitor() = default;
};

class ClientImplBase;

/// The provider and the monitors belong to the caller and outlive the client, which must be idle
/// when it is destroyed.
class KVR_API Client {
public:
    /// `fake` plays a connection without a network, so that a service and its front ends can be
    /// tried without a gateway: all stages, one second apart, then a connection with fixed
    /// addresses, over which an ICMP echo request comes every second until disconnect(). The ports
    /// choose what goes wrong:
    ///   local port 1   the gateway doesn't answer
    ///   local port 2   the login fails
    ///   server port 1  the gateway ends the connection after a second
    Client(bool fake, ICredProvider& credentials, IStatusMonitor& status);
    /// A handle other than 0 asks for a local VPN server, which is refused here.
    Client(bool fake, ICredProvider& credentials, IStatusMonitor& status, int vpnServerHandle);
    Client(bool fake, ICredProvider& credentials, IStatusMonitor& status, IDataMonitor* data);
    Client(const Client&) = delete;
    Client& operator=(const Client&) = delete;
    ~Client();

    /// Returns at once; the status monitor tells the rest. The CA chain is PKCS #7. Without traffic
    /// for `inactivitySeconds` the connection ends, 0 switches that off. `reconnectAttempts` counts
    /// failures in a row.
    void connect(const ConnectionParams& params, ClientId clientId, const std::string& clientCert,
                 const std::string& caChain, const std::string& crls, int inactivitySeconds,
                 int reconnectAttempts, int reconnectIntervalSeconds);
    void disconnect();
    Status getStatus() const;
    SessionStat getSessionStat() const;
    /// True when the packet is on its way.
    bool sendData(const char* packet, std::size_t length);
    /// Without a network, attempts wait and are not counted, and disconnecting takes no time.
    void setNetworkFlag(bool available);

private:
    const std::unique_ptr<ClientImplBase, void (*)(ClientImplBase*)> impl_;
};

}  // namespace K3Proto
