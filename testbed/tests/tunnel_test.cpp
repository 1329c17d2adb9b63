// Tunnels as users have them: programs on this machine reach a network behind a gateway.
#include <gmock/gmock.h>

#include <boost/asio.hpp>

#include <algorithm>
#include <random>

#include "testbed/program.h"
#include "testbed/tunnel/device.h"
#include "testbed/tunnel/network.h"

namespace {

namespace asio = boost::asio;
using asio::ip::tcp;
using testing::HasSubstr;

using namespace std::string_literals;

// Runs the client and gateway programs against each other in private network namespaces and asks
// whether real traffic gets through. A fixture gives each test a fresh network and a second one,
// the office, into which the gateway's device is moved. Two tests then start clients in turn and
// push bytes and a ping through the tunnel. The other two ask the kernel which way packets would
// take, and have a client meet a certificate for another address. Order matters: a gateway must
// hold its device before the device moves, and a client must report its own before traffic starts.
const std::string officeAddress = "10.8.0.1";

/// Sends 100 MB. Answers whether they arrive as they are.
bool transfer(tcp::socket& from, tcp::socket& to) {
    // 12'500'000 numbers of 8 bytes make 100'000'000 bytes.
    std::vector<std::uint64_t> sent(12'500'000), received(sent.size());
    std::ranges::generate(sent, std::mt19937_64());
    // Writes on a thread of its own, because so much fits in no socket buffer: one thread that
    // wrote first and read later would block for good. Declared after the vectors, the thread is
    // joined before they go.
    const std::jthread sender([&] { asio::write(from, asio::buffer(sent)); });
    asio::read(to, asio::buffer(received));
    return sent == received;
}

/// Both ends have seen the other one go, so that no packet is still to come.
void finish(tcp::socket& one, tcp::socket& other) {
    boost::system::error_code end;
    // Both ends shut down before either one reads. Otherwise the first read would wait for an end
    // that nobody has sent yet.
    for (auto* const socket : {&one, &other}) socket->shutdown(tcp::socket::shutdown_send);
    for (auto* const socket : {&one, &other}) {
        char none;
        socket->read_some(asio::buffer(&none, 1), end);
        // A byte left over would be read without an error, and so fail here too.
        EXPECT_EQ(end, asio::error::eof);
    }
}

class Tunnel : public testing::Test {
protected:
    void SetUp() override {
        // Without the right to make a network the test is skipped, not failed. The macro returns
        // from here, so office_ stays empty.
        try {
            testbed::enterNewNetwork();
        } catch (const std::system_error& error) {
            GTEST_SKIP() << error.what();
        }
        // Made on another thread, so the test's own thread stays in the network entered above, and
        // the programs it starts do too.
        office_.emplace();
        testbed::run("ip tuntap add office mode tun");
    }

    /// Once a gateway has opened the device "office".
    void openOffice() const {
        // The gateway finds the device by name in the test's network, and its open descriptor goes
        // on working after the move. The address comes after the move, since a device loses its
        // addresses on the way.
        office_->take("office");
        office_->inside([] {
            return testbed::run("ip address add " + officeAddress +
                                "/24 dev office && ip link set office up");
        });
    }

