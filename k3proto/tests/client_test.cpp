// Whole connections, to the gateway program.
#include <atomic>
#include <csignal>
#include <ctime>
#include <random>

#include "k3crypto/tests/user.h"
#include "k3proto/client_impl.h"
#include "k3proto/library.h"
#include "k3proto/tests/monitor.h"
#include "testbed/k3gateway/options.h"
#include "testbed/packets.h"
#include "testbed/program.h"

using namespace K3Proto;
using testing::ElementsAre;

namespace {

class ClientTest : public testing::Test {
protected:
    ClientTest() { EXPECT_TRUE(initialize()); }
    ~ClientTest() override { deinitialize(); }

    testbed::Program gateway(std::vector<std::string> options = {}) const {
        const auto files = testbed::certificates("2001");
        options.insert(options.end(),
                       {"--certificates", files / "server.p7b", "--key", files / "server.key"});
        return testbed::Program("k3gateway", options);
    }

    Settings settings(std::uint16_t port = 0, Transport transport = Transport::Tcp) const {
        Settings settings{{}, "client", user.cert, certificateFile("root.p7b"), ""};
        settings.params.serverAddress = "127.1";  // looked up, but without /etc/hosts
        settings.params.serverPort = port;
        settings.params.transport = transport;
        settings.params.protoVersion = ProtoVersion::Gost2001;
        return settings;
    }

