#include "k3proto/connection/udp.h"

#include <netinet/in.h>

#include <cerrno>

#include "k3crypto/log.h"

namespace K3Proto {

UdpConnection::UdpConnection(ConnectionObserver& observer, const ConnectionParams& params,
                             Patience patience)
    : SocketConnection(observer, params, patience, SOCK_DGRAM) {
    Log::inf("Connecting using UDP proto");
}

bool UdpConnection::bind() {
    if (params_.localPort == 0) return true;
    const sockaddr_in local{
        AF_INET, htons(static_cast<std::uint16_t>(params_.localPort)), {INADDR_ANY}, {}};
    if (::bind(socket_, reinterpret_cast<const sockaddr*>(&local), sizeof local) == 0) return true;
    Log::failure("Could not bind local port");
    return fail(Error::ServerUnreach);
}

long UdpConnection::readData() {
    iovec parts[most];
    mmsghdr messages[most] = {};
    for (std::size_t i = 0; i < most; ++i) {
        parts[i] = {&buffer_[i * longest], longest};
        messages[i].msg_hdr.msg_iov = &parts[i];
        messages[i].msg_hdr.msg_iovlen = 1;
    }
    const int count = recvmmsg(socket_, messages, most, 0, nullptr);
    if (count < 0) return -1;
    long length = 0;
    for (int i = 0; i < count; ++i) {
        if (messages[i].msg_len > 0)
            observer_.onNewData(&buffer_[i * longest], messages[i].msg_len);
        length += messages[i].msg_len;
    }
    if (length > 0) return length;
    errno = EAGAIN;  // an empty datagram ends nothing
    return -1;
}

long UdpConnection::send(std::span<const std::string> frames) {
    iovec parts[batch];
    mmsghdr messages[batch] = {};
    for (std::size_t i = 0; i < frames.size(); ++i) {
        parts[i] = {const_cast<char*>(frames[i].data()), frames[i].size()};
        messages[i].msg_hdr.msg_iov = &parts[i];
        messages[i].msg_hdr.msg_iovlen = 1;
    }
    return sendmmsg(socket_, messages, frames.size(), MSG_NOSIGNAL);
}

}  // namespace K3Proto
