#include "k4proto/connection/websocket_connector.h"

#include <arpa/inet.h>
#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <openssl/conf.h>

#include <condition_variable>
#include <random>

#include "k4proto/connection/tls_context.h"
#include "k4proto/keys/twcrypt_random.h"
#include "k4proto/tests/gostkeys.h"
#include "k4proto/tests/logged.h"
#include "testbed/program.h"

namespace {

using namespace std::chrono_literals;
using boost::asio::ip::tcp;
using k4proto::ConnectionParams;
using k4proto::Errors;
using k4proto::connection::ConnectorTimes;
using k4proto::connection::websocketConnector;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

}  // namespace

/// The machine's, with two more names.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* wanted,
                           addrinfo** found) {
    static const auto usual =
        reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    if (name == std::string_view("slow.test")) {
        std::this_thread::sleep_for(20s);
        return EAI_AGAIN;
    }
    if (name != std::string_view("several.test")) return usual(name, service, wanted, found);
    for (const char* address : {"127.0.0.3", "127.0.0.2", "127.0.0.1"}) {
        if (const int error = usual(address, service, wanted, found)) return error;
        found = &(*found)->ai_next;
    }
    return 0;
}

namespace {

const auto set = "2012-256";

/// Trusts the root of a set of certificates.
struct Credentials : crypto::credProvider {
    explicit Credentials(const std::string& roots = set) : credProvider(false) {
        caBundle = std::make_shared<crypto::p7b>();
        caBundle->load(gostkeys::read(testbed::certificates(roots) / "root.p7b"));
    }
    /// Has the certificate of one user and a key, usually his.
    Credentials(const std::string& certificate, const std::string& key,
                const std::string& roots = set)
        : Credentials(roots) {
        userCert = std::make_shared<crypto::x509Cert>();
        userCert->load(gostkeys::read(testbed::certificates(roots) / (certificate + ".cer")));
        privKey.assign(
            gostkeys::number(gostkeys::openKey(testbed::certificates(roots) / (key + ".key"))));
    }
    crypto::cryptoError extract(std::shared_ptr<k4proto::CryptoBundle_t>) override {
        return crypto::cryptoError::NoError;
    }
};

ConnectionParams to(std::uint16_t port, const std::string& host = "127.0.0.1") {
    ConnectionParams params;
    params.serverIp = host;
    params.serverPort = port;
    return params;
}

/// A connector, and what it has reported.
class Connection {
public:
    explicit Connection(const ConnectionParams& params, const std::string& password = "secret",
                        const std::string& otp = "", const ConnectorTimes& times = {})
        : connector(params, K4SecContainer(password.empty() ? "" : "ivan"),
                    K4SecContainer(password), K4SecContainer(otp), times) {
        connector.onBinaryData = [this](const unsigned char* data, std::size_t length) {
            report([&] { packets.emplace_back(data, data + length); });
        };
        connector.onTextData = [this](const std::string& text) {
            connector.startHeartbeat();
            report([&] { configuration = text; });
        };
        connector.onSocketCreated = [this](int, const std::string& address) {
            report([&] { steps.push_back("socket to " + address); });
        };
        connector.onSocketConnected = [this](int) {
            report([&] { steps.push_back("connected"); });
        };
        connector.onConnected = [this] { report([&] { steps.push_back("requested"); }); };
        connector.onDisconnecting = [this](Errors error) {
            report([&] { ends_.push_back(error); });
        };
        connector.onStartVerifyServer = [this](crypto::x509Cert& certificate, bool needApprove) {
            report([&] { (needApprove ? doubtful : trusted).push_back(name(certificate)); });
            return !needApprove || approves;
        };
        connector.onFinishVerifyServer = [this](crypto::x509Cert&) { return accepts; };
    }
    ~Connection() { connector.doDisconnect(); }