    User user;
    Monitor monitor;
    // Long enough for a gateway on a busy machine.
    const PPP::Times quick{200ms, 200ms, 150ms, 10ms, 50ms, 20ms};
};

const Story connects = {"InitialConnecting",  "socket",
                        "SearchingServer",    "Authenticating",
                        "ConfiguringNetwork", "connected as 10.8.0.2"};

std::string ping(const std::string& address) {
    return packet(1, client, address, icmp(8, "\x12\x34\0\x01 ping"s));
}

TEST_F(ClientTest, CarriesPackets) {
    const auto peer = gateway();
    ClientImpl tunnel(user, monitor, &monitor);
    EXPECT_FALSE(tunnel.sendData(ping(server)));
    for (const auto transport : {Transport::Tcp, Transport::Udp}) {
        tunnel.connect(settings(peer.port(), transport));
        monitor.waitFor(connects.back());
        EXPECT_EQ(tunnel.getStatus(), Status::StatusConnected);
        EXPECT_TRUE(tunnel.sendData(ping(server)));
        EXPECT_FALSE(tunnel.sendData(ping("\x0a\x09\0\x01"s)));
        monitor.waitFor("packet ping");
        tunnel.disconnect();
        Story expected = connects;
        expected.insert(expected.end(), {"packet ping", "disconnected"});
        EXPECT_EQ(monitor.story(), expected);
        EXPECT_EQ(tunnel.getStatus(), Status::StatusIdle);

        const SessionStat stat = tunnel.getSessionStat();
        const std::size_t length = ping(server).size();
        EXPECT_THAT((std::array{stat.sentPackets, stat.receivedPackets, stat.droppedPackets}),
                    ElementsAre(1, 1, 1));
        EXPECT_THAT((std::array{stat.sentBytes, stat.receivedBytes, stat.droppedBytes}),
                    ElementsAre(length, length, length));
    }
    tunnel.disconnect();  // it is idle
}

TEST_F(ClientTest, TriesAgain) {
    const struct {
        std::vector<std::string> fault;
        int attempts, repeats;
        std::string error;
    } cases[] = {
        {{"--close-at", "auth1"}, 2, 2, "DisconnectedByServer"},
        {{"--close-at", "auth1"}, 0, 0, "DisconnectedByServer"},
        {{"--error", "auth2", "Некорректный сертификат сервера"}, 5, 0, "InvalidServerCert"},
        {{"--error", "auth2", "многократный вход пользователя запрещен"},
         1,
         1,
         "MultipleConnectionsNotAllowed"},
    };
    for (const auto& [fault, attempts, repeats, error] : cases) {
        const auto peer = gateway(fault);
        ClientImpl tunnel(user, monitor, nullptr, 0, quick);
        Settings wanted = settings(peer.port());
        wanted.reconnectAttempts = attempts;
        wanted.reconnectIntervalSeconds = 1;
        tunnel.connect(wanted);
        const Story story = monitor.story();
        EXPECT_EQ(std::ranges::count(story, "again: " + error), repeats);
        EXPECT_EQ(story.at(story.size() - 2), "failed: " + error);
    }
}

TEST_F(ClientTest, TriesAgainWhenChanceLeavesNoKeys) {
    for (const int keyless : {1, 100}) {
        const auto peer = gateway({"--keyless", std::to_string(keyless)});
        ClientImpl tunnel(user, monitor, nullptr, 0, quick);
        monitor.react = [&](const std::string& event) {
            if (event == connects.back()) tunnel.disconnect();
        };
        tunnel.connect(settings(peer.port()));  // which allows no other attempts
        const Story story = monitor.story();
        EXPECT_EQ(story.at(story.size() - 2),
                  keyless == 1 ? connects.back() : "failed: InternalFatalError");
    }
}

TEST_F(ClientTest, WaitsForNoGoodByeThatItCannotRead) {
    // Over UDP, where no closed connection takes its place. The next attempt has the same port.
    const auto peer = gateway({"--keyless", "1"});
    Settings wanted = settings(peer.port(), Transport::Udp);
    wanted.params.localPort = 10'000 + getpid() % 20'000;  // the system hands out higher ones
    ClientImpl tunnel(user, monitor, nullptr);
    const auto start = std::chrono::steady_clock::now();
    tunnel.connect(wanted);
    monitor.waitFor(connects.back());
    EXPECT_LT(std::chrono::steady_clock::now() - start, 5s);
    tunnel.disconnect();
    monitor.story();
}

TEST_F(ClientTest, WaitsForANetwork) {
    const auto peer = gateway();
    ClientImpl tunnel(user, monitor, nullptr, 0, quick);
    Settings wanted = settings(peer.port());
    wanted.reconnectAttempts = 2;
    int attempts = 0;
    monitor.react = [&](const std::string& event) {
        if (event == "again: ServerUnreach" && ++attempts == 5) tunnel.setNetworkAvailable(true);
        if (event == connects.back()) tunnel.disconnect();
    };
    tunnel.setNetworkAvailable(false);
    tunnel.connect(wanted);
    Story expected;
    for (int i = 0; i < 5; ++i)
        expected.insert(expected.end(), {"InitialConnecting", "again: ServerUnreach"});
    expected.insert(expected.end(), connects.begin(), connects.end());
    expected.push_back("disconnected");
    EXPECT_EQ(monitor.story(), expected);

    // The only attempt is over when the network goes.
    monitor.react = [&](const std::string& event) {
        if (event == connects.back()) tunnel.setNetworkAvailable(false);
    };
    wanted.reconnectAttempts = 1;
    tunnel.connect(wanted);
    expected = connects;
    expected.insert(expected.end(), {"failed: InternalFatalError", "disconnected"});
    EXPECT_EQ(monitor.story(), expected);
}

TEST_F(ClientTest, RestsWithoutANetwork) {
    const auto peer = gateway();
    ClientImpl tunnel(user, monitor, nullptr);
    tunnel.connect(settings(peer.port()));
    monitor.waitFor(connects.back());
    kill(peer.process(), SIGSTOP);
    const std::string unanswered = packet(6, client, server, std::string(1400, 'x'));
    for (int refused = 0; refused < 50; ++refused) {
        while (tunnel.sendData(unanswered)) refused = 0;
        std::this_thread::sleep_for(1ms);
    }
    tunnel.setNetworkAvailable(false);
    kill(peer.process(), SIGCONT);  // the socket takes more, but the client may not
    std::this_thread::sleep_for(100ms);
    const std::clock_t start = std::clock();
    std::this_thread::sleep_for(500ms);
    EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC / 5);
    tunnel.setNetworkAvailable(true);
    tunnel.disconnect();
    monitor.waitFor("disconnected");
}

