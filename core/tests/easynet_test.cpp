#define OPENSSL_SUPPRESS_DEPRECATED  // random methods

#include <gmock/gmock.h>
#include <openssl/err.h>
#include <openssl/rand.h>

#include <chrono>
#include <cstdlib>

#include "core/certs/certchain.h"
#include "core/easy_net/client.h"
#include "core/easy_net/connection.h"
#include "core/easy_net/httpclient.h"
#include "core/settings/proxysettings.h"
#include "core/tests/certstores.h"
#include "core/tests/webserver.h"
#include "testbed/certificates/openssl.h"

namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;
using easy_net::http::Parser;
using easy_net::http::Request;
using easy_net::http::Response;
using easy_net::http::Url;
using easy_net::ssl::Address;
using easy_net::ssl::Connection;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

/// The text of the exception that a call throws.
std::string failure(auto call) {
    try {
        call();
    } catch (const std::exception& error) {
        return error.what();
    }
    return "";
}

TEST(EasyNet, AddressesComeApart) {
    const struct {
        const char *url, *parts, *shown;
    } cases[] = {
        {"http://ca.example/a.crl?b=/c", "http||ca.example|/a.crl?b=/c", nullptr},
        {"https://ann:p@ss@ca.example:8443", "https|ann:p@ss|ca.example:8443|/",
         "https://ca.example:8443"},
        {"//ca.example", "||ca.example|/", nullptr},
        {"/ca.example/@", "||ca.example|/@", nullptr},
        {"ann@ca.example/", "|ann|ca.example|/", "ca.example/"},
        {"HTTP://ca.example/a", "||HTTP:|//ca.example/a", nullptr},
    };
    for (const auto& [url, parts, shown] : cases) {
        const Url split(url);
        EXPECT_EQ(split.scheme + "|" + split.credentials + "|" + split.host + "|" + split.resource,
                  parts);
        EXPECT_EQ(easy_net::http::withoutCredentials(url), shown ? shown : url);
    }
    for (const std::string url : {"", "/", "//", "http://", "http://a/b c", "http://a b/",
                                  "http://a\r\nX-Evil: 1/", "http://ann@/"})
        EXPECT_EQ(failure([&] { Url{url}; }), "invalid url format") << url;
}

TEST(EasyNet, RequestsAreWrittenAsServersExpect) {
    Request request("GET", Url("https://ann:pw@ca.example/a.crl"), "");
    EXPECT_EQ(request.stringify(),
              "GET /a.crl HTTP/1.1\r\nAuthorization: Basic YW5uOnB3\r\nHost: ca.example\r\n\r\n");
    EXPECT_EQ(request.getPort(), 443);
    request.setUrl(Url("//ca.example:8080"));
    request.setContent("a\0b"s);
    EXPECT_THAT(request.stringify(), HasSubstr("Content-Length: 3\r\n"));
    EXPECT_THAT(request.stringify(), testing::EndsWith("\r\n\r\na\0b"s));
    EXPECT_EQ(request.getHost(), "ca.example");
    EXPECT_EQ(request.getPort(), 8080);
    request.setHost("[fd00::2]:8080");
    EXPECT_EQ(request.getHost(), "fd00::2");
    EXPECT_EQ(request.getPort(), 8080);
    EXPECT_EQ(Request("GET", Url("//a"), "").getPort(), 80);
    for (const char* port : {"", "x", "80x", "65536", "-1"})
        EXPECT_EQ(failure([&] { Request("GET", Url("//a:"s + port), "").getPort(); }),
                  "invalid url format");

    Response response(0, "");
    EXPECT_TRUE(response.setHeadline("HTTP/1.0 404 Not Found"));
    EXPECT_EQ(response.getHeadline(), "HTTP/1.0 404 Not Found");
    EXPECT_FALSE(response.setHeadline("GET / HTTP/1.0"));
    EXPECT_TRUE(request.setHeadline("HEAD  /b HTTP/1.0"));
    EXPECT_EQ(request.getHeadline(), "HEAD /b HTTP/1.0");
}

