// The PPP connection against a gateway that shares no code with it, without a socket between them.
#include "k3proto/ppp/node.h"

#include "k3crypto/sharedkeys.h"
#include "k3crypto/tests/user.h"
#include "k3proto/library.h"
#include "k3proto/tests/clock.h"
#include "testbed/k3gateway/session.h"
#include "testbed/packets.h"

using namespace PPP;
using namespace std::string_literals;
using k3gateway::Stage;
using k3gateway::stageNames;
using K3Proto::ConnectingStage;
using K3Proto::Error;
using testing::Each;
using testing::ElementsAre;

namespace {

constexpr auto stages = {Stage::lcp,   Stage::identity, Stage::auth1, Stage::auth2,
                         Stage::auth3, Stage::success,  Stage::ipcp,  Stage::tunnel};

std::string ping(const std::string& address) {
    return packet(1, client, address, icmp(8, "\x12\x34\0\x01 ping"s));
}

class NodeTest : public testing::Test, public NodeObserver {
protected:
    NodeTest() {
        EXPECT_TRUE(K3Proto::initialize());
        const auto mixKey = K3Proto::readSharedKeys().mix_key;
        options.mixKey = {mixKey.begin(), mixKey.end()};
        options.certificates = certificateFile("server.p7b");
        options.key = testbed::certificates("2001") / "server.key";
        options.protectedNetworks = "\x0a\x08\0\0\xff\xff\xff\0"s;
        options.fragment = 1400;
    }
    ~NodeTest() override { K3Proto::deinitialize(); }

    /// A new client, and a gateway once it hears of him.
    void connect() {
        connected.reset();
        error.reset();
        packets.clear();
        outbox.reset();
        gateway.reset();
        node.emplace(*this, outbox, clock.timers, times,
                     PppNode::Certificates{"client", user, user.cert, authorities, "",
                                           K3Proto::ProtoVersion::Gost2001});
        ASSERT_EQ(node->init(), PppNode::Readiness::ready);
        node->connect();
    }

    /// Carries frames for some time, or until the client has finished. Answers how long it took.
    std::chrono::milliseconds run(std::chrono::milliseconds time) {
        const auto start = clock.now, end = start + time;
        while (!node->isOver()) {
            if (exchange()) continue;
            const auto next = std::min(clock.timers.next(), gateway ? gateway->deadline() : end);
            if (next > end) break;
            clock.now = std::max(clock.now, next);
            clock.timers.fire();
            if (gateway) gateway->serve(clock.now);
        }
        if (!node->isOver()) clock.now = end;
        return std::chrono::duration_cast<std::chrono::milliseconds>(clock.now - start);
    }

    bool exchange() {
        const bool sent = send();
        const auto answers = takeAnswers();
        receive(answers);
        return sent || !answers.empty();
    }
    bool send() {
        const auto frames = outbox.take();
        for (const auto& frame : frames) {
            if (losesLogins && unpackFrame(frame.substr(1))->proto == Proto::eap) continue;
            if (!gateway) gateway.emplace(1, options, true, clock.now);
            gateway->receive(frame, clock.now);
        }
        return !frames.empty();
    }
    std::vector<std::string> takeAnswers() {
        std::vector<std::string> answers;
        if (gateway)
            for (auto& answer : gateway->take()) answers.push_back(std::move(answer.bytes));
        return answers;
    }
    /// Together. Answers what is left of them.
    std::vector<std::string> receive(std::vector<std::string> records) {
        node->receive(std::vector<std::span<char>>(records.begin(), records.end()));
        return records;
    }

    void onConnecting(ConnectingStage stage) override { reached = stage; }
    void onConnected(const K3Proto::IpConfig& config) override { connected = config; }
    void onDisconnecting(Error why) override {
        if (!error || *error == Error::UnknownError) error = why;
    }
    void onNotify(Error) override {}
    void onPacket(std::string_view packet) override { packets.emplace_back(packet); }
    bool givenUp() const override { return false; }

    User user;
    const std::string authorities = certificateFile("root.p7b");
    k3gateway::Options options;
    TestClock clock;
    const Times times;
    K3Proto::Wakeup wakeup;
    Outbox outbox{wakeup};
    std::optional<PppNode> node;
    std::optional<k3gateway::Session> gateway;
    bool losesLogins = false;  // on their way to the gateway

