// Tunnels on bad networks. The gateways are behind a router whose way there takes 1280 bytes and
// doesn't say so, and they want all traffic in the tunnel.
//
// Those that wait for minutes run only with --gtest_also_run_disabled_tests.
#include "core/tests/hub.h"

#include <boost/asio.hpp>

#include "testbed/machine/office.h"
#include "testbed/tunnel/network.h"

namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;
namespace asio = boost::asio;
using asio::ip::udp;
using testing::HasSubstr;
using testing::Not;

struct Kind {
    const char *name, *profile, *gateway;
    bool tcp;
};
constexpr Kind kinds[] = {{"K3overTCP", testbed::Office::older, "k3gateway", true},
                          {"K3overUDP", testbed::Office::older, "k3gateway", false},
                          {"K4", testbed::Office::withPassword, "k4gateway", true}};

/// A program that logs in to an address of the office over and over.
class Program {
public:
    Program()
        : thread_([](const std::stop_token& stop) {
              asio::io_context context;
              udp::socket socket(context, udp::v4());
              const udp::endpoint office(asio::ip::make_address("10.8.0.1"), 9);
              for (; !stop.stop_requested(); std::this_thread::sleep_for(1ms)) {
                  boost::system::error_code lost;
                  socket.send_to(asio::buffer("password"), office, 0, lost);
              }
          }) {}

private:
    std::jthread thread_;
};

/// The machine has two ways to the router, `wifi` and `mobile`, and uses the first.
class Networks : public HubTest, public testing::WithParamInterface<Kind> {
protected:
    void SetUp() override {
        HubTest::SetUp();
        if (IsSkipped()) return;
        router_.emplace();
        site_.emplace();
        join("wifi", 1);
        join("mobile", 2);
        router_->inside([this] {
            testbed::run(
                "ip link add site mtu 1280 type veth peer name router mtu 1280 && "
                "ip addr add 10.9.0.2/24 dev site && ip link set site up && "
                "echo 1 >/proc/sys/net/ipv4/ip_forward");
            site_->take("router");
        });
        site_->inside([] {
            testbed::run(
                "ip addr add 10.9.0.1/24 dev router && ip link set router up && "
                "ip route add default via 10.9.0.2");
        });
        rules("add chain ip t passing { type filter hook prerouting priority 0; }");
        rules("add chain ip t own { type filter hook output priority 0; }");
        rules("add rule ip t own icmp type destination-unreachable drop");
        rules("add rule ip t passing ip daddr 10.8.0.0/24 counter");
        use("wifi", 1);
        std::ofstream("/etc/hosts", std::ios::app) << "10.9.0.1 gateway.test\n";

        office_.emplace();
        office_->storeProfiles("ivan");
        openGateway();
        storeProfile();
        front_.emplace().initCmdIface();
    }
    void TearDown() override {
        if (IsSkipped()) return;
        run(Command::Disconnect);
        front_.reset();
        office_.reset();
        testbed::run("ip link del wifi; ip link del mobile");
    }

    void join(const std::string& device, int network) const {
        const std::string addresses = "10." + std::to_string(network) + ".0.";
        testbed::run("ip link add " + device + " type veth peer name at-" + device +
                     " && ip addr add " + addresses + "2/24 dev " + device);
        router_->take("at-" + device);
        router_->inside([&] {
            return testbed::run("ip addr add " + addresses + "1/24 dev at-" + device +
                                " && ip link set at-" + device + " up");
        });
    }
    /// From now on this is the only way to the router.
    static void use(const std::string& device, int network) {
        testbed::run("ip link set wifi down; ip link set mobile down; ip link set " + device +
                     " up && ip route add default via 10." + std::to_string(network) + ".0.1");
    }
    std::string rules(const std::string& command) const {
        return router_->inside(
            [&] { return testbed::run("nft add table ip t && nft '" + command + "'"); });
    }

    /// The router lets nothing pass.
    void silence(bool begins) const {
        rules(begins
                  ? "add chain ip t silence { type filter hook forward priority 0; policy drop; }"
                  : "delete chain ip t silence");
    }

