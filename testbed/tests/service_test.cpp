// The service as its clients meet it. They are played here byte by byte.
#include "testbed/service/service.h"

#include <gmock/gmock.h>

#include "core/config/config.h"
#include "core/users/personals.h"
#include "testbed/machine/machine.h"
#include "testbed/packets.h"
#include "testbed/program.h"

namespace {

using namespace std::chrono_literals;
using service::Ask;
using service::Tell;
using testing::ElementsAre;
using testing::Pair;

using Told = std::pair<Tell, std::string>;

template <typename Number>
std::string bytes(Number value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

Told final(std::int32_t result) {
    return {Tell::Final, bytes(result)};
}

/// A front end's socket.
class Front {
public:
    explicit Front(std::string service = "/tmp/kvrcmdm.soc") : service_(std::move(service)) {
        socket_.setTimeout(10000);
    }

    void send(Ask type, const std::string& content = {}) const {
        put(bytes(type) + bytes(static_cast<std::uint32_t>(content.size())));
        put(content);
    }
    void put(const std::string& part) const {
        Container data;
        data.Init(reinterpret_cast<const unsigned char*>(part.data()),
                  static_cast<unsigned int>(part.size()));
        socket_.sendTo(data, service_);
    }
    Told hear() const {
        const std::string header = get(8);
        std::uint32_t numbers[2];
        std::memcpy(numbers, header.data(), sizeof numbers);
        return {Tell(numbers[0]), numbers[1] ? get(numbers[1]) : ""};
    }
    /// All that is told until a request is finished.
    std::vector<Told> answers() const {
        std::vector<Told> all;
        do all.push_back(hear());
        while (all.back().first != Tell::Final);
        return all;
    }

private:
    std::string get(unsigned int size) const {
        Container data;
        data.Init(size);
        if (socket_.receive(data) <= 0) throw std::runtime_error("the service is silent");
        return {data.buffer.begin(), data.buffer.end()};
    }

    UnixSocket socket_{""};
    const std::string service_;
};

std::string connectRequest(const std::string& user, const std::string& profile,
                           const std::string& password = {}, std::int32_t address = -1) {
    return bytes(user.size()) + bytes(profile.size()) + user + profile + bytes(password.size()) +
           bytes(std::size_t(0)) + password + bytes(address) + std::string(2, '\0');
}

std::string disconnectRequest(const std::string& user, const std::string& server = {}) {
    std::string request(339, '\0');
    request.replace(4, server.size(), server);
    return request.replace(241, user.size(), user);
}

void storeProfile(const std::string& name, std::uint16_t port, const std::string& password) {
    _Account profile(name);
    profile.userConfig.authType = 1;
    profile.userConfig.login = "ivan";
    profile.userConfig.password.assign(KvrSecContainer(password));
    profile.presentMask = _Account::AuthType | _Account::UserLogin | _Account::UserPassword;
    ConnectionConfigStruct& address = profile.connections.emplace_back();
    address.name = address.address = "127.0.0.1";
    address.tcpPort = port;
    EXPECT_EQ(Config(Personals("ivan", "").CfgPath()).AddAccount(profile), 0);
}

class ServiceTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        try {
            testbed::enterOwnMachine();
            testbed::addUser("ivan", 1000);
            testbed::addUser("anna", 1001);
            ready_ = true;
        } catch (const std::exception& error) {
            std::puts(error.what());
        }
    }
    void SetUp() override {
        if (!ready_) GTEST_SKIP() << "needs the right to have a machine of its own";
        service_.emplace();
    }

    std::optional<service::Service> service_;

private:
    static inline bool ready_ = false;
};

TEST_F(ServiceTest, AnswersEveryRequestOnce) {
    const Front front;
    for (const Ask request : {Ask::Parameters, Ask::Locale, Ask::Statistics}) {
        front.send(request);
        EXPECT_THAT(front.answers(), ElementsAre(final(0)));
    }
    front.send(Ask::Connect, "nonsense");
    EXPECT_THAT(front.answers(), ElementsAre(final(-4)));
    front.send(Ask(199));
    EXPECT_THAT(front.answers(), ElementsAre(final(-22)));
    front.send(Ask::Connect, connectRequest("ivan", "missing"));
    EXPECT_THAT(front.answers(), ElementsAre(final(-1004)));
    front.send(Ask::Disconnect, disconnectRequest("ivan"));
    EXPECT_THAT(front.answers(), ElementsAre(final(-1400)));
}

TEST_F(ServiceTest, OpensATunnel) {
    const auto files = testbed::certificates("2012-256");
    const testbed::Program gateway("k4gateway", {"--certificate", files / "server.pem", "--key",
                                                 files / "server.key", "--user", "ivan:secret"});
    service_.reset();
    service_.emplace(service::Options{.authorities = files / "root.p7b"});
    storeProfile("office", gateway.port(), "secret");

    const Front front;
    front.send(Ask::Connect, connectRequest("ivan", "office"));
    for (const auto& [type, text] : front.answers())
        std::printf("%d %s\n", (int)type, text.c_str());
    EXPECT_THAT(testbed::run("ping -c 1 10.8.0.1"), testing::HasSubstr("1 received"));
    front.send(Ask::Statistics);
    EXPECT_EQ(front.answers().size(), 2u);
    front.send(Ask::Disconnect, disconnectRequest("ivan"));
    EXPECT_THAT(front.answers(), ElementsAre(final(0)));
}

}  // namespace
