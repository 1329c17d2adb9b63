// The connector over TCP, TLS and websocket.
//
// One thread of its own does everything and runs the callbacks. Others only queue packets, and wait
// for its end in doDisconnect.
#pragma once

#include <array>
#include <atomic>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl/context.hpp>
#include <boost/asio/steady_timer.hpp>
#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <thread>

#include "k4proto/connection/connector.h"
#include "k4proto/connection/lookup.h"
#include "k4proto/connection/outgoing_frames.h"
#include "k4proto/connection/proxy_auth.h"
#include "k4proto/connection/tls_stream.h"
#include "k4proto/connection/ws_protocol.h"

namespace k4proto::connection {

/// Tests have less time.
struct ConnectorTimes {
    std::chrono::milliseconds connecting{30'000};  // to the gateway or the proxy
    std::chrono::milliseconds address{8'000};      // of that, for each try of an address
    std::chrono::milliseconds answering{60'000};   // from there until the network configuration
    std::chrono::milliseconds heartbeat{30'000};   // between looks at the gateway's latest ping
    std::chrono::milliseconds silence{26'000};     // so old a ping ends the connection
};

class websocketConnector final : public connector {
public:
    /// Without a one-time password the password goes to the gateway.
    websocketConnector(const ConnectionParams& params, const K4SecContainer& login,
                       const K4SecContainer& password, const K4SecContainer& oneTimePassword,
                       const ConnectorTimes& times = {});
    ~websocketConnector() override;

    Errors startConnect(std::shared_ptr<crypto::credProvider> provider) override;
    bool doDisconnect() override;
    void sendBinary(const std::vector<unsigned char>& packet) override;
    void sendBinary(const unsigned char* packet, std::size_t length) override;
    /// Gateways take no texts: a broken precondition.
    void sendText(const std::string& text) override;
    void startHeartbeat() override;

private:
    using error_code = boost::system::error_code;

    void run(const crypto::credProvider& provider);
    bool verify(bool preverified, X509_STORE_CTX* context);
    void initWsProto();

    // The steps of an attempt, in their order.
    void resolve();
    void doConnect(Lookup::Addresses::const_iterator address);
    void onReached(const std::string& address);
    void doProxyConnect();
    void doProxyRead();
    int doProxyWrite(const std::string& text);
    void doHandShake();
    void requestWebsocket();

    void doRead();
    void send(ws::OpCode opcode, std::span<const unsigned char> payload);
    void doWrite();
    void waitForPing();

    /// Closes the connection with this error unless it has got further by then.
    void expectBy(std::chrono::steady_clock::time_point time, const error_code& otherwise);
    /// Whether the connection still stands when an operation has ended. Errors close it.
    bool goesOn(const error_code& error);
    void doClose(const error_code& error);

    const K4SecContainer login_, password_;
    const bool otp_;  // the password is a one-time password
    const ConnectorTimes times_;

    boost::asio::io_context ioContext_{1};
    boost::asio::steady_timer connectionTimer_{ioContext_}, addressTimer_{ioContext_}, pingTimer_;
    Lookup lookup_{ioContext_};
    boost::asio::ip::tcp::socket socket_{ioContext_};
    std::optional<boost::asio::ssl::context> context_;
    std::optional<TlsStream> tls_;
    std::atomic<bool> closed_ = false;
    /// The user's, about the gateway's certificates; does not count.
    std::chrono::steady_clock::duration thinking_{};

    proxy::proxyAuthenticator proxyAuthenticator_;
    std::string proxyRequest_;       // while it is written
    K4SecContainer upgradeRequest_;  // likewise
    ws::protocol protocol_;
    std::array<char, 8192> received_;  // from the proxy
    OutgoingFrames outgoing_;
    std::chrono::nanoseconds lastPing_{};    // so long after the machine's start
    std::shared_ptr<crypto::crl_ossl> crl_;  // null: nobody asks whether the gateway is revoked
    Errors refusal_ = Errors::TlsNegotiationFail;  // why the handshake fails, if it does

    std::thread thread_;
};

}  // namespace k4proto::connection
