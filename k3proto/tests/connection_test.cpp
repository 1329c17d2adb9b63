#include "k3proto/connection/connection.h"

#include <dlfcn.h>
#include <gmock/gmock.h>
#include <netdb.h>
#include <poll.h>

#include <boost/asio.hpp>

#include <atomic>
#include <cerrno>
#include <functional>
#include <future>
#include <random>
#include <set>
#include <thread>

#include "common/base64.h"
#include "k3crypto/log.h"
#include "testbed/program.h"

using namespace std::string_literals;
using namespace std::chrono_literals;
using namespace K3Proto;
using boost::asio::ip::tcp;
using boost::asio::ip::udp;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

namespace {

std::promise<void> endOfSlowLookUp;

}  // namespace

/// The system's, but one name takes its time, and another has two addresses.
[[gnu::visibility("default")]] int getaddrinfo(const char* host, const char* service,
                                               const addrinfo* wanted, addrinfo** found) {
    if (host == "slow.example"s) endOfSlowLookUp.get_future().wait();
    static const auto real =
        reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    if (host != "two.example"s) return real(host, service, wanted, found);
    const int result = real("127.0.0.2", service, wanted, found);
    return result ? result : real("127.0.0.1", service, wanted, &(*found)->ai_next);
}

namespace {

/// The client's side of a connection.
struct Attempt : ConnectionObserver {
    explicit Attempt(const ConnectionParams& params, std::chrono::milliseconds patience = 10s)
        : connection(Connection::create(*this, params, {patience, patience})) {}

    void onConnectionError(Error error) override { errors.push_back(error); }
    void onNewData(std::span<const std::span<char>> together) override {
        for (const auto frame : together) frames.emplace_back(frame.begin(), frame.end());
    }
    bool givenUp() const override { return stop; }

