#include "testbed/k4gateway/session.h"

#include <openssl/err.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <random>
#include <utility>

#include "testbed/k4gateway/frame.h"
#include "testbed/k4gateway/request.h"

namespace k4gateway {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;

// With so much unsent the client must read before anything more is taken from it.
constexpr std::size_t maxUnsent = 1 << 20;
constexpr std::size_t maxRequest = 1 << 16;

/// From 1 byte to a whole TLS record, short pieces as often as long ones.
std::size_t oddLength() {
    static std::minstd_rand random;
    return 1 + random() % (1 << random() % 15);
}

/// A request in one line, without its password.
std::string printable(std::string request) {
    const auto password = request.find("UserPassword: ");
    if (password != request.npos)
        request.erase(password, request.find('\n', password) + 1 - password);
    std::erase(request, '\r');
    std::ranges::replace(request, '\n', ';');
    return request;
}

}  // namespace

Session::Session(int number, int socket, SSL_CTX* context, Options& options)
    : number_(number), socket_(socket), options_(options), tls_(SSL_new(context)) {
    SSL_set_fd(tls_.get(), socket);
    BIO* const received = BIO_new(BIO_s_mem());
    BIO_set_mem_eof_return(received, -1);  // more may come
    SSL_set0_rbio(tls_.get(), received);
    SSL_set_accept_state(tls_.get());
    enter(Stage::handshake);
}

Session::~Session() {
    if (options_.notice) SSL_shutdown(tls_.get());
    shutdown(socket_, SHUT_WR);
    close(socket_);
    log("sent " + received_.print() + ", received " + delivered_.print() + ", answered " +
        std::to_string(pongs_) + " of " + std::to_string(pings_) + " pings");
}

void Session::enter(Stage stage) {
    stage_ = stage;
    silent_ = stage == options_.silentAt;
    closing_ = stage == options_.closeAt;
}

bool Session::reads() const {
    return !silent_ && !closing_ && out_.size() - sent_ < maxUnsent && Clock::now() >= nextRead_;
}

short Session::events() const {
    const bool writes = closing_ || !out_.empty() || SSL_want_write(tls_.get());
    return static_cast<short>((reads() ? POLLIN : POLLRDHUP) | (writes ? POLLOUT : 0));
}

Session::Clock::time_point Session::deadline() const {
    return nextRead_ > Clock::now() ? std::min(nextRead_, nextPing_) : nextPing_;
}

bool Session::serve(short found) try {
    ERR_clear_error();
    if (found & (POLLRDHUP | POLLHUP | POLLERR) && !reads()) throw std::runtime_error("has left");
    read();
    if (Clock::now() >= nextPing_) {
        appendFrame(out_, Opcode::ping, "\1");
        ++pings_;
        nextPing_ += options_.ping;
    }
    write();
    return true;
} catch (const std::runtime_error& end) {
    log(end.what());
    return false;
}

void Session::read() {
    if (!reads()) return;
    // Some records at most: a client that never stops sending must not keep the others waiting.
    const auto room = incoming_.room();
    const auto arrived = recv(socket_, room.data(), room.size(), MSG_DONTWAIT);
    if (arrived == 0) throw std::runtime_error("has left");
    if (arrived < 0) return;
    incoming_.give(arrived, SSL_get_rbio(tls_.get()), [this] {
        char record[SSL3_RT_MAX_PLAIN_LENGTH];
        while (const auto length = transferred(SSL_read(tls_.get(), record, sizeof record))) {
            in_.append(record, length);
            if (options_.slowReading) nextRead_ = Clock::now() + 100ms;
            if (stage_ == Stage::handshake) takeRequest();
            if (stage_ == Stage::tunnel) takeFrames();
        }
    });
}

