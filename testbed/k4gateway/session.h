// One client's connection, from the TLS handshake to the last packet. Nothing here ever waits.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

#include "k4proto/tls/incoming.h"
#include "testbed/gateway/packet.h"
#include "testbed/k4gateway/options.h"
#include "testbed/k4gateway/tls.h"

namespace k4gateway {

class Session {
public:
    using Clock = std::chrono::steady_clock;

    /// Takes over the socket. The number is for the output.
    Session(int number, int socket, SSL_CTX* context, Options& options);
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;
    /// Closes the connection, with a notice in TLS unless the options forbid it.
    ~Session();

    int socket() const { return socket_; }
    /// What poll() has to watch the socket for, and when serve() is due at the latest.
    short events() const;
    Clock::time_point deadline() const;

    /// Does all that can be done now, given what poll() found. False when the connection is over.
    bool serve(short found);
    /// Sends an IP packet, or drops it while the client doesn't keep up.
    void sendPacket(std::string_view packet);

private:
    void enter(Stage stage);
    bool reads() const;
    void read();
    void write();
    std::vector<tls::Bytes> nextRecords() const;
    void takeRequest();
    void takeFrames();
    void sendConfiguration();
    void append(std::string_view packet);
    /// The bytes that OpenSSL moved, 0 when it has to wait. Throws when the client has left.
    std::size_t transferred(int result);
    void log(const std::string& text) const;

    const int number_, socket_;
    Options& options_;
    const Connection tls_;
    Stage stage_;
    bool silent_, closing_;  // closing: as soon as everything is sent
    tls::Incoming incoming_;
    std::string in_, out_;
    std::size_t sent_ = 0;   // bytes of out_
    std::size_t piece_ = 0;  // bytes after them that OpenSSL has begun to send
    Clock::time_point nextRead_ = Clock::time_point::min();
    Clock::time_point nextPing_ = Clock::time_point::max();
    testbed::Traffic received_, delivered_;
    int pings_ = 0, pongs_ = 0;
};

}  // namespace k4gateway
