#include "core/easy_net/tcpsocket.h"

#include <netinet/in.h>
#include <sys/time.h>
#include <unistd.h>

#include <cerrno>
#include <stdexcept>

#include "core/messages/download.h"

namespace easy_net::ssl {
namespace {

const TcpSocket& socketOf(BIO* bio) {
    return *static_cast<const TcpSocket*>(BIO_get_data(bio));
}

/// Tells OpenSSL what a call has done, and whether to try it again.
int report(BIO* bio, ssize_t count, int direction) {
    BIO_clear_retry_flags(bio);
    if (count < 0 && errno == EAGAIN) BIO_set_flags(bio, direction | BIO_FLAGS_SHOULD_RETRY);
    return static_cast<int>(count);
}

BIO_METHOD* makeMethod() {
    BIO_METHOD* const method =
        BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "easy_net socket");
    BIO_meth_set_write(method, [](BIO* bio, const char* data, int size) {
        return report(bio, socketOf(bio).send(data, size), BIO_FLAGS_WRITE);
    });
    BIO_meth_set_read(method, [](BIO* bio, char* data, int size) {
        return report(bio, socketOf(bio).receive(data, size), BIO_FLAGS_READ);
    });
    BIO_meth_set_ctrl(method, [](BIO*, int command, long, void*) -> long {
        return command == BIO_CTRL_FLUSH;  // nothing is held back
    });
    return method;
}

}  // namespace

TcpSocket::TcpSocket(int family, Clock::time_point end)
    : fd_(socket(family, SOCK_STREAM | SOCK_CLOEXEC, IPPROTO_TCP)), end_(end) {
    if (fd_ < 0) throw std::runtime_error(kvr::messages::socket_failed());
    setTimeout(std::chrono::seconds(9));
}

TcpSocket::~TcpSocket() {
    close(fd_);
}

void TcpSocket::setTimeout(std::chrono::milliseconds time) {
    const timeval value{time.count() / 1000, time.count() % 1000 * 1000};
    for (const int option : {SO_SNDTIMEO, SO_RCVTIMEO})
        setsockopt(fd_, SOL_SOCKET, option, &value, sizeof value);
}

int TcpSocket::connect(const sockaddr* address, socklen_t length) const {
    return ::connect(fd_, address, length);
}

/// Makes a system call anew when a signal has interrupted it, but not after the end.
template <typename Call>
ssize_t TcpSocket::repeat(Call call) const {
    while (Clock::now() < end_) {
        const ssize_t count = call();
        if (count >= 0 || errno != EINTR) return count;
    }
    errno = ETIMEDOUT;
    return -1;
}

ssize_t TcpSocket::send(const void* data, std::size_t size, int flags) const {
    return repeat([&] { return ::send(fd_, data, size, flags | MSG_NOSIGNAL); });
}

ssize_t TcpSocket::receive(void* data, std::size_t size) const {
    return repeat([&] { return recv(fd_, data, size, 0); });
}

void TcpSocket::hangUp() const {
    shutdown(fd_, SHUT_RDWR);
}

bool TcpSocket::isLocal() const {
    sockaddr_storage peer{};
    socklen_t length = sizeof peer;
    auto* const address = reinterpret_cast<sockaddr*>(&peer);
    getpeername(fd_, address, &length);
    return isOwn(address, length);
}

bool isOwn(const sockaddr* address, socklen_t length) {
    // Nobody can bind to another machine's address. On this one, at most the port is taken.
    const int probe = socket(address->sa_family, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool isOthers = bind(probe, address, length) != 0 && errno == EADDRNOTAVAIL;
    close(probe);
    return !isOthers;
}

BIO* TcpSocket::makeBio() const {
    static BIO_METHOD* const method = makeMethod();
    BIO* const bio = BIO_new(method);
    if (!bio) return nullptr;
    BIO_set_data(bio, const_cast<TcpSocket*>(this));
    BIO_set_init(bio, 1);
    return bio;
}

}  // namespace easy_net::ssl