    ConnectingStage reached{};
    std::optional<K3Proto::IpConfig> connected;
    std::optional<Error> error;
    std::vector<std::string> packets;
};

TEST_F(NodeTest, CarriesPackets) {
    connect();
    EXPECT_FALSE(outbox.sendPacket("E"));
    run(0ms);
    ASSERT_TRUE(connected);
    EXPECT_EQ(reached, ConnectingStage::ConfiguringNetwork);
    EXPECT_EQ(connected->address, "10.8.0.2");
    EXPECT_EQ(connected->peerAddress, "10.8.0.1");
    EXPECT_THAT(connected->dnsServers, ElementsAre("10.8.0.1", "10.8.0.3"));
    ASSERT_EQ(connected->protectedNetworks.size(), 1u);
    EXPECT_EQ(connected->protectedNetworks.front().prefix, 24);
    EXPECT_TRUE(connected->filter);

    // The gateway sends back what is no IPv4 packet, and answers pings.
    EXPECT_FALSE(outbox.sendPacket("\x60 an IPv6 packet, which has no place here"));
    EXPECT_FALSE(outbox.sendPacket(ping("\x0a\x08\x01\x01"s)));
    EXPECT_TRUE(outbox.sendPacket(ping("\x0a\x08\0\x01"s)));
    run(0ms);
    ASSERT_EQ(packets.size(), 1u);
    EXPECT_TRUE(packets[0].ends_with("ping"));

    // Strangers can send what they like.
    std::string frame(1, plainFrame);
    pack({Proto::ip, "a packet"}, frame);
    receive({frame});
    frame[0] = encryptedFrame;
    receive({frame + std::string(16, 'x'), "\1short", "\2", ""});
    EXPECT_EQ(packets.size(), 1u);

    run(10min);  // with echoes from both sides
    EXPECT_FALSE(error);
    node->disconnect();
    EXPECT_FALSE(outbox.sendPacket(ping("\x0a\x08\0\x01"s)));
    EXPECT_EQ(run(1min), 0ms);
    EXPECT_TRUE(node->isOver());
}

TEST_F(NodeTest, TakesWhatComesTogetherInItsOrder) {
    // The login's end comes with the first frame that needs its keys.
    connect();
    std::vector<std::string> records;
    for (const auto success = "\0\xff\3\xc2\x27\3"s;
         records.empty() || !records[0].starts_with(success);) {
        receive(records);
        send();
        records = takeAnswers();
    }
    gateway->receive("\1 whose content got lost", clock.now);
    for (const auto& record : takeAnswers()) records.push_back(record);
    EXPECT_EQ(records.size(), 2u);
    receive(records);
    run(0ms);
    EXPECT_TRUE(connected && !error);

    // The end comes between two packets.
    outbox.sendPacket(ping("\x0a\x08\0\x01"s));
    send();
    gateway->dismiss();
    outbox.sendPacket(ping("\x0a\x08\0\x01"s));
    send();
    records = takeAnswers();
    EXPECT_EQ(records.size(), 3u);
    EXPECT_THAT(receive(records), Each(Each('\0'))) << "packets stay in memory";
    EXPECT_EQ(packets.size(), 1u);
    EXPECT_EQ(error, Error::DisconnectedByServer);
}

TEST_F(NodeTest, SurvivesABadNetwork) {
    for (unsigned k3gateway::Options::*fault :
         {&k3gateway::Options::lost, &k3gateway::Options::doubled, &k3gateway::Options::late}) {
        for (const unsigned every : {3, 4, 5, 7}) {
            options.*fault = every;
            connect();
            run(20s);
            EXPECT_TRUE(connected && !error) << every;
            options.*fault = 0;
        }
    }
}

TEST_F(NodeTest, TellsWhyItEnds) {
    struct Case {
        const char* name;
        std::function<void(k3gateway::Options&)> fault;
        Error error;
        std::chrono::milliseconds time;  // until the end
        bool connected = false;
    };
    const auto silent = [](Stage stage) {
        return [stage](k3gateway::Options& options) { options.silentAt = stage; };
    };
    const Case cases[] = {
        {"silent link", silent(Stage::lcp), Error::ServerNotResponding, 9s},
        {"silent before the login", silent(Stage::identity), Error::ServerNotResponding, 60s + 9s},
        {"silent at its start", silent(Stage::auth1), Error::ServerNotResponding, 60s + 9s},
        {"silent login", silent(Stage::auth2), Error::ServerNotResponding, 60s + 9s},
        {"silent at its end", silent(Stage::auth3), Error::ServerNotResponding, 60s + 9s},
        {"silent after it", silent(Stage::success), Error::ServerNotResponding, 60s + 9s},
        {"silent network", silent(Stage::ipcp), Error::IpNegotiationFail, 15s + 9s},
        {"silent tunnel", silent(Stage::tunnel), Error::ServerNotResponding, 40s + 9s, true},
        {"no agreement", [](auto& o) { o.endlessNaks = true; }, Error::IpNegotiationFail, 0s},
        {"wrong value", [](auto& o) { o.wrongValue = true; }, Error::CheckValidationValue, 0s},
        {"old session",
         [](auto& o) { o.frames.emplace(Stage::identity, "\1" + std::string(40, 'x')); },
         Error::DisconnectedByServer, 0s},
        {"refusal",
         [](auto& o) {
             o.errors[Stage::auth2] =
                 "\xd1\xe5\xf0\xf2\xe8\xf4\xe8\xea\xe0\xf2 \xee\xf2\xee\xe7\xe2\xe0\xed";
         },
         Error::ClientCertRevoked, 0s},
        {"good-bye", [](auto& o) { o.lcpCodes.emplace(Stage::tunnel, terminateRequest); },
         Error::DisconnectedByServer, 3s, true},
    };
    const auto honest = options;
    for (const auto& [name, fault, expected, time, connects] : cases) {
        SCOPED_TRACE(name);
        options = honest;
        fault(options);
        connect();
        EXPECT_EQ(run(2min), time);
        EXPECT_TRUE(node->isOver());
        EXPECT_EQ(error, expected);
        EXPECT_EQ(connected.has_value(), connects);
    }
}

TEST_F(NodeTest, LeavesAGatewayThatGoesOnAsking) {
    losesLogins = true;
    connect();
    EXPECT_EQ(run(2min), 60s);
    EXPECT_TRUE(node->isOver());
    EXPECT_EQ(error, Error::ServerNotResponding);

    // Nor does it help to begin with the link again and again.
    connect();
    auto time = run(0ms);
    for (std::uint8_t id = 100; id < 110 && !node->isOver(); ++id) {
        time += run(20s);
        std::string frame(1, plainFrame);
        pack({Proto::lcp, pack(Packet{configureRequest, id, ""})}, frame);
        receive({frame});
    }
    EXPECT_EQ(time, 60s);
}

TEST_F(NodeTest, StartsAnewWithAGatewayThatDoes) {
    connect();
    run(0ms);
    std::string frame(1, plainFrame);
    pack({Proto::lcp, pack(Packet{configureRequest, 99, ""})}, frame);
    receive({frame});
    run(1min);
    EXPECT_TRUE(node->isOver());
    EXPECT_EQ(error, Error::DisconnectedByServer);  // after which clients try again
}

TEST_F(NodeTest, KeepsNoEndlessAnswers) {
    connect();
    run(0ms);
    std::string frame(1, plainFrame);
    pack({Proto::lcp, pack(Packet{echoRequest, 1, "1234"})}, frame);
    for (int i = 0; i < 10'000; ++i) receive({frame});
    const auto frames = outbox.take();
    EXPECT_GT(frames.size(), 1'000u);
    EXPECT_LT(frames.size(), 5'000u);
}

TEST_F(NodeTest, SurvivesEveryLinkPacketAtAnyTime) {
    for (const Stage stage : stages) {
        for (int code = 0; code < 16; ++code) {
            options.lcpCodes = {{stage, static_cast<unsigned char>(code)}};
            connect();
            run(1min);
            EXPECT_TRUE(connected || error) << stageNames[static_cast<int>(stage)] << ", " << code;
            node->disconnect();
            run(1min);
            EXPECT_TRUE(node->isOver()) << stageNames[static_cast<int>(stage)] << ", " << code;
        }
    }
}

}  // namespace
