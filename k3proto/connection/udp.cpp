#include "k3proto/connection/udp.h"

#include <netinet/in.h>
#include <netinet/udp.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "k3crypto/log.h"

namespace K3Proto {
namespace {

/// Not every device can cut a message, and none into pieces that are too big for it.
bool refusesJoined(int error) {
    return error == EINVAL || error == EIO || error == EMSGSIZE;
}

}  // namespace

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
    std::span<char> frames[most];
    std::size_t filled = 0;
    long length = 0;
    for (int i = 0; i < count; ++i) {
        if (messages[i].msg_len > 0)
            frames[filled++] = {&buffer_[i * longest], messages[i].msg_len};
        length += messages[i].msg_len;
    }
    if (filled > 0) {
        observer_.onNewData({frames, filled});
        return length;
    }
    errno = EAGAIN;  // an empty datagram ends nothing
    return -1;
}

std::size_t UdpConnection::neighbours(std::span<const std::string> frames) const {
    constexpr std::size_t longestMessage = 65507;
    const std::size_t size = frames[0].size();
    const auto other = std::ranges::find_if(
        frames, [size](const std::string& frame) { return frame.size() != size; });
    return joins_ ? std::min<std::size_t>(other - frames.begin(), longestMessage / size) : 1;
}

long UdpConnection::send(std::span<const std::string> frames) {
    iovec parts[batch];
    mmsghdr messages[batch] = {};
    alignas(cmsghdr) char controls[batch][CMSG_SPACE(sizeof(std::uint16_t))] = {};
    std::size_t ends[batch], count = 0;
    for (std::size_t i = 0; i < frames.size(); ends[count++] = i) {
        msghdr& message = messages[count].msg_hdr;
        message.msg_iov = &parts[i];
        message.msg_iovlen = neighbours(frames.subspan(i));
        if (message.msg_iovlen > 1) {
            // The system cuts it into datagrams of this size.
            const auto size = static_cast<std::uint16_t>(frames[i].size());
            message.msg_control = controls[count];
            message.msg_controllen = sizeof controls[count];
            cmsghdr* const control = CMSG_FIRSTHDR(&message);
            *control = {CMSG_LEN(sizeof size), SOL_UDP, UDP_SEGMENT};
            std::memcpy(CMSG_DATA(control), &size, sizeof size);
        }
        for (const std::size_t end = i + message.msg_iovlen; i < end; ++i)
            parts[i] = {const_cast<char*>(frames[i].data()), frames[i].size()};
    }
    const int sent = sendmmsg(socket_, messages, count, MSG_NOSIGNAL);
    if (sent > 0) return static_cast<long>(ends[sent - 1]);
    if (messages[0].msg_hdr.msg_iovlen == 1 || !refusesJoined(errno)) return -1;
    Log::inf("Datagrams leave one by one: %s", std::strerror(errno));
    joins_ = false;
    return send(frames);
}

}  // namespace K3Proto
