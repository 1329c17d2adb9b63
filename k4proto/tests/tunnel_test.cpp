// Whole sessions: what their owner sees with a real gateway at the other end.
#include <gmock/gmock.h>

#include <condition_variable>
#include <mutex>
#include <random>
#include <thread>

#include "common/hex.h"
#include "k4proto/client.h"
#include "k4proto/keys/pkey_container.h"
#include "k4proto/tests/gostkeys.h"
#include "testbed/program.h"

using namespace kvr::literals;
using namespace k4proto;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Packet = std::vector<unsigned char>;

// UDP from the client to the gateway, which sends it back.
constexpr auto sent = "4500002000000000401100000a0800020a08000112340007000c000074657374"_hex;
constexpr auto back = "4500002000000000401100000a0800010a08000200071234000c000074657374"_hex;

const K4SecContainer seed(std::string_view("0123456789012345678901234567890123456789")),
    password(std::string_view("пароль"));

/// Keeps what reaches the device.
class Owner final : public TunnelFactory {
public:
    std::shared_ptr<Tunnel> create() override { return device = std::make_shared<Device>(*this); }
    void note(const std::string& event) {
        const std::lock_guard lock(mutex_);
        events += event + ' ';
        changed_.notify_all();
    }
    void waitFor(const std::string& event) {
        std::unique_lock lock(mutex_);
        const bool came = changed_.wait_for(lock, std::chrono::seconds(20),
                                            [&] { return events.find(event) != events.npos; });
        EXPECT_TRUE(came) << "no " << event << " in: " << events;
    }

    std::string events;
    std::vector<Packet> received;
    std::shared_ptr<Tunnel> device;

private:
    struct Device final : Tunnel {
        explicit Device(Owner& owner) : owner(owner) {}
        bool open() override { return true; }
        bool up(const IpConfig& config, std::string&) override {
            owner.note(config.clientAddress());
            return true;
        }
        void down() override {}
        void setFd(int) override {}
        int write(const unsigned char* packet, std::size_t length) override {
            owner.received.emplace_back(packet, packet + length);
            owner.note("packet");
            return 0;
        }
        void socketCreated(int, const std::string&) override {}

        Owner& owner;
    };

    std::mutex mutex_;
    std::condition_variable changed_;
};

class TunnelTest : public testing::Test {
protected:
    static void SetUpTestSuite() { setenv("OPENSSL_CONF", TESTBED "/certificates/openssl.cnf", 1); }

    TunnelTest() {
        params.serverIp = "127.0.0.1";
        params.serverPort = gateway.port();
    }

    /// Sends a packet and ends.
    void use(client& session) {
        session.setOnIdle([this] { owner->note("idle"); });
        session.setOnConnecting([](ConnectingStage) {});
        session.setOnReconnecting([this](Errors error) { owner->note(errToStr(error)); });
        session.setOnDisconnected([this](Errors error) { owner->note(errToStr(error)); });
        session.startConnect();
        owner->waitFor("10.8.0.2");
        owner->device->onReadPacket(sent.data(), sent.size());
        owner->waitFor("packet");
        EXPECT_THAT(owner->received, ElementsAre(Packet(back.begin(), back.end())));
        session.disconnect();
        owner->waitFor("idle");
        EXPECT_THAT(owner->events, HasSubstr("NoError"));
    }

    const std::filesystem::path files = testbed::certificates("2012-256");
    const std::vector<char> roots = gostkeys::read(files / "root.p7b");
    const testbed::Program gateway{
        "k4gateway",
        {"--certificate", files / "server.pem", "--key", files / "server.key", "--clients",
         files / "root.pem", "--user", "ivan:пароль:123456"}};
    const std::shared_ptr<Owner> owner = std::make_shared<Owner>();
    const std::shared_ptr<CryptoBundle_t> bundle =
        std::make_shared<CryptoBundle_t>(password, std::vector<char>(), seed);
    ConnectionParams params;
};

TEST_F(TunnelTest, OpensWithALoginAndAOneTimePasswordThroughAProxy) {
    const testbed::Program proxy("proxy", {"--ntlm", "Corp\\ivan:пароль"});
    params.useProxy = true;
    params.proxyIp = "127.0.0.1";
    params.proxyPort = proxy.port();
    params.authType = NTLMAuth;
    params.proxyLogin = "corp\\ivan";
    params.proxyPassword = "пароль";
    client session(params, roots, {}, K4SecContainer("ivan"), password, owner);
    session.setGetSeedOnly([&] { return bundle; });
    session.setOnUpdateSeed([](const K4SecContainer&) { return true; });
    session.setGetOTP([] { return std::make_shared<K4SecContainer>("123456"); });
    use(session);
}

TEST_F(TunnelTest, OpensWithACertificate) {
    K4MaskedSecContainer<32> key;
    key.assign(gostkeys::number(gostkeys::openKey(files / "user.key")));
    K4MaskedSecContainer<40> maskedSeed;
    maskedSeed.assign(seed);
    K4SecContainer salt;
    salt.init(24);
    const auto container = crypto::createPcks15Container();
    ASSERT_TRUE(container->generate(key, maskedSeed, password, salt, 0));
    bundle->keyContainer = container->getBinary();

    client session(params, gostkeys::read(files / "user.cer"), roots, {}, owner);
    session.setGetCryptoBundle([&] { return bundle; });
    session.setOnUpdateCryptoContainer([](const std::vector<char>&) { return true; });
    session.setOnWipe([] {});
    use(session);
}

TEST_F(TunnelTest, EndsAtAnyMoment) {
    params.reconnectCount = 1;
    std::minstd_rand random;
    const auto wait = [&] {
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 40'000));
    };
    for (int i = 0; i < 50; ++i) {
        int ends = 0;
        {
            client session(params, roots, {}, K4SecContainer("ivan"), password, owner);
            session.setGetSeedOnly([&] { return bundle; });
            session.setOnUpdateSeed([](const K4SecContainer&) { return true; });
            session.setGetOTP([] { return std::make_shared<K4SecContainer>("123456"); });
            session.setOnConnecting([](ConnectingStage) {});
            session.setOnReconnecting([](Errors) {});
            session.setOnNetworkAvailable([] { return true; });
            session.setOnDisconnected([&](Errors) { ++ends; });
            session.setOnIdle([] {});
            session.startConnect();
            const std::jthread traffic([&](const std::stop_token& stop) {
                while (!stop.stop_requested()) session.sendIpData({sent.begin(), sent.end()});
            });
            wait();
            if (random() % 2) kill(gateway.process(), SIGUSR1);
            wait();
            session.disconnect();
        }
        EXPECT_EQ(ends, 1);
    }
}

}  // namespace
