// The PPP connection over a line, with a password or without a login.
#include "k3proto/ppp/node.h"
#include "k3proto/tests/clock.h"

using namespace PPP;
using namespace std::string_literals;
using K3Proto::Error;

namespace {

class LineTest : public testing::Test, public NodeObserver {
protected:
    void connect(const std::optional<PppNode::Password>& login) {
        happened.clear();
        authentication = login ? "0304 c023" : "";
        PppNode node(*this, outbox, clock.timers, times, login);
        node.connect();
        const auto answerAll = [&] {
            for (auto bytes = outbox.take(); !bytes.empty(); bytes = outbox.take())
                for (const auto& piece : bytes)
                    peer.add(piece, [&](std::string_view frame) { answer(node, frame); });
        };
        answerAll();
        outbox.sendPacket("an IP packet");
        answerAll();
        node.disconnect();
        answerAll();
        EXPECT_TRUE(node.isOver());
    }

    void onConnecting(K3Proto::ConnectingStage) override {}
    void onConnected(const K3Proto::IpConfig& config) override {
        happened.push_back("connected as " + config.address);
    }
    void onDisconnecting(Error error) override {
        if (error != Error::UnknownError) happened.push_back(enumToString(error));
    }
    void onNotify(Error) override {}
    void onPacket(std::string_view packet) override { happened.emplace_back(packet); }
    bool givenUp() const override { return false; }

    std::vector<std::string> happened;

private:
    /// The other end agrees to everything, knows one password and sends packets back.
    void answer(PppNode& node, std::string_view bytes) {
        const auto [proto, payload] = unpackFrame(bytes).value();
        if (proto == Proto::ip) return node.receive(toLine(bytes));
        const auto packet = std::get<Packet>(unpackPacket(payload, echoRequest));
        const auto send = [&, proto = proto](int code, int id, std::string_view data) {
            std::string frame;
            pack({proto,
                  pack({static_cast<std::uint8_t>(code), static_cast<std::uint8_t>(id), data})},
                 frame);
            node.receive(toLine(frame));
        };
        const bool first = packet.code == configureRequest && packet.id == 1;
        if (proto == Proto::pap) {
            send(packet.data == "\2me\6secret" ? 2 : 3, packet.id, "\0"s);
        } else if (proto == Proto::ipcp && first) {
            send(configureRequest, 1, fromHex("0306 0a080001"));
            send(configureNak, 1, fromHex("0306 0a080002"));
        } else if (packet.code == configureRequest) {
            if (first) send(configureRequest, 1, fromHex(authentication));
            send(configureAck, packet.id, packet.data);
        } else if (packet.code == terminateRequest) {
            send(terminateAck, packet.id, "");
        }
    }

    TestClock clock;
    const Times times;
    K3Proto::Wakeup wakeup;
    Outbox outbox{wakeup, Framing::line};
    LineReader peer;
    std::string authentication;
};

TEST_F(LineTest, Connects) {
    const std::vector<std::string> connection = {"connected as 10.8.0.2", "an IP packet"};
    connect({{"me", "secret"}});
    EXPECT_EQ(happened, connection);
    connect({{"me", "guess"}});
    EXPECT_EQ(happened, std::vector<std::string>{"LoginFail"});
    connect({});
    EXPECT_EQ(happened, connection);
}

}  // namespace
