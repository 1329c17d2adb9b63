#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "testbed/certificates/openssl.h"
#include "testbed/packets.h"
#include "testbed/program.h"
#include "testbed/tests/client.h"

namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;
using testing::ThrowsMessage;

std::string binaryFrame(const std::string& payload) {
    const std::size_t length = payload.size();
    if (length < 126) return "\x82" + bigEndian(length, 1) + payload;
    if (length < 65536) return "\x82\x7e" + bigEndian(length, 2) + payload;
    return "\x82\x7f" + bigEndian(length, 4) + payload;
}

std::string request(const std::string& headers) {
    return "GET /wskaserv HTTP/1.1\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n"
           "Host: 127.0.0.1\r\n" +
           headers + "\r\n";
}

const std::string login = request("UserLogin: ivan\r\nUserPassword: secret\r\n");

class K4GatewayTest : public testing::Test {
protected:
    static void SetUpTestSuite() { setenv("OPENSSL_CONF", TESTBED "/certificates/openssl.cnf", 1); }

    K4GatewayTest() {
        SSL_CTX_set_verify(context_.get(), SSL_VERIFY_PEER, nullptr);
        SSL_CTX_load_verify_file(context_.get(), (files_ / "root.pem").c_str());
    }

    testbed::Program start(std::vector<std::string> options) const {
        options.insert(options.end(), {"--certificate", files_ / "server.pem", "--key",
                                       files_ / "server.key", "--user", "ivan:secret"});
        return testbed::Program("k4gateway", options);
    }

    /// A client that has sent its request.
    Client connect(const testbed::Program& gateway, const std::string& request = login) const {
        Client client(gateway.port());
        client.secure(context_.get());
        client.send(request);
        return client;
    }

    const std::filesystem::path files_ = testbed::certificates("2012-256");
    const std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context_{
        SSL_CTX_new(TLS_client_method()), SSL_CTX_free};
};

TEST_F(K4GatewayTest, AnswersPacketsThatComeThroughAProxy) {
    auto gateway = start({});
    auto proxy = testbed::Program("proxy", {"--basic", "user:password"});
    const std::string address = "127.0.0.1:" + std::to_string(gateway.port());
    {
        Client tunnel(proxy.port());
        tunnel.send("CONNECT " + address + " HTTP/1.0\r\nHOST " + address +
                    "\r\nProxy-Authorization: Basic dXNlcjpwYXNzd29yZA==\r\n\r\n");
        EXPECT_THAT(tunnel.receive(), StartsWith("HTTP/1.1 200 "));
        tunnel.secure(context_.get());
        tunnel.send(login);
        EXPECT_THAT(tunnel.receive(), StartsWith("HTTP/1.1 101 "));
        const std::string configuration = tunnel.receive();
        EXPECT_THAT(configuration, StartsWith("\x81\x7e"));
        EXPECT_EQ(nlohmann::json::parse(configuration.substr(4))["clientAddress"], "10.8.0.2");

        const std::string ports = "\x12\x34\0\x07"s, swapped = "\0\x07\x12\x34"s;
        tunnel.send(binaryFrame(packet(1, client, server, icmp(8, "\x12\x34\0\x01 echo"s))) +
                    binaryFrame(packet(17, client, server, ports + "\0\x0c\0\0 udp"s)) +
                    binaryFrame(packet(17, client, server, "\x12\x34\0\x09\0\x08\0\0"s)));
        const std::string expected =
            binaryFrame(packet(1, server, client, icmp(0, "\x12\x34\0\x01 echo"s))) +
            binaryFrame(packet(17, server, client, swapped + "\0\x0c\0\0 udp"s));
        EXPECT_EQ(tunnel.receive(expected.size()), expected);
    }
    EXPECT_THAT(gateway.waitFor("client 1 sent "),
                ContainsRegex("^3 packets .*, received 2 packets "));
    EXPECT_EQ(gateway.stop(), 0);
    EXPECT_EQ(proxy.stop(), 0);
}

