#include "k4proto/connection/websocket_connector.h"

#include <netinet/tcp.h>

#include <boost/asio/dispatch.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/write.hpp>
#include <string_view>
#include <utility>

#include "common/proxy/tunnel.h"
#include "common/require.h"
#include "common/text.h"
#include "k4proto/connection/error_category.h"
#include "k4proto/connection/tls_context.h"
#include "k4proto/keys/osslwrap.h"
#include "k4proto/log.h"

namespace k4proto::connection {
namespace {

namespace asio = boost::asio;
using asio::ip::tcp;
using boost::system::error_code;
using Clock = std::chrono::steady_clock;

/// How long the machine has been on, with the time that it slept: the steady clock leaves that out.
std::chrono::nanoseconds uptime() {
    timespec time{};
    clock_gettime(CLOCK_BOOTTIME, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

/// What fits into a packet on every way, whatever lies below it. Routers that drop larger ones do
/// not always say so.
constexpr int longestSegment = 1200;

/// Whether the gateway says that the user's certificate is revoked. It may know days before the
/// lists here do.
bool tellsOfRevocation(const error_code& error) {
    return error.category() == asio::error::get_ssl_category() &&
           ERR_GET_REASON(static_cast<unsigned long>(error.value())) ==
               SSL_R_SSLV3_ALERT_CERTIFICATE_REVOKED;
}

/// What the session is told about the end of a connection.
Errors toErrors(const error_code& error) {
    if (!error) return Errors::NoError;
    const auto& from = error.category();
    if (dynamic_cast<const Category*>(&from)) return static_cast<Errors>(error.value());
    if (from == asio::error::get_netdb_category()) return Errors::ServerUnreach;
    if (from == asio::error::get_ssl_category() || error == asio::error::eof)
        return Errors::DisconnectedByServer;
    if (error == asio::error::fd_set_failure) return Errors::InternalFatalError;
    if (from != boost::system::system_category()) return Errors::Unknow;
    switch (error.value()) {
        case EPIPE:
        case ECONNRESET:
            return Errors::DisconnectedByServer;
        case ENETUNREACH:
        case EHOSTUNREACH:
            return Errors::ServerUnreach;
        case ECONNABORTED:
            return Errors::ServerNotResponding;
        case ETIMEDOUT:
            return Errors::ServerTimeout;
        case ECONNREFUSED:
            return Errors::PortUnreach;
        default:
            return Errors::Unknow;
    }
}

}  // namespace

std::shared_ptr<connector> connector::createWssConnector(const ConnectionParams& params) {
    return createWssConnector(params, {}, {}, {});
}

std::shared_ptr<connector> connector::createWssConnector(const ConnectionParams& params,
                                                         const K4SecContainer& login,
                                                         const K4SecContainer& password,
                                                         const K4SecContainer& oneTimePassword) {
    return std::make_shared<websocketConnector>(params, login, password, oneTimePassword);
}

websocketConnector::websocketConnector(const ConnectionParams& params, const K4SecContainer& login,
                                       const K4SecContainer& password,
                                       const K4SecContainer& oneTimePassword,
                                       const ConnectorTimes& times)
    : connector(params),
      login_(login),
      password_(oneTimePassword.empty() ? password : oneTimePassword),
      otp_(!oneTimePassword.empty()),
      times_(times),
      pingTimer_(ioContext_, times.heartbeat),
      proxyAuthenticator_(params) {
    const std::string uri =
        "wss://" + params.serverIp + ":" + std::to_string(params.serverPort) + "/wskaserv";
    if (login.empty())
        log::info("websocketConnectror, openssl,  tls two-side create, uri {}", uri);
    else
        log::info("websocketConnectror, openssl, one-side\tcreate, uri {}", uri);
}

websocketConnector::~websocketConnector() {
    if (thread_.joinable()) doDisconnect();
}

Errors websocketConnector::startConnect(std::shared_ptr<crypto::credProvider> provider) {
    log::debug("websocketConnectror startConnect");
    if (thread_.joinable()) {
        log::error("websocketConnectror startConnect error, already start");
        return Errors::InternalFatalError;
    }
    thread_ = std::thread([this, provider = std::move(provider)] { run(*provider); });
    return Errors::NoError;
}

bool websocketConnector::doDisconnect() {
    log::debug("websocketConnectror doDisconnect");
    if (thread_.joinable()) {
        // Stopping, since timers may be started even now.
        asio::post(ioContext_, [this] {
            doClose({});
            ioContext_.stop();
        });
        thread_.join();
    }
    doClose({});  // for a thread that never ran
    return true;
}

void websocketConnector::run(const crypto::credProvider& provider) {
    log::info("websocketConnectror io-thread start");
    try {
        if (provider.needCrl) crl_ = provider.crl;
        context_.emplace(makeTlsContext(provider));
        tls_.emplace(socket_, context_->native_handle(), params_.serverIp,
                     std::bind_front(&websocketConnector::verify, this));
        initWsProto();
        resolve();
    } catch (const std::exception& error) {
        log::error("websocketConnectror\t{}", error.what());
        doClose(category.code(Errors::InternalFatalError));
    }
    ioContext_.run();
    log::info("websocketConnectror ios-thread finished");
}

/// OpenSSL asks for each certificate, and for each fault that it finds.
bool websocketConnector::verify(bool preverified, X509_STORE_CTX* context) {
    log::debug("websocketConnectror verify server, status preverified : {}", preverified);
    preverified = preverified || isOldHash(context);
    std::vector<char> der;
    crypto::x509Cert certificate;
    if (!osslwrap::exportToDer(X509_STORE_CTX_get_current_cert(context), der) ||
        !certificate.load(der))
        return false;
    // Before any question: nobody may trust a revoked gateway.
    if (crl_ && crl_->revokes(certificate)) {
        log::error("websocketConnectror verify server, certificate revoked");
        refusal_ = Errors::ServerCertificateRevoke;
        return false;
    }
    const auto asked = Clock::now();
    const bool accepted =
        onStartVerifyServer ? onStartVerifyServer(certificate, !preverified) : preverified;
    const bool trusted = accepted && (!onFinishVerifyServer || onFinishVerifyServer(certificate));
    thinking_ += Clock::now() - asked;
    return trusted;
}

void websocketConnector::initWsProto() {
    protocol_.onBinaryData = [this](const unsigned char* data, std::size_t length) {
        if (onBinaryData) onBinaryData(data, length);
    };
    protocol_.onStringData = [this](const std::string& text) {
        log::debug("websocketConnectror\tonStringData size  {} ", text.size());
        if (onTextData) onTextData(text);
    };
    protocol_.onPing = [this] {
        log::debug("websocketConnectror  onPing ");
        lastPing_ = uptime();
        send(ws::OpCode::pong, ws::pongPayload);
    };
    protocol_.onError = [this](const error_code& error) { doClose(error); };
}

void websocketConnector::expectBy(Clock::time_point time, const error_code& otherwise) {
    connectionTimer_.expires_at(time);
    connectionTimer_.async_wait([this, otherwise](const error_code& error) {
        // It may have fired just before it was set anew.
        if (error || connectionTimer_.expiry() > Clock::now()) return;
        if (const auto more = std::exchange(thinking_, {}); more.count() > 0)
            return expectBy(connectionTimer_.expiry() + more, otherwise);
        log::info("websocketConnectror connection timeout");
        doClose(otherwise);
    });
}

void websocketConnector::resolve() {
    // Not earlier: since this object was made, the user may have been asked for a password.
    expectBy(Clock::now() + times_.connecting, params_.useProxy
                                                   ? proxy::category.code(Errors::TimeOutOnProxy)
                                                   : error_code(asio::error::host_unreachable));
    lookup_.start(params_.useProxy ? params_.proxyIp : params_.serverIp,
                  params_.useProxy ? params_.proxyPort : params_.serverPort,
                  [this](const error_code& error, const auto& addresses) {
                      if (goesOn(error)) doConnect(addresses.begin());
                  });
}

void websocketConnector::doConnect(Lookup::Addresses::const_iterator address) {
    const tcp::endpoint endpoint = *address;
    const auto next = std::next(address);
    const bool isLast = next == Lookup::Addresses::const_iterator();
    error_code ignored;  // what cannot be opened cannot be connected either
    socket_.close(ignored);
    socket_.open(endpoint.protocol(), ignored);
    // Both sides learn it when they connect.
    setsockopt(socket_.native_handle(), IPPROTO_TCP, TCP_MAXSEG, &longestSegment,
               sizeof longestSegment);
    socket_.async_connect(endpoint, [=, this](const error_code& error) {
        const bool isLate = addressTimer_.expiry() <= Clock::now();
        addressTimer_.expires_at(Clock::time_point::max());
        if (closed_) return;
        // The last one is asked anew: the system would repeat the question later and later.
        if (isLate || (error && !isLast)) return doConnect(isLast ? address : next);
        if (goesOn(error)) onReached(endpoint.address().to_string());
    });
    addressTimer_.expires_after(times_.address);
    addressTimer_.async_wait([this](const error_code& error) {
        error_code ignored;
        if (!error && addressTimer_.expiry() <= Clock::now()) socket_.close(ignored);
    });
}

void websocketConnector::onReached(const std::string& address) {
    log::debug("websocketConnectror\tconnect success to {} {} ", address, params_.serverPort);
    error_code ignored;
    socket_.set_option(tcp::no_delay(true), ignored);  // a lone packet must not wait for others
    if (onSocketCreated) onSocketCreated(socket_.native_handle(), address);
    if (onSocketConnected) onSocketConnected(socket_.native_handle());
    expectBy(Clock::now() + times_.answering, asio::error::timed_out);
    if (params_.useProxy)
        doProxyConnect();
    else
        doHandShake();
}

void websocketConnector::doProxyConnect() {
    proxyAuthenticator_.onSendText = [this](const std::string& text) { return doProxyWrite(text); };
    proxyAuthenticator_.onNeedMoreData = [this] {
        log::debug("websocketConnectror proxy onNeedMoreData");
        doProxyRead();
    };
    proxyAuthenticator_.onAuthenticationComplete = [this](const error_code& error) {
        log::debug("websocketConnectror proxy onAuthenticationComplete {} {}", error.value(),
                   error.message());
        if (goesOn(error)) doHandShake();
    };
    error_code unused;
    proxyAuthenticator_.startAuthentication(unused);
    if (!closed_) doProxyRead();
}

void websocketConnector::doProxyRead() {
    socket_.async_read_some(asio::buffer(received_),
                            [this](const error_code& error, std::size_t length) {
                                if (!goesOn(error)) return;
                                log::debug("websocketConnectror doProxyRead\tlength {}", length);
                                proxyAuthenticator_.feedData(received_.data(), length);
                            });
}

int websocketConnector::doProxyWrite(const std::string& text) {
    log::debug("websocketConnectror proxy onSendText {}", text.size());
    log::debug("websocketConnectror proxy onSendText\n{}", kvr::withoutSecrets(text));
    proxyRequest_ = text;
    asio::async_write(socket_, asio::buffer(proxyRequest_),
                      [this](const error_code& error, std::size_t) { goesOn(error); });
    return static_cast<int>(text.size());
}

void websocketConnector::doHandShake() {
    tls_->handshake([this](const error_code& error) {
        if (error) {
            log::debug("websocketConnectror, Tls handshake fail : {} ", error.message());
            doClose(
                category.code(tellsOfRevocation(error) ? Errors::UserCertificateRevoke : refusal_));
        } else if (!closed_) {
            log::debug("websocketConnectror, Tls handshake success");
            requestWebsocket();
            lastPing_ = uptime();
            if (onConnected) onConnected();
            doRead();  // the gateway may have said more already
        }
    });
}

void websocketConnector::requestWebsocket() {
    upgradeRequest_ = ws::generateHandShake(params_.serverIp, login_, password_, otp_);
    log::debug("websocketConnectror\tonSendText size  {}\n{}", upgradeRequest_.size(),
               kvr::withoutSecrets(upgradeRequest_.text()));
    tls_->write({{upgradeRequest_.data(), upgradeRequest_.size()}},
                [this](const error_code& error) {
                    upgradeRequest_ = {};
                    if (goesOn(error)) doWrite();
                });
}

void websocketConnector::doRead() {
    tls_->read([this](tls::Bytes data) { protocol_.feed(data); },
               [this](const error_code& error) { doClose(error); });
}

void websocketConnector::sendBinary(const std::vector<unsigned char>& packet) {
    send(ws::OpCode::binary, packet);
}
void websocketConnector::sendBinary(const unsigned char* packet, std::size_t length) {
    send(ws::OpCode::binary, {packet, length});
}

void websocketConnector::sendText(const std::string&) {
    log::error("websocketConnectror sendText, no implement");
    KVR_REQUIRE(false, "gateways take no texts");
}

void websocketConnector::send(ws::OpCode opcode, std::span<const unsigned char> payload) {
    if (outgoing_.push(opcode, payload)) asio::post(ioContext_, [this] { doWrite(); });
}

void websocketConnector::doWrite() {
    if (closed_) return;
    const auto batches = outgoing_.take();
    if (batches.empty()) return;
    tls_->write({batches.begin(), batches.end()}, [this](const error_code& error) {
        if (goesOn(error)) doWrite();
    });
}

void websocketConnector::startHeartbeat() {
    asio::dispatch(ioContext_, [this] {
        connectionTimer_.expires_at(Clock::time_point::max());
        lastPing_ = uptime();  // the configuration has just come: a sign of life, too
        waitForPing();
    });
}

void websocketConnector::waitForPing() {
    pingTimer_.async_wait([this](const error_code& error) {
        if (error || closed_) return;
        pingTimer_.expires_at(pingTimer_.expiry() + times_.heartbeat);
        const auto silence = uptime() - lastPing_;
        log::debug("websocketConnectror last ping {} s ago",
                   std::chrono::duration_cast<std::chrono::seconds>(silence).count());
        if (silence < times_.silence)
            waitForPing();
        else
            doClose(ws::error::fatalCategory.code(Errors::ServerNotResponding));
    });
}

bool websocketConnector::goesOn(const error_code& error) {
    if (error) doClose(error);
    return !closed_;
}

void websocketConnector::doClose(const error_code& error) {
    if (closed_.exchange(true)) {
        log::debug("websocketConnectror doClose, already close");
        return;
    }
    log::debug("websocketConnectror doClose, name: {} error code: {} message: {}",
               error.category().name(), error.value(), error.message());
    connectionTimer_.cancel();
    addressTimer_.cancel();
    pingTimer_.cancel();
    error_code ignored;
    socket_.shutdown(tcp::socket::shutdown_both, ignored);
    socket_.close(ignored);
    if (onDisconnecting) onDisconnecting(toErrors(error));
}

}  // namespace k4proto::connection