TEST_F(ClientTest, TellsWhyItEnds) {
    struct Case {
        std::vector<std::string> fault;
        Transport transport;
        const char* error;
    };
    std::vector<Case> cases = {
        {{"--silent-at", "identity"}, Transport::Tcp, "InternalFatalError"},
        {{"--silent-at", "auth3"}, Transport::Udp, "InternalFatalError"},
        {{"--silent-at", "tunnel"}, Transport::Udp, "ServerNotResponding"},
        {{"--raw", "auth2", "ab"}, Transport::Tcp, "InternalNonfatalError"},
        {{}, Transport::Tcp, "InactivityTimeout"},
    };
    // Before the first of them the gateway may not have read all, which is no end but a failure.
    for (const char* stage : std::span(k3gateway::stageNames).subspan(1))
        cases.push_back({{"--close-at", stage}, Transport::Tcp, "DisconnectedByServer"});
    for (const auto& [fault, transport, error] : cases) {
        const auto peer = gateway(fault);
        ClientImpl tunnel(user, monitor, nullptr, 0, quick);
        Settings wanted = settings(peer.port(), transport);
        if (fault.empty()) wanted.inactivitySeconds = 5;
        tunnel.connect(wanted);
        const Story story = monitor.story();
        EXPECT_EQ(story.at(story.size() - 2), "failed: "s + error) << testing::PrintToString(fault);
    }
    // There is nobody left on a port of UDP.
    const int port = gateway().port();
    ClientImpl tunnel(user, monitor, nullptr, 0, quick);
    tunnel.connect(settings(port, Transport::Udp));
    EXPECT_EQ(monitor.story(), (Story{"InitialConnecting", "socket", "SearchingServer",
                                      "failed: PortUnreach", "disconnected"}));
}

TEST_F(ClientTest, WaitsForTheUser) {
    struct : User {
        bool acceptServerCert(const std::string&, const std::string&,
                              const std::vector<std::string>&, bool) override {
            std::this_thread::sleep_for(1200ms);  // longer than a gateway may be silent
            if (leaves) leaves->disconnect();
            return true;
        }
        ClientImpl* leaves = nullptr;
    } slow;
    const auto peer = gateway();
    ClientImpl tunnel(slow, monitor, nullptr, 0, quick);
    monitor.react = [&](const std::string& event) {
        if (event == connects.back()) tunnel.disconnect();
    };
    tunnel.connect(settings(peer.port()));
    Story expected = connects;
    expected.push_back("disconnected");
    EXPECT_EQ(monitor.story(), expected);

    slow.leaves = &tunnel;
    tunnel.connect(settings(peer.port()));
    EXPECT_EQ(monitor.story(), (Story{"InitialConnecting", "socket", "SearchingServer",
                                      "Authenticating", "disconnected"}));
    // He may also refuse the password.
    slow.credentials.password.clear();
    Settings refused = settings(peer.port());
    refused.clientId = "somebody else";
    tunnel.connect(refused);
    EXPECT_EQ(monitor.story(), (Story{"InitialConnecting", "disconnected"}));
}

TEST_F(ClientTest, RefusesALocalVpnServer) {
    ClientImpl tunnel(user, monitor, nullptr, 1);
    tunnel.connect(settings());
    EXPECT_EQ(monitor.story(), (Story{"failed: BindVpnFail", "disconnected"}));
}

TEST_F(ClientTest, ObeysFromInsideEveryReport) {
    const auto peer = gateway();
    ClientImpl tunnel(user, monitor, &monitor);
    Story reports = connects;
    reports.push_back("packet ping");
    for (const auto transport : {Transport::Tcp, Transport::Udp}) {
        for (auto last = reports.begin(); last != reports.end(); ++last) {
            std::thread other;
            monitor.react = [&](const std::string& event) {
                if (event == connects.back()) tunnel.sendData(ping(server));
                if (event != *last) return;
                other = std::thread([&] { tunnel.disconnect(); });
                tunnel.disconnect();
            };
            tunnel.connect(settings(peer.port(), transport));
            Story expected(reports.begin(), last + 1);
            expected.push_back("disconnected");
            EXPECT_EQ(monitor.story(), expected);
            other.join();
        }
    }
    // The next connection may begin where the last one ends.
    std::atomic<int> connections = 0;
    monitor.react = [&](const std::string& event) {
        if (event == connects.back()) tunnel.disconnect();
        if (event == "disconnected" && ++connections < 3) tunnel.connect(settings(peer.port()));
    };
    tunnel.connect(settings(peer.port()));
    while (connections < 3) std::this_thread::sleep_for(1ms);
}

TEST_F(ClientTest, EndsAtAnyMoment) {
    const auto peer = gateway();
    ClientImpl tunnel(user, monitor, &monitor);
    std::random_device random;
    for (int i = 0; i < 20; ++i) {
        tunnel.connect(settings(peer.port(), i % 2 ? Transport::Tcp : Transport::Udp));
        for (auto left = random() % 200; left > 0; --left) {
            tunnel.sendData(ping(server));
            std::this_thread::sleep_for(100us);
        }
        tunnel.disconnect();
        EXPECT_EQ(monitor.story().back(), "disconnected");
    }
}

}  // namespace