    Connection& start(std::shared_ptr<crypto::credProvider> provider = nullptr) {
        if (!provider) provider = std::make_shared<Credentials>();
        EXPECT_EQ(connector.startConnect(provider), Errors::NoError);
        return *this;
    }
    /// Whether the condition came true, or the end, within this time.
    bool wait(auto condition, std::chrono::milliseconds patience = 20s) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, patience, [&] { return !ends_.empty() || condition(); });
    }
    /// Whether the tunnel stands, in the end.
    bool stands() {
        const bool answered = wait([&] { return !configuration.empty(); });
        EXPECT_TRUE(answered);
        return answered && ends().empty();
    }
    /// Why it ended.
    Errors end() {
        EXPECT_TRUE(wait([] { return false; })) << "no end";
        const auto errors = ends();
        return errors.empty() ? Errors::NoError : errors.front();
    }
    /// Its reports of an end, so far.
    std::vector<Errors> ends() {
        const std::lock_guard lock(mutex_);
        return ends_;
    }
    /// Sends packets that come back. Answers whether all of them do.
    bool echoes(const std::vector<std::size_t>& lengths) {
        std::vector<std::string> sent;
        for (const auto length : lengths) {
            sent.emplace_back(length, static_cast<char>('a' + sent.size() % 26));
            connector.sendBinary(reinterpret_cast<const unsigned char*>(sent.back().data()),
                                 length);
        }
        return wait([&] { return packets.size() >= sent.size(); }) && packets == sent;
    }

    websocketConnector connector;
    bool approves = false, accepts = true;

    std::string configuration;
    std::vector<std::string> packets, steps, trusted, doubtful;

private:
    static std::string name(const crypto::x509Cert& certificate) {
        crypto::Description subject, issuer;
        certificate.info(subject, issuer);
        return subject.commonName;
    }
    void report(auto change) {
        const std::lock_guard lock(mutex_);
        change();
        changed_.notify_all();
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<Errors> ends_;
};

class WebsocketConnector : public Logged {
protected:
    static void SetUpTestSuite() {
        setenv("OPENSSL_CONF", TESTBED "/certificates/openssl.cnf", 1);
        osslwrap::initOpenssl();
        K4SecContainer seed, next;
        seed.init(40);
        ASSERT_TRUE(crypto::getConnectionRandom()->setCustomSeed(seed, next));
    }

    testbed::Program gateway(std::vector<std::string> options = {}) const {
        options.insert(options.end(), {"--certificate", files_ / "server.pem", "--key",
                                       files_ / "server.key", "--user", "ivan:secret"});
        return testbed::Program("k4gateway", options);
    }

    const std::filesystem::path files_ = testbed::certificates(set);
};

TEST_F(WebsocketConnector, CarriesPacketsThroughEveryProxy) {
    const auto server = gateway({"--clients", files_ / "root.pem"});
    const std::vector<std::vector<std::string>> proxies = {
        {}, {"--basic", "corp:пароль"}, {"--ntlm", "Corp\\ivan:пароль"}};
    for (int kind = -1; kind < 3; ++kind) {
        auto params = to(server.port());
        std::optional<testbed::Program> proxy;
        if (kind >= 0) {
            proxy.emplace("proxy", proxies[kind]);
            params.useProxy = true;
            params.proxyIp = "127.1";  // looked up, but without /etc/hosts
            params.proxyPort = proxy->port();
            params.authType = static_cast<k4proto::AuthType>(kind);
            params.proxyLogin = kind == 1 ? "corp" : "corp\\ivan";
            params.proxyPassword = "пароль";
        }
        for (const bool mutual : {false, true}) {
            Connection client(params, mutual ? "" : "secret");
            client.start(mutual ? std::make_shared<Credentials>("user", "user") : nullptr);
            ASSERT_TRUE(client.stands()) << kind << mutual;
            EXPECT_THAT(client.configuration, HasSubstr("clientAddress"));
            EXPECT_THAT(client.steps, ElementsAre("socket to 127.0.0.1", "connected", "requested"));
            EXPECT_TRUE(client.echoes({1, 125, 126, 1400, 0, 65535, 65536, 9, 8, 7, 6, 5}));
            EXPECT_THAT(client.doubtful, IsEmpty());
            client.connector.doDisconnect();
            EXPECT_THAT(client.ends(), ElementsAre(Errors::NoError));
        }
    }
    EXPECT_THAT(server.output(), HasSubstr("calls for 127.0.0.1"));
    EXPECT_THAT(lines, Contains(HasSubstr("UserPassword: ***")));
    EXPECT_THAT(lines, Contains(HasSubstr("Proxy-Authorization: ***")));
    EXPECT_THAT(lines, Each(Not(testing::AnyOf(HasSubstr("secret"), HasSubstr("Y29ycDr")))));
}

