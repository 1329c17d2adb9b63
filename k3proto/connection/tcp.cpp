#include "k3proto/connection/tcp.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>

#include "k3crypto/log.h"

namespace K3Proto {

TcpConnection::TcpConnection(ConnectionObserver& observer, const ConnectionParams& params,
                             Patience patience)
    : SocketConnection(observer, params, patience, SOCK_STREAM) {
    Log::inf("Connecting using TCP proto");
}

int TcpConnection::createSocket() {
    // A small packet must not wait until the one before it has been confirmed.
    const int on = 1;
    if (SocketConnection::createSocket() >= 0)
        setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    return socket_;
}

long TcpConnection::readData() {
    const auto room = records_.room();
    const long length = recv(socket_, room.data(), room.size(), 0);
    if (length <= 0) return length;
    if (records_.received(length, [this](auto frames) { observer_.onNewData(frames); }))
        return length;
    errno = EPROTO;
    return -1;
}

long TcpConnection::send(std::span<const std::string> frames) {
    RecordHeader headers[batch];
    iovec parts[1 + 2 * batch] = {{rest_.data(), rest_.size()}};
    std::size_t count = 1;
    for (std::size_t i = 0; i < frames.size(); ++i) {
        headers[i] = recordHeader(frames[i].size());
        parts[count++] = {headers[i].data(), headers[i].size()};
        parts[count++] = {const_cast<char*>(frames[i].data()), frames[i].size()};
    }
    msghdr message{};
    message.msg_iov = parts;
    message.msg_iovlen = count;
    const long length = sendmsg(socket_, &message, MSG_NOSIGNAL);
    if (length < 0) return -1;

    std::size_t left = length, done = 0;
    const std::size_t old = std::min(left, rest_.size());
    rest_.erase(0, old);
    for (left -= old; left > 0; ++done) {
        const std::size_t size = sizeof(RecordHeader) + frames[done].size();
        if (left < size) {
            rest_.assign(headers[done].begin(), headers[done].end());
            rest_.append(frames[done]).erase(0, left);
        }
        left -= std::min(left, size);
    }
    return done;
}

}  // namespace K3Proto
