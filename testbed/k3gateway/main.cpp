/*
 * Serves clients over TCP and UDP from a single poll() loop in run(). What arrives on a socket
 * goes frame by frame into that client's Session; serving the session lets it act, and the frames
 * it then has are taken from it and sent. TcpClient keeps one socket with the bytes not yet parsed
 * or sent, while UdpClients keeps its sessions by address on one shared socket. The loop rebuilds
 * its list of sessions each round, since clients come and go, and sleeps no longer than until
 * their earliest deadline.
 */
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <memory>

#include "testbed/gateway/program.h"
#include "testbed/k3gateway/session.h"

namespace k3gateway {
namespace {

using Clock = Session::Clock;

// With so much unsent a client must read before anything more is taken from it.
constexpr std::size_t maxUnsent = 1 << 20;

/// Each frame follows 0xAA, 1 and its length in two bytes, the lowest first.
class TcpClient {
public:
    /// Takes over the socket.
    TcpClient(int number, int socket, const Options& options)
        : socket_(socket), session_(number, options, false, Clock::now()) {}
    TcpClient(const TcpClient&) = delete;
    TcpClient& operator=(const TcpClient&) = delete;
    ~TcpClient() {
        // serve() may have ended the session already, so Session::end() must bear a second call.
        session_.end("is dropped");
        close(socket_);
    }

    Session& session() { return session_; }
    pollfd polled() const {
        // POLLOUT is asked for only with bytes waiting; otherwise poll() would return at once,
        // round after round.
        const bool reads = out_.size() < maxUnsent, writes = !out_.empty();
        return {socket_, static_cast<short>((reads ? POLLIN : 0) | (writes ? POLLOUT : 0)), 0};
    }

    /// Does all that can be done now, given what poll() found. False when the connection is over.
    bool serve(short found) {
        // POLLHUP and POLLERR also lead to read(), where recv() tells how the connection stands.
        // The session is served even when nothing came, since its deadline may be due.
        if (found & ~POLLOUT && !read()) {
            session_.end("has closed the connection");
            return false;
        }
        session_.serve(Clock::now());
        return write();
    }

private:
    static constexpr std::size_t headerLength = 4;

    bool read() {
        char bytes[65536];
        const auto length = recv(socket_, bytes, sizeof bytes, MSG_DONTWAIT);
        if (length <= 0) return length < 0 && errno == EAGAIN;
        in_.append(bytes, length);
        std::string_view rest = in_;
        while (rest.size() >= headerLength) {
            if (!rest.starts_with("\xaa\x01")) return false;
            // Bytes 34 12 give 0x1234, a frame of 4660 bytes. The casts keep bytes from 0x80 up
            // from being sign-extended.
            const std::size_t frame =
                static_cast<std::uint8_t>(rest[2]) | static_cast<std::uint8_t>(rest[3]) << 8;
            // Part of a frame stays in in_ until the rest arrives. `rest` points into in_, which
            // therefore must not change inside the loop.
            if (rest.size() < headerLength + frame) break;
            session_.receive(rest.substr(headerLength, frame), Clock::now());
            rest.remove_prefix(headerLength + frame);
        }
        in_.erase(0, in_.size() - rest.size());
        return true;
    }

    bool write() {
        for (const auto& [bytes, raw] : session_.take()) {
            if (!raw)
                out_ += {'\xaa', 1, static_cast<char>(bytes.size()),
                         static_cast<char>(bytes.size() >> 8)};
            out_ += bytes;
        }
        const auto length = send(socket_, out_.data(), out_.size(), MSG_DONTWAIT);
        if (length < 0) return errno == EAGAIN;
        out_.erase(0, length);
        // An ended session stays until its last bytes are out.
        return !session_.ended() || !out_.empty();
    }

    const int socket_;
    Session session_;
    std::string in_, out_;
};

/// All clients over UDP: each frame is one datagram, and its address tells whose it is. Many go in
/// one call, for the clients under test do so as well.
class UdpClients {
public:
    UdpClients(int socket, const Options& options, int& count)
        : socket_(socket), options_(options), count_(count) {
        const int large = 4 << 20;
        for (const int buffer : {SO_RCVBUF, SO_SNDBUF})
            setsockopt(socket, SOL_SOCKET, buffer, &large, sizeof large);
    }

