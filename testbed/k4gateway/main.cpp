#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <memory>
#include <vector>

#include "testbed/gateway/program.h"
#include "testbed/k4gateway/options.h"
#include "testbed/k4gateway/session.h"
#include "testbed/k4gateway/tls.h"

namespace k4gateway {
namespace {

using Sessions = std::vector<std::unique_ptr<Session>>;

int listenAt(const Options& options) {
    const int listener = testbed::openSocket(SOCK_STREAM, options.address, options.port);
    // Each record leaves by itself, and slow reading is felt soon.
    const int yes = 1, small = 4096;
    setsockopt(listener, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    if (options.slowReading) setsockopt(listener, SOL_SOCKET, SO_RCVBUF, &small, sizeof small);
    testbed::checked(listen(listener, SOMAXCONN), "listen");
    std::printf("listening on port %d\n", testbed::portOf(listener));
    return listener;
}

/// Hands what the device has to the latest client.
void deliver(int device, const Sessions& sessions) {
    char packet[65536];
    for (int packets = 0; packets < 64; ++packets) {
        const auto length = read(device, packet, sizeof packet);
        if (length <= 0) return;
        if (!sessions.empty()) sessions.back()->sendPacket({packet, static_cast<size_t>(length)});
    }
}

void run(Options options) {
    const Context context = makeContext(options);
    const int signals = testbed::openSignals({SIGINT, SIGTERM, SIGUSR1}),
              listener = listenAt(options);
    Sessions sessions;
    for (int clients = 0;;) {
        std::vector<pollfd> polled = {
            {signals, POLLIN, 0}, {listener, POLLIN, 0}, {options.tun, POLLIN, 0}};
        const auto now = Session::Clock::now();
        auto deadline = now + std::chrono::hours(1);
        for (const auto& session : sessions) {
            polled.push_back({session->socket(), session->events(), 0});
            deadline = std::min(deadline, session->deadline());
        }
        const auto wait = std::chrono::ceil<std::chrono::milliseconds>(deadline - now).count();
        if (poll(polled.data(), polled.size(), std::max(0, static_cast<int>(wait))) < 0) continue;

        if (polled[2].revents) deliver(options.tun, sessions);
        for (std::size_t i = 0; i < sessions.size(); ++i)
            if (!sessions[i]->serve(polled[3 + i].revents)) sessions[i].reset();
        std::erase(sessions, nullptr);

        if (polled[1].revents) {
            const int client = accept4(listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
            if (client >= 0)
                sessions.push_back(
                    std::make_unique<Session>(++clients, client, context.get(), options));
        }
        if (polled[0].revents) {
            if (testbed::takeSignal(signals) != SIGUSR1) return;
            sessions.clear();
        }
    }
}

}  // namespace
}  // namespace k4gateway

int main(int argc, char** argv) try {
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    k4gateway::run(k4gateway::readOptions(argc, argv));
} catch (const std::exception& error) {
    std::fprintf(stderr, "k4gateway: %s\n", error.what());
    return 1;
}
