#include <gmock/gmock.h>
#include <unistd.h>

#include <condition_variable>
#include <thread>

#include "k4proto/connection/k4proto_impl.h"

using namespace k4proto;
using namespace std::chrono_literals;
using testing::HasSubstr;

namespace {

constexpr auto config = R"({"mask": 24, "clientAddress": "10.0.0.2", "serverAddress": "10.0.0.1",
    "primaryDns": "", "secondaryDns": "", "thirdDns": "", "blockUnprotectedConnections": false})";

/// What the gateway does with one attempt: lets it come to a stage and then ends it, or leaves it
/// open when there is no error.
struct Attempt {
    ConnectingStage stage = ConnectingStage::VpnConnectionUp;
    Errors end = Errors::NoError;
    const char* configuration = config;
};

/// Behaves as connectors do: reports on a thread of its own, closes once and ends with
/// doDisconnect.
class Connector final : public connection::connector {
public:
    Connector(const ConnectionParams& params, const Attempt& attempt)
        : connector(params), attempt_(attempt) {}

    Errors startConnect(std::shared_ptr<crypto::credProvider>) override {
        thread_ = std::thread([this] {
            for (const auto& step : steps)
                if (!closed_ && step.stage <= attempt_.stage) (this->*step.take)();
            if (attempt_.end != Errors::NoError) close(attempt_.end);
        });
        return Errors::NoError;
    }
    bool doDisconnect() override {
        close(Errors::NoError);
        if (thread_.joinable()) thread_.join();
        return true;
    }
    void sendBinary(const std::vector<unsigned char>& packet) override {
        sendBinary(packet.data(), packet.size());
    }
    void sendBinary(const unsigned char*, std::size_t length) override { sent += length; }
    void sendText(const std::string&) override {}
    void startHeartbeat() override { heartbeat = true; }

    std::atomic<std::size_t> sent = 0;
    std::atomic<bool> heartbeat = false;

private:
    void close(Errors error) {
        if (!closed_.exchange(true) && onDisconnecting) onDisconnecting(error);
    }
    void connect() {
        onSocketCreated(7, "192.0.2.1");
        onSocketConnected(7);
    }
    void verify() {
        for (int i = 0; i < 2; ++i) {
            crypto::x509Cert certificate;
            if (!onStartVerifyServer(certificate, false) || !onFinishVerifyServer(certificate))
                close(Errors::TlsNegotiationFail);
        }
    }
    void request() { onConnected(); }
    void configure() { onTextData(attempt_.configuration); }

    struct Step {
        ConnectingStage stage;
        void (Connector::*take)();
    };
    static constexpr Step steps[] = {
        {ConnectingStage::Connecting, &Connector::connect},
        {ConnectingStage::VerifyServer, &Connector::verify},
        {ConnectingStage::WebsocketConnected, &Connector::request},
        {ConnectingStage::VpnConnectionUp, &Connector::configure},
    };

    const Attempt attempt_;
    std::atomic<bool> closed_ = false;
    std::thread thread_;
};

class Provider final : public crypto::credProvider {
public:
    explicit Provider(crypto::cryptoError result) : credProvider(false), result_(result) {}
    crypto::cryptoError extract(std::shared_ptr<CryptoBundle_t>) override { return result_; }

private:
    const crypto::cryptoError result_;
};

/// The owner of a session, who writes down what happens in the order in which it does.
class Owner : public TunnelFactory {
public:
    // Set them before start.
    ConnectionParams params;
    bool mutualTls = true;
    std::vector<Attempt> attempts{{}};  // those after the last are like it
    crypto::cryptoError credentials = crypto::cryptoError::NoError;
    std::shared_ptr<CryptoBundle_t> bundle = std::make_shared<CryptoBundle_t>();
    std::shared_ptr<K4SecContainer> otp;
    bool opens = true, comesUp = true;
    int written = 0;  // what the tunnel answers to packets
    std::function<void(const std::string& event)> onEvent = [](const std::string&) {};

