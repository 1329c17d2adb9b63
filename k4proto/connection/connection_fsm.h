// The stages of a session.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "common/api.h"

namespace k4proto {

enum class ConnectingStage : std::uint32_t {
    Initial = 0,             // an attempt has been started
    Connecting = 1,          // the socket is connected
    OtpRequested = 2,        // the gateway asked for a one-time password
    VerifyServer = 3,        // the gateway's certificates are being checked
    WebsocketConnected = 4,  // TLS stands and the websocket has been requested
    ConfiguringNetwork = 5,  // the gateway's configuration is being applied
    VpnConnectionUp = 6,     // the tunnel carries traffic
    Disconnecting = 7,       // an attempt is being ended
    Reconnecting = 8,        // waiting for the next attempt
    Idle = 9,                // no attempt
};

}  // namespace k4proto

namespace k4proto::connection {

enum class Event : std::uint32_t {
    doConnect = 0,
    requestOtp = 1,
    SocketConnected = 2,
    SocketOptionSet = 3,  // raised by nothing
    VerifyServerChain = 4,
    WebsocketOpen = 5,
    ReciveTextData = 6,
    ReciveBinaryData = 7,  // changes nothing
    ConfiguringNetworkComplite = 8,
    DoDisconnect = 9,
    DisconnectComplite = 10,
    DoReconnecting = 11,
};

KVR_API std::string StateToStr(ConnectingStage stage);
KVR_API std::string EventToStr(Event event);

/// Applies events to the stage; copies share one stage. Events that have no meaning in a stage are
/// logged and passed over.
class KVR_API fsm {
public:
    using OnChange = std::function<void(ConnectingStage now, ConnectingStage before)>;

    fsm();
    /// Set it before the first event. It runs on the thread that raised the event, without a lock.
    void setOnStateConnectionChange(OnChange function);
    ConnectingStage getState() const;
    /// To Idle, without a word to the callback.
    void reset();
    void onEvent(Event event);

private:
    struct details;
    std::shared_ptr<details> details_;
};

}  // namespace k4proto::connection