    bool connect() {
        descriptor = connection->createSocket();
        return descriptor >= 0 && connection->bind() && connection->connect();
    }
    void wait(short event) const {
        pollfd wanted{descriptor, event, 0};
        ASSERT_EQ(poll(&wanted, 1, 10'000), 1);
    }
    /// Reads until so many frames are there, or the connection ends. Answers the last result.
    long read(std::size_t count) {
        long result = 1;
        while (frames.size() < count && (result > 0 || errno == EAGAIN) && result != 0) {
            wait(POLLIN);
            result = connection->readData();
        }
        return result;
    }
    void write(const std::vector<std::string>& all) {
        std::span<const std::string> left = all;
        while (!left.empty() || connection->unfinished()) {
            left = left.subspan(connection->writeData(left));
            if (left.empty() && !connection->unfinished()) break;
            ASSERT_EQ(errno, EAGAIN);
            wait(POLLOUT);
        }
    }

    std::unique_ptr<Connection> connection;
    int descriptor = -1;
    std::vector<Error> errors;
    std::vector<std::string> frames;
    std::atomic<bool> stop = false;
};

ConnectionParams gateway(Transport transport, int port) {
    ConnectionParams params;
    params.serverAddress = "127.0.0.1";
    params.serverPort = port;
    params.transport = transport;
    return params;
}

std::string record(const std::string& frame) {
    return "\xAA\1"s + static_cast<char>(frame.size()) + static_cast<char>(frame.size() >> 8) +
           frame;
}

/// A gateway or a proxy that does what a test wants, with one client.
class Peer {
public:
    explicit Peer(std::function<void(tcp::socket)> act)
        : thread_([this, act = std::move(act)] { act(acceptor_.accept()); }) {}
    ~Peer() {
        // It may still wait for the client.
        boost::system::error_code unused;
        tcp::socket(context_).connect({boost::asio::ip::address_v4::loopback(), port_}, unused);
    }
    std::uint16_t port() const { return port_; }

private:
    boost::asio::io_context context_;
    tcp::acceptor acceptor_{context_, {boost::asio::ip::address_v4::loopback(), 0}};
    const std::uint16_t port_ = acceptor_.local_endpoint().port();
    std::jthread thread_;
};

std::vector<std::string> manyFrames() {
    std::mt19937 random(1);
    std::vector<std::string> frames;
    for (int i = 0; i < 500; ++i)
        frames.emplace_back(1 + random() % (i % 10 ? 1500 : 65507), static_cast<char>(random()));
    return frames;
}

TEST(Connection, StreamsKeepEveryFrameWhateverThePieces) {
    const auto frames = manyFrames();
    std::string expected, received;
    for (const auto& frame : frames) expected += record(frame);
    {
        Peer peer([&](tcp::socket socket) {
            std::mt19937 random(2);
            std::string stream = expected;
            stream[1] = 7;
            while (!stream.empty()) {
                const auto piece = std::min<std::size_t>(1 + random() % 50'000, stream.size());
                write(socket, boost::asio::buffer(stream.data(), piece));
                stream.erase(0, piece);
            }
            // The client finds the way full for a while.
            std::this_thread::sleep_for(50ms);
            received.resize(expected.size());
            read(socket, boost::asio::buffer(received));
        });
        Attempt client(gateway(Transport::Tcp, peer.port()));
        ASSERT_TRUE(client.connect());
        client.read(frames.size());
        EXPECT_TRUE(client.frames == frames);
        client.write(frames);
        EXPECT_EQ(client.read(frames.size() + 1), 0) << "the gateway hangs up";
    }
    EXPECT_TRUE(received == expected);
}

TEST(Connection, StreamsOfAnythingElseEndTheAttempt) {
    for (const std::string& rubbish : {"HTTP/1.1 200"s, "\xAA\1\0\0"s}) {
        Peer peer([&](tcp::socket socket) {
            write(socket, boost::asio::buffer(record("good") + rubbish));
        });
        Attempt client(gateway(Transport::Tcp, peer.port()));
        ASSERT_TRUE(client.connect());
        EXPECT_EQ(client.read(2), -1);
        EXPECT_EQ(errno, EPROTO);
        EXPECT_THAT(client.frames, ElementsAre("good"));
    }
}

TEST(Connection, DatagramsAreFrames) {
    boost::asio::io_context context;
    udp::socket peer(context, {boost::asio::ip::address_v4::loopback(), 0});
    auto params = gateway(Transport::Udp, peer.local_endpoint().port());
    {
        const udp::socket other(context, {udp::v4(), 0});
        params.localPort = other.local_endpoint().port();
        Attempt late(params);
        EXPECT_FALSE(late.connect());
        EXPECT_THAT(late.errors, ElementsAre(Error::ServerUnreach));
    }
    Attempt client(params);
    ASSERT_TRUE(client.connect());
    std::vector<std::string> frames;
    for (std::size_t i = 1; i <= 100; ++i) frames.emplace_back(i, 'x');
    frames.insert(frames.begin() + 50, std::string(65508, 'y'));  // no datagram holds it
    client.write(frames);
    frames.erase(frames.begin() + 50);

    udp::endpoint from;
    for (const auto& frame : frames) {
        std::string bytes(1000, '\0');
        bytes.resize(peer.receive_from(boost::asio::buffer(bytes), from));
        EXPECT_EQ(bytes, frame);
        peer.send_to(boost::asio::buffer(bytes), from);
        if (frame.size() == 1) peer.send_to(boost::asio::buffer(""s), from);
    }
    EXPECT_EQ(from.port(), params.localPort);
    client.read(frames.size());
    EXPECT_THAT(client.frames, ElementsAreArray(frames));

    peer.close();
    client.write({"anybody there?"});
    EXPECT_EQ(client.read(frames.size() + 1), -1);
    EXPECT_EQ(errno, ECONNREFUSED);
}

TEST(Connection, DatagramsOfOneSizeArriveAsTheyAre) {
    boost::asio::io_context context;
    std::vector<std::string> frames;
    for (const auto& [count, size] : {std::pair(65, 1024), {20, 100}, {1, 7}, {2, 100}})
        for (int i = 0; i < count; ++i) frames.emplace_back(size, static_cast<char>(i));
    for (const int refuses : {0, 1}) {
        udp::socket peer(context, {boost::asio::ip::address_v4::loopback(), 0});
        Attempt client(gateway(Transport::Udp, peer.local_endpoint().port()));
        ASSERT_TRUE(client.connect());
        // Without check sums the system takes no message that it has to cut.
        setsockopt(client.descriptor, SOL_SOCKET, SO_NO_CHECK, &refuses, sizeof refuses);
        client.write(frames);
        for (const auto& frame : frames) {
            std::string bytes(2000, '\0');
            bytes.resize(peer.receive(boost::asio::buffer(bytes)));
            EXPECT_EQ(bytes, frame);
        }
    }
}

TEST(Connection, TellsWhyThereIsNone) {
    boost::asio::io_context context;
    // A listener that takes nobody in: its queue is full after the first.
    tcp::acceptor busy(context, tcp::v4());
    busy.bind({boost::asio::ip::address_v4::loopback(), 0});
    busy.listen(0);
    tcp::socket first(context);
    first.connect(busy.local_endpoint());
    const int silent = busy.local_endpoint().port();
    tcp::acceptor gone(context, {boost::asio::ip::address_v4::loopback(), 0});
    const int refusing = gone.local_endpoint().port();
    gone.close();

    const struct {
        std::string host;
        int port;
        Error expected;
    } cases[] = {
        {"127.0.0.1", refusing, Error::ServerUnreach},
        {"127.0.0.1", silent, Error::ServerTimeout},
        {"no..name", refusing, Error::ServerUnreach},
        {"::1", refusing, Error::ServerUnreach},
    };
    for (const auto& [host, port, expected] : cases) {
        auto params = gateway(Transport::Tcp, port);
        params.serverAddress = host;
        Attempt client(params, 300ms);
        EXPECT_FALSE(client.connect());
        EXPECT_THAT(client.errors, ElementsAre(expected)) << host << ":" << port;
    }
}

TEST(Connection, ReachesAllAddressesOfAName) {
    boost::asio::io_context context;
    tcp::acceptor listener(context, {boost::asio::ip::address_v4::loopback(), 0});
    const auto reached = [&](Transport transport) {
        auto params = gateway(transport, listener.local_endpoint().port());
        params.serverAddress = "two.example";
        Attempt client(params);
        EXPECT_TRUE(client.connect());
        EXPECT_THAT(client.errors, IsEmpty());
        sockaddr_in peer;
        socklen_t size = sizeof peer;
        getpeername(client.descriptor, reinterpret_cast<sockaddr*>(&peer), &size);
        return ntohl(peer.sin_addr.s_addr) & 0xff;
    };
    EXPECT_EQ(reached(Transport::Tcp), 1);  // nobody listens at the first
    std::set<int> some;
    while (some.size() < 2) some.insert(reached(Transport::Udp));
}

TEST(Connection, GivenUpAttemptsEndSoon) {
    boost::asio::io_context context;
    tcp::acceptor listener(context, {boost::asio::ip::address_v4::loopback(), 0});
    auto lookUp = gateway(Transport::Tcp, 1), proxy = lookUp;
    lookUp.serverAddress = "slow.example";
    proxy.useProxy = true;
    proxy.proxyParams.address = "localhost";
    proxy.proxyParams.port = listener.local_endpoint().port();
    for (const auto& params : {lookUp, proxy}) {
        Attempt client(params);
        std::jthread user([&] { client.stop = true; });
        EXPECT_FALSE(client.connect());
        EXPECT_THAT(client.errors, IsEmpty());
    }
    endOfSlowLookUp.set_value();
}

ConnectionParams through(int port, ProxyAuth auth, const std::string& user = "",
                         const std::string& password = "") {
    auto params = gateway(Transport::Udp, 1);
    params.useProxy = true;
    params.proxyParams = {"127.0.0.1", port, auth, user, password};
    return params;
}

TEST(ProxyConnection, RealProxiesLetInWhoMayPass) {
    const struct {
        ProxyAuth auth;
        std::string known, user, password;
        std::vector<Error> expected;
    } cases[] = {
        {ProxyAuth::NoAuth, "", "", "", {}},
        {ProxyAuth::Basic, "ivan:пароль", "ivan", "пароль", {}},
        {ProxyAuth::Basic, "ivan:secret", "ivan", "Secret", {Error::LoginFailOnProxy}},
        {ProxyAuth::NTLM, "Corp\\ivan:пароль", "corp\\ivan", "пароль", {}},
        {ProxyAuth::NTLM, "Corp\\ivan:secret", "corp\\ivan\\x", "secret", {}},
        {ProxyAuth::NTLM, "Corp\\ivan:secret", "corp\\ivan", "Secret", {Error::LoginFailOnProxy}},
        {ProxyAuth::NTLM, "ivan:secret", "ivan", "secret", {Error::InternalFatalError}},
        {ProxyAuth::Negotiate, "ivan:secret", "ivan", "secret", {Error::InternalFatalError}},
        {ProxyAuth::Kerberos, "ivan:secret", "ivan", "secret", {Error::InternalFatalError}},
    };
    for (const auto& [auth, known, user, password, expected] : cases) {
        std::vector<std::string> options;
        if (auth != ProxyAuth::NoAuth)
            options = {auth == ProxyAuth::NTLM ? "--ntlm" : "--basic", known};
        const testbed::Program proxy("proxy", options);
        Peer peer([](tcp::socket socket) {
            boost::system::error_code end;
            char bytes[100];
            write(socket, boost::asio::buffer(record("welcome")));
            while (!end)
                write(socket, boost::asio::buffer(
                                  bytes, socket.read_some(boost::asio::buffer(bytes), end)));
        });
        auto params = through(proxy.port(), auth, user, password);
        params.serverPort = peer.port();
        Attempt client(params);
        EXPECT_EQ(client.connect(), expected.empty()) << user << " as " << known;
        EXPECT_THAT(client.errors, ElementsAreArray(expected)) << user << " as " << known;
        if (expected.empty()) {
            client.write({"hello"});
            client.read(2);
            EXPECT_THAT(client.frames, ElementsAre("welcome", "hello"));
        }
    }
}

TEST(ProxyConnection, ItsLogKeepsTheAnswerToAChallenge) {
    static std::string log;
    Log::create("k3connection_test");
    Log::setCallback([](const char* line) { log += line; });
    const testbed::Program proxy("proxy", {"--ntlm", "Corp\\ivan:secret"});
    Attempt client(through(proxy.port(), ProxyAuth::NTLM, "corp\\ivan", "secret"));
    EXPECT_FALSE(client.connect()) << "the gateway is no such one";
    EXPECT_THAT(log, HasSubstr("Proxy-Authorization: ***"));
    EXPECT_THAT(log, Not(HasSubstr("TlRM")));
    Log::destroy();
}

TEST(ProxyConnection, AnswersAreReadToTheirEndAndNoFurther) {
    const std::string open = "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\n";
    const auto challenge = [](const std::string& message) {
        return "HTTP/1.1 407 Who?\r\nProxy-Authenticate: NTLM " +
               kvr::encode64(
                   {reinterpret_cast<const unsigned char*>(message.data()), message.size()}) +
               " \r\nContent-Length: 4\r\n\r\nbody";
    };
    const std::string good = challenge("NTLMSSP\0\2"s + std::string(31, 'x'));
    const struct {
        ProxyAuth auth;
        std::vector<std::string> answers;
        std::vector<Error> expected;
    } cases[] = {
        {ProxyAuth::NoAuth, {open}, {}},
        {ProxyAuth::NTLM, {open}, {}},
        {ProxyAuth::NTLM, {good, open}, {}},
        {ProxyAuth::NTLM, {good, good}, {Error::LoginFailOnProxy}},
        {ProxyAuth::NTLM, {challenge("NTLMSSP\0\3")}, {Error::InternalFatalError}},
        {ProxyAuth::NoAuth, {"HTTP/1.1 503 No\r\n\r\n"}, {Error::LoginFailOnProxy}},
        {ProxyAuth::NoAuth, {"SSH-2.0-OpenSSH\r\n"}, {Error::LoginFailOnProxy}},
        {ProxyAuth::NoAuth, {""}, {Error::LoginFailOnProxy}},
    };
    for (const auto& [auth, answers, expected] : cases)
        for (const bool split : {false, true}) {
            Peer proxy([&](tcp::socket socket) {
                socket.set_option(tcp::no_delay(true));
                for (std::string answer : answers) {
                    std::string request;
                    boost::system::error_code end;
                    boost::asio::read_until(socket, boost::asio::dynamic_buffer(request),
                                            "\r\n\r\n", end);
                    EXPECT_THAT(request, StartsWith("CONNECT 127.0.0.1:1 HTTP/1."));
                    if (answer == open) answer += record("welcome");
                    for (std::size_t i = 0; i < answer.size() && !end;
                         i += split ? 1 : answer.size())
                        write(socket,
                              boost::asio::buffer(answer.data() + i, split ? 1 : answer.size()),
                              end);
                }
            });
            Attempt client(through(proxy.port(), auth, "corp\\ivan", "secret"));
            EXPECT_EQ(client.connect(), expected.empty()) << answers[0];
            EXPECT_THAT(client.errors, ElementsAreArray(expected)) << answers[0];
            if (!expected.empty()) continue;
            client.read(1);
            EXPECT_THAT(client.frames, ElementsAre("welcome"));
        }
}

TEST(ProxyConnection, DripFeedingHoldsNobodyUp) {
    for (const auto auth : {ProxyAuth::Basic, ProxyAuth::NTLM}) {
        std::atomic<bool> done = false;
        Peer proxy([&](tcp::socket socket) {
            boost::system::error_code end;
            write(socket, boost::asio::buffer("HTTP/1.1 200 "s), end);
            while (!done) {
                write(socket, boost::asio::buffer("O"s), end);
                std::this_thread::sleep_for(10ms);
            }
        });
        Attempt client(through(proxy.port(), auth, "corp\\ivan", "secret"), 300ms);
        EXPECT_FALSE(client.connect());
        EXPECT_THAT(client.errors,
                    ElementsAre(auth == ProxyAuth::NTLM ? Error::InternalNonfatalError
                                                        : Error::TimeOutOnProxy));
        done = true;
    }
}

}  // namespace