    static bool older() { return GetParam().gateway == std::string("k3gateway"); }
    /// It wants all traffic in the tunnel, and names a network twice.
    static std::vector<std::string> gatewayOptions() {
        const std::filesystem::path files = testbed::certificates(older() ? "2001" : "2012-256");
        const std::string key = files / "server.key";
        if (older())
            return {"--key",       key,          "--certificates", files / "server.p7b",
                    "--protected", "0.0.0.0/0",  "--protected",    "10.8.0.0/24",
                    "--protected", "10.8.0.0/24"};
        return {"--key",
                key,
                "--certificate",
                files / "server.pem",
                "--user",
                "ivan:secret",
                "--configuration",
                R"({"mask": 4294967040, "clientAddress": "10.8.0.2", "serverAddress": "10.8.0.1",
                    "primaryDns": "10.8.0.1", "secondaryDns": "0.0.0.0", "thirdDns": "0.0.0.0",
                    "blockUnprotectedConnections": false,
                    "routes": [{"ip": "0.0.0.0", "mask": 0}, {"ip": "10.8.0.0", "mask": 24},
                               {"ip": "10.8.0.0", "mask": 24}]})"};
    }
    void openGateway(const std::vector<std::string>& faults = {}) {
        std::vector<std::string> command = gatewayOptions();
        command.insert(command.end(), faults.begin(), faults.end());
        command.insert(command.begin(), {"--net=" + site_->file(),
                                         std::string(TESTBED_PROGRAMS "/") + GetParam().gateway,
                                         "--address", "10.9.0.1", "--port", "4433"});
        gateway_.reset();
        gateway_.emplace("/usr/bin/nsenter", command);
    }

    /// Its second gateway is the good one, if there are two.
    void storeProfile(const std::string& firstAddress = {}, std::uint16_t firstPort = 4433) const {
        _Account account = profile(GetParam().profile);
        account.name = "train";
        account.connection.params.mtu = 1400;
        account.connection.params.connectTryCount = 1;
        account.presentMask =
            (account.presentMask & ~(_Account::ServerAddress | _Account::ServerPort)) |
            _Account::Mtu | _Account::ConnectTryCount;
        account.connection.address.clear();
        ConnectionConfigStruct address;
        address.name = address.address = "gateway.test";
        address.tcpPort = address.udpPort = 4433;
        address.isTcp = GetParam().tcp;
        account.connections = {address};
        if (!firstAddress.empty()) {
            address.name = address.address = firstAddress;
            address.tcpPort = address.udpPort = firstPort;
            account.connections.push_front(address);
        }
        _Account old("train");
        store().DelAccount(old);
        EXPECT_EQ(store().AddAccount(account), 0);
    }

    int run(int command) {
        Bag bag = bagOf({});
        if (command == Command::Connect) bag.setParam(Param::Name, "train");
        return front_->SendCommand(command, bag);
    }
    /// Sends full packets to the office until one comes back. Answers how long that took.
    static std::chrono::duration<double> reachOffice(std::chrono::seconds limit = 60s) {
        const auto start = steady_clock::now();
        while (steady_clock::now() - start < limit)
            if (testbed::run("ping -c 1 -W 0.2 -M dont -s 1372 10.8.0.1 || true")
                    .find("1 received") != std::string::npos)
                return steady_clock::now() - start;
        ADD_FAILURE() << "the office is out of reach";
        return limit;
    }

    std::optional<testbed::Network> router_, site_;
    std::optional<testbed::Office> office_;
    std::optional<testbed::Program> gateway_;
    std::optional<FrontEnd> front_;
};

