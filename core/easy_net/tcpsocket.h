// A TCP socket whose server can neither hold it up for ever nor end the process.
#pragma once

#include <openssl/bio.h>
#include <sys/socket.h>
#include <sys/types.h>

#include <chrono>
#include <cstddef>

namespace easy_net::ssl {

class TcpSocket {
public:
    using Clock = std::chrono::steady_clock;

    /// Nothing is sent or received after `end`. Throws std::runtime_error.
    TcpSocket(int family, Clock::time_point end);
    TcpSocket(const TcpSocket&) = delete;
    TcpSocket& operator=(const TcpSocket&) = delete;
    ~TcpSocket();

    /// How long each call below may wait.
    void setTimeout(std::chrono::milliseconds time);

    // As the system calls: -1 and errno on failure, which is EAGAIN when the server was too slow.

    int connect(const sockaddr* address, socklen_t length) const;
    ssize_t send(const void* data, std::size_t size, int flags = 0) const;
    ssize_t receive(void* data, std::size_t size) const;

    /// From any thread: the calls above end at once.
    void hangUp() const;
    /// Whether it leads to this machine.
    bool isLocal() const;

    /// OpenSSL's way to the socket, which outlives it. Null without memory.
    BIO* makeBio() const;

private:
    template <typename Call>
    ssize_t repeat(Call call) const;

    const int fd_;
    const Clock::time_point end_;
};

/// Whether an address is one of this machine's.
bool isOwn(const sockaddr* address, socklen_t length);

}  // namespace easy_net::ssl
