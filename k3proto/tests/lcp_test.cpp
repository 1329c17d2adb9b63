#include "k3proto/ppp/lcp.h"

#include "k3proto/tests/clock.h"

using namespace PPP;
using K3Proto::Error;

namespace {

/// The link's side of a client, and what it did: packets in hexadecimal, with "magic" for its
/// number, and what it told.
class LcpTest : public testing::Test, public LcpObserver {
protected:
    std::vector<std::string> happened() { return std::exchange(happened_, {}); }

    void receive(int code, int id, std::string_view options) {
        std::string data = fromHex(std::string(options));
        lcp.receive(pack({static_cast<std::uint8_t>(code), static_cast<std::uint8_t>(id), data}));
    }

    /// Until the link stands.
    void open() {
        lcp.open();
        receive(configureRequest, 7, "0304c227");
        receive(configureAck, 1, "010405dc0506" + magic);
        ASSERT_EQ(happened(), (std::vector<std::string>{"0101000e010405dc0506magic",
                                                        "020700080304c227", "opened"}));
    }

    void sendLcp(std::string_view packet) override {
        std::string text = toHex(packet);
        if (packet[0] == configureRequest) magic = text.substr(text.size() - 8);
        if (const auto at = text.find(magic); at != text.npos) text.replace(at, 8, "magic");
        happened_.push_back(text);
    }
    void onLcpOpened() override { happened_.push_back("opened"); }
    void onLcpClosing(Error reason) override {
        happened_.push_back(std::string("closing: ") + enumToString(reason));
    }
    void onLcpClosed(Error reason) override {
        happened_.push_back(std::string("closed: ") + enumToString(reason));
    }