TEST_F(WebsocketConnector, TellsGatewaysApart) {
    const auto honest = gateway(), forged = gateway({"--forged"});
    const std::string leaf = "gateway.test", issuer = "Промежуточный", root = "Корневой";
    {
        Connection client(to(honest.port()));
        EXPECT_TRUE(client.start().stands());
        EXPECT_THAT(client.trusted, ElementsAre(root, issuer, leaf));
        EXPECT_THAT(client.doubtful, IsEmpty());
    }
    const struct {
        const testbed::Program& gateway;
        std::string roots;
        std::vector<std::string> doubted;
    } cases[] = {{forged, set, {leaf}}, {honest, "2001", {root}}, {forged, "2001", {root, leaf}}};
    for (const auto& [gateway, roots, doubted] : cases) {
        Connection cautious(to(gateway.port())), trusting(to(gateway.port()));
        EXPECT_EQ(cautious.start(std::make_shared<Credentials>(roots)).end(),
                  Errors::TlsNegotiationFail);
        EXPECT_THAT(cautious.doubtful, ElementsAre(doubted.front()));
        trusting.approves = true;
        EXPECT_TRUE(trusting.start(std::make_shared<Credentials>(roots)).stands());
        EXPECT_THAT(trusting.doubtful, testing::IsSupersetOf(doubted));
    }
    Connection strict(to(honest.port()));
    strict.accepts = false;
    EXPECT_EQ(strict.start().end(), Errors::TlsNegotiationFail);
}

TEST_F(WebsocketConnector, HearsFromTheGatewayThatTheUserIsRevoked) {
    const std::pair<char, Errors> cases[] = {{44, Errors::UserCertificateRevoke},  // by its number
                                             {48, Errors::TlsNegotiationFail}};
    for (const auto& [alert, error] : cases) {
        boost::asio::io_context context;
        tcp::acceptor server(context, {boost::asio::ip::address_v4::loopback(), 0});
        Connection client(to(server.local_endpoint().port()));
        client.start();
        auto socket = server.accept();
        const char record[] = {21, 3, 3, 0, 2, 2, alert};
        socket.write_some(boost::asio::buffer(record));
        EXPECT_EQ(client.end(), error);
    }
}

TEST_F(WebsocketConnector, TrustsOlderSignatures) {
    const auto older = testbed::certificates("2001");
    const testbed::Program server(
        "k4gateway", {"--certificate", older / "server.pem", "--key", older / "server.key",
                      "--clients", older / "root.pem", "--user", "ivan:secret"});
    for (const bool mutual : {false, true}) {
        Connection client(to(server.port()), mutual ? "" : "secret");
        client.start(mutual ? std::make_shared<Credentials>("user", "user", "2001")
                            : std::make_shared<Credentials>("2001"));
        EXPECT_TRUE(client.stands()) << mutual;
        EXPECT_THAT(client.doubtful, IsEmpty());
    }
}

TEST_F(WebsocketConnector, NobodyCanTrustARevokedGateway) {
    const auto list = [](const std::string& issuer) {
        const auto credentials = std::make_shared<Credentials>();
        const auto crl = gostkeys::read(testbed::certificates(set) / (issuer + ".crl"));
        credentials->crl = std::make_shared<crypto::crl_ossl>(crl.data(), crl.size());
        credentials->needCrl = true;
        return credentials;
    };
    const auto honest = gateway();
    const testbed::Program revoked("k4gateway", {"--certificate", files_ / "revoked.pem", "--key",
                                                 files_ / "revoked.key", "--user", "ivan:secret"});
    EXPECT_TRUE(Connection(to(honest.port())).start(list("intermediate")).stands());
    EXPECT_TRUE(Connection(to(revoked.port())).start(list("root")).stands());
    Connection client(to(revoked.port()));
    client.approves = true;
    EXPECT_EQ(client.start(list("intermediate")).end(), Errors::ServerCertificateRevoke);
    EXPECT_THAT(client.steps, Not(Contains("requested")));  // the password stayed here
}

TEST_F(WebsocketConnector, LogsInWithOneTimePasswords) {
    const auto server = gateway({"--user", "olga:secret", "--user", "ivan:secret:123456"});
    const auto end = [&](const std::string& password, const std::string& otp = "") {
        return Connection(to(server.port()), password, otp).start().end();
    };
    EXPECT_EQ(end("Secret"), Errors::LoginFail);
    EXPECT_EQ(end("secret"), Errors::NeedOTP);
    EXPECT_EQ(end("secret", "654321"), Errors::WrongOTP);
    EXPECT_EQ(end("secret"), Errors::NeedOTP);
    EXPECT_TRUE(Connection(to(server.port()), "secret", "123456").start().stands());
    EXPECT_THAT(lines, Each(Not(HasSubstr("123456"))));
}