TEST_F(K4GatewayTest, PingsAndCountsTheAnswers) {
    const auto gateway = start({"--together", "--ping", "0.1"});
    {
        Client client = connect(gateway);
        client.receive();
        EXPECT_EQ(client.receive(), "\x89\x01\x01");
        client.send("\x8a\x01\x01");
    }
    gateway.waitFor("answered 1 of");
}

TEST_F(K4GatewayTest, LetsInWhomItKnows) {
    const auto gateway = start({"--user", "olga:secret:123456", "--clients", files_ / "root.pem"});
    const std::string refused = "HTTP/1.1 403 .*X-Client-Message-Code: 10\r\n",
                      wrongOneTimePassword = "HTTP/1.1 403 .*X-Client-Message-Code: 20\r\n",
                      needed = "HTTP/1.1 401 .*X-NeedOTP: 1\r\n", accepted = "HTTP/1.1 101 ";
    const std::string olga = "UserLogin: olga\r\nUserPassword: ";
    const std::pair<std::string, std::string> cases[] = {
        {"", refused},
        {"UserLogin: ivan\r\nUserPassword: Secret\r\n", refused},
        {"UserLogin: igor\r\nUserPassword: secret\r\n", refused},
        {olga + "123456\r\nX-OTP: 1\r\n", wrongOneTimePassword},  // without the password before
        {olga + "secret\r\n", needed},
        {olga + "123457\r\nX-OTP: 1\r\n", wrongOneTimePassword},
        {olga + "secret\r\n", needed},
        {olga + "123456\r\nX-OTP: 1\r\n", accepted},
    };
    for (const auto& [headers, answer] : cases)
        EXPECT_THAT(connect(gateway, request(headers)).receive(), ContainsRegex(answer)) << headers;
    EXPECT_THAT(gateway.output(), Not(HasSubstr("secret")));

    SSL_CTX_use_certificate_file(context_.get(), (files_ / "user.pem").c_str(), SSL_FILETYPE_PEM);
    SSL_CTX_use_PrivateKey_file(context_.get(), (files_ / "user.key").c_str(), SSL_FILETYPE_PEM);
    EXPECT_THAT(connect(gateway, request("")).receive(), ContainsRegex(accepted));
}

TEST_F(K4GatewayTest, ShowsAForgedCertificate) {
    const auto gateway = start({"--forged"});
    EXPECT_THAT([&] { connect(gateway); },
                ThrowsMessage<std::runtime_error>(HasSubstr("certificate verify failed")));
}

TEST_F(K4GatewayTest, CutsWhatItSendsAtRandomPlaces) {
    const auto gateway = start({"--odd-writes"});
    Client client = connect(gateway);
    int pieces = 0;
    for (std::string received; !received.ends_with("}]}"); ++pieces) received += client.receive();
    EXPECT_GT(pieces, 2);  // as many as the answer and the configuration usually take

    std::string frames;
    for (std::size_t length : {0, 1, 125, 126, 65535, 65536, 70'000})
        frames += binaryFrame(std::string(length, static_cast<char>(length)));
    client.send(frames);
    EXPECT_EQ(client.receive(frames.size()), frames);
}

TEST_F(K4GatewayTest, SendsAllInOneRecordWithAStrangeFrame) {
    const auto gateway = start({"--together", "--raw", "8300"});
    EXPECT_THAT(connect(gateway).receive(), AllOf(StartsWith("HTTP/1.1 101 "),
                                                  HasSubstr("clientAddress"), EndsWith("\x83\0"s)));
}

TEST_F(K4GatewayTest, ClosesWithAndWithoutNotice) {
    for (const bool notice : {true, false}) {
        const auto gateway = start({"--together", notice ? "--together" : "--no-notice"});
        Client client = connect(gateway);
        EXPECT_THAT(client.receive(), StartsWith("HTTP/1.1 101 "));
        kill(gateway.process(), SIGUSR1);
        if (notice)
            EXPECT_EQ(client.receive(), "");
        else
            EXPECT_THAT([&] { client.receive(); },
                        ThrowsMessage<std::runtime_error>(HasSubstr("unexpected eof")));
    }
}

}  // namespace
