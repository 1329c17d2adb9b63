// What is behind k4proto::client. One thread makes and ends the attempts to connect; what the
// connector, the tunnel and the random generator report on threads of their own is answered there
// or handed to it.
#pragma once

#include <atomic>
#include <boost/asio/io_context.hpp>
#include <boost/asio/steady_timer.hpp>
#include <chrono>
#include <mutex>
#include <set>
#include <thread>

#include "k4proto/client.h"
#include "k4proto/connection/connector.h"
#include "k4proto/keys/crypto_error.h"

namespace k4proto {

/// Tests have less time.
struct SessionTimes {
    std::chrono::milliseconds tick{5000};    // between looks at delays and inactivity
    std::chrono::milliseconds second{1000};  // in which the settings count both
};

class client::details : public std::enable_shared_from_this<client::details> {
public:
    details(const ConnectionParams& params, bool mutualTls,
            const std::shared_ptr<TunnelFactory>& tunnelFactory, const SessionTimes& times = {});
    virtual ~details() = default;

    bool startConnect();
    bool startDisconnect();
    /// Returns when the session is over, or at once on its own thread.
    void release();
    void sendIpData(const std::vector<unsigned char>& packet);
    bool setTunFd(int descriptor);
    ConnectingStage getConnectingStage() const { return fsm_.getState(); }
    const SessionStat& stat() const { return stat_; }
    std::shared_ptr<Tunnel> getTunnel() const;

    // The owner's callbacks; see the setters of client.
    std::function<void()> onIdle, onWipe;
    std::function<void(Errors)> onReconnecting, onDisconnected;
    std::function<std::shared_ptr<CryptoBundle_t>()> getCryptoBundle, getSeedOnly;
    std::function<bool()> onNetworkAvailable;
    std::function<std::shared_ptr<K4SecContainer>()> getOTP;
    std::function<void(ConnectingStage)> onConnecting;
    std::function<void(const IpConfig&)> onConnected;
    std::function<void(std::vector<unsigned char>)> onIpPacket;
    std::function<void(int, const std::string&)> onSocketCreated;
    std::function<bool(const Bytes&)> onServerVerify, onServerVerified, onUpdateCryptoContainer;
    std::function<bool(const K4SecContainer&)> onUpdateSeed;

protected:
    /// One for each attempt. The one-time password is empty unless the gateway asked for one.
    virtual std::shared_ptr<connection::connector> makeConnector(const K4SecContainer& otp) = 0;
    /// One for the session.
    virtual std::shared_ptr<crypto::credProvider> makeProvider(const CryptoBundle_t& bundle) = 0;

    const ConnectionParams params_;

private:
    // On the session's thread.
    void run();
    void waitForTick();
    void doReconnect();
    bool doConnect();
    void setAttempt(std::shared_ptr<connection::connector> connector,
                    std::shared_ptr<Tunnel> tunnel);
    /// When the session is over. Whoever holds it last may be in a call from one of these, which
    /// cannot destroy themselves.
    void letGo();
    bool makeCredentials();
    bool handleCProviderError(crypto::cryptoError result);
    void terminate(Errors error);
    void stopAttempt();
    bool mayReconnect(Errors error);
    void askOtp();
    void bringUp();

    // On any thread.
    void postTerminate(Errors error);
    void onStage(ConnectingStage now, ConnectingStage before);
    std::shared_ptr<connection::connector> currentConnector() const;
    std::int64_t now() const;

    // What the tunnel reports.
    void onTunnelError(Errors error, const std::string& text);
    void onTunnelPacket(const unsigned char* packet, std::size_t length);
    // What the credentials report.
    bool onNewContainer(const std::vector<char>& container);
    bool onNewSeed(const K4SecContainer& seed);
    void onRandomFail(Errors error);
    // What the connector reports.
    void onBinaryData(const unsigned char* packet, std::size_t length);
    void onTextData(const std::string& text);
    void onSocket(int descriptor, const std::string& address);
    void onSocketConnected(int descriptor);
    void onWebsocketRequested();
    void onDisconnecting(Errors error);
    bool onStartVerifyServer(crypto::x509Cert& certificate, bool needApprove);
    bool onFinishVerifyServer(crypto::x509Cert& certificate);

    /// For those who may call when the session is gone, which answers false.
    template <typename Result, typename... Args>
    auto weakly(Result (details::*handler)(Args...)) {
        return [weak = weak_from_this(), handler](Args... args) {
            const auto self = weak.lock();
            return self ? (self.get()->*handler)(args...) : Result();
        };
    }

    const bool mutualTls_;
    const std::shared_ptr<TunnelFactory> tunnelFactory_;
    const SessionTimes times_;
    IpConfig ipConfig_;
    connection::fsm fsm_;
    SessionStat stat_;
    K4SecContainer otp_;
    std::set<Bytes> approved_;  // certificates that the owner accepted in this attempt
    std::shared_ptr<crypto::credProvider> credProvider_;
    std::chrono::steady_clock::time_point reconnectStart_;
    std::atomic<std::int32_t> reconnectsLeft_;
    std::atomic<std::int64_t> lastTunAccess_;  // time of the last packet, as now() tells it

    // Only the session's thread replaces them, and never while a connector is at work: it and the
    // connector's thread read them without the lock.
    mutable std::mutex mutex_;
    std::shared_ptr<connection::connector> connector_;
    std::shared_ptr<Tunnel> tunnel_;

    boost::asio::io_context ioContext_;
    boost::asio::steady_timer timer_;
    std::thread thread_;
    bool abandoned_ = false;  // released on the session's own thread
};

}  // namespace k4proto