TEST_P(Networks, SeeNothingThatIsMeantForTheOffice) {
    testbed::run("ip link set wifi down");
    EXPECT_EQ(run(Command::Connect), kvr::result::gatewayNotReached) << "without any network";
    use("wifi", 1);
    ASSERT_EQ(run(Command::Connect), 0);
    reachOffice();
    EXPECT_THAT(testbed::run("ip link show kvr0"), HasSubstr("mtu 1400"));
    {
        const Program program;
        // A packet that the machine itself refuses is only lost.
        testbed::run(
            "nft add table ip own && "
            "nft 'add chain ip own out { type filter hook output priority 0; }' && "
            "nft add rule ip own out ip daddr 10.9.0.1 drop");
        std::this_thread::sleep_for(100ms);
        testbed::run("nft delete table ip own");
        EXPECT_LT(reachOffice(), 5s);
        EXPECT_THAT(gateway_->output(), Not(HasSubstr("client 2")));
        testbed::run("ip route add 10.8.0.0/28 via 10.1.0.1");  // the network's
        // Whoever poses as the gateway can't end the tunnel.
        openGateway(
            older() ? std::vector<std::string>{"--error", "auth1", "вход пользователя заблокирован"}
                    : std::vector<std::string>{"--close-at", "request"});
        gateway_->waitFor("client 1 sent ");
        testbed::run("sed -i /gateway.test/d /etc/hosts");  // no name server is left, either
        openGateway();
        EXPECT_LT(reachOffice(), 15s);
        use("mobile", 2);
        EXPECT_LT(reachOffice(), 15s);
    }
    EXPECT_THAT(rules("list table ip t"), HasSubstr("10.8.0.0/24 counter packets 0"));
    // Nor does the user wait for a gateway that is out of reach. One of the older is enough: that
    // takes 4 s.
    if (!older() || !GetParam().tcp) silence(true);
    const auto start = steady_clock::now();
    EXPECT_EQ(run(Command::Disconnect), 0);
    EXPECT_LT(steady_clock::now() - start, 6s);
    {
        const Program program;
        std::this_thread::sleep_for(100ms);
    }
    EXPECT_THAT(rules("list table ip t"), Not(HasSubstr("10.8.0.0/24 counter packets 0")))
        << "without a tunnel the rule counts";
}

TEST_P(Networks, DISABLED_ComeBackAfterOutages) {
    ASSERT_EQ(run(Command::Connect), 0);
    const Program program;
    for (const bool linkDown : {false, true})
        for (const auto outage : {5s, 60s, 300s}) {
            if (linkDown)
                testbed::run("ip link set wifi down");
            else
                silence(true);
            std::this_thread::sleep_for(outage);
            if (linkDown)
                use("wifi", 1);
            else
                silence(false);
            const auto time = reachOffice();
            std::cout << (linkDown ? "link down for " : "silence for ") << outage.count()
                      << " s, back after " << time.count() << " s" << std::endl;
            EXPECT_LT(time, 15s);
        }
    EXPECT_THAT(rules("list table ip t"), HasSubstr("10.8.0.0/24 counter packets 0"));
}

TEST_P(Networks, DISABLED_HaveOtherGatewaysThanSilentOnes) {
    const auto connect = [&](const std::string& fault, std::chrono::seconds limit) {
        const auto start = steady_clock::now();
        EXPECT_EQ(run(Command::Connect), 0);
        const std::chrono::duration<double> time = steady_clock::now() - start;
        std::cout << fault << ": connected after " << time.count() << " s" << std::endl;
        EXPECT_LT(time, limit);
        EXPECT_EQ(run(Command::Disconnect), 0);
    };
    storeProfile("10.9.0.9");
    connect("nobody there", 35s);
    const std::vector<std::string> stages =
        older() ? std::vector<std::string>{"lcp", "identity", "auth1", "auth3", "success", "ipcp"}
                : std::vector<std::string>{"handshake", "request", "configuration"};
    for (const std::string& stage : stages) {
        std::vector<std::string> options = gatewayOptions();
        options.insert(options.end(), {"--silent-at", stage});
        const testbed::Program silent(GetParam().gateway, options);
        storeProfile("127.0.0.1", silent.port());
        connect("silent at " + stage, 70s);
    }
}

TEST_P(Networks, DISABLED_LoseNoLogins) {
    rules("add rule ip t passing numgen random mod 100 < 5 drop");
    for (int i = 0; i < 60; ++i) {
        EXPECT_EQ(run(Command::Connect), 0);
        EXPECT_EQ(run(Command::Disconnect), 0);
    }
}

INSTANTIATE_TEST_SUITE_P(All, Networks, testing::ValuesIn(kinds),
                         [](const auto& info) { return info.param.name; });

}  // namespace