    /// The office is reached: 100 MB go there or come from there, and it answers pings.
    void expectTraffic(bool fromOffice) const {
        asio::io_context context;
        // A socket belongs to the network in which it was made, so the acceptor, and what it
        // accepts, stay in the office although this thread uses them from outside. Port 0 lets the
        // kernel choose one.
        auto acceptor = office_->inside([&] {
            return tcp::acceptor(context, {asio::ip::make_address(officeAddress), 0});
        });
        // Less than the client's queue holds: dropped packets would upset the counters.
        acceptor.set_option(tcp::socket::send_buffer_size(200'000));
        tcp::socket here(context, tcp::v4());
        here.set_option(tcp::socket::send_buffer_size(200'000));
        // The kernel completes the connection from the acceptor's queue, so connecting and
        // accepting can follow each other on one thread.
        here.connect(acceptor.local_endpoint());
        tcp::socket there = acceptor.accept();
        EXPECT_TRUE(fromOffice ? transfer(there, here) : transfer(here, there));
        finish(here, there);
        // Of several packets, ping would not wait for the last answer.
        EXPECT_THAT(testbed::run("ping -c 1 " + officeAddress), HasSubstr("1 received"));
    }

    // Optional, because making it needs rights that SetUp() has to find out about first.
    std::optional<testbed::Network> office_;
};

TEST_F(Tunnel, LeadsThroughAnOlderGateway) {
    const auto files = testbed::certificates("2001");
    testbed::Program gateway("k3gateway", {"--certificates", files / "server.p7b", "--key",
                                           files / "server.key", "--tun", "office"});
    openOffice();
    const testbed::TemporaryFolder keys;
    testbed::run("'" TESTBED_PROGRAMS "/profiles' " + files.string() + " " + keys.path().string());

    std::vector<std::string> options = {
        "--gateway",     "127.0.0.1:" + std::to_string(gateway.port()),
        "--certificate", files / "user.cer",
        "--key",         keys.path() / "private.key:key",
        "--authorities", files / "root.p7b"};
    // UDP has to come first: "--tcp" stays in the options once it is added.
    for (const char* transport : {"UDP", "TCP"}) {
        SCOPED_TRACE(transport);
        if (transport == "TCP"s) options.push_back("--tcp");
        testbed::Process client("k3client", options);
        client.waitFor("the device is up");
        // UDP carries the data out of the office and TCP carries it in, so one gateway sees both
        // directions.
        expectTraffic(transport == "UDP"s);
        EXPECT_EQ(client.stop(), 0) << client.output();
    }
    EXPECT_EQ(gateway.stop(), 0);
}

TEST_F(Tunnel, LeadsThroughANewerGateway) {
    const auto files = testbed::certificates("2012-256");
    testbed::Program gateway(
        "k4gateway", {"--certificate", files / "server.pem", "--key", files / "server.key",
                      "--user", "ivan:secret", "--clients", files / "root.pem", "--tun", "office"});
    openOffice();
    const testbed::Program proxy("proxy", {"--ntlm", "Corp\\ivan:password"});
    const testbed::TemporaryFolder keys;
    testbed::run("'" TESTBED_PROGRAMS "/profiles' " + files.string() + " " + keys.path().string());

    const std::vector<std::string> withLogin = {"--user", "ivan:secret"},
                                   withCertificate = {
                                       "--certificate", files / "user.cer",
                                       "--key",         keys.path() / "private.key:key",
                                       "--proxy",       "127.0.0.1:" + std::to_string(proxy.port()),
                                       "--ntlm",        "Corp\\ivan:password"};
    int number = 0;
    // Each pass works on a copy, to which the options common to both are added at the end. The
    // front therefore still tells which kind it is: a certificate brings data from the office, a
    // login sends it there.
    for (auto options : {withLogin, withCertificate}) {
        options.insert(options.end(), {"--gateway", "127.0.0.1:" + std::to_string(gateway.port()),
                                       "--authorities", files / "root.p7b"});
        testbed::Process client("k4client", options);
        client.waitFor("the device is up");
        expectTraffic(options.front() == "--certificate");
        EXPECT_EQ(client.stop(), 0) << client.output();
        // The gateway numbers its clients from 1, in the order of these passes. Its line about a
        // client has to go on just as the client's own does after "sent ", so both must have
        // counted the same packets.
        const auto ofGateway = gateway.waitFor("client " + std::to_string(++number) + " sent ");
        EXPECT_THAT(ofGateway, testing::StartsWith(client.waitFor("sent ")));
    }
    EXPECT_EQ(gateway.stop(), 0);
}

TEST_F(Tunnel, LeavesGatewaysOutsideAndLetsNothingElsePastTheDevice) {
    testbed::run(
        "ip link add wifi type veth peer name router && ip addr add 192.0.2.2/24 dev wifi && "
        "ip link set wifi up && ip link set router up && ip route add default via 192.0.2.1");
    // Protocol 17 is UDP. Protocol and port are given because the rule for gateways depends on the
    // port.
    const auto way = [](const std::string& to, int port = 4433) {
        return testbed::run("ip route get " + to + " ipproto 17 dport " + std::to_string(port));
    };
    const std::string rules = testbed::run("ip rule");
    std::optional<testbed::TunDevice> device(std::in_place, "kvr0", 1300);
    const auto connect = [&](const std::string& own, const std::set<testbed::Subnet>& networks) {
        device->connect(
            testbed::addressOf(own), networks, [](const unsigned char*, std::size_t) {},
            [](const std::string&) {});
    };
    const testbed::Subnet everything("1.2.3.4", 0), office("10.8.0.1", 24);
    for (const std::string own : {"10.8.0.2", "10.8.0.3"})
        // One of them is in the office's own network.
        for (const std::string gateway : {"198.51.100.7", "10.8.0.7"}) {
            device->leaveOut({testbed::addressOf(gateway)}, 4433);
            connect(own, {everything, office});
            // The checks come after this on purpose: the routes must hold while no connection
            // stands.
            device->disconnect();
            EXPECT_THAT(way(gateway), HasSubstr("dev wifi"));
            EXPECT_THAT(way(gateway, 443), HasSubstr("dev kvr0"));
            for (const char* other : {"198.51.100.8", "0.0.0.1", "223.255.255.255", "10.8.0.1"})
                EXPECT_THAT(way(other), AllOf(HasSubstr("dev kvr0"), HasSubstr("src " + own)));
            EXPECT_THAT(way("192.0.2.9"), HasSubstr("dev wifi")) << "a neighbour";
        }
    connect("10.8.0.3", {office});
    testbed::run("ip route add 10.8.0.0/28 via 192.0.2.1");  // as a network may bring it
    EXPECT_THAT(way("198.51.100.8"), HasSubstr("dev wifi"));
    EXPECT_THAT(way("10.8.0.1"), HasSubstr("dev kvr0"));
    // Destroying the device has to take its rules away, down to the list read at the start.
    device.reset();
    EXPECT_EQ(testbed::run("ip rule"), rules);
}

TEST_F(Tunnel, NeedsACertificateForTheGatewaysAddress) {
    const auto files = testbed::certificates("2012-256");
    const testbed::Program gateway(
        "k4gateway", {"--certificate", files / "server.pem", "--key", files / "server.key",
                      "--user", "ivan:secret", "--address", "127.0.0.2"});
    const testbed::Process client(
        "k4client", {"--gateway", "127.0.0.2:" + std::to_string(gateway.port()), "--authorities",
                     files / "root.p7b", "--user", "ivan:secret"});
    // A user name in the gateway's output would mean that the login went out although the
    // certificate did not fit. It is looked for only after the client has disconnected.
    EXPECT_EQ(client.waitFor("certificate is not for "), "127.0.0.2");
    client.waitFor("disconnected: ");
    EXPECT_THAT(gateway.output(), testing::Not(HasSubstr("ivan")));
}

}  // namespace
