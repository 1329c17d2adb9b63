#include "k4proto/connection/ws_protocol.h"

#include <gmock/gmock.h>

#include <random>

#include "k4proto/connection/error_category.h"
#include "testbed/k4gateway/frame.h"

namespace {

using namespace std::string_literals;
using k4gateway::Opcode;
using k4proto::Errors;
using testing::ElementsAre;
using testing::IsEmpty;

const std::string accepted = "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\n\r\n";

std::string frame(Opcode opcode, const std::string& payload) {
    std::string bytes;
    k4gateway::appendFrame(bytes, opcode, payload);
    return bytes;
}

/// Writes down what the gateway is understood to say.
struct Websocket {
    Websocket() {
        protocol.onBinaryData = [this](const unsigned char* data, std::size_t length) {
            heard.emplace_back(data, data + length);
        };
        protocol.onStringData = [this](const std::string& text) {
            heard.push_back("text " + text);
        };
        protocol.onPing = [this] { heard.push_back("ping"); };
        protocol.onError = [this](const boost::system::error_code& code) {
            EXPECT_EQ(code.category(), k4proto::ws::error::fatalCategory);
            heard.push_back(errToStr(static_cast<Errors>(code.value())));
        };
    }
    void feed(std::string_view bytes) {
        protocol.feed({reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()});
    }

    k4proto::ws::protocol protocol;
    std::vector<std::string> heard;
};

TEST(WsProtocol, TakesFramesThatWereCutAnywhere) {
    std::minstd_rand random;
    const auto upTo = [&](std::size_t limit) { return random() % (limit + 1); };
    Websocket socket;
    socket.feed(accepted);
    std::string sent, pattern(140'000, '\0');
    for (char& c : pattern) c = static_cast<char>(random() >> 8);
    std::vector<std::string> payloads;
    int checked = 0;
    while (checked < 10'000) {
        // Short frames as often as long ones.
        payloads.push_back(pattern.substr(upTo(70'000), upTo(std::min(70'000ul, 1ul << upTo(17)))));
        sent += frame(Opcode::binary, payloads.back());
        while (sent.size() > 70'000) {
            const auto cut = 1 + upTo(1 << upTo(15));
            socket.feed(sent.substr(0, cut));
            sent.erase(0, cut);
        }
        for (; !socket.heard.empty(); ++checked) {
            ASSERT_TRUE(socket.heard.front() == payloads.front()) << "frame " << checked;
            socket.heard.erase(socket.heard.begin());
            payloads.erase(payloads.begin());
        }
    }
}

TEST(WsProtocol, UnderstandsWhatComesWithTheAnswer) {
    const std::string all = accepted + frame(Opcode::text, "{}") + frame(Opcode::ping, "\1") +
                            "\x88\0"s + frame(Opcode::pong, "") + frame(Opcode::binary, "ip") +
                            "\x02\x7f\0\0\0\x01p"s;  // the longest form, for a short packet
    for (std::size_t cut = 0; cut <= all.size(); ++cut) {
        Websocket socket;
        socket.feed(all.substr(0, cut));
        socket.feed(all.substr(cut));
        EXPECT_THAT(socket.heard, ElementsAre("text {}", "ping", "ip", "p")) << "cut at " << cut;
    }
}

TEST(WsProtocol, TellsWhyTheGatewayRefuses) {
    const std::pair<std::string, std::string> cases[] = {
        {"401 Unauthorized\r\nx-needotp: 1", "NeedOTP"},
        {"401 Unauthorized\r\nX-NeedOTP:", "InternalFatalError"},
        {"401 Unauthorized", "InternalFatalError"},
        {"403 Forbidden\r\nX-Client-Message-Code:  20", "WrongOTP"},
        {"403\r\nX-Client-Message-Code: 21", "LoginFail"},
        {"403 Forbidden\r\nX-Client-Message-Code: abc", "LoginFail"},
        {"403 Forbidden\r\nX-Client-Message-Code: 99999999999", "LoginFail"},
        {"403 Forbidden", "LoginFail"},
        {"200 OK", "InternalFatalError"},
        {"302 Found\r\nLocation: /", "InternalFatalError"},
    };
    for (const auto& [answer, error] : cases) {
        Websocket socket;
        socket.feed("HTTP/1.1 " + answer + "\r\n");
        EXPECT_THAT(socket.heard, IsEmpty());
        socket.feed("\r\n");
        socket.feed("more");
        EXPECT_THAT(socket.heard, ElementsAre(error)) << answer;
    }
}

TEST(WsProtocol, GivesUpOnWhatNoGatewaySends) {
    const std::pair<std::string, std::string> cases[] = {
        {"\x16\x03\x01", "InternalFatalError"},
        {"HTTP/1.1 101 OK\r\n" + std::string(1 << 20, 'a'), "InternalFatalError"},
        {accepted + "\x80", "ServerNotResponding"},
        {accepted + "\x83", "ServerNotResponding"},
        {accepted + "\x8b", "ServerNotResponding"},
        {accepted + "\x82\x7f\x00\x10\x00\x01"s, "ServerNotResponding"},
        {accepted + "\x82\x7f\xff\xff\xff\xff", "ServerNotResponding"},
    };
    for (const auto& [bytes, error] : cases) {
        Websocket socket;
        socket.feed(bytes);
        socket.feed(frame(Opcode::binary, "late"));
        EXPECT_THAT(socket.heard, ElementsAre(error));
    }
}

TEST(WsProtocol, GatewaysReadItsFrames) {
    for (const std::size_t length : {0, 1, 125, 126, 65535, 65536, 70'000}) {
        std::vector<unsigned char> bytes(length, 'x'), out(3, 'o');
        appendFrame(out, k4proto::ws::OpCode::binary, bytes);
        appendFrame(out, k4proto::ws::OpCode::pong, k4proto::ws::pongPayload);
        std::string_view rest(reinterpret_cast<const char*>(out.data()) + 3, out.size() - 3);
        const auto packet = k4gateway::takeFrame(rest);
        ASSERT_TRUE(packet);
        EXPECT_EQ(packet->opcode, Opcode::binary);
        EXPECT_TRUE(packet->payload == std::string(length, 'x')) << length;
        EXPECT_EQ(rest, "\x8a\x01\x01");
    }
}

TEST(WsProtocol, AsksForTheWebsocket) {
    const auto ask = [](std::string_view login, std::string_view password, bool otp) {
        const auto request = k4proto::ws::generateHandShake("vpn.test", K4SecContainer(login),
                                                            K4SecContainer(password), otp);
        return std::string(request.begin(), request.end());
    };
    const std::string start =
        "GET /wskaserv HTTP/1.1\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nHost: vpn.test\r\n";
    EXPECT_EQ(ask("", "", false), start + "\r\n");
    EXPECT_EQ(ask("ivan", "пароль", false),
              start + "UserLogin: ivan\r\nUserPassword: пароль\r\n\r\n");
    EXPECT_EQ(ask("ivan", "123456", true),
              start + "UserLogin: ivan\r\nUserPassword: 123456\r\nX-OTP: 1\r\n\r\n");
}

}  // namespace
