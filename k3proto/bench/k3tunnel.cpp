// ./dev bench k3tunnel: packets through tunnels to an older gateway on this machine, beside the
// cipher alone with one packet after the other. Tunnels encrypt several at once.
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <thread>

#include "k3crypto/sharedkeys.h"
#include "k3crypto/tests/user.h"
#include "k3proto/client_impl.h"
#include "k3proto/library.h"
#include "testbed/k3gateway/eap.h"
#include "testbed/packets.h"
#include "testbed/program.h"

using namespace K3Proto;

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr std::size_t count = 20'000;  // packets in a run
constexpr int runs = 5;
constexpr int onTheirWay = 256;  // echoed packets at a time

void must(bool success, const char* what) {
    if (success) return;
    std::fprintf(stderr, "%s\n", what);
    std::exit(1);
}

double rate(Clock::time_point start) {
    return count / std::chrono::duration<double>(Clock::now() - start).count();
}

/// Packets in a second.
using Measure = std::function<double()>;

/// A session of its own, without a tunnel.
class Cipher : PPP::EapObserver {
public:
    Cipher(User& user, const k3gateway::Options& options) : gateway_(options) {
        PPP::EapNode node(*this, "client", user, user.cert, certificateFile("root.p7b"), "",
                          ProtoVersion::Gost2001);
        must(node.init() == Auth::Ready, "no credentials");
        while (!session_)
            for (const auto& packet : gateway_.next()) node.receive(packet);
    }

    double measure(const std::string& packet) {
        const auto start = Clock::now();
        for (std::size_t i = 0; i < count; ++i) {
            frame_ = packet;
            session_->encryptFrame(frame_);
        }
        return rate(start);
    }

private:
    void sendEap(std::string_view packet) override { gateway_.take(packet); }
    void onAuthSuccess(std::shared_ptr<Session> session) override { session_ = std::move(session); }
    void onAuthFailed(Error) override { must(false, "refused"); }
    void onNotify(Error) override {}
    bool givenUp() const override { return false; }

    k3gateway::Eap gateway_;
    std::shared_ptr<Session> session_;
    std::string frame_;
};

class Tunnel : IStatusMonitor, IDataMonitor {
public:
    Tunnel(User& user, std::uint16_t port, Transport transport) : client_(user, *this, this) {
        Settings settings{{}, "client", user.cert, certificateFile("root.p7b"), ""};
        settings.params.serverAddress = "127.0.0.1";
        settings.params.serverPort = port;
        settings.params.transport = transport;
        settings.params.protoVersion = ProtoVersion::Gost2001;
        client_.connect(settings);
        state_.wait(connecting);
        must(state_ == connected, "no connection");
    }
    ~Tunnel() {
        client_.disconnect();
        state_.wait(connected);
    }

    double measure(const std::string& packet, bool echoed) {
        const auto start = Clock::now();
        for (std::size_t sent = 0; sent < count;) {
            if (echoed && sent - received_ >= onTheirWay) {
                std::this_thread::yield();
            } else if (client_.sendData(packet)) {
                ++sent;
            } else {
                std::this_thread::sleep_for(50us);  // more come than can leave
            }
        }
        return rate(start);
    }

private:
    enum State { connecting, connected, over };
    void change(State state) {
        state_ = state;
        state_.notify_all();
    }
    void onSocketCreated(int) override {}
    void onDisconnected() override { change(over); }
    void onConnecting(ConnectingStage) override {}
    void onConnected(const IpConfig&) override { change(connected); }
    void onReconnecting(Error) override {}
    void onFailed(Error) override {}
    void onNotify(Error) override {}
    void onData(const char*, std::size_t) override { ++received_; }

    std::atomic<State> state_ = connecting;
    std::atomic<std::size_t> received_ = 0;
    ClientImpl client_;
};

void measure(User& user, Cipher& cipher, std::size_t size, Transport transport, bool echoed) {
    const std::string packet = ::packet(17, client, server, std::string(size - 20, 'x'));
    const auto files = testbed::certificates("2001");
    std::vector<std::string> options = {"--certificates",
                                        files / "server.p7b",
                                        "--key",
                                        files / "server.key",
                                        "--count-only",
                                        "--echo",
                                        "0"};
    if (echoed)
        options.insert(options.end(),
                       {"--answers", std::to_string(count) + ":" + std::to_string(size)});
    const testbed::Program gateway("k3gateway", options);

    struct Run {
        double tunnel, cipher;
        std::size_t lost;
    };
    std::vector<Run> results;
    for (int run = 1; run <= runs; ++run) {
        const double tunnel = Tunnel(user, gateway.port(), transport).measure(packet, echoed);
        const auto line = gateway.waitFor("client " + std::to_string(run) + " sent ");
        results.push_back({tunnel, cipher.measure(packet), count - std::stoul(line)});
    }
    std::ranges::nth_element(results, results.begin() + runs / 2, {},
                             [](const Run& run) { return run.tunnel / run.cipher; });
    const auto [tunnel, alone, lost] = results[runs / 2];
    std::printf("%5zu  %s  %-7s %9.0f %7.0f %9.0f %6.0f %% %6zu\n", size, enumToString(transport),
                echoed ? "echoed" : "one way", tunnel, tunnel * static_cast<double>(size) * 8 / 1e6,
                alone, 100 * tunnel / alone, lost);
}

}  // namespace

int main() {
    must(initialize(), "no start");
    User user;
    k3gateway::Options options;
    const auto mixKey = readSharedKeys().mix_key;
    options.mixKey = {mixKey.begin(), mixKey.end()};
    options.certificates = certificateFile("server.p7b");
    options.key = testbed::certificates("2001") / "server.key";
    Cipher cipher(user, options);

    std::printf("bytes               packets/s  Mbit/s    cipher   ratio   lost\n");
    for (const bool echoed : {false, true})
        for (const Transport transport : {Transport::Tcp, Transport::Udp})
            for (const std::size_t size : {64, 512, 1400})
                measure(user, cipher, size, transport, echoed);
}