    Owner() {
        alarm(60);  // a session that hangs
        bundle->keyContainer = {'k'};
        params.serverIp = "gateway";
        params.proxyIp = "proxy";
    }
    ~Owner() override {
        session.reset();
        ended.wait(false);
        alarm(0);
    }

    /// Sets no callbacks.
    void prepare() {
        ended = false;
        session = std::make_unique<client>(std::make_shared<Session>(*this));
    }
    void start() {
        prepare();
        disconnect = [session = session.get()] { session->disconnect(); };
        session->setOnConnecting(
            [this](ConnectingStage stage) { note(connection::StateToStr(stage)); });
        session->setOnConnected([this](const IpConfig&) { note("connected"); });
        session->setOnIdle([this] { note("idle"); });
        session->setOnReconnecting([this](Errors error) { note("reconnecting:", error); });
        session->setOnDisconnected([this](Errors error) { note("disconnected:", error); });
        session->setOnSocketCreated([this](int, const std::string&) { note("socket"); });
        session->setOnServerVerified([this](auto&) { return note("verified"); });
        session->setOnUpdateCryptoContainer([](auto&) { return false; });
        session->setOnUpdateSeed([](auto&) { return false; });
        session->setOnWipe([this] { note("wipe"); });
        session->setOnNetworkAvailable([this] { return --unavailable < 0; });
        session->setGetCryptoBundle([this] {
            note("container");
            return bundle;
        });
        session->setGetSeedOnly([this] {
            note("seed");
            return bundle;
        });
        session->setGetOTP([this] {
            note("otp");
            return otp;
        });
        session->startConnect();
    }
    /// Everything until the session is idle.
    std::string run() {
        start();
        return finish();
    }
    std::string finish() {
        waitFor("idle");
        session.reset();  // the session's thread has ended after that
        return events;
    }
    void waitFor(const std::string& event) {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [&] { return (events + ' ').find(event + ' ') != events.npos; });
    }

    bool note(const std::string& event) {
        {
            const std::lock_guard lock(mutex_);
            events += (events.empty() ? "" : " ") + event;
        }
        changed_.notify_all();
        onEvent(event);
        return true;
    }
    void note(const std::string& event, Errors error) { note(event + errToStr(error)); }

    std::unique_ptr<client> session;
    std::function<void()> disconnect;  // also while the session is being released
    std::atomic<bool> ended = true;
    std::string events;
    std::atomic<int> unavailable = 0;    // how often there is no network
    std::vector<std::string> passwords;  // one-time, of each attempt
    std::shared_ptr<Connector> connector;
    std::shared_ptr<crypto::credProvider> provider;

private:
    class Device final : public Tunnel {
    public:
        explicit Device(Owner& owner) : owner_(owner) {}
        bool open() override { return owner_.note("open") && owner_.opens; }
        bool up(const IpConfig& config, std::string&) override {
            EXPECT_THAT(config.allowedDomains(), testing::ElementsAre("gateway", "proxy"));
            return owner_.note("up") && owner_.comesUp;
        }
        void down() override { owner_.note("down"); }
        void setFd(int descriptor) override { owner_.note("fd" + std::to_string(descriptor)); }
        int write(const unsigned char*, std::size_t) override { return owner_.written; }
        void socketCreated(int, const std::string&) override {}

    private:
        Owner& owner_;
    };

    class Session final : public client::details {
    public:
        explicit Session(Owner& owner)
            : details(owner.params, owner.mutualTls, {std::shared_ptr<void>(), &owner},
                      {.tick = 1ms, .second = 2ms}),
              owner_(owner) {}
        ~Session() override {
            owner_.ended = true;
            owner_.ended.notify_all();
        }

    private:
        std::shared_ptr<connection::connector> makeConnector(const K4SecContainer& otp) override {
            const auto number = std::min(owner_.passwords.size(), owner_.attempts.size() - 1);
            owner_.passwords.emplace_back(otp.begin(), otp.end());
            return owner_.connector = std::make_shared<Connector>(params_, owner_.attempts[number]);
        }
        std::shared_ptr<crypto::credProvider> makeProvider(const CryptoBundle_t&) override {
            return owner_.provider = std::make_shared<Provider>(owner_.credentials);
        }

        Owner& owner_;
    };

    std::shared_ptr<Tunnel> create() override { return std::make_shared<Device>(*this); }

    std::mutex mutex_;
    std::condition_variable changed_;
};