/// Reads an answer in two pieces, and then the end. Answers its first line and the content.
std::string parse(const std::string& answer, std::size_t split) {
    Response response(0, "");
    Parser parser(response);
    const auto feed = [&](const std::string& piece) {
        return parser.complete(piece.data(), static_cast<unsigned int>(piece.size()));
    };
    const std::string rest = answer.substr(split);
    if (!feed(answer.substr(0, split)) && (rest.empty() || !feed(rest))) feed("");
    EXPECT_EQ(response.getContentLength(), response.content.size());
    return response.getHeadline() + "|" + response.content;
}

TEST(EasyNet, AnswersAreReadHoweverTheyArrive) {
    const struct {
        std::string answer, result;
    } cases[] = {
        {"HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\na\0\r\nmore"s, "HTTP/1.1 200 OK|a\0\r\n"s},
        {"HTTP/1.1 200\r\ntransfer-encoding: Chunked\r\n\r\n3;x=1\r\nabc\r\n1\r\nd\r\n0\r\n"
         "Expires: 0\r\n\r\n",
         "HTTP/1.1 200 |abcd"},
        {"HTTP/1.0 200 OK\nServer: old\n\nup to the end", "HTTP/1.0 200 OK|up to the end"},
        {"HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n", "HTTP/1.1 404 Not Found|"},
    };
    for (const auto& [answer, result] : cases)
        for (std::size_t split = 1; split <= answer.size(); ++split)
            EXPECT_EQ(parse(answer, split), result) << split;
}

