/*
 * Checks how a tunnel is requested from an HTTP proxy without a login, with Basic and with NTLM.
 * The authenticator does no input or output itself: it sends and asks for data through callbacks,
 * is fed what arrives, and reports its result once. One helper connects these callbacks to a real
 * socket and a proxy program. The other, Exchange, records what they receive, so that a test can
 * play the proxy and choose each answer and how it is split.
 */
#include "k4proto/connection/proxy_auth.h"

#include <gmock/gmock.h>

#include <boost/asio.hpp>

#include "common/base64.h"
#include "testbed/program.h"

namespace {

using namespace std::string_literals;
using boost::asio::ip::tcp;
using k4proto::AuthType;
using k4proto::ConnectionParams;
using k4proto::Errors;
using k4proto::connection::proxy::proxyAuthenticator;
using testing::ElementsAre;
using testing::SizeIs;

ConnectionParams settings(AuthType type, const std::string& login = "",
                          const std::string& password = "") {
    ConnectionParams params;
    params.serverIp = "127.0.0.1";
    params.serverPort = 443;
    params.authType = type;
    params.proxyLogin = login;
    params.proxyPassword = password;
    return params;
}

/// Reads inside the callbacks, as synchronous owners do. Answers why no tunnel stands.
Errors connect(std::uint16_t proxy, ConnectionParams params) {
    boost::asio::io_context context;
    tcp::socket socket(context);
    socket.connect({boost::asio::ip::address_v4::loopback(), proxy});
    // Must come before the authenticator is built from these settings. With the proxy as the
    // target, no other server is needed.
    params.serverPort = proxy;  // the tunnel leads back to the proxy
    proxyAuthenticator authenticator(params);
    std::vector<int> results;
    authenticator.onSendText = [&](const std::string& text) {
        return static_cast<int>(write(socket, boost::asio::buffer(text)));
    };
    authenticator.onNeedMoreData = [&] {
        // A small buffer cuts the proxy's answers into pieces, so headers arrive split over
        // several calls.
        char bytes[50];
        // Feeding may ask for more data, which calls this callback again from within, until the
        // authentication completes.
        authenticator.feedData(bytes, socket.read_some(boost::asio::buffer(bytes)));
    };
    authenticator.onAuthenticationComplete = [&](boost::system::error_code& code) {
        results.push_back(code.value());
    };
    boost::system::error_code unused;
    authenticator.startAuthentication(unused);
    // Starting only sends the request, so the first read is made here, unless sending has already
    // ended in a result.
    if (results.empty()) authenticator.onNeedMoreData();
    EXPECT_THAT(results, SizeIs(1));
    return static_cast<Errors>(results.at(0));
}

TEST(ProxyAuth, RealProxiesLetInWhoMayPass) {
    // The NTLM domain matches in any case, a doubled backslash counts as one, and an empty domain
    // is allowed. A second separator after the user name is refused as an internal error before
    // the proxy can judge it.
    const struct {
        AuthType type;
        std::string user, login, password;
        Errors expected;
    } cases[] = {
        {k4proto::NoAuth, "", "", "", Errors::NoError},
        {k4proto::BasicAuth, "ivan:пароль", "ivan", "пароль", Errors::NoError},
        {k4proto::BasicAuth, "ivan:secret", "ivan", "Secret", Errors::LoginFailOnProxy},
        {k4proto::BasicAuth, "ivan:secret", "", "", Errors::LoginFailOnProxy},
        {k4proto::NTLMAuth, "Corp\\ivan:secret", "corp\\ivan", "secret", Errors::NoError},
        {k4proto::NTLMAuth, "Corp\\ivan:secret", "corp\\\\ivan", "secret", Errors::NoError},
        {k4proto::NTLMAuth, "Corp\\иван:пароль😀", "Corp\\иван", "пароль😀", Errors::NoError},
        {k4proto::NTLMAuth, "ivan:secret", "ivan", "secret", Errors::NoError},
        {k4proto::NTLMAuth, "ivan:secret", "\\ivan", "secret", Errors::NoError},
        {k4proto::NTLMAuth, "ivan:secret", "ivan", "Secret", Errors::LoginFailOnProxy},
        {k4proto::NTLMAuth, "ivan:secret", "corp\\ivan", "secret", Errors::LoginFailOnProxy},
        {k4proto::NTLMAuth, "ivan:secret", "corp\\ivan\\", "secret", Errors::InternalFatalError},
    };
    for (const auto& [type, user, login, password, expected] : cases) {
        std::vector<std::string> options;
        if (type != k4proto::NoAuth)
            options = {type == k4proto::BasicAuth ? "--basic" : "--ntlm", user};
        // Each case gets its own proxy, which lives until the end of the loop's body.
        const testbed::Program proxy("proxy", options);
        EXPECT_EQ(connect(proxy.port(), settings(type, login, password)), expected)
            << user << " as " << login << ":" << password;
    }
}

/// A proxy that answers what the test wants.
struct Exchange {
    explicit Exchange(const ConnectionParams& params) : authenticator(params) {
        // The callbacks capture this, so an Exchange must stay where it was constructed.
        authenticator.onSendText = [this](const std::string& text) {
            requests.push_back(text);
            // A negative count tells the authenticator that sending failed, and any other is the
            // number of bytes sent.
            return broken ? -1 : static_cast<int>(text.size());
        };
        authenticator.onNeedMoreData = [this] { ++reads; };
        authenticator.onAuthenticationComplete = [this](boost::system::error_code& code) {
            results.push_back(static_cast<Errors>(code.value()));
        };
    }
    void start() {
        boost::system::error_code unused;
        authenticator.startAuthentication(unused);
    }
    void feed(const std::string& bytes) { authenticator.feedData(bytes.data(), bytes.size()); }

