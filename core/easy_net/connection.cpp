#include "core/easy_net/connection.h"

#include <netdb.h>
#include <netinet/in.h>
#include <openssl/err.h>
#include <openssl/ssl.h>

#include <cstddef>
#include <functional>
#include <optional>
#include <stdexcept>
#include <tuple>
#include <utility>

#include "common/unlessgivenup.h"
#include "core/certs/authorities.h"
#include "core/easy_net/randommethod.h"
#include "core/easy_net/tcpsocket.h"
#include "core/messages/download.h"
#include "k4proto/keys/osslwrap.h"

namespace easy_net::ssl {

namespace messages = kvr::messages;

void initialize() {
    osslwrap::initOpenssl();  // contexts made before know no GOST
}

Error::Error(const std::string& text) : message_(text) {
    const char* separator = ": ";
    while (const unsigned long code = ERR_get_error()) {
        char reason[256];
        ERR_error_string_n(code, reason, sizeof reason);
        if (!message_.empty()) message_ += separator;
        message_ += reason;
        separator = "; ";
    }
}

Address::Address(const std::string& host, const std::string& service, const std::stop_token& stop)
    : host_(host), info_(nullptr, freeaddrinfo) {
    int error = EAI_AGAIN;
    const auto ask = [host, service] {
        addrinfo* list = nullptr;
        const int result = getaddrinfo(host.c_str(), service.c_str(), nullptr, &list);
        return std::pair(result, decltype(info_)(list, freeaddrinfo));
    };
    if (auto answer = kvr::unlessGivenUp(ask, [&] { return stop.stop_requested(); }))
        std::tie(error, info_) = std::move(*answer);
    if (!info_)
        throw std::runtime_error(std::string(messages::resolving_failed()) + " " + host + ": " +
                                 gai_strerror(error));
}

int Address::getFamily() const {
    return info_->ai_family;
}
const sockaddr* Address::getNative() const {
    return info_->ai_addr;
}
socklen_t Address::getLength() const {
    return info_->ai_addrlen;
}
unsigned short Address::getPort() const {
    // Both kinds of addresses have it in the same place.
    return ntohs(reinterpret_cast<const sockaddr_in*>(getNative())->sin_port);
}

bool Address::isLocal() const {
    return isOwn(getNative(), getLength());
}

struct Connection::State {
    State(int family, TcpSocket::Clock::time_point end, const std::stop_token& stop)
        : socket(family, end), ending(stop, [this] { socket.hangUp(); }) {}

    TcpSocket socket;
    const std::stop_callback<std::function<void()>> ending;
    std::optional<ReadyRandom> random;
    osslwrap::Owned<SSL, SSL_free> tls;  // none on a plain connection

    /// How much the latest call on `tls` has moved: nothing when the server was too slow or has
    /// closed.
    unsigned int moved(int result, messages::Text failure) const {
        if (result > 0) return static_cast<unsigned int>(result);
        const int error = SSL_get_error(tls.get(), result);
        const bool slow = error == SSL_ERROR_WANT_READ || error == SSL_ERROR_WANT_WRITE;
        const bool closed = result == 0 && ERR_peek_error() == 0;
        if (!slow && !closed) throw Error(failure());
        return 0;
    }
};

Connection::Connection(const Address& address, Mode mode, std::chrono::milliseconds limit,
                       const std::stop_token& stop)
    : state_(new State(address.getFamily(), TcpSocket::Clock::now() + limit, stop)) {
    if (stop.stop_requested() ||
        state_->socket.connect(address.getNative(), address.getLength()) != 0)
        throw std::runtime_error(messages::connecting_failed());
    const unsigned short port = address.getPort();
    if (mode == Secure || (mode == Auto && (port == 443 || port == 22)))
        secure(address.getHostname());
}

Connection::Connection(Connection&&) noexcept = default;
Connection::~Connection() = default;

void Connection::secure(const std::string& hostname) {
    initialize();
    state_->random.emplace();
    ERR_clear_error();
    const osslwrap::Owned<SSL_CTX, SSL_CTX_free> context(SSL_CTX_new(TLS_client_method()));
    if (!context) throw Error(messages::ssl_context_failed());
    SSL_CTX_set_default_verify_paths(context.get());
    for (const auto& authority : kvr::storedAuthorities().value_or(kvr::Authorities()))
        X509_STORE_add_cert(SSL_CTX_get_cert_store(context.get()),
                            authority->certificate().record());

    auto& tls = state_->tls;
    tls.reset(SSL_new(context.get()));
    if (!tls) throw Error(messages::ssl_failed());
    BIO* const bio = state_->socket.makeBio();
    if (!bio) throw Error(messages::ssl_socket_failed());
    SSL_set_bio(tls.get(), bio, bio);
    // Only names are announced. Both kinds are compared with the certificate.
    if (!hostname.empty() &&
        !X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(tls.get()), hostname.c_str()) &&
        (!SSL_set1_host(tls.get(), hostname.c_str()) ||
         !SSL_set_tlsext_host_name(tls.get(), hostname.c_str())))
        throw Error(messages::ssl_server_name_failed());
    if (!SSL_set_cipher_list(tls.get(), "HIGH:!aNULL")) throw Error(messages::ssl_cipher_failed());
    ERR_clear_error();
    if (SSL_connect(tls.get()) <= 0) throw Error(messages::ssl_connecting_failed());
}

bool Connection::isTrusted() const {
    const SSL* const tls = state_ ? state_->tls.get() : nullptr;
    return tls && SSL_get0_peer_certificate(tls) && SSL_get_verify_result(tls) == X509_V_OK;
}

bool Connection::isLocal() const {
    return state_ && state_->socket.isLocal();
}

void Connection::shutdown() {
    state_.reset();
}

void Connection::setTimeout(unsigned int milliseconds) {
    if (state_) state_->socket.setTimeout(std::chrono::milliseconds(milliseconds));
}

unsigned int Connection::transmitSome(const char* data, unsigned int size) const {
    if (!state_) return 0;
    if (SSL* const tls = state_->tls.get()) {
        ERR_clear_error();
        return state_->moved(SSL_write(tls, data, static_cast<int>(size)),
                             messages::transmitting_failed);
    }
    const ssize_t count = state_->socket.send(data, size, MSG_DONTWAIT);
    if (count < 1) throw std::runtime_error(messages::transmitting_failed());
    return static_cast<unsigned int>(count);
}

void Connection::transmit(const std::string& text) const {
    for (std::size_t sent = 0; sent < text.size();) {
        const unsigned int count =
            transmitSome(text.data() + sent, static_cast<unsigned int>(text.size() - sent));
        if (count == 0) throw std::runtime_error(messages::transmitting_failed());
        sent += count;
    }
}

void Connection::receive(std::vector<char>& buffer) const {
    buffer.resize(buffer.capacity());
    unsigned int count = 0;
    if (state_ && state_->tls) {
        ERR_clear_error();
        count = state_->moved(
            SSL_read(state_->tls.get(), buffer.data(), static_cast<int>(buffer.size())),
            messages::receiving_failed);
    } else if (state_) {
        const ssize_t received = state_->socket.receive(buffer.data(), buffer.size());
        if (received < 0) throw std::runtime_error(messages::receiving_failed());
        count = static_cast<unsigned int>(received);
    }
    buffer.resize(count);
}

}  // namespace easy_net::ssl