// What the owner sees of attempts that come so far.
const std::string requested = "socket Connecting VerifyServer verified verified WebsocketConnected";
const std::string up = requested + " ConfiguringNetwork connected open up";

TEST(Session, ConnectsAndDisconnects) {
    for (const bool mutualTls : {true, false}) {
        Owner owner;
        owner.mutualTls = mutualTls;
        owner.start();
        owner.waitFor("up");
        EXPECT_EQ(owner.session->getConnectingStage(), ConnectingStage::VpnConnectionUp);
        owner.session->setTunFd(5);
        owner.waitFor("fd5");
        owner.session->disconnect();
        EXPECT_EQ(owner.finish(), "Initial " +
                                      std::string(mutualTls ? "container wipe " : "seed ") + up +
                                      " fd5 down disconnected:NoError idle");
        EXPECT_TRUE(owner.connector->heartbeat);
    }
}

TEST(Session, EveryWayToEnd) {
    using enum Errors;
    using enum ConnectingStage;
    const std::string first = "Initial container wipe ";
    const struct {
        const char* name;
        std::function<void(Owner&)> prepare;
        std::string events;
    } cases[] = {
        {"one-time password",
         [](Owner& owner) {
             owner.attempts = {{WebsocketConnected, NeedOTP}, {WebsocketConnected, LoginFail}};
             owner.otp = std::make_shared<K4SecContainer>("123456");
         },
         first + requested + " down otp Initial " + requested +
             " down disconnected:LoginFail idle"},
        {"no one-time password",
         [](Owner& owner) {
             owner.attempts = {{WebsocketConnected, NeedOTP}};
         },
         first + requested + " down otp idle down disconnected:NoError"},
        {"a one-time password that nobody can be asked for",
         [](Owner& owner) {
             owner.attempts = {{WebsocketConnected, NeedOTP}};
             owner.onEvent = [&](const std::string& event) {
                 if (event == "Initial") owner.session->setGetOTP(nullptr);
             };
         },
         first + requested + " down idle down disconnected:NoError"},
        {"reconnects used up",
         [](Owner& owner) {
             owner.params.reconnectCount = 2;
             owner.attempts = {{Initial, ServerUnreach}, {Initial, PortUnreach}, {Initial, Unknow}};
         },
         first + "down reconnecting:ServerUnreach Initial down reconnecting:PortUnreach Initial "
                 "down disconnected:Unknow idle"},
        {"a TLS handshake refills the reconnects",
         [](Owner& owner) {
             owner.params.reconnectCount = 1;
             owner.attempts = {{Initial, ServerTimeout},
                               {WebsocketConnected, DisconnectedByServer},
                               {Initial, ServerTimeout}};
         },
         first + "down reconnecting:ServerTimeout Initial " + requested +
             " down reconnecting:DisconnectedByServer Initial down disconnected:ServerTimeout "
             "idle"},
        {"inactivity", [](Owner& owner) { owner.params.inactiveTimeoutSec = 20; },
         first + up + " down disconnected:InactivityTimeout idle"},
        {"inactivity with reconnects, which an open connector prevents",
         [](Owner& owner) {
             owner.params.inactiveTimeoutSec = 20;
             owner.params.persistentConnect = true;
         },
         first + up + " down reconnecting:InactivityTimeout down disconnected:NoError idle"},
        {"an end before the tunnel opens, which then stays down",
         [](Owner& owner) {
             owner.params.persistentConnect = true;
             owner.onEvent = [&](const std::string& event) {
                 if (event == "connected") owner.session->getTunnel()->onError(ServerTimeout, "");
             };
         },
         first + requested +
             " ConfiguringNetwork connected down reconnecting:ServerTimeout down "
             "disconnected:NoError idle"},
        {"no key container", [](Owner& owner) { owner.bundle->keyContainer.clear(); },
         "Initial container down disconnected:DecryptFail idle"},
        {"no seed",
         [](Owner& owner) {
             owner.mutualTls = false;
             owner.bundle = nullptr;
         },
         "Initial seed down disconnected:InternalFatalError idle"},
        {"a configuration that nobody understands",
         [](Owner& owner) {
             owner.attempts = {{VpnConnectionUp, NoError, "{}"}};
         },
         first + requested + " ConfiguringNetwork down disconnected:InternalFatalError idle"},
        {"the tunnel does not open", [](Owner& owner) { owner.opens = false; },
         first + requested +
             " ConfiguringNetwork connected open down disconnected:InternalFatalError idle"},
        {"the tunnel does not come up", [](Owner& owner) { owner.comesUp = false; },
         first + up + " down disconnected:InternalFatalError idle"},
    };
    for (const auto& [name, prepare, events] : cases) {
        SCOPED_TRACE(name);
        Owner owner;
        prepare(owner);
        owner.start();
        owner.waitFor("idle");
        // Without a one-time password the last word comes after it.
        if (events.ends_with("NoError")) owner.waitFor("disconnected:NoError");
        EXPECT_EQ(owner.finish(), events);
        if (owner.otp) {
            EXPECT_THAT(owner.passwords, testing::ElementsAre("", "123456"));
        }
    }
}