void Session::write() {
    for (;;) {
        if (stage_ == Stage::configuration && !silent_ && !closing_ &&
            (out_.empty() || options_.together))
            sendConfiguration();
        if (out_.empty()) {
            if (closing_) throw std::runtime_error("is dismissed");
            return;
        }
        const auto records = nextRecords();
        const tls::Ahead ahead(tls::Ahead::plain, records);
        for (std::size_t i = 0; i < records.size() && sent_ < out_.size(); ++i) {
            // What OpenSSL could not send yet must be given again with the same length.
            if (piece_ == 0)
                piece_ =
                    std::min(out_.size() - sent_, options_.oddWrites ? oddLength() : maxUnsent);
            const auto length =
                transferred(SSL_write(tls_.get(), out_.data() + sent_, static_cast<int>(piece_)));
            if (length == 0) return;
            piece_ = 0;
            sent_ += length;
        }
        if (sent_ == out_.size() || sent_ > maxUnsent) out_.erase(0, std::exchange(sent_, 0));
    }
}

/// What TLS will make of the bytes to be sent.
std::vector<tls::Bytes> Session::nextRecords() const {
    std::vector<tls::Bytes> records;
    tls::Bytes rest(reinterpret_cast<const std::uint8_t*>(out_.data()), out_.size());
    for (rest = rest.subspan(sent_); !rest.empty() && records.size() < 16;) {
        records.push_back(rest.first(std::min<std::size_t>(rest.size(), SSL3_RT_MAX_PLAIN_LENGTH)));
        rest = rest.subspan(records.back().size());
    }
    return records;
}

void Session::takeRequest() {
    const auto end = in_.find("\r\n\r\n");
    if (end == in_.npos) {
        if (in_.size() > maxRequest) throw std::runtime_error("sent too long a request");
        return;
    }
    enter(Stage::request);
    if (silent_ || closing_) return;

    const std::string request = in_.substr(0, end + 2);
    in_.erase(0, end + 4);
    const bool certified = SSL_get0_peer_certificate(tls_.get()) != nullptr;
    const Answer answer = answerRequest(request, certified, options_.users);
    const char* name = SSL_get_servername(tls_.get(), TLSEXT_NAMETYPE_host_name);
    log("uses "s + SSL_get_cipher_name(tls_.get()) + " and calls for " + (name ? name : "nobody"));
    log("asks " + printable(request));
    log("gets " + answer.text.substr(0, answer.text.find('\r')));
    out_ += answer.text;
    if (answer.accepted)
        enter(Stage::configuration);
    else
        closing_ = true;
}

void Session::sendConfiguration() {
    appendFrame(out_, Opcode::text, options_.configuration);
    out_ += options_.raw;
    enter(Stage::tunnel);
    if (options_.ping > 0ms && !silent_) nextPing_ = Clock::now() + options_.ping;
}

void Session::takeFrames() {
    std::string_view rest = in_;
    while (const auto frame = takeFrame(rest)) {
        if (frame->opcode == Opcode::pong) {
            pongs_ += frame->payload == "\1";
            continue;
        }
        received_.add(frame->payload.size());
        if (options_.tun < 0) {
            if (const auto answer = testbed::answerPacket(frame->payload))
                for (int i = 0; i < options_.answers; ++i) append(*answer);
        } else if (::write(options_.tun, frame->payload.data(), frame->payload.size()) < 0) {
            log("sent a packet that the device refuses");
        }
    }
    in_.erase(0, in_.size() - rest.size());
}

void Session::sendPacket(std::string_view packet) {
    if (stage_ == Stage::tunnel && !silent_ && out_.size() - sent_ < maxUnsent) append(packet);
}

void Session::append(std::string_view packet) {
    appendFrame(out_, Opcode::binary, packet);
    delivered_.add(packet.size());
}

std::size_t Session::transferred(int result) {
    if (result > 0) return result;
    switch (SSL_get_error(tls_.get(), result)) {
        case SSL_ERROR_WANT_READ:
        case SSL_ERROR_WANT_WRITE:
            return 0;
        case SSL_ERROR_ZERO_RETURN:
            throw std::runtime_error("has left, and said so in TLS");
        default:
            throw tlsError("has left");
    }
}

void Session::log(const std::string& text) const {
    std::printf("client %d %s\n", number_, text.c_str());
}

}  // namespace k4gateway
