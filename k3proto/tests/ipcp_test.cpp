#include "k3proto/ppp/ipcp.h"

#include "k3proto/tests/clock.h"

using namespace PPP;

namespace {

/// What happened; packets are in hexadecimal.
using Story = std::vector<std::string>;

class IpcpTest : public testing::Test, public IpcpObserver {
protected:
    IpcpTest() { ipcp.open(); }

    Story happened() { return std::exchange(happened_, {}); }
    void receive(int code, int id, const std::string& options) {
        ipcp.receive(pack(
            {static_cast<std::uint8_t>(code), static_cast<std::uint8_t>(id), fromHex(options)}));
    }

    void sendIpcp(std::string_view packet) override { happened_.push_back(toHex(packet)); }
    void onIpcpOpened() override { happened_.push_back("opened"); }
    void onIpcpClosing() override { happened_.push_back("closing"); }
    void onIpcpClosed() override { happened_.push_back("closed"); }

    TestClock clock;
    const Times times;
    IpcpNode ipcp{*this, clock.timers, times};

private:
    Story happened_;
};

TEST_F(IpcpTest, LearnsTheAddresses) {
    EXPECT_EQ(happened(), Story{"01010016030600000000810600000000830600000000"});
    receive(configureNak, 1, "0306 0a080002 8106 0a080001 8306 00000000");
    EXPECT_EQ(happened(), Story{"0102001603060a08000281060a080001830600000000"});
    receive(configureReject, 2, "8306 00000000");
    EXPECT_EQ(happened(), Story{"0103001003060a08000281060a080001"});
    receive(configureAck, 3, "0306 0a080002 8106 0a080001");
    receive(configureRequest, 9, "0306 0a080001");
    EXPECT_EQ(happened(), (Story{"0209000a03060a080001", "opened"}));
    EXPECT_EQ(ipcp.address(), 0x0a080002u);
    EXPECT_EQ(ipcp.peerAddress(), 0x0a080001u);
    EXPECT_EQ(ipcp.primaryDns(), 0x0a080001u);
    EXPECT_EQ(ipcp.secondaryDns(), 0u);

    ipcp.down();
    EXPECT_EQ(happened(), (Story{"closing", "closed"}));
    clock.turn(1min);
    EXPECT_EQ(happened(), Story{});
}

TEST_F(IpcpTest, AnswersTheGatewaysWishes) {
    happened();
    const struct {
        std::string options, answer;
    } cases[] = {
        {"", "0309000a 0306 00000000"},
        {"0306 00000000", "0309000a 0306 00000000"},
        {"0306 0a080001 8106 00000000 8306 01020304", "0309000a 8106 00000000"},
        {"0206 002d0f01 0306 0a080001", "03090008 0204 0f01"},
        {"0206 00610f01 0306 0a080001", "04090010 0206 00610f01 0306 0a080001"},
        {"0304 0a08", "04090008 0304 0a08"},
        {"8306 01020304 0306 0a080001", "02090010 0306 0a080001 8306 01020304"},
    };
    for (const auto& [options, answer] : cases) {
        receive(configureRequest, 9, options);
        EXPECT_EQ(happened(), Story{toHex(fromHex(answer))}) << options;
    }
}

TEST_F(IpcpTest, GivesUp) {
    clock.turn(5 * 3s);
    EXPECT_EQ(happened().size(), 6u);  // five requests, and the end
    clock.turn(1min);
    EXPECT_EQ(happened(), Story{});

    for (const auto code : {configureNak, codeReject}) {
        IpcpNode other(*this, clock.timers, times);
        other.open();
        for (std::uint8_t id = 1; id <= 10; ++id)
            other.receive(pack({code, id, fromHex("030600000000")}));
        EXPECT_EQ(happened().back(), "closed");
        clock.turn(1min);
        EXPECT_EQ(happened(), Story{});
    }
}

}  // namespace