    proxyAuthenticator authenticator;
    std::vector<std::string> requests;
    std::vector<Errors> results;
    int reads = 0;
    bool broken = false;
};

TEST(ProxyAuth, SendsTheRequestsThatProxiesKnow) {
    const std::string start = "CONNECT 127.0.0.1:443 HTTP/1.0\r\nHost: 127.0.0.1:443\r\n";
    Exchange none(settings(k4proto::NoAuth)), basic(settings(k4proto::BasicAuth, "user", ""));
    none.start();
    basic.start();
    EXPECT_THAT(none.requests, ElementsAre(start + "\r\n"));
    EXPECT_THAT(basic.requests, ElementsAre(start + "Proxy-Authorization: Basic dXNlcjo=\r\n\r\n"));

    Exchange ntlm(settings(k4proto::NTLMAuth, "corp\\user", "secret"));
    ntlm.start();
    // NTLM authenticates a connection rather than a request, so this one asks for HTTP/1.1 and
    // keep-alive, unlike the two above.
    EXPECT_THAT(ntlm.requests,
                ElementsAre("CONNECT 127.0.0.1:443 HTTP/1.1\r\nHost: 127.0.0.1:443\r\n"
                            "Proxy-Connection: keep-alive \r\nProxy-Authorization: NTLM "
                            "TlRMTVNTUAABAAAAB4IIAAAAAAAAAAAAAAAAAAAAAAA=\r\n\r\n"));
}

TEST(ProxyAuth, TellsWhyTheProxyRefuses) {
    // A success is complete with its headers, even if they announce a body. Status 501 counts as a
    // refused login, but 500 and 503 as an unreachable server.
    const struct {
        std::string answer;
        Errors expected;
    } cases[] = {
        {"HTTP/1.0 200 Connection established\r\n\r\n", Errors::NoError},
        {"HTTP/1.1 200\r\nContent-Length: 5\r\n\r\n", Errors::NoError},
        {"HTTP/1.1 407 Login\r\nContent-Length: 0\r\n\r\n", Errors::LoginFailOnProxy},
        {"HTTP/1.1 501 No\r\nContent-Length: 0\r\n\r\n", Errors::LoginFailOnProxy},
        {"HTTP/1.1 500 No\r\nContent-Length: 0\r\n\r\n", Errors::ServerUnreach},
        {"HTTP/1.1 503 No\r\nContent-Length: 0\r\n\r\n", Errors::ServerUnreach},
        {"SSH-2.0-OpenSSH\r\n", Errors::InternalFatalError},
        {"HTTP/1.1 200 " + std::string(1 << 20, 'a'), Errors::InternalFatalError},
    };
    for (const auto type : {k4proto::NoAuth, k4proto::NTLMAuth})
        for (const auto& [answer, expected] : cases) {
            // For NTLM a 407 is part of the handshake, so it has its own test below.
            if (type == k4proto::NTLMAuth && answer.starts_with("HTTP/1.1 407")) continue;
            Exchange exchange(settings(type));
            exchange.start();
            exchange.feed(answer.substr(0, 3));
            // "HTT" may still become a valid answer, so more is asked for once. "SSH" cannot, and
            // fails without another read.
            EXPECT_EQ(exchange.reads, answer[0] == 'H');
            if (exchange.results.empty()) exchange.feed(answer.substr(3));
            EXPECT_THAT(exchange.results, ElementsAre(expected)) << answer.substr(0, 50);
        }
}

TEST(ProxyAuth, AnswersOnlyChallenges) {
    const auto challenge = [](std::size_t length, char type = 2) {
        // The s suffix keeps the zero byte that ends the signature, which a plain literal would
        // lose. Resizing then cuts the message to the wanted length.
        std::string message = "NTLMSSP\0"s + type + std::string(100, '\1');
        message.resize(length);
        return kvr::encode64({reinterpret_cast<const unsigned char*>(message.data()), length});
    };
    // A challenge needs at least 40 bytes and type 2. Extra spaces before it are accepted, but one
    // after it is not.
    const std::pair<std::string, bool> cases[] = {
        {"NTLM " + challenge(40), true},
        {"NTLM  " + challenge(48), true},
        {"NTLM " + challenge(39), false},
        {"NTLM " + challenge(40, 3), false},
        {"NTLM " + challenge(40) + " ", false},
        {"Negotiate " + challenge(40), false},
        {"NTLM", false},
        {"NTLM  ", false},
        {"", false},
    };
    for (const auto& [header, valid] : cases) {
        const std::string answer =
            "HTTP/1.1 407 Login\r\nProxy-Authenticate: " + header + "\r\nContent-Length: 4\r\n\r\n";
        Exchange exchange(settings(k4proto::NTLMAuth, "user", "secret"));
        exchange.start();
        exchange.feed(answer);
        // The connection is used again for the next request, so the four bytes of the body must be
        // consumed before anything is sent.
        EXPECT_THAT(exchange.requests, SizeIs(1)) << "the body has not come yet";
        exchange.feed("body");
        EXPECT_THAT(exchange.requests, SizeIs(valid ? 2 : 1)) << header;
        // A second challenge after the login has been answered means that it was refused. It must
        // not start another round.
        if (valid) exchange.feed(answer + "body");
        EXPECT_THAT(exchange.results,
                    ElementsAre(valid ? Errors::LoginFailOnProxy : Errors::InternalFatalError));
    }
}

TEST(ProxyAuth, TellsOnceThatNothingCanBeSent) {
    for (const auto type : {k4proto::NoAuth, k4proto::BasicAuth, k4proto::NTLMAuth}) {
        Exchange exchange(settings(type));
        exchange.broken = true;
        exchange.start();
        // Exactly one result is expected, although the failure happens while the start is still
        // running.
        EXPECT_THAT(exchange.results, ElementsAre(Errors::InternalFatalError));
    }
}

}  // namespace