    void read() {
        sockaddr_in addresses[atOnce];
        iovec buffers[atOnce];
        mmsghdr messages[atOnce]{};
        // Each message gets its own 64 KiB slice of received_, enough for any UDP datagram over
        // IPv4. What exceeds 64 datagrams waits for the next round.
        for (std::size_t i = 0; i < atOnce; ++i) {
            buffers[i] = {&received_[i * largest], largest};
            messages[i].msg_hdr = {&addresses[i], sizeof addresses[i], &buffers[i], 1, {}, 0, 0};
        }
        const int count = recvmmsg(socket_, messages, atOnce, MSG_DONTWAIT, nullptr);
        for (int i = 0; i < count; ++i) {
            const std::string_view frame(&received_[i * largest], messages[i].msg_len);
            if (Client* client = find(addresses[i], frame))
                client->session.receive(frame, Clock::now());
        }
    }

    void serve() {
        for (auto& [key, client] : clients_) {
            client.session.serve(Clock::now());
            write(client);
        }
    }

    void drop() {
        for (auto& [key, client] : clients_) client.session.end("is dropped");
        clients_.clear();
    }

    template <class Action>
    void forEach(const Action& action) {
        for (auto& [key, client] : clients_) action(client.session);
    }

private:
    struct Client {
        sockaddr_in address;
        Session session;
    };

    /// Null for strangers, unless they begin to negotiate.
    Client* find(const sockaddr_in& address, std::string_view frame) {
        const std::pair key(address.sin_addr.s_addr, address.sin_port);
        const auto known = clients_.find(key);
        if (known != clients_.end()) return &known->second;
        // A 0 byte, then the start of a PPP frame with an LCP Configure-Request. The length is
        // given because the literal begins with a zero.
        if (!frame.starts_with(std::string_view("\0\xff\x03\xc0\x21\x01", 6))) return nullptr;
        // A std::map does not move its entries, so pointers to clients and their sessions stay
        // valid when others are added. The count is shared with TCP, so numbers do not repeat
        // between the two.
        return &clients_.emplace(key, Client{address, {++count_, options_, true, Clock::now()}})
                    .first->second;
    }

    void write(Client& client) {
        auto frames = client.session.take();
        std::vector<iovec> buffers;
        std::vector<mmsghdr> messages;
        // The messages point to these entries, so the vector must not grow beyond what is
        // reserved.
        buffers.reserve(frames.size());
        for (auto& [bytes, raw] : frames) {
            buffers.push_back({bytes.data(), bytes.size()});
            messages.push_back(
                {{&client.address, sizeof client.address, &buffers.back(), 1, {}, 0, 0}, 0});
        }
        // sendmmsg() may take fewer than offered, so the rest is offered again. After an error the
        // remaining frames are lost, as datagrams may be.
        for (std::size_t sent = 0; sent < messages.size();) {
            const int count = sendmmsg(socket_, &messages[sent], messages.size() - sent, 0);
            if (count <= 0) return;
            sent += count;
        }
    }

    static constexpr std::size_t atOnce = 64, largest = 65536;

