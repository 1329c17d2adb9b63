#include <gmock/gmock.h>

#include <set>

#include "k3proto/tests/started.h"
#include "testbed/k3gateway/options.h"
#include "testbed/packets.h"
#include "testbed/program.h"
#include "testbed/tests/k3client.h"

namespace {

using k3gateway::Packet;
using Protocol = K3Client::Protocol;
using testing::AllOf;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using testing::StartsWith;
using testing::ThrowsMessage;

class K3GatewayTest : public EngineStarted {
protected:
    testbed::Program start(std::vector<std::string> options) const {
        options.insert(options.end(),
                       {"--certificates", files_ / "server.p7b", "--key", files_ / "server.key"});
        return testbed::Program("k3gateway", options);
    }

    /// Why a client does not come through.
    std::string refusal(const testbed::Program& gateway) {
        K3Client tunnel(gateway.port(), SOCK_STREAM, user_);
        try {
            tunnel.connect();
        } catch (const std::runtime_error& error) {
            return error.what();
        }
        return "";
    }

    const std::filesystem::path files_ = testbed::certificates("2001");
    User user_;
};

const std::string ports = "\x12\x34\0\x07"s, swapped = "\0\x07\x12\x34"s;

TEST_F(K3GatewayTest, AnswersPackets) {
    auto gateway = start({"--dns", "10.8.0.7"});
    for (const int type : {SOCK_STREAM, SOCK_DGRAM}) {
        K3Client tunnel(gateway.port(), type, user_);
        EXPECT_THAT(tunnel.connect(), ElementsAre(Pair(3, client), Pair(0x81, "\x0a\x08\0\x07"s)));

        tunnel.send(Protocol::ip, packet(1, client, server, icmp(8, "\x12\x34\0\x01 echo"s)));
        EXPECT_EQ(tunnel.receive(Protocol::ip),
                  packet(1, server, client, icmp(0, "\x12\x34\0\x01 echo"s)));
        tunnel.send(Protocol::ip, packet(17, client, server, "\x12\x34\0\x09\0\x08\0\0"s));
        tunnel.send(Protocol::ip, packet(17, client, server, ports + "\0\x0c\0\0 udp"s));
        EXPECT_EQ(tunnel.receive(Protocol::ip),
                  packet(17, server, client, swapped + "\0\x0c\0\0 udp"s));

        tunnel.send(Protocol::lcp, pack(Packet{k3gateway::terminateRequest, 7, ""}));
        EXPECT_EQ(tunnel.receive(Protocol::lcp), pack(Packet{k3gateway::terminateAck, 7, ""}));
        EXPECT_THAT(gateway.waitFor(type == SOCK_STREAM ? "client 1 sent " : "client 2 sent "),
                    ContainsRegex("^3 packets .*, received 2 packets "));
    }
    EXPECT_EQ(gateway.stop(), 0);
}

TEST_F(K3GatewayTest, CountsWithoutDecrypting) {
    const auto gateway = start({"--count-only", "--answers", "3:1400"});
    for (const int type : {SOCK_STREAM, SOCK_DGRAM}) {
        K3Client tunnel(gateway.port(), type, user_);
        tunnel.connect();
        for (int i = 0; i < 100; ++i) tunnel.send(Protocol::ip, packet(1, client, server, ""));
        for (int i = 0; i < 3; ++i) EXPECT_EQ(tunnel.receive(Protocol::ip).size(), 1400);
        tunnel.send(Protocol::lcp, pack(Packet{k3gateway::terminateRequest, 7, ""}));
        EXPECT_THAT(gateway.waitFor(type == SOCK_STREAM ? "client 1 sent " : "client 2 sent "),
                    StartsWith("100 packets (2000 bytes), received 3 packets (4200 bytes)"));
    }
}

TEST_F(K3GatewayTest, FallsSilentOrClosesInEveryStage) {
    for (const std::string stage : k3gateway::stageNames) {
        auto silent = start({"--silent-at", stage});
        std::thread end([&] {
            silent.waitFor("client 1 reaches " + stage);
            silent.stop();  // closes the connection
        });
        const bool comesThrough = stage == "tunnel";
        EXPECT_EQ(refusal(silent), comesThrough ? "" : "closed") << stage;
        end.join();
        const auto closing = start({"--close-at", stage});
        EXPECT_EQ(refusal(closing), comesThrough ? "" : "closed") << stage;
        EXPECT_THAT(closing.output(), AllOf(HasSubstr("reaches " + stage), HasSubstr("dismissed")));
    }
}

TEST_F(K3GatewayTest, SendsAnyLcpPacketInEveryStage) {
    std::vector<std::string> options;
    std::string codes = "\x05\1\2";
    int code = 5;
    for (const std::string stage : k3gateway::stageNames) {
        if (code > 5) codes += static_cast<char>(code);
        options.insert(options.end(), {"--lcp", stage, std::to_string(code++)});
    }
    const auto gateway = start(options);
    K3Client tunnel(gateway.port(), SOCK_STREAM, user_);
    tunnel.connect();
    tunnel.receive(Protocol::lcp);
    EXPECT_EQ(tunnel.lcpCodes, codes);
}

TEST_F(K3GatewayTest, SendsWhatItShouldNot) {
    const std::pair<std::vector<std::string>, std::string> cases[] = {
        {{"--wrong-value"}, "CheckValidationValue"},
        {{"--error", "auth2", "Сертификат отозван"}, "ClientCertRevoked"},
        {{"--frame", "auth1", "01" + std::string(40, '0')}, "cannot decrypt"},
        {{"--raw", "success", "ab"}, "no record"},
        {{"--endless-naks"}, "no end of naks"},
    };
    for (const auto& [options, expected] : cases)
        EXPECT_EQ(refusal(start(options)), expected) << options[0];
}

TEST_F(K3GatewayTest, DatagramsGetLostDoubledAndLate) {
    const auto gateway =
        start({"--lossy-from", "tunnel", "--lose", "4", "--double", "3", "--delay", "5"});
    K3Client tunnel(gateway.port(), SOCK_DGRAM, user_);
    tunnel.connect();
    std::vector<std::string> packets;
    for (const char* number : {"1", "2", "3", "4", "5", "6"})
        tunnel.send(Protocol::ip, packet(17, client, server, ports + "\0\x09\0\0"s + number));
    std::string order;
    std::set<std::string> frames;
    while (order.size() < 7) {
        const std::string frame = tunnel.receive();
        order += frames.insert(frame).second ? tunnel.open(frame).second.back() : '=';
    }
    EXPECT_EQ(order, "123=6=5");
}

TEST_F(K3GatewayTest, RepeatsWhatGetsLost) {
    const auto gateway = start({"--lossy-from", "identity", "--lose", "4"});
    K3Client tunnel(gateway.port(), SOCK_DGRAM, user_);
    tunnel.connect();
}

TEST_F(K3GatewayTest, DismissesAndDropsItsClients) {
    const auto gateway = start({});
    for (const int type : {SOCK_STREAM, SOCK_DGRAM}) {
        K3Client tunnel(gateway.port(), type, user_);
        tunnel.connect();
        kill(gateway.process(), SIGUSR2);
        const auto request = k3gateway::unpackPacket(tunnel.receive(Protocol::lcp));
        EXPECT_EQ(request->code, k3gateway::terminateRequest);
        tunnel.send(Protocol::lcp, pack(Packet{k3gateway::terminateAck, request->id, ""}));
        gateway.waitFor(type == SOCK_STREAM ? "client 1 sent " : "client 2 sent ");
    }
    K3Client tunnel(gateway.port(), SOCK_STREAM, user_);
    tunnel.connect();
    kill(gateway.process(), SIGUSR1);
    EXPECT_THAT([&] { tunnel.receive(); }, ThrowsMessage<std::runtime_error>("closed"));
    EXPECT_EQ(refusal(gateway), "");
}

}  // namespace
