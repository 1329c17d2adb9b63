#include <gmock/gmock.h>
#include <openssl/evp.h>

#include "testbed/program.h"
#include "testbed/proxy/ntlm.h"
#include "testbed/tests/client.h"

namespace {

using namespace std::string_literals;
using testing::HasSubstr;
using testing::StartsWith;

// MS-NLMP 4.2.3.3: what User of Domain sends from COMPUTER, the password being "Password".
constexpr std::uint8_t published[] = {
    0x4e, 0x54, 0x4c, 0x4d, 0x53, 0x53, 0x50, 0x00, 0x03, 0x00, 0x00, 0x00, 0x18, 0x00, 0x18, 0x00,
    0x6c, 0x00, 0x00, 0x00, 0x18, 0x00, 0x18, 0x00, 0x84, 0x00, 0x00, 0x00, 0x0c, 0x00, 0x0c, 0x00,
    0x48, 0x00, 0x00, 0x00, 0x08, 0x00, 0x08, 0x00, 0x54, 0x00, 0x00, 0x00, 0x10, 0x00, 0x10, 0x00,
    0x5c, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x9c, 0x00, 0x00, 0x00, 0x35, 0x82, 0x08, 0x82,
    0x05, 0x01, 0x28, 0x0a, 0x00, 0x00, 0x00, 0x0f, 0x44, 0x00, 0x6f, 0x00, 0x6d, 0x00, 0x61, 0x00,
    0x69, 0x00, 0x6e, 0x00, 0x55, 0x00, 0x73, 0x00, 0x65, 0x00, 0x72, 0x00, 0x43, 0x00, 0x4f, 0x00,
    0x4d, 0x00, 0x50, 0x00, 0x55, 0x00, 0x54, 0x00, 0x45, 0x00, 0x52, 0x00, 0xaa, 0xaa, 0xaa, 0xaa,
    0xaa, 0xaa, 0xaa, 0xaa, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00,
    0x00, 0x00, 0x00, 0x00, 0x75, 0x37, 0xf8, 0x03, 0xae, 0x36, 0x71, 0x28, 0xca, 0x45, 0x82, 0x04,
    0xbd, 0xe7, 0xca, 0xf8, 0x1e, 0x97, 0xed, 0x26, 0x83, 0x26, 0x72, 0x32};
const std::string message(std::begin(published), std::end(published));
const std::string clientChallenge(8, '\xaa');

TEST(NtlmTest, AcceptsThePublishedAnswerOnly) {
    const std::string challenge = "\x01\x23\x45\x67\x89\xab\xcd\xef";
    EXPECT_TRUE(ntlm::isAuthentic(message, challenge, "Domain\\User", "Password"));
    EXPECT_TRUE(ntlm::isAuthentic(message, challenge, "DOMAIN\\user", "Password"));
    EXPECT_FALSE(ntlm::isAuthentic(message, challenge, "Domain\\User", "password"));
    EXPECT_FALSE(ntlm::isAuthentic(message, challenge, "User", "Password"));
    EXPECT_FALSE(ntlm::isAuthentic(message, clientChallenge, "Domain\\User", "Password"));
}

std::string base64(const std::string& bytes) {
    std::string text(bytes.size() * 2, '\0');
    text.resize(EVP_EncodeBlock(reinterpret_cast<std::uint8_t*>(text.data()),
                                reinterpret_cast<const std::uint8_t*>(bytes.data()),
                                static_cast<int>(bytes.size())));
    return text;
}

/// Asks for a tunnel back to the proxy itself. Answers the headers that come back.
std::string ask(Client& client, std::uint16_t port, const std::string& headers) {
    client.send("CONNECT 127.0.0.1:" + std::to_string(port) + " HTTP/1.1\r\n" + headers + "\r\n");
    std::string answer;
    while (!answer.ends_with("\r\n\r\n")) answer += client.receive(1);
    if (answer.find("Content-Length: 13") != answer.npos) client.receive(13);
    return answer;
}

TEST(ProxyTest, OpensTunnelsAfterAnNtlmHandshake) {
    const testbed::Program proxy("proxy", {"--ntlm", "Domain\\User:пароль"});
    const auto show = [&](Client& client, const std::string& token) {
        return ask(client, proxy.port(), "Proxy-Authorization: NTLM " + base64(token) + "\r\n");
    };
    for (const std::string password : {"parole", "пароль"}) {
        Client client(proxy.port());
        EXPECT_THAT(ask(client, proxy.port(), ""), HasSubstr("\r\nProxy-Authenticate: NTLM\r\n"));
        EXPECT_THAT(show(client, "NTLMSSP"), HasSubstr("\r\nProxy-Authenticate: NTLM\r\n"));

        const std::string answer =
            show(client, "NTLMSSP\0\1\0\0\0\x07\x82\x08\0"s + std::string(16, '\0'));
        const std::string start = "\r\nProxy-Authenticate: NTLM ";
        ASSERT_THAT(answer, HasSubstr(start));
        std::string challenge = answer.substr(answer.find(start) + start.size(), 64);
        auto* const bytes = reinterpret_cast<std::uint8_t*>(challenge.data());
        ASSERT_EQ(EVP_DecodeBlock(bytes, bytes, 64), 48);

        std::string reply = message.substr(0, 0x84) +
                            ntlm::response(password, challenge.substr(24, 8), clientChallenge);
        EXPECT_THAT(show(client, reply),
                    StartsWith(password == "parole" ? "HTTP/1.1 407 " : "HTTP/1.1 200 "));
    }
}

TEST(ProxyTest, TellsWhenNobodyIsThere) {
    const testbed::Program proxy("proxy", {});
    Client client(proxy.port());
    EXPECT_THAT(ask(client, 1, ""), StartsWith("HTTP/1.1 502 "));
}

}  // namespace
