#include "k3proto/connection/socket.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <future>
#include <thread>

#include "k3crypto/log.h"

namespace K3Proto {
namespace {

using namespace std::chrono_literals;

/// Between two looks whether the attempt has been given up.
constexpr auto slice = 100ms;

std::optional<in_addr> lookUp(const std::string& host) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), nullptr, &wanted, &found)) return {};
    const in_addr address = reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr;
    freeaddrinfo(found);
    return address;
}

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

std::optional<in_addr> SocketConnection::resolve(const std::string& host) const {
    if (in_addr address; inet_pton(AF_INET, host.c_str(), &address) == 1) return address;
    // Nothing ends a look-up early. Its thread goes on alone when the attempt has been given up.
    std::promise<std::optional<in_addr>> promise;
    auto address = promise.get_future();
    std::thread([host, promise = std::move(promise)]() mutable {
        promise.set_value(lookUp(host));
    }).detach();
    while (address.wait_for(slice) != std::future_status::ready)
        if (observer_.givenUp()) return {};
    return address.get();
}

bool SocketConnection::connectTo(const std::string& host, int port) {
    const auto address = resolve(host);
    if (observer_.givenUp()) return false;
    if (!address) {
        Log::err("Bad server address provided: %s", host.c_str());
        return fail(Error::ServerUnreach);
    }
    char text[INET_ADDRSTRLEN];
    Log::inf("Connecting to %s", inet_ntop(AF_INET, &*address, text, sizeof text));
    Log::inf(type_ == SOCK_DGRAM ? "Using blocking connection" : "Using non-blocking connection");

    const sockaddr_in peer{AF_INET, htons(static_cast<std::uint16_t>(port)), *address, {}};
    bool connected = ::connect(socket_, reinterpret_cast<const sockaddr*>(&peer), sizeof peer) == 0;
    if (!connected && type_ == SOCK_DGRAM) {
        Log::failure("Could not set remote IP and port");
        fail(Error::ServerUnreach);
    } else if (!connected && errno != EINPROGRESS) {
        Log::failure("Connect error");
        fail(Error::InternalNonfatalError);
    } else if (!connected) {
        connected = finishConnecting();
    }
    Log::inf(connected ? "Socket connection established!" : "Unable establish connection");
    return connected;
}

bool SocketConnection::finishConnecting() const {
    switch (waitFor(POLLOUT, Clock::now() + patience_.connect)) {
        case Wait::givenUp:
            return false;
        case Wait::late:
            Log::err("Connection time out");
            return fail(Error::ServerTimeout);
        case Wait::ready:
            break;
    }
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(socket_, SOL_SOCKET, SO_ERROR, &error, &size);
    if (!error) return true;
    errno = error;
    Log::failure("Connect error");
    return fail(Error::ServerUnreach);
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