    TestClock clock;
    const Times times;
    LcpNode lcp{*this, Proto::eap, clock.timers, times};
    std::string magic = "none";

private:
    std::vector<std::string> happened_;
};

TEST_F(LcpTest, GivesUpWithoutAnAnswer) {
    lcp.open();
    std::string before;
    for (const char* request :
         {"0101000e010405dc0506magic", "0102000e010405dc0506magic", "0103000e010405dc0506magic"}) {
        EXPECT_EQ(happened(), std::vector<std::string>{request});
        EXPECT_NE(std::exchange(before, magic), magic);
        receive(terminateAck, request[3] - '0', "");  // answers something else
        clock.turn(2999ms);
        EXPECT_EQ(happened(), std::vector<std::string>{});
        clock.turn(1ms);
    }
    EXPECT_EQ(happened(), std::vector<std::string>{"closed: ServerNotResponding"});
    clock.turn(1h);
    EXPECT_EQ(happened(), std::vector<std::string>{});
}

TEST_F(LcpTest, AnswersTheGatewaysWishes) {
    lcp.open();
    happened();
    const struct {
        std::string options, answer;
    } cases[] = {
        {"", "02090004"},
        {"0506 01020304 0206 00000000 0104 05dc", "02090014 010405dc 020600000000 050601020304"},
        {"0104 0200 0104 05dc", "02090008 01040200"},
        {"0304 c227", "02090008 0304c227"},
        {"0304 c023", "03090008 0304c227"},
        {"0304 c223", "04090008 0304c223"},
        {"0104 05dc 0702 0800", "03090008 0702 0802"},
        {"0104 05dc 0408 c025 00000000", "04090010 010405dc 0408c02500000000"},
        {"0104 05dc 05", "04090009 010405dc 05"},
        {"0106 05dc0000", "0409000a 010605dc0000"},
        {"0506", "04090006 0506"},
    };
    for (const auto& [options, answer] : cases) {
        receive(configureRequest, 9, options);
        EXPECT_EQ(happened(), std::vector{toHex(fromHex(answer))}) << options;
    }
    // Whoever hears his own number talks to himself.
    const std::string before = magic;
    receive(configureRequest, 9, "0506" + before);
    const auto answer = happened();
    ASSERT_EQ(answer.size(), 1u);
    EXPECT_TRUE(answer[0].starts_with("0309000a0506"));
    EXPECT_EQ(answer[0].find("magic"), std::string::npos);
}

TEST_F(LcpTest, TakesOneAnswerForEachRequest) {
    lcp.open();
    receive(configureRequest, 7, "");
    happened();
    receive(configureAck, 1, "010405dc");
    receive(configureAck, 0, "010405dc0506" + magic);
    EXPECT_EQ(happened(), std::vector<std::string>{});
    const std::string options = "010405dc0506" + magic;
    receive(configureAck, 1, options);
    EXPECT_EQ(happened(), std::vector<std::string>{"opened"});

    // The network may deliver a datagram twice, and lose an answer.
    receive(configureAck, 1, options);
    receive(configureNak, 1, options);
    EXPECT_EQ(happened(), std::vector<std::string>{});
    receive(configureRequest, 7, "");
    EXPECT_EQ(happened(), std::vector<std::string>{"02070004"});

    receive(configureRequest, 8, "");
    EXPECT_EQ(happened(), (std::vector<std::string>{"closing: UnknownError",
                                                    "0102000e010405dc0506magic", "02080004"}));
}

TEST_F(LcpTest, EndsEndlessTalks) {
    lcp.open();
    for (int id = 1; id <= 10; ++id) {
        EXPECT_EQ(happened().size(), 1u);
        receive(id % 2 ? configureNak : configureReject, id, "010405dc");
    }
    EXPECT_EQ(happened(), std::vector<std::string>{"closed: ServerNotResponding"});
}

TEST_F(LcpTest, EndsWhenTheGatewayNeverAsks) {
    lcp.open();
    for (int id = 1; id <= 10; ++id) {
        EXPECT_EQ(happened().size(), 1u);
        receive(configureAck, id, "010405dc0506" + magic);
        clock.turn(3s);
    }
    EXPECT_EQ(happened(), std::vector<std::string>{"closed: ServerNotResponding"});
}

TEST_F(LcpTest, AsksWhetherTheGatewayIsThere) {
    open();
    lcp.startEcho();
    for (int i = 0; i < 5; ++i) {
        clock.turn(10s);
        EXPECT_EQ(happened(), std::vector<std::string>{"09000008magic"});
        receive(echoReply, 0, "00000000");
    }
    for (int i = 0; i < 3; ++i) {
        clock.turn(10s);
        EXPECT_EQ(happened(), std::vector<std::string>{"09000008magic"});
        receive(echoReply, 5, "00000000");
    }
    clock.turn(10s);
    EXPECT_EQ(happened(), (std::vector<std::string>{"closing: ServerNotResponding", "05020004"}));
    clock.turn(10s);
    EXPECT_EQ(happened(),
              (std::vector<std::string>{"05030004", "05040004", "closed: ServerNotResponding"}));
}

TEST_F(LcpTest, AnswersEchoes) {
    receive(echoRequest, 33, "01020304");
    lcp.open();
    happened();
    receive(echoRequest, 33, "01020304");
    EXPECT_EQ(happened(), std::vector<std::string>{});
    receive(configureRequest, 7, "");
    receive(configureAck, 1, "010405dc0506" + magic);
    happened();
    receive(echoRequest, 33, "01020304");
    receive(discardRequest, 34, "01020304");
    receive(echoRequest, 35, "010203");
    EXPECT_EQ(happened(), (std::vector<std::string>{"0a210008magic", "0a220008magic"}));
}

TEST_F(LcpTest, LeavesWithTheGateway) {
    open();
    receive(terminateRequest, 40, "");
    EXPECT_EQ(happened(), (std::vector<std::string>{"closing: DisconnectedByServer", "06280004"}));
    clock.turn(3s);
    EXPECT_EQ(happened(), std::vector<std::string>{"closed: DisconnectedByServer"});
}

TEST_F(LcpTest, LeavesWithAGoodbye) {
    open();
    lcp.close(Error::InactivityTimeout);
    EXPECT_EQ(happened(), (std::vector<std::string>{"closing: InactivityTimeout", "05020004"}));
    receive(terminateAck, 1, "");
    EXPECT_EQ(happened(), std::vector<std::string>{});
    receive(terminateAck, 2, "");
    EXPECT_EQ(happened(), std::vector<std::string>{"closed: InactivityTimeout"});
}

TEST_F(LcpTest, SurvivesEveryCodeAtAnyTime) {
    const std::vector<std::function<void(LcpNode&)>> stages = {
        [](LcpNode&) {},
        [](LcpNode& link) { link.open(); },
        [&](LcpNode& link) {
            link.open(), link.receive(pack({configureRequest, 1, ""}));
        },
        [&](LcpNode& link) {
            link.open(), link.receive(pack({configureRequest, 1, ""}));
            link.receive(pack({configureAck, 1, fromHex("010405dc0506" + magic)}));
        },
        [](LcpNode& link) { link.open(), link.close(); },
    };
    for (std::size_t stage = 0; stage < stages.size(); ++stage) {
        for (int code = 0; code < 20; ++code) {
            for (const char* data : {"", "80", "8021", "01020304", "ffffffffffff"}) {
                LcpNode link(*this, Proto::eap, clock.timers, times);
                stages[stage](link);
                for (int id = 0; id < 3; ++id)
                    link.receive(pack({static_cast<std::uint8_t>(code),
                                       static_cast<std::uint8_t>(id), fromHex(data)}));
                clock.turn(1min);
                link.close();
                clock.turn(1min);
                EXPECT_FALSE(link.isOpened()) << "stage " << stage << ", code " << code;
                const auto last = happened();
                EXPECT_TRUE(stage == 0 || last.back().starts_with("closed")) << code;
            }
        }
    }
    lcp.receive("");
    lcp.receive(fromHex("0101"));
    lcp.receive(fromHex("05010005"));
}

}  // namespace