TEST(EasyNet, HostileAnswersAreRefused) {
    const std::string chunked = "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n";
    for (const std::string& answer :
         {""s, "SSH-2.0-OpenSSH_9.2\r\n"s, "HTTP/1.1 200 OK\r\n"s,
          "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nabc"s,
          "HTTP/1.1 200 OK\r\nContent-Length: -1\r\n\r\nabc"s, chunked + "-1\r\nabc\r\n",
          chunked + "FFFFFFFFFFFFFFFFF\r\nabc\r\n", chunked + "FFFFFFFF\r\nabc\r\n",
          chunked + "3\r\nabcdef", "HTTP/1.1 200 OK\r\nX: " + std::string(100'000, 'x')})
        EXPECT_EQ(failure([&] { parse(answer, answer.size()); }), "Failed to receive response")
            << answer.substr(0, 100);

    Response response(0, "");
    Parser parser(response);
    const std::string start = "HTTP/1.1 200 OK\r\n\r\n", megabyte(1 << 20, 'x');
    EXPECT_FALSE(parser.complete(start.data(), start.size()));
    EXPECT_THROW(
        {
            for (int count = 0; count < 65; ++count)
                parser.complete(megabyte.data(), megabyte.size());
        },
        std::runtime_error);
}

TEST(EasyNet, ServersCannotHoldUpTheirClients) {
    WebServer server({[](auto& peer) { peer.linger(); },
                      [](auto& peer) {
                          while (peer.send("x")) std::this_thread::sleep_for(5ms);
                      }});
    const Address address("127.0.0.1", server.port());
    std::vector<char> buffer;
    buffer.reserve(100);
    {
        Connection silent(address, Connection::Plain);
        silent.setTimeout(50);
        EXPECT_EQ(failure([&] { silent.receive(buffer); }), "Failed to receive response");
    }
    const Connection endless(address, Connection::Plain, 100ms);
    EXPECT_EQ(failure([&] {
                  for (;;) endless.receive(buffer);
              }),
              "Failed to receive response");
    EXPECT_EQ(failure([&] { endless.transmit("x"); }), "Failed to transmit request");
    EXPECT_THAT(failure([] { Address("nobody.invalid", 80); }),
                StartsWith("Failed to resolve hostname nobody.invalid: "));
}

/// A server whose certificate is for localhost and 127.0.0.1.
class Tls : public CertStores {
protected:
    void SetUp() override {
        const testbed::TemporaryFolder folder;
        const std::string file = folder.path() / "cert", key = folder.path() / "key";
        testbed::run(
            "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj "
            "/CN=test -addext basicConstraints=CA:TRUE -addext "
            "subjectAltName=DNS:localhost,IP:127.0.0.1 -keyout " +
            key + " -out " + file);
        context_.reset(SSL_CTX_new(TLS_server_method()));
        SSL_CTX_use_certificate_file(context_.get(), file.c_str(), SSL_FILETYPE_PEM);
        SSL_CTX_use_PrivateKey_file(context_.get(), key.c_str(), SSL_FILETYPE_PEM);
        certificate_ = read(file);
        CertStores::SetUp();
    }

    std::string certificate_;  // PEM; its own authority
    std::unique_ptr<SSL_CTX, void (*)(SSL_CTX*)> context_{nullptr, SSL_CTX_free};
};

TEST_F(Tls, ConnectsToAnyServerButTellsWhomToTrust) {
    std::string announced;
    WebServer server({[&](auto& peer) {
        peer.secure(context_.get());
        const char* const name = SSL_get_servername(peer.tls(), TLSEXT_NAMETYPE_host_name);
        announced = name ? name : "nothing";
        peer.send(announced);
        peer.linger();
    }});
    const auto isTrusted = [&](const char* name) {
        Connection connection(Address("127.0.0.1", server.port()), Connection::Plain);
        connection.secure(name);
        std::vector<char> buffer;
        buffer.reserve(100);
        connection.receive(buffer);
        EXPECT_EQ(std::string(buffer.begin(), buffer.end()), isalpha(name[0]) ? name : "nothing");
        // What went wrong before must not make a slow server a broken one.
        ERR_raise(ERR_LIB_X509, X509_R_CERT_ALREADY_IN_HASH_TABLE);
        connection.setTimeout(20);
        connection.receive(buffer);
        EXPECT_TRUE(buffer.empty());
        return connection.isTrusted();
    };
    EXPECT_FALSE(isTrusted("localhost"));
    write("/trusted", certificate_);
    setenv("SSL_CERT_FILE", "/trusted", 1);  // in place of the system's
    EXPECT_TRUE(isTrusted("localhost"));
    EXPECT_TRUE(isTrusted("127.0.0.1"));
    EXPECT_FALSE(isTrusted("elsewhere.example"));
    EXPECT_FALSE(isTrusted("127.0.0.2"));
    unsetenv("SSL_CERT_FILE");
}

TEST_F(Tls, SurvivesServersThatGoAway) {
    WebServer server({[](auto& peer) { peer.reset(); }});
    Connection connection(Address("127.0.0.1", server.port()), Connection::Plain);
    std::this_thread::sleep_for(20ms);
    EXPECT_THAT(failure([&] { connection.secure("localhost"); }),
                StartsWith("Failed to create SSL connection"));
}

TEST_F(Tls, ConnectionsShareOpenSslsRandomNumbersWhenTheGostGeneratorIsBroken) {
    WebServer server({[&](auto& peer) { peer.secure(context_.get()); }});
    const RAND_METHOD* const working = RAND_get_rand_method();
    const RAND_METHOD broken{};
    RAND_set_rand_method(&broken);
    ASSERT_EQ(RAND_status(), 0);
    const Address address("127.0.0.1", server.port());
    {
        auto first = std::make_unique<Connection>(address, Connection::Secure);
        const Connection second(address, Connection::Secure);
        first.reset();
        EXPECT_EQ(RAND_status(), 1);
    }
    EXPECT_EQ(RAND_get_rand_method(), &broken);
    RAND_set_rand_method(working);
}

/// Downloads. The proxy is the one that the environment names, or the settings.
class Download : public Tls {
protected:
    void TearDown() override {
        unsetenv("http_proxy");
        CertStores::TearDown();
    }
    static Response get(const std::string& url) {
        return HttpClient().perform(Request("GET", Url(url), ""));
    }
    static void useProxy(const WebServer& proxy) {
        setenv("http_proxy", ("http://" + proxy.address()).c_str(), 1);
    }
    static void useProxy(const WebServer& proxy, const std::string& authentication,
                         const std::string& exceptions = "") {
        ProxySettingsData data;
        data.enabled = true;
        data.get_proxy_from_system = false;
        data.address = "127.0.0.1";
        data.port = proxy.port();
        data.auth_type = authentication;
        data.exceptions = exceptions;
        data.auth_domain = "OFFICE";
        data.auth_login = "ann";
        data.auth_password = "pw";
        ProxySettings settings;
        settings.setData(data);
        EXPECT_TRUE(settings.saveConfig());
    }
};

const std::string answer = "HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nlist";

TEST_F(Download, TheSchemeDecidesAboutTls) {
    std::vector<std::string> requests;
    WebServer server({[&](auto& peer) {
        peer.secure(context_.get());
        requests.push_back(peer.request());
        peer.send("HTTP/1.1 200 OK\r\n\r\nlist");  // up to the end, which TLS is not told of
    }});
    const std::string url = "https://ann:pw@" + server.address() + "/a.crl";
    EXPECT_EQ(get(url).content, "list");
    Context context;
    EXPECT_EQ(kvr::CertChain(&context, SecContainer(certificate_), CertStorage::CaCerts).Store(),
              0);
    EXPECT_EQ(get(url).content, "list");
    ASSERT_EQ(requests.size(), 2U);
    EXPECT_THAT(requests[0], Not(HasSubstr("Authorization")));
    EXPECT_THAT(requests[1], HasSubstr("\r\nAuthorization: Basic YW5uOnB3\r\n"));
}

TEST_F(Download, ProxiesRelayPlainRequests) {
    const WebServer proxy(answer);
    useProxy(proxy);
    const auto fetch = [] { return get("http://ca.example/a.crl").content; };
    EXPECT_EQ(fetch(), "list");
    useProxy(proxy, "BASIC");
    EXPECT_EQ(fetch(), "list");
    useProxy(proxy, "ntlm");  // which only tunnels know
    EXPECT_NE(failure(fetch), "");
    const std::string request = "GET http://ca.example/a.crl HTTP/1.1\r\nHost: ca.example\r\n";
    EXPECT_THAT(proxy.requests, ElementsAre(request + "\r\n",
                                            request + "Proxy-Authorization: Basic YW5uOnB3\r\n\r\n",
                                            StartsWith("CONNECT ca.example:80 ")));

    const WebServer strict("HTTP/1.1 407 Who?\r\nContent-Length: 0\r\n\r\n");
    useProxy(strict, "Automatic");
    EXPECT_EQ(failure(fetch), "Failed to authenticate on proxy server");
}

TEST_F(Download, ProxiesSayHowTheyWantTheLogin) {
    std::vector<std::string> requests;
    const auto refuse = [&](const std::string& offers) {
        return [&, offers](auto& peer) {
            requests.push_back(peer.request());
            peer.send("HTTP/1.1 407 Who?\r\nproxy-authenticate: " + offers + "\r\n\r\n");
        };
    };
    const WebServer proxy({
        refuse("Negotiate\r\nProxy-Authenticate: NTLM, basic realm=\"a\""),
        [&](auto& peer) { requests.push_back(peer.request()), peer.send(answer); },
        refuse("NTLM"),
        refuse("NTLM"),
        refuse("Basic realm=\"a\""),
        refuse("Basic realm=\"a\""),
    });
    useProxy(proxy, "Automatic");
    EXPECT_EQ(get("http://ca.example/a.crl").content, "list");
    EXPECT_NE(failure([] { get("http://ca.example/a.crl"); }), "");
    EXPECT_NE(failure([] { get("https://ca.example/a.crl"); }), "");
    const std::string basic = "\r\nProxy-Authorization: Basic YW5uOnB3\r\n";  // no domain
    EXPECT_THAT(
        requests,
        ElementsAre(Not(HasSubstr("Authorization")), HasSubstr(basic),
                    StartsWith("HEAD http://ca.example/a.crl "),
                    AllOf(StartsWith("CONNECT ca.example:80 "),
                          HasSubstr("\r\nProxy-Authorization: NTLM ")),
                    AllOf(StartsWith("CONNECT ca.example:443 "), Not(HasSubstr("Authorization"))),
                    AllOf(StartsWith("CONNECT ca.example:443 "), HasSubstr(basic))));
}

TEST_F(Download, TheSystemsProxyGetsNoLoginForAnother) {
    const WebServer proxy(
        "HTTP/1.1 407 Who?\r\nProxy-Authenticate: Basic\r\nContent-Length: 0\r\n\r\n");
    const std::uint16_t port = proxy.port();
    const auto getsLogin = [&](const std::string& type, const std::string& address,
                               std::uint16_t port) {
        ProxySettingsData data;  // get_proxy_from_system
        data.address = address;
        data.port = port;
        data.auth_type = type;
        data.auth_login = data.auth_password = "secret";
        ProxySettings settings;
        settings.setData(data);
        EXPECT_TRUE(settings.saveConfig());
        EXPECT_NE(failure([] { get("http://ca.example/a.crl"); }), "");
        return proxy.requests.back().find("Authorization") != std::string::npos;
    };
    setenv("http_proxy", ("http://0x7F000001:" + std::to_string(port)).c_str(), 1);
    for (const std::string type : {"Automatic", "Basic"}) {
        EXPECT_FALSE(getsLogin(type, "office.example", port));
        EXPECT_FALSE(getsLogin(type, "0x7f000001", port + 1));
        EXPECT_TRUE(getsLogin(type, "0x7f000001", port));
        EXPECT_TRUE(getsLogin(type, "", 0));
    }
}

TEST_F(Download, AProxyOnThisMachineLeadsElsewhereOnly) {
    const WebServer own(answer);
    const auto redirect = [](const std::string& place) {
        return [=](auto& peer) {
            peer.request();
            peer.send("HTTP/1.1 302 There\r\nLocation: http://" + place +
                      "\r\nContent-Length: 0\r\n\r\n");
        };
    };
    for (const std::string exceptions : {"", "127.*"}) {
        const WebServer proxy({redirect("other.example/a"), redirect(own.address()),
                               [](auto& peer) { peer.request(), peer.send(answer); }});
        useProxy(proxy, "No authentication", exceptions);
        EXPECT_EQ(HttpClient().get(Url("http://ca.example/a.crl")).status_code, 302U);
    }
}

TEST_F(Download, ExceptionsAreReachedWithoutTheProxy) {
    const WebServer proxy("HTTP/1.1 403 No\r\nContent-Length: 0\r\n\r\n"), server(answer);
    useProxy(proxy, "Automatic", "ca.example; 127.0.*");
    EXPECT_EQ(get("http://" + server.address() + "/a.crl").content, "list");
    EXPECT_THAT(proxy.requests, IsEmpty());
}

TEST_F(Download, ProxiesOpenTunnelsForTls) {
    std::string asked;
    const WebServer proxy({
        [&](auto& peer) {
            asked = peer.request();
            // One byte at a time, and enough of them for a deep stack.
            for (const char c : "HTTP/1.1 200 OK\r\nX: " + std::string(50'000, 'x') + "\r\n\r\n")
                peer.send(std::string(1, c));
            peer.secure(context_.get());
            peer.request();
            peer.send(answer);
        },
        [](auto& peer) { peer.request(), peer.send("HTTP/1.1 407 Who?\r\n\r\n"); },
        [](auto& peer) { peer.request(), peer.send("HTTP/1.1 503 Busy\r\n\r\n"); },
        [&](auto& peer) { asked = peer.request(); },
    });
    useProxy(proxy);
    const auto fetch = [] { return get("https://ca.example/a.crl").content; };
    EXPECT_EQ(fetch(), "list");
    EXPECT_THAT(asked, StartsWith("CONNECT ca.example:443 "));
    EXPECT_EQ(failure(fetch), "Failed to authenticate on proxy server");
    EXPECT_EQ(failure(fetch), "Failed to connect to proxy server");
    EXPECT_EQ(failure([] { get("https://[fd00::2]/a.crl"); }), "Failed to connect to proxy server");
    EXPECT_THAT(asked, StartsWith("CONNECT [fd00::2]:443 "));
}

}  // namespace
