#include "k3proto/connection/socket.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <random>

#include "common/ipaddress.h"
#include "common/lookup.h"
#include "k3crypto/log.h"

namespace K3Proto {
namespace {

using namespace std::chrono_literals;

/// Between two looks whether the attempt has been given up.
constexpr auto slice = 100ms;

/// Some routers drop packets that are too big for the next link without saying so. All of them take
/// segments of this size.
constexpr int largestSegment = 1200;

}  // namespace

SocketConnection::~SocketConnection() {
    if (socket_ >= 0) close(socket_);
}

bool SocketConnection::fail(Error error) const {
    observer_.onConnectionError(error);
    return false;
}

int SocketConnection::createSocket() {
    socket_ = socket(AF_INET, type_ | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (socket_ < 0) {
        Log::failure("Could not create socket");
        fail(Error::InternalFatalError);
    }
    if (type_ == SOCK_DGRAM) {
        // Datagrams that are too big for a link on the way travel in pieces.
        const int never = IP_PMTUDISC_DONT, megabyte = 1 << 20;
        setsockopt(socket_, IPPROTO_IP, IP_MTU_DISCOVER, &never, sizeof never);
        // Room for what a fast link brings while frames are decrypted: as much as anybody may have,
        // and for root all of it.
        for (const int option : {SO_RCVBUF, SO_RCVBUFFORCE})
            setsockopt(socket_, SOL_SOCKET, option, &megabyte, sizeof megabyte);
    }
    return socket_;
}

SocketConnection::Wait SocketConnection::waitFor(short event, Clock::time_point end) const {
    for (;;) {
        if (observer_.givenUp()) return Wait::givenUp;
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now());
        if (left <= 0ms) return Wait::late;
        pollfd wanted{socket_, event, 0};
        if (poll(&wanted, 1, static_cast<int>(std::min(left, slice).count())) > 0)
            return Wait::ready;
    }
}

bool SocketConnection::connectTo(const std::string& host, int port) {
    auto addresses = kvr::lookUp(host, [this] { return observer_.givenUp(); });
    if (observer_.givenUp()) return false;
    if (addresses.empty()) {
        Log::err("Bad server address provided: %s", host.c_str());
        return fail(Error::ServerUnreach);
    }
    // Datagrams don't tell whether anybody is there, so each attempt has to take its chance.
    if (type_ == SOCK_DGRAM) addresses = {addresses[std::random_device()() % addresses.size()]};
    std::optional<Error> error;
    for (const std::uint32_t address : addresses) {
        error = connectTo(address, port);
        if (observer_.givenUp()) return false;
        if (!error) break;
    }
    Log::inf(error ? "Unable establish connection" : "Socket connection established!");
    return !error || fail(*error);
}

std::optional<Error> SocketConnection::connectTo(std::uint32_t address, int port) {
    const sockaddr_in peer{AF_INET, htons(static_cast<std::uint16_t>(port)), {htonl(address)}, {}};
    Log::inf("Connecting to %s", kvr::dotted(address).c_str());
    Log::inf(type_ == SOCK_DGRAM ? "Using blocking connection" : "Using non-blocking connection");

    if (type_ == SOCK_STREAM) {
        // Forgets the address before, and with it the size.
        const sockaddr nowhere{AF_UNSPEC, {}};
        ::connect(socket_, &nowhere, sizeof nowhere);
        setsockopt(socket_, IPPROTO_TCP, TCP_MAXSEG, &largestSegment, sizeof largestSegment);
    }
    if (::connect(socket_, reinterpret_cast<const sockaddr*>(&peer), sizeof peer) == 0) return {};
    if (errno == EINPROGRESS) return finishConnecting();
    Log::failure(type_ == SOCK_DGRAM ? "Could not set remote IP and port" : "Connect error");
    return type_ == SOCK_DGRAM ? Error::ServerUnreach : Error::InternalNonfatalError;
}

std::optional<Error> SocketConnection::finishConnecting() const {
    if (waitFor(POLLOUT, Clock::now() + patience_.connect) != Wait::ready) {
        Log::err("Connection time out");
        return Error::ServerTimeout;
    }
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(socket_, SOL_SOCKET, SO_ERROR, &error, &size);
    if (!error) return {};
    errno = error;
    Log::failure("Connect error");
    return Error::ServerUnreach;
}

std::size_t SocketConnection::writeData(std::span<const std::string> frames) {
    constexpr std::size_t longest = 65507;  // what a datagram holds, and a record too
    std::size_t done = 0;
    while (done < frames.size() || unfinished()) {
        const auto next = frames.subspan(done, std::min(batch, frames.size() - done));
        const auto tooLong =
            std::ranges::find_if(next, [](const auto& frame) { return frame.size() > longest; });
        if (tooLong == next.begin() && !next.empty() && !unfinished()) {
            Log::err("Ignoring a frame of %zu bytes", tooLong->size());
            ++done;
            continue;
        }
        const long sent = send({next.begin(), tooLong});
        if (sent < 0) break;
        done += sent;
    }
    return done;
}

}  // namespace K3Proto