TEST(Session, OnlySomeErrorsAreWorthAnotherAttempt) {
    const std::set recoverable{1, 2, 3, 13, 14, 15, 16, 26, 27};
    for (int value = 1; value <= 27; ++value) {
        const auto error = Errors(value);
        if (error == Errors::NeedOTP) continue;
        for (const bool persistent : {true, false}) {
            Owner owner;
            owner.params.persistentConnect = persistent;
            owner.attempts = {{ConnectingStage::Initial, error},
                              {ConnectingStage::Initial, Errors::LoginFail}};
            EXPECT_EQ(
                owner.run(),
                persistent && recoverable.contains(value)
                    ? "Initial container wipe down reconnecting:" + errToStr(error) +
                          " Initial down disconnected:LoginFail idle"
                    : "Initial container wipe down disconnected:" + errToStr(error) + " idle");
        }
    }
}

TEST(Session, CredentialsThatFailEndIt) {
    const Errors errors[] = {
        Errors::CrlOrRootFileParseFail, Errors::ClientCertExpired,
        Errors::ClientCertExpired,      Errors::ClientCertExpired,
        Errors::ClientCertExpired,      Errors::ClientCertExpired,
        Errors::InternalFatalError,     Errors::DecryptFail,
        Errors::UpdateSeedFail,         Errors::RootCertNotFound,
        Errors::UserCertificateRevoke,  Errors::RootCertificateRevoke,
        Errors::InternalFatalError,     Errors::InternalFatalError,
    };
    std::uint32_t result = 1;
    for (const Errors error : errors) {
        Owner owner;
        owner.credentials = crypto::cryptoError(result++);
        EXPECT_EQ(owner.run(),
                  "Initial container wipe down disconnected:" + errToStr(error) + " idle");
    }
}

TEST(Session, ReconnectsWaitForTheirDelayAndTheNetwork) {
    Owner owner;
    owner.params.persistentConnect = true;
    owner.params.reconnectDelaySec = 10;
    owner.unavailable = 30;  // asked at every tick, also before the delay has passed
    owner.attempts = {{ConnectingStage::Initial, Errors::ServerUnreach}, {}};
    const auto start = std::chrono::steady_clock::now();
    owner.start();
    owner.waitFor("up");
    EXPECT_GE(std::chrono::steady_clock::now() - start, 22ms);
    EXPECT_LT(owner.unavailable, 0);
    owner.session->disconnect();
    owner.finish();
}

