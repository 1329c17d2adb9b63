// ./dev bench k3tunnel: packets through tunnels to an older gateway on this machine, up to it or
// down from it, with the processor time that each takes the client. Beside them the cipher alone,
// with one packet after the other: tunnels do several at once.
#include <sched.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <ctime>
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
// Downloaded packets at a time: a socket for datagrams holds no more. The gateway sends 16 for each
// that asks.
constexpr std::size_t onTheirWay = 64, answers = 16;

void must(bool success, const char* what) {
    if (success) return;
    std::fprintf(stderr, "%s\n", what);
    std::exit(1);
}

double seconds(Clock::time_point start, Clock::time_point end = Clock::now()) {
    return std::chrono::duration<double>(end - start).count();
}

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
        return count / seconds(start);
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
    struct Result {
        double seconds;
        double processor;         // microseconds that a packet took the client
        std::size_t arrived = 0;  // of all packets

        double rate() const { return static_cast<double>(arrived) / seconds; }
    };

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
    ~Tunnel() { leave(); }

    Result upload(const std::string& packet) {
        const auto start = Clock::now();
        const auto processor = std::clock();
        for (std::size_t sent = 0; sent < count;) {
            if (client_.sendData(packet))
                ++sent;
            else
                std::this_thread::sleep_for(50us);  // more come than can leave
        }
        leave();  // behind the last of them
        return {seconds(start), spent(processor)};
    }

    Result download() {
        const auto processor = std::clock();
        for (std::size_t i = 0; i < onTheirWay; i += answers) client_.sendData(question_);
        received_.wait(0);  // until the gateway has them ready
        for (std::size_t before = 0; before != received_; std::this_thread::sleep_for(100ms))
            before = received_;
        return {seconds(first_, last_), spent(processor), received_};
    }

private:
    static double spent(std::clock_t since) {
        return static_cast<double>(std::clock() - since) * 1e6 / CLOCKS_PER_SEC / count;
    }
    void leave() {
        client_.disconnect();
        state_.wait(connected);
    }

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
    void onData(const char*, std::size_t) override {
        const bool asks = (received_ + 1) % answers == 0;
        if (received_ == 0) first_ = Clock::now();
        if (asks) last_ = Clock::now();
        if (++received_ == 1) received_.notify_one();
        if (asks) client_.sendData(question_);
    }

    std::atomic<State> state_ = connecting;
    const std::string question_ = packet(17, ::client, server, "");
    std::atomic<std::size_t> received_ = 0;
    Clock::time_point first_, last_;
    ClientImpl client_;
};

void measure(User& user, Cipher& cipher, std::size_t size, Transport transport, bool down) {
    const std::string packet = ::packet(17, client, server, std::string(size - 20, 'x'));
    const auto files = testbed::certificates("2001");
    std::vector<std::string> options = {"--certificates",
                                        files / "server.p7b",
                                        "--key",
                                        files / "server.key",
                                        "--count-only",
                                        "--echo",
                                        "0"};
    if (down)
        options.insert(options.end(),
                       {"--answers", std::to_string(count) + ":" + std::to_string(size)});
    const testbed::Program gateway("k3gateway", options);

    struct Run {
        Tunnel::Result tunnel;
        double cipher;
    };
    std::vector<Run> results;
    for (int run = 1; run <= runs; ++run) {
        Tunnel tunnel(user, gateway.port(), transport);
        auto result = down ? tunnel.download() : tunnel.upload(packet);
        if (!down)
            result.arrived =
                std::stoul(gateway.waitFor("client " + std::to_string(run) + " sent "));
        results.push_back({result, cipher.measure(packet)});
    }
    std::ranges::nth_element(results, results.begin() + runs / 2, {},
                             [](const Run& run) { return run.tunnel.rate() / run.cipher; });
    const auto [tunnel, alone] = results[runs / 2];
    const double rate = tunnel.rate();
    std::printf("%5zu  %s  %-4s %9.0f %7.0f %6.2f %9.0f %6.0f %% %6zu\n", size,
                enumToString(transport), down ? "down" : "up", rate,
                rate * static_cast<double>(size) * 8 / 1e6, tunnel.processor, alone,
                100 * rate / alone, count - tunnel.arrived);
}

}  // namespace

int main() {
    // Whatever else the machine does has to wait, or it would decide the figures.
    const sched_param urgent{1};
    if (sched_setscheduler(0, SCHED_RR, &urgent)) std::puts("not undisturbed: that needs root");
    must(initialize(), "no start");
    User user;
    k3gateway::Options options;
    const auto mixKey = readSharedKeys().mix_key;
    options.mixKey = {mixKey.begin(), mixKey.end()};
    options.certificates = certificateFile("server.p7b");
    options.key = testbed::certificates("2001") / "server.key";
    Cipher cipher(user, options);

    std::printf("bytes            packets/s  Mbit/s CPU µs    cipher   ratio   lost\n");
    for (const Transport transport : {Transport::Tcp, Transport::Udp})
        for (const std::size_t size : {64, 512, 1400})
            for (const bool down : {false, true}) measure(user, cipher, size, transport, down);
}