TEST_F(WebsocketConnector, SurvivesOddGateways) {
    for (const auto option : {"--together", "--odd-writes", "--slow-reading"}) {
        const auto server = gateway({option});
        Connection client(to(server.port()));
        ASSERT_TRUE(client.start().stands()) << option;
        EXPECT_TRUE(client.echoes({1400, 0, 1, 70'000})) << option;
    }
}

TEST_F(WebsocketConnector, TellsHowTheGatewayEndedIt) {
    const struct {
        std::vector<std::string> options;
        Errors expected;
    } cases[] = {
        {{"--raw", "8300"}, Errors::ServerNotResponding},
        {{"--raw", "827fffffffff"}, Errors::ServerNotResponding},
        {{"--close-at", "handshake"}, Errors::TlsNegotiationFail},
        {{"--close-at", "request"}, Errors::DisconnectedByServer},
        {{"--close-at", "configuration"}, Errors::DisconnectedByServer},
        {{"--close-at", "tunnel"}, Errors::DisconnectedByServer},
        {{"--close-at", "tunnel", "--no-notice"}, Errors::DisconnectedByServer},
    };
    for (const auto& [options, expected] : cases) {
        const auto server = gateway(options);
        EXPECT_EQ(Connection(to(server.port())).start().end(), expected)
            << testing::PrintToString(options);
    }
}

TEST_F(WebsocketConnector, LeavesSilentGateways) {
    for (const auto stage : {"handshake", "request", "configuration"}) {
        const auto server = gateway({"--silent-at", stage});
        Connection client(to(server.port())),
            patient(to(server.port()), "secret", "", {.answering = 300ms});
        client.start().wait([&] { return client.steps.size() > 1; });
        client.connector.doDisconnect();
        EXPECT_THAT(client.ends(), ElementsAre(Errors::NoError)) << stage;
        EXPECT_EQ(patient.start().end(), Errors::ServerTimeout) << stage;
    }

    const auto server = gateway({"--ping", "0.05"});
    const ConnectorTimes times{.heartbeat = 1000ms, .silence = 870ms};
    Connection client(to(server.port()), "secret", "", times);
    ASSERT_TRUE(client.start().stands());
    const auto start = std::chrono::steady_clock::now();
    while (std::chrono::steady_clock::now() < start + 2 * times.heartbeat) {
        client.packets.clear();
        ASSERT_TRUE(client.echoes({100}));
    }
    kill(server.process(), SIGSTOP);
    EXPECT_EQ(client.end(), Errors::ServerNotResponding);
    kill(server.process(), SIGCONT);
}

/// Somebody may have to confirm on his phone first.
TEST_F(WebsocketConnector, KeepsGatewaysThatTakeTheirTimeToAnswer) {
    const auto server = gateway({"--ping", "0.05"});
    const ConnectorTimes times{.heartbeat = 1000ms, .silence = 870ms};
    std::optional<Connection> client;
    for (bool isQuick = true; isQuick;) {  // it may answer before it can be stopped
        client.emplace(to(server.port()), "secret", "", times);
        client->connector.onConnected = [&] { kill(server.process(), SIGSTOP); };
        isQuick = client->start().wait([&] { return !client->configuration.empty(); },
                                       times.heartbeat + 500ms);
        kill(server.process(), SIGCONT);
    }
    ASSERT_TRUE(client->stands());
    EXPECT_TRUE(client->echoes({100}));
}

TEST_F(WebsocketConnector, GivesTheUserAllTheTimeHeNeeds) {
    const auto server = gateway();
    const ConnectorTimes times{.answering = 500ms};
    Connection client(to(server.port()), "secret", "", times);
    client.connector.onFinishVerifyServer = [&](crypto::x509Cert&) {
        std::this_thread::sleep_for(times.answering);
        return true;
    };
    ASSERT_TRUE(client.start().stands());
    std::this_thread::sleep_for(times.answering);
    EXPECT_TRUE(client.echoes({100}));  // a tunnel that stands has no limit
}

TEST_F(WebsocketConnector, HasAllItsTimeFromTheStart) {
    const auto server = gateway();
    const ConnectorTimes times{.connecting = 1000ms};
    Connection client(to(server.port()), "secret", "", times);
    std::this_thread::sleep_for(times.connecting);
    EXPECT_TRUE(client.start().stands());
}

/// A port that accepts one connection.
class Listener {
public:
    explicit Listener(const char* address = "127.0.0.1", std::uint16_t port = 0)
        : address_{AF_INET, htons(port), {inet_addr(address)}, {}} {
        socklen_t length = sizeof address_;
        bind(socket_, reinterpret_cast<sockaddr*>(&address_), length);
        getsockname(socket_, reinterpret_cast<sockaddr*>(&address_), &length);
        listen(socket_, 0);
    }
    ~Listener() { close(); }
    std::uint16_t port() const { return ntohs(address_.sin_port); }
    void acceptAndClose() { ::close(accept(socket_, nullptr, nullptr)); }
    void close() { ::close(std::exchange(socket_, -1)); }

private:
    int socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address_;
};

TEST_F(WebsocketConnector, TriesEachAddressOfAName) {
    const auto server = gateway();
    // The first address refuses, the second does not answer.
    const Listener silent("127.0.0.2", server.port());
    Connection waiting(to(server.port(), "127.0.0.2"));
    waiting.start().wait([&] { return !waiting.steps.empty(); });

    Connection client(to(server.port(), "several.test"), "secret", "", {.address = 200ms});
    int longestSegment = 0;
    client.connector.onSocketConnected = [&](int socket) {
        socklen_t length = sizeof longestSegment;
        getsockopt(socket, IPPROTO_TCP, TCP_MAXSEG, &longestSegment, &length);
    };
    ASSERT_TRUE(client.start().stands());
    EXPECT_THAT(client.steps, ElementsAre("socket to 127.0.0.1", "requested"));
    EXPECT_LE(longestSegment, 1200);  // loopback would take 65483

    EXPECT_EQ(Connection(to(1, "several.test")).start().end(), Errors::PortUnreach);
}

TEST_F(WebsocketConnector, EndsWhileANameServerIsSilent) {
    const auto start = std::chrono::steady_clock::now();
    Connection(to(443, "slow.test")).start().wait([] { return false; }, 100ms);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 5s);
}

TEST_F(WebsocketConnector, TellsWhyNobodyIsReached) {
    const auto through = [](std::uint16_t proxy) {
        auto params = to(443);
        params.useProxy = true;
        params.proxyIp = "127.0.0.1";
        params.proxyPort = proxy;
        return params;
    };
    EXPECT_EQ(Connection(to(443, "gateway.invalid")).start().end(), Errors::ServerUnreach);

    Listener listener;
    Connection direct(to(listener.port())), proxied(through(listener.port()));
    direct.start();
    listener.acceptAndClose();
    EXPECT_EQ(direct.end(), Errors::TlsNegotiationFail);
    proxied.start();
    listener.acceptAndClose();
    EXPECT_EQ(proxied.end(), Errors::DisconnectedByServer);

    // With one connection waiting, further ones get no answer.
    Connection waiting(to(listener.port()));
    waiting.start().wait([&] { return !waiting.steps.empty(); });
    const ConnectorTimes times{.connecting = 100ms};
    EXPECT_EQ(Connection(to(listener.port()), "", "", times).start().end(), Errors::ServerUnreach);
    EXPECT_EQ(Connection(through(listener.port()), "", "", times).start().end(),
              Errors::TimeOutOnProxy);

    waiting.connector.doDisconnect();
    listener.close();
    EXPECT_EQ(Connection(to(listener.port())).start().end(), Errors::PortUnreach);

    const testbed::Program proxy("proxy", {"--basic", "ivan:secret"});
    EXPECT_EQ(Connection(through(proxy.port())).start().end(), Errors::LoginFailOnProxy);
}

/// A gateway in this process, whose TLS can be looked at. It wants certificates.
class TlsServer {
public:
    explicit TlsServer(const std::filesystem::path& files) {
        SSL_CTX_set_min_proto_version(context_.get(), TLS1_VERSION);
        SSL_CTX_use_certificate_chain_file(context_.get(), (files / "server.pem").c_str());
        SSL_CTX_use_PrivateKey_file(context_.get(), (files / "server.key").c_str(),
                                    SSL_FILETYPE_PEM);
        SSL_CTX_set_verify(context_.get(), SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT,
                           [](int, X509_STORE_CTX*) { return 1; });
        SSL_CTX_set_session_id_context(context_.get(),
                                       reinterpret_cast<const unsigned char*>("test"), 4);
        EXPECT_EQ(BIO_do_accept(listener_.get()), 1);
    }
    std::uint16_t port() const {
        return static_cast<std::uint16_t>(std::stoi(BIO_get_accept_port(listener_.get())));
    }
    osslwrap::Owned<SSL, SSL_free> accept() {
        EXPECT_EQ(BIO_do_accept(listener_.get()), 1);
        osslwrap::Owned<SSL, SSL_free> tls(SSL_new(context_.get()));
        BIO* const connection = BIO_pop(listener_.get());
        SSL_set_bio(tls.get(), connection, connection);
        setsockopt(SSL_get_fd(tls.get()), IPPROTO_TCP, TCP_CORK, &gathers, sizeof gathers);
        EXPECT_EQ(SSL_accept(tls.get()), 1) << osslwrap::lastError();
        return tls;
    }

    int gathers = 0;  // 1: what follows the handshake at once leaves together with its end

private:
    const osslwrap::Owned<SSL_CTX, SSL_CTX_free> context_{SSL_CTX_new(TLS_server_method())};
    const osslwrap::Bio listener_{BIO_new_accept("127.0.0.1:0")};
};

/// Ends a connection as a gateway does that was killed.
void reset(osslwrap::Owned<SSL, SSL_free> tls) {
    const linger atOnce{1, 0};
    setsockopt(SSL_get_fd(tls.get()), SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
}

TEST_F(WebsocketConnector, SpeaksTheTlsOfOlderGatewaysWithTheirCertificates) {
    TlsServer server(files_);
    const auto ordinary = std::make_shared<Credentials>("user", "user");
    const auto old = std::make_shared<Credentials>("user", "user");
    old->userCert = std::make_shared<crypto::x509Cert>();
    old->userCert->load(gostkeys::oldCertificate(gostkeys::openKey(files_ / "user.key"), "User",
                                                 gostkeys::openKey(files_ / "root.key"), "Root"));
    for (const auto& [user, version] : {std::pair(ordinary, "TLSv1.2"), std::pair(old, "TLSv1")}) {
        Connection client(to(server.port()), "");
        client.start(user);
        auto tls = server.accept();
        EXPECT_STREQ(SSL_get_version(tls.get()), version);

        char request[1000];
        EXPECT_GT(SSL_read(tls.get(), request, sizeof request), 0);
        reset(std::move(tls));
        EXPECT_EQ(client.end(), Errors::DisconnectedByServer);
    }
}

TEST_F(WebsocketConnector, GoesOnWithNewKeys) {
    TlsServer server(files_);
    Connection client(to(server.port()), "");
    client.start(std::make_shared<Credentials>("user", "user"));
    const auto tls = server.accept();
    char received[1000];
    EXPECT_GT(SSL_read(tls.get(), received, sizeof received), 0);

    ASSERT_EQ(SSL_renegotiate(tls.get()), 1);
    ASSERT_EQ(SSL_do_handshake(tls.get()), 1);  // only asks for it
    client.connector.sendBinary({1, 2, 3});
    EXPECT_EQ(SSL_read(tls.get(), received, sizeof received), 5) << osslwrap::lastError();
    EXPECT_EQ(SSL_total_renegotiations(tls.get()), 1);
    EXPECT_THAT(client.ends(), IsEmpty());
}

TEST_F(WebsocketConnector, HearsAnAnswerThatComesTooEarly) {
    TlsServer server(files_);
    server.gathers = 1;
    Connection client(to(server.port()), "");
    bool inOrder = false;
    client.connector.onConnected = [&] { inOrder = client.ends().empty(); };
    client.start(std::make_shared<Credentials>("user", "user"));
    const auto tls = server.accept();
    const std::string_view answer = "HTTP/1.1 401 \r\nX-NeedOTP: 1\r\n\r\n";
    SSL_write(tls.get(), answer.data(), static_cast<int>(answer.size()));
    EXPECT_EQ(client.end(), Errors::NeedOTP);
    EXPECT_TRUE(inOrder);
}

TEST_F(WebsocketConnector, HandsOnNothingOnceItsTlsHasBeenClosed) {
    TlsServer server(files_);
    boost::asio::io_context context;
    tcp::socket socket(context);
    socket.connect({boost::asio::ip::address_v4::loopback(), server.port()});
    auto settings = k4proto::connection::makeTlsContext(Credentials("user", "user"));
    k4proto::connection::TlsStream client(socket, settings.native_handle(), "localhost",
                                          [](bool, X509_STORE_CTX*) { return true; });
    client.handshake([](const auto& error) { EXPECT_FALSE(error); });
    std::thread handshake([&] { context.run(); });
    auto tls = server.accept();
    handshake.join();
    context.restart();

    // More than the connection takes, until it breaks behind a last record.
    const std::vector<std::uint8_t> much(20'000'000);
    bool written = false, ended = false;
    client.write({much}, [&](const auto& error) {
        written = !error;
        socket.close();
    });
    client.read([](tls::Bytes) { ADD_FAILURE() << "came later"; }, [&](auto&) { ended = true; });
    context.poll();  // both wait for the connection now
    SSL_write(tls.get(), "last", 4);
    reset(std::move(tls));
    context.run();
    EXPECT_FALSE(written);
    EXPECT_TRUE(ended);
}

/// As the configuration of a machine may do for every program.
void allowOnlySignature(const std::string& algorithm) {
    const std::string text =
        "start = start\n[start]\nssl_conf = tls\n[tls]\nsystem_default = all\n[all]\n"
        "SignatureAlgorithms = " +
        algorithm + "\nClientSignatureAlgorithms = " + algorithm;
    const osslwrap::Bio source(BIO_new_mem_buf(text.data(), static_cast<int>(text.size())));
    const osslwrap::Owned<CONF, NCONF_free> configuration(NCONF_new(nullptr));
    long line = 0;
    ASSERT_EQ(NCONF_load_bio(configuration.get(), source.get(), &line), 1);
    ASSERT_EQ(CONF_modules_load(configuration.get(), "start", 0), 1) << osslwrap::lastError();
}

TEST_F(WebsocketConnector, OffersGostSignaturesWhateverTheMachineAllows) {
    TlsServer server(files_);
    allowOnlySignature("RSA+SHA256");
    Connection client(to(server.port()), "");
    client.start(std::make_shared<Credentials>("user", "user"));
    const auto tls = server.accept();

    std::vector<int> offered;
    for (int i = 0, signature;
         i < SSL_get_sigalgs(tls.get(), i, &signature, nullptr, nullptr, nullptr, nullptr); ++i)
        offered.push_back(signature);
    EXPECT_THAT(offered, testing::IsSupersetOf(
                             {NID_id_GostR3410_2012_256, NID_id_GostR3410_2012_512, EVP_PKEY_RSA}));
}

TEST_F(WebsocketConnector, ReportsUnusableKeys) {
    EXPECT_EQ(Connection(to(443)).start(std::make_shared<Credentials>("user", "root")).end(),
              Errors::InternalFatalError);
}

TEST_F(WebsocketConnector, ServesOnce) {
    Connection unused(to(443)), used(to(1));
    unused.connector.doDisconnect();
    unused.connector.doDisconnect();
    EXPECT_THAT(unused.ends(), ElementsAre(Errors::NoError));

    used.start();
    EXPECT_EQ(used.connector.startConnect(nullptr), Errors::InternalFatalError);
    EXPECT_EQ(used.end(), Errors::PortUnreach);
    used.connector.doDisconnect();
    EXPECT_THAT(used.ends(), ElementsAre(Errors::PortUnreach));
}

TEST_F(WebsocketConnector, EndsAtAnyMoment) {
    const auto server = gateway({"--ping", "0.001"});
    std::minstd_rand random;
    for (int i = 0; i < 100; ++i) {
        Connection client(to(server.port()));
        client.start();
        const std::jthread tunnel([&](std::stop_token stop) {
            while (!stop.stop_requested()) client.connector.sendBinary({1, 2, 3});
        });
        if (random() % 2) client.stands();
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 10'000));
        if (random() % 2) {
            // It closes only what it has accepted already.
            while (!client.wait([] { return false; }, 1ms)) kill(server.process(), SIGUSR1);
        }
        client.connector.doDisconnect();
        EXPECT_THAT(client.ends(), testing::SizeIs(1));
    }
}

}  // namespace