TEST(Session, DisconnectFromEveryCallbackAndFromOutside) {
    // The number of the event at which the owner disconnects, until there are no more.
    for (int last = 0, events = 1; last < events; ++last) {
        for (const bool inside : {true, false}) {
            SCOPED_TRACE(last);
            Owner owner;
            owner.params.persistentConnect = true;
            owner.otp = std::make_shared<K4SecContainer>("1");
            owner.attempts = {{ConnectingStage::Initial, Errors::ServerUnreach},
                              {ConnectingStage::WebsocketConnected, Errors::NeedOTP},
                              {}};
            std::atomic<bool> now = false;
            events = 0;
            owner.onEvent = [&](const std::string& event) {
                if (event == "up" || (inside && events == last)) owner.disconnect();
                if (events++ != last) return;
                now = true;
                now.notify_all();
            };
            owner.start();
            now.wait(false);
            if (!inside) owner.session->disconnect();
            owner.session.reset();
            EXPECT_THAT(owner.events, HasSubstr("disconnected:NoError"));
            EXPECT_THAT(owner.events, HasSubstr("idle"));
        }
    }
}

TEST(Session, LastCallbacksMayLetGoOfIt) {
    for (const std::string last : {"disconnected:LoginFail", "idle"}) {
        Owner owner;
        owner.attempts = {{ConnectingStage::Initial, Errors::LoginFail}};
        owner.onEvent = [&](const std::string& event) {
            if (event == last) owner.session.reset();
        };
        owner.start();
        owner.ended.wait(false);
        EXPECT_TRUE(owner.events.ends_with("disconnected:LoginFail idle"));
    }
}

const std::vector<unsigned char> packet = [] {
    std::vector<unsigned char> bytes(28);
    bytes[0] = 0x45;
    return bytes;
}();

TEST(Session, CarriesAndCountsPackets) {
    Owner owner;
    owner.start();
    owner.waitFor("up");
    const auto tunnel = owner.session->getTunnel();
    owner.connector->onBinaryData(packet.data(), packet.size());
    owner.connector->onBinaryData(packet.data(), 19);
    for (int i = 0; i < 3; ++i) tunnel->onReadPacket(packet.data(), packet.size());
    tunnel->onReadPacket(packet.data(), 19);
    owner.session->sendIpData(packet);
    owner.session->sendIpData({1, 2, 3});
    EXPECT_EQ(owner.connector->sent, 4 * packet.size());

    SessionStat stat;
    owner.session->getSessionStat(stat);
    EXPECT_EQ(stat.receivedPackets, 1);
    EXPECT_EQ(stat.receivedBytes, 28);
    EXPECT_EQ(stat.droppedPackets, 1);
    EXPECT_EQ(stat.droppedBytes, 19);
    EXPECT_EQ(stat.sentPackets, 3);
    EXPECT_EQ(stat.sentBytes, 84);

    // Neither a tunnel nor a random generator needs to know that the session is gone.
    owner.session->disconnect();
    owner.session.reset();
    tunnel->onReadPacket(packet.data(), packet.size());
    EXPECT_FALSE(owner.provider->onUpdateSeed({}));
}