    const int socket_;
    const Options& options_;
    int& count_;
    std::map<std::pair<in_addr_t, in_port_t>, Client> clients_;
    std::string received_ = std::string(atOnce * largest, '\0');
};

/// Both on the same port. The first is for TCP.
std::pair<int, int> openSockets(const Options& options) {
    // With port 0 the system picks a free TCP port, and UDP must get the same one. If that is
    // taken, another pair is tried, up to 101 in all. A given port gets a single try.
    for (int tries = 0;; ++tries) {
        const int tcp = testbed::openSocket(SOCK_STREAM, options.address, options.port);
        try {
            const int udp = testbed::openSocket(SOCK_DGRAM, options.address, testbed::portOf(tcp));
            const int yes = 1;
            setsockopt(tcp, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
            testbed::checked(listen(tcp, SOMAXCONN), "listen");
            std::printf("listening on port %d\n", testbed::portOf(tcp));
            return {tcp, udp};
        } catch (const std::system_error&) {
            close(tcp);
            if (options.port || tries == 100) throw;  // somebody else's UDP port
        }
    }
}

/// Hands what the device has to the latest client.
void deliver(int device, const std::vector<Session*>& sessions) {
    // Without sessions this is end(), and packets are read and thrown away, or poll() would report
    // them again at once.
    const auto latest = std::ranges::max_element(sessions, {}, &Session::openSince);
    char packet[65536];
    // At most 64 a round, so that the clients get their turn. The device must not block, for
    // read() is called until nothing is left.
    for (int packets = 0; packets < 64; ++packets) {
        const auto length = read(device, packet, sizeof packet);
        if (length <= 0) return;
        if (latest != sessions.end())
            (*latest)->sendPacket({packet, static_cast<std::size_t>(length)});
    }
}

void run(const Options& options) {
    const Eap probe(options);  // so that a wrong key is told at once
    const int signals = testbed::openSignals({SIGINT, SIGTERM, SIGUSR1, SIGUSR2});
    const auto [listener, datagrams] = openSockets(options);
    int count = 0;
    std::vector<std::unique_ptr<TcpClient>> tcp;
    UdpClients udp(datagrams, options, count);
    for (;;) {
        // The order matters: entries 0 to 3 are looked up by number below, and TCP client i has
        // entry 4 + i.
        std::vector<pollfd> polled = {{signals, POLLIN, 0},
                                      {listener, POLLIN, 0},
                                      {datagrams, POLLIN, 0},
                                      {options.tun, POLLIN, 0}};
        std::vector<Session*> sessions;
        for (const auto& client : tcp) {
            polled.push_back(client->polled());
            sessions.push_back(&client->session());
        }
        udp.forEach([&](Session& session) { sessions.push_back(&session); });
        const auto now = Clock::now();
        auto deadline = now + std::chrono::hours(1);
        for (const auto* session : sessions) deadline = std::min(deadline, session->deadline());
        // Rounded up, so that 0.3 ms becomes 1 and not 0, with which the loop would spin until the
        // deadline. A negative timeout would make poll() wait without limit, hence the max()
        // below.
        const auto wait = std::chrono::ceil<std::chrono::milliseconds>(deadline - now).count();
        if (poll(polled.data(), polled.size(), std::max(0, static_cast<int>(wait))) < 0) continue;

        if (polled[0].revents) {
            const int signal = testbed::takeSignal(signals);
            if (signal == SIGUSR2) {
                for (auto* session : sessions) session->dismiss();
            } else {
                tcp.clear();
                udp.drop();
                // `sessions` and `polled` now refer to destroyed clients, so the round ends here.
                if (signal == SIGUSR1) continue;
                return;
            }
        }
        // Comes before the clients are served, since that may destroy sessions that the list
        // points to.
        if (polled[3].revents) deliver(options.tun, sessions);
        // Finished clients are only emptied here, to keep the indices in step with `polled`, and
        // removed afterwards.
        for (std::size_t i = 0; i < tcp.size(); ++i)
            if (!tcp[i]->serve(polled[4 + i].revents)) tcp[i].reset();
        std::erase(tcp, nullptr);
        if (polled[2].revents) udp.read();
        udp.serve();

        // Comes last, because a new client has no entry in `polled`. Serving it with 0 sends what
        // its session has to say first without waiting for poll().
        if (polled[1].revents) {
            const int client = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
            if (client >= 0) {
                tcp.push_back(std::make_unique<TcpClient>(++count, client, options));
                if (!tcp.back()->serve(0)) tcp.pop_back();
            }
        }
    }
}

}  // namespace
}  // namespace k3gateway

int main(int argc, char** argv) try {
    // Line buffering lets a program that reads the output through a pipe see the port at once.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    k3gateway::run(k3gateway::readOptions(argc, argv));
} catch (const std::exception& error) {
    std::fprintf(stderr, "k3gateway: %s\n", error.what());
    return 1;
}