TEST(Session, FaultsOfAnOpenConnectionEndIt) {
    const struct {
        Errors error;
        std::function<void(Owner&)> happens;
    } faults[] = {
        {Errors::LoginFail,
         [](Owner& owner) { owner.session->getTunnel()->onError(Errors::LoginFail, "device"); }},
        {Errors::InternalNonfatalError, [](Owner& owner) { owner.connector->onTextData(config); }},
        {Errors::InternalNonfatalError,
         [](Owner& owner) {
             owner.written = -1;
             owner.connector->onBinaryData(packet.data(), packet.size());
         }},
        {Errors::RandomBroken,
         [](Owner& owner) { owner.provider->onRandomFail(Errors::RandomBroken); }},
        {Errors::UpdateSeedFail,
         [](Owner& owner) { EXPECT_FALSE(owner.provider->onUpdateCryptoContainer({'n'})); }},
        {Errors::UpdateSeedFail,
         [](Owner& owner) { EXPECT_FALSE(owner.provider->onUpdateSeed({})); }},
    };
    for (const auto& [error, happens] : faults) {
        Owner owner;
        owner.start();
        owner.waitFor("up");
        happens(owner);
        EXPECT_EQ(owner.finish(), "Initial container wipe " + up +
                                      " down disconnected:" + errToStr(error) + " idle");
    }
}

TEST(Session, CallbacksMayBeLeftOut) {
    {
        Owner owner;  // without a key it ends at once
        owner.prepare();
        EXPECT_TRUE(owner.session->startConnect());
        owner.session.reset();
        EXPECT_EQ(owner.events, "down");
    }
    Owner owner;
    owner.params.persistentConnect = true;
    owner.attempts = {{ConnectingStage::Initial, Errors::ServerUnreach}, {}};
    owner.prepare();
    owner.session->setGetCryptoBundle([&] { return owner.bundle; });
    owner.session->startConnect();
    owner.waitFor("up");
    EXPECT_FALSE(owner.provider->onUpdateCryptoContainer({}));  // nobody has stored it
    owner.session.reset();
    EXPECT_EQ(owner.events, "down open up down");
}

std::unique_ptr<crypto::x509Cert> makeCertificate(const std::string& name) {
    X509* certificate = nullptr;
    EVP_PKEY* key = nullptr;
    EXPECT_TRUE(crypto::x509Cert::generateCaCert(&certificate, &key, name, 2048, 1, 1));
    EVP_PKEY_free(key);
    return std::make_unique<crypto::x509Cert>(certificate);
}

TEST(Session, AsksAboutEveryCertificateThatOpensslRefuses) {
    const auto good = makeCertificate("good"), odd = makeCertificate("odd"),
               bad = makeCertificate("bad");
    Owner owner;
    owner.attempts = {{ConnectingStage::Connecting}};
    owner.start();
    owner.waitFor("Connecting");
    const auto& verify = owner.connector->onStartVerifyServer;
    EXPECT_TRUE(verify(*good, false));
    EXPECT_EQ(owner.session->getConnectingStage(), ConnectingStage::VerifyServer);
    EXPECT_FALSE(verify(*odd, true));  // nobody to ask

    std::vector<client::Bytes> asked;
    owner.session->setOnServerVerify([&](const client::Bytes& certificate) {
        asked.push_back(certificate);
        return certificate != bad->getDer();
    });
    EXPECT_TRUE(verify(*odd, true));
    EXPECT_TRUE(verify(*odd, true));  // for its second fault
    EXPECT_TRUE(verify(*good, false));
    EXPECT_FALSE(verify(*bad, true));
    EXPECT_THAT(asked, testing::ElementsAre(odd->getDer(), bad->getDer()));
    owner.session->disconnect();
}

TEST(Session, PacketsMayComeWhileItReconnects) {
    Owner owner;
    owner.params.persistentConnect = true;
    owner.attempts = {{ConnectingStage::VpnConnectionUp, Errors::DisconnectedByServer}};
    std::atomic<int> reconnects = 0;
    owner.onEvent = [&](const std::string& event) {
        if (event == "reconnecting:DisconnectedByServer") ++reconnects;
    };
    owner.start();
    owner.waitFor("connected");
    while (reconnects < 20) {
        owner.session->sendIpData(packet);
        owner.session->getTunnel()->onReadPacket(packet.data(), packet.size());
    }
    owner.session->disconnect();
}

}  // namespace
