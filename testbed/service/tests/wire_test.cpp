// The service as its clients meet it. They are played here byte by byte.
#include <gmock/gmock.h>

#include <future>

#include "common/base64.h"
#include "core/certs/crlmanager.h"
#include "core/config/config.h"
#include "core/log/targets.h"
#include "core/messages/codes.h"
#include "core/settings/generalsettings.h"
#include "core/settings/globalsettings.h"
#include "core/settings/proxysettings.h"
#include "core/tests/webserver.h"
#include "core/users/personals.h"
#include "k4proto/keys/pkey_container.h"
#include "testbed/machine/office.h"
#include "testbed/packets.h"
#include "testbed/program.h"
#include "testbed/service/questions.h"
#include "testbed/service/tests/front.h"
#include "testbed/service/wish.h"

namespace {

using namespace std::chrono_literals;
using namespace std::string_view_literals;
using namespace service;
using testing::_;
using testing::ElementsAre;
using testing::Pair;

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

void storeProfile(const std::string& name, std::uint16_t port, const std::string& password,
                  const std::string& user = "ivan") {
    _Account profile(name);
    profile.userConfig.authType = 1;
    profile.userConfig.login = "ivan";
    profile.userConfig.password.assign(KvrSecContainer(password));
    profile.presentMask = _Account::AuthType | _Account::UserLogin | _Account::UserPassword;
    ConnectionConfigStruct& address = profile.connections.emplace_back();
    address.name = address.address = "127.0.0.1";
    address.tcpPort = port;
    EXPECT_EQ(Config(Personals(user, "").CfgPath()).AddAccount(profile), 0);
}

// As the screens show and count them.
TEST(AddressesOf, BeginWithTheProfilesOwnUnlessItIsListed) {
    _Account profile("Old office");
    profile.connection.address = "own";
    for (const std::uint16_t port : {443, 4433}) {
        auto& listed = profile.connections.emplace_back();
        listed.address = "listed";
        listed.tcpPort = port;
    }
    const auto places = [&](std::int32_t wanted) {
        std::vector<std::string> result;
        for (const auto& one : addressesOf(profile, wanted))
            result.push_back(one.address + ":" + std::to_string(one.tcpPort));
        return result;
    };
    EXPECT_THAT(places(-1), ElementsAre("own:4433", "listed:443", "listed:4433"));
    EXPECT_THAT(places(1), ElementsAre("listed:443"));
    profile.connection.address = "listed";
    EXPECT_THAT(places(-1), ElementsAre("listed:443", "listed:4433"));
}

TEST_F(ServiceTest, AnswersEveryRequestOnce) {
    const Front front;
    for (const Ask request : {Ask::Parameters, Ask::Locale, Ask::Statistics}) {
        front.send(request);
        EXPECT_THAT(front.answers(), ElementsAre(final(0)));
    }
    front.send(Ask::Connect, "nonsense");
    EXPECT_THAT(front.answers(), ElementsAre(final(-4)));
    front.send(Ask(199));
    EXPECT_THAT(front.answers(), ElementsAre(final(kvr::result::invalidParameters)));
    front.send(Ask::Connect, connectRequest("ivan", "missing"));
    EXPECT_THAT(front.answers(), ElementsAre(final(kvr::result::profileNotFound)));
    front.send(Ask::Disconnect, disconnectRequest("ivan"));
    EXPECT_THAT(front.answers(), ElementsAre(final(kvr::result::connectionNotFound)));
}

TEST_F(ServiceTest, HearsUsersForThemselvesOnly) {
    const pid_t other = fork();
    if (other == 0) {
        if (setuid(ivan + 1)) _exit(2);
        const Front front, settings("/tmp/kvrcfgs.soc");
        front.send(Ask::Connect, connectRequest("ivan", "office"));
        const bool refused = front.answers() == std::vector{final(-1)};
        settings.send(Change::TlsSettings, R"({"data":{},"type":214,"user":"ivan"})");
        _exit(refused && settings.answers() == std::vector{final(-1)} ? 0 : 1);
    }
    int status;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
}

TEST_F(ServiceTest, KeepsMessagesOfSeveralClientsApart) {
    const Front first, second;
    const std::string header = bytes(Ask::Locale) + bytes(5);
    first.put(header);
    second.put(header);
    first.put("ru_RU");
    second.put("too long for that header");
    second.put(header);  // its content is lost
    second.send(Ask::Locale, "en_US");
    EXPECT_THAT(first.answers(), ElementsAre(final(0)));
    EXPECT_THAT(second.answers(), ElementsAre(final(0)));
}

TEST_F(ServiceTest, AnswersThoseWhoStartAnew) {
    for (int i = 0; i < 2; ++i) {
        const Front front("/tmp/kvrtlscmdm.soc", "/tmp/kvrguicmdm.soc");
        front.send(Tls::CountConnections);
        EXPECT_EQ(front.hear().first, Tell::ConnectionCount);
        front.put(bytes(Tls::ImportResources) + bytes(100));  // it ends in the middle of a message
    }
}

TEST_F(ServiceTest, TellsThatALongRequestGoesOn) {
    const Front front;
    const auto client = std::make_shared<service::Client>(front.path(), 0, 10ms);
    service::Request request(client);
    EXPECT_EQ(front.hear().first, Tell::Alive);
    EXPECT_EQ(front.hear().first, Tell::Alive);
    request.finish(0);
    while (front.hear().first != Tell::Final) continue;
}

// A laptop may come to another network while its user is being asked.
TEST_F(ServiceTest, TakesAnAnswerForItsOwnQuestionOnly) {
    const Front front;
    const auto client = std::make_shared<service::Client>(front.path(), 0);
    Questions questions(client, "office");
    const auto shown = [&] {
        Told told;
        do told = front.hear();
        while (told.first == Tell::Alive);
        return told.second;
    };
    std::stop_source attempt;
    const auto trusts = [&](const char* certificate) {
        return std::async(std::launch::async,
                          [&questions, certificate, stop = attempt.get_token()] {
                              return questions.trustsServer(certificate, stop);
                          });
    };
    auto answer = trusts("a gateway");
    EXPECT_EQ(shown(), "a gateway");
    attempt.request_stop();
    EXPECT_FALSE(answer.get());

    attempt = std::stop_source();
    answer = trusts("an impostor");
    EXPECT_EQ(shown(), "an impostor");
    questions.answer(Ask::TrustServer, Reader({}));  // the gateway
    EXPECT_EQ(answer.wait_for(100ms), std::future_status::timeout);
    attempt.request_stop();
    EXPECT_FALSE(answer.get());

    attempt = std::stop_source();
    answer = trusts("an impostor");  // is still being shown
    EXPECT_EQ(answer.wait_for(100ms), std::future_status::timeout);
    questions.answer(Ask::TrustServer, Reader({}));
    EXPECT_TRUE(answer.get());
    client->tell(Tell::Information, "the end");
    EXPECT_EQ(shown(), "the end");
}

TEST_F(ServiceTest, KeepsTheLogOfAllProcesses) {
    kvr::log::targets::Daemon().write(134, "from a front end", "now ");
    const auto logged = [] {
        return testbed::run("cat /var/log/kvr.log || true").find("now from a front end") !=
               std::string::npos;
    };
    for (int tries = 0; !logged() && tries < 500; ++tries) std::this_thread::sleep_for(10ms);
    EXPECT_TRUE(logged());
}

TEST_F(ServiceTest, PlaysConnections) {
    service_.reset();
    service_.emplace(service::Options{.fake = true});
    storeProfile("played", 1, "");
    const std::string request = connectRequest("ivan", "played");
    const Front front;
    front.send(Ask::Connect, request);
    while (front.hear().first != Tell::Progress) continue;
    front.send(Ask::Disconnect, request);
    EXPECT_EQ(front.answers().back(), final(kvr::result::terminatedByUser));
}

TEST_F(ServiceTest, ChangesTheMachinesSettings) {
    ProxySettings proxy;
    ProxySettingsData data;
    data.address = "proxy";
    data.auth_password = "secret";
    proxy.setData(data);
    EXPECT_THAT(change(Change::ProxySettings, proxy.toJson()), ElementsAre(final(0)));
    ProxySettings stored;
    EXPECT_TRUE(stored.loadConfig());
    EXPECT_EQ(stored.getData(), proxy.getData());
    EXPECT_THAT(change(Change::ForgetProxyPassword, nullptr), ElementsAre(final(0)));
    EXPECT_TRUE(stored.loadConfig());
    EXPECT_EQ(stored.getData().address, "proxy");
    EXPECT_EQ(stored.getData().auth_password, "");

    EXPECT_THAT(change(Change::GeneralSettings, {{"crl_update_period", 7}}), ElementsAre(final(0)));
    GeneralSettings general;
    EXPECT_TRUE(general.loadConfig());
    EXPECT_EQ(general.getData().crl_update_period, 7u);
    EXPECT_THAT(change(Change::TlsSettings, {{"port", 7}}), ElementsAre(final(0)));
    GlobalSettings tls;
    EXPECT_TRUE(tls.loadConfig());
    EXPECT_EQ(tls.getData().port, 7);

    EXPECT_THAT(change(Change::StopCollectingEntropy, nullptr), ElementsAre(final(0)));
    EXPECT_TRUE(std::filesystem::exists("/etc/kvr/rng0"));
    for (const nlohmann::json& wrong : {nlohmann::json{{"port", "seven"}}, {}, {1}})
        EXPECT_THAT(change(Change::TlsSettings, wrong),
                    ElementsAre(final(kvr::result::invalidParameters)));
    EXPECT_TRUE(tls.loadConfig());
    EXPECT_EQ(tls.getData().port, 7);
    const Front front("/tmp/kvrcfgs.soc");
    front.send(Change::TlsSettings, "{");
    EXPECT_THAT(front.answers(), ElementsAre(final(kvr::result::invalidParameters)));
}

TEST_F(ServiceTest, KeepsAuthoritiesAndRevocationLists) {
    using std::filesystem::exists;
    const auto files = testbed::certificates("2012-256");
    const std::string root = kvr::encode64(testbed::read(files / "root.cer"));
    EXPECT_THAT(change(Change::AddAuthority, root), ElementsAre(final(0)));
    EXPECT_TRUE(exists("/etc/kvr/cert/ca/0000"));

    EXPECT_THAT(change(Change::ImportCrl, files / "root.cer"),
                ElementsAre(Pair(Tell::CrlNotAdded, ""), final(kvr::result::invalidCrl)));
    EXPECT_THAT(change(Change::ImportCrl, files / "root.crl"),
                ElementsAre(Pair(Tell::CrlAdded, ""), final(0)));
    EXPECT_TRUE(exists("/etc/kvr/cert/crl/0000"));
    EXPECT_THAT(change(Change::DeleteCrl, 0), ElementsAre(Pair(Tell::CrlDeleted, ""), final(0)));
    EXPECT_THAT(change(Change::DeleteCrl, 0), ElementsAre(Pair(Tell::CrlNotDeleted, ""), _));
    EXPECT_THAT(change(Change::DeleteAuthority, 0), ElementsAre(final(0)));
    EXPECT_FALSE(exists("/etc/kvr/cert/ca/0000"));
}

TEST_F(ServiceTest, DownloadsRevocationLists) {
    const auto points = [] { return CrlManager::loadUserCdps(); };
    using nlohmann::json;
    const auto pairs = [](const auto& old, const std::string& changed) {
        return json::array({json::array({old, changed})});
    };
    const std::string nowhere = "http://127.0.0.1:1/", elsewhere = "http://127.0.0.1:2/";
    EXPECT_THAT(change(Change::AddCrlPoints, {nowhere, elsewhere}), ElementsAre(final(0)));
    EXPECT_THAT(points(), ElementsAre(nowhere, elsewhere));
    EXPECT_THAT(change(Change::RemoveCrlPoints, {2}), ElementsAre(final(0)));
    EXPECT_THAT(change(Change::ModifyCrlPoints, pairs(nowhere, elsewhere)), ElementsAre(final(0)));
    EXPECT_THAT(points(), ElementsAre(elsewhere));
    EXPECT_THAT(change(Change::ModifyCrlPoints, pairs(2, nowhere)),
                ElementsAre(final(kvr::result::entryNotFound)));

    const Front front("/tmp/kvrcfgs.soc");
    const auto update = [&] {
        front.send(Change::UpdateCrls, R"({"data":null,"type":204,"user":"ivan"})");
        EXPECT_EQ(front.hear(), final(0));
        for (;;)
            if (const Told told = front.hear(); told.first != Tell::Alive) return told.first;
    };
    EXPECT_EQ(update(), Tell::CrlsNotUpdated);
    EXPECT_THAT(change(Change::RemoveCrlPoints, {elsewhere}), ElementsAre(final(0)));
    EXPECT_EQ(update(), Tell::CrlsUpdated);
}

TEST_F(ServiceTest, KeepsTheRecordsOfTlsGateways) {
    const Front front("/tmp/kvrtlscmdm.soc");
    const auto ask = [&](Tls type, const nlohmann::json& content) {
        front.send(type, content.dump());
        return front.hear();
    };
    const nlohmann::json office = {{"name", "office"}, {"host", "tls.office"}},
                         saved = {{"host", "tls.office"}, {"name", "office"}, {"serverId", 1}};
    EXPECT_EQ(ask(Tls::SaveServer, office), Told(Tell::ServerSaved, saved.dump()));
    EXPECT_EQ(ask(Tls::SaveServer, saved), Told(Tell::ServerSaved, saved.dump()));
    EXPECT_EQ(ask(Tls::DeleteServer, {{"serverId", 2}}).first, Tell::ServerNotDeleted);
    for (const char* member : {"name", "host"}) {
        nlohmann::json endless = office;
        endless[member] = std::string(256, 'x');
        EXPECT_EQ(ask(Tls::SaveServer, endless).first, Tell::ServerNotSaved);
        EXPECT_EQ(ask(Tls::ImportResources, {{"servers", {endless}}}).second, "0");
    }
    const nlohmann::json many(200'000, nlohmann::json::object());  // each gets all its fields
    EXPECT_EQ(ask(Tls::ImportResources, {{"servers", many}}).second, "0");
    front.send(Tls::UpdateResources);
    EXPECT_EQ(front.hear(), Told(Tell::ResourcesUpdated, "0 tls.office"));
    EXPECT_EQ(ask(Tls::DeleteServer, saved).first, Tell::ServerDeleted);

    const auto list = [](const nlohmann::json& element) {
        return nlohmann::json{{"resources", {element}}, {"tunnels", nlohmann::json::array()}};
    };
    nlohmann::json all = list({{"host", "wiki"}, {"remotePort", 443}});
    all["servers"] = {{{"tlsServerId", 7}, {"name", "office"}, {"host", "tls.office"}}};
    EXPECT_EQ(ask(Tls::ImportResources, all), Told(Tell::ResourcesImported, "1"));
    front.send(Tls::ListResources);
    const auto wiki = list({{"host", "wiki"}, {"port", 443}, {"status", "good"}});
    EXPECT_EQ(front.hear(), Told(Tell::Resources, wiki.dump()));
    EXPECT_EQ(ask(Tls::ImportResources, {{"resources", nullptr}}),
              Told(Tell::ResourcesImported, "0"));
    front.send(Tls::CountConnections);
    EXPECT_EQ(front.hear(), Told(Tell::ConnectionCount, bytes(0)));
}

/// Asked for in a profile of its own, "office".
class TunnelTest : public ServiceTest {
protected:
    void SetUp() override {
        ServiceTest::SetUp();
        if (IsSkipped()) return;
        files_ = testbed::certificates("2012-256");
        const auto bundle = testbed::read(files_ / "intermediate.p7b");
        EXPECT_THAT(change(Change::AddAuthority, kvr::encode64(bundle)), ElementsAre(final(0)));
    }
    void TearDown() override { std::filesystem::remove_all("/home/ivan/.kvr"); }

    void openGateway(std::vector<std::string> options, const std::string& storedPassword,
                     const std::string& name = "server") {
        const std::string files = files_ / name;
        options.insert(options.end(), {"--certificate", files + ".pem", "--key", files + ".key"});
        gateway_.emplace("k4gateway", options);
        storeProfile("office", gateway_->port(), storedPassword);
    }
    void editProfile(const std::function<void(_Account&)>& edit) {
        Config store(Personals("ivan", "").CfgPath());
        _Account profile("office");
        EXPECT_EQ(store.GetAccount(profile), 0);
        edit(profile);
        EXPECT_EQ(store.ModifyAccount(profile, "", true), 0);
    }
    /// What the service says until it asks or the request is finished.
    Told next() {
        for (;;) {
            const Told told = front_.hear();
            if (told.first != Tell::Progress && told.first != Tell::Address &&
                told.first != Tell::Warning && told.first != Tell::Alive)
                return told;
        }
    }
    std::int32_t state() {
        front_.send(Ask::Statistics);
        const auto answers = front_.answers();
        return answers.front().first == Tell::Session ? answers.front().second[229] : 0;
    }

    const std::string request_ = connectRequest("ivan", "office");
    std::filesystem::path files_;
    std::optional<testbed::Program> gateway_;
    Front front_;
};

TEST_F(TunnelTest, StandsUntilTheUserLeaves) {
    openGateway({"--user", "ivan:secret"}, "secret");
    front_.send(Ask::Connect, request_);
    EXPECT_EQ(next(), final(0));
    EXPECT_THAT(testbed::run("ping -c 1 10.8.0.1"), testing::HasSubstr("1 received"));

    // The answer may arrive before it is counted.
    const std::uint64_t ping[] = {1, 1, 84, 84};
    const std::string counters(reinterpret_cast<const char*>(ping), sizeof ping);
    std::string record;
    for (int tries = 0; record.find(counters) != 197 && tries < 500; ++tries) {
        front_.send(Ask::Statistics);
        const auto answers = front_.answers();
        ASSERT_THAT(answers, ElementsAre(Pair(Tell::Session, testing::SizeIs(372)), final(0)));
        record = answers.front().second;
    }
    EXPECT_EQ(record.substr(197, 32), counters);
    const auto text = [&](std::size_t offset) { return std::string(record.data() + offset); };
    EXPECT_EQ(text(0), "127.0.0.1");
    EXPECT_EQ(text(128), "office");
    EXPECT_EQ(record.substr(229, 4), bytes(2));
    EXPECT_EQ(text(242), "ivan");

    const Front other;
    other.send(Ask::Connect, request_);
    EXPECT_THAT(other.answers(),
                ElementsAre(Pair(Tell::Warning, _), final(kvr::result::connectionFailed)));
    storeProfile("office", 1, "", "root");
    other.send(Ask::Connect, connectRequest("root", "office"));
    EXPECT_THAT(other.answers(), ElementsAre(final(kvr::result::otherUserConnected)));
    other.send(Ask::Disconnect, disconnectRequest("ivan", "elsewhere"));
    EXPECT_THAT(other.answers(), ElementsAre(final(kvr::result::connectionNotFound)));
    other.send(Ask::Disconnect, disconnectRequest("ivan", "127.0.0.1"));
    EXPECT_THAT(other.answers(), ElementsAre(final(0)));
    EXPECT_EQ(state(), 0);
}

TEST_F(TunnelTest, AsksForAnotherPasswordTwice) {
    openGateway({"--user", "ivan:secret"}, "");
    const auto question = [](std::uint32_t attempts) {
        return Told{Tell::UserPasswordQuestion, bytes(attempts) + bytes(6) + "office"};
    };
    front_.send(Ask::Connect, connectRequest("ivan", "office", "wrong"));
    EXPECT_EQ(next(), question(2));
    front_.send(Ask::UserPassword, "wrong\0"s);
    EXPECT_EQ(next(), question(1));
    front_.send(Ask::UserPassword, "wrong\0"s);
    EXPECT_EQ(next(), final(kvr::result::authenticationFailed));

    front_.send(Ask::Connect, connectRequest("ivan", "office", "wrong"));
    EXPECT_EQ(next(), question(2));
    front_.send(Ask::NoPassword, request_);
    EXPECT_EQ(next(), final(kvr::result::authenticationFailed));

    front_.send(Ask::Connect, connectRequest("ivan", "office", "wrong"));
    EXPECT_EQ(next(), question(2));
    front_.send(Ask::UserPassword, "secret\1"s);
    EXPECT_EQ(next(), final(0));
    _Account stored("office");
    EXPECT_EQ(Config(Personals("ivan", "").CfgPath()).GetAccount(stored), 0);
    KvrSecContainer password;
    stored.userConfig.password.getPasswdContainer(password);
    EXPECT_EQ(std::string(password.data(), password.data() + password.size()), "secret");
    EXPECT_EQ(stored.connections.size(), 1u);
}

TEST_F(TunnelTest, AsksWhetherAStrangeGatewayIsTrusted) {
    openGateway({"--user", "ivan:secret", "--forged"}, "secret");
    front_.send(Ask::Connect, request_);
    EXPECT_EQ(next().first, Tell::TrustQuestion);
    front_.send(Ask::RefuseServer, request_);
    EXPECT_EQ(next(), final(kvr::result::invalidGatewayChain));

    front_.send(Ask::Connect, request_);
    EXPECT_EQ(next().first, Tell::TrustQuestion);
    front_.send(Ask::TrustServer, request_);
    EXPECT_EQ(next(), final(0));
}

TEST_F(TunnelTest, SaysThatAGatewaysCertificateHasExpired) {
    openGateway({"--user", "ivan:secret"}, "secret", "expired");
    front_.send(Ask::Connect, request_);
    EXPECT_THAT(next(),
                Pair(Tell::TrustQuestion, testing::StartsWith("Server certificate has exp")));
    front_.send(Ask::RefuseServer, request_);
    EXPECT_EQ(next(), final(kvr::result::gatewayCertificateExpired));
}

/// Whoever is used to old certificates would take it for another one.
TEST_F(TunnelTest, TakesNoForgedCertificateForAnOldOne) {
    openGateway({"--user", "ivan:secret", "--forged"}, "secret", "expired");
    front_.send(Ask::Connect, request_);
    EXPECT_THAT(next(), Pair(Tell::TrustQuestion, testing::StartsWith("Access server")));
    front_.send(Ask::RefuseServer, request_);
    EXPECT_EQ(next(), final(kvr::result::invalidGatewayChain));
}

TEST_F(TunnelTest, AsksNobodyWhoHasGone) {
    openGateway({"--user", "ivan:secret", "--forged"}, "secret");
    {
        const Front killed;
        killed.send(Ask::Connect, request_);
        while (killed.hear().first != Tell::TrustQuestion) continue;
    }
    const auto start = std::chrono::steady_clock::now();
    while (state() != 0) std::this_thread::sleep_for(10ms);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 5s);
}

TEST_F(TunnelTest, GoesThroughTheProfilesProxy) {
    openGateway({"--user", "ivan:secret"}, "secret");
    const auto connect = [&](const testbed::Program& proxy) {
        editProfile([&](_Account& profile) {
            profile.connection.proxy.address = "127.0.0.1";
            profile.connection.proxy.port = proxy.port();
            profile.presentMask |= _Account::ProxyIp | _Account::ProxyPort;
        });
        front_.send(Ask::Connect, request_);
        return front_.answers();
    };
    // Its login isn't the user's.
    EXPECT_THAT(connect({"proxy", {"--basic", "corp:secret"}}),
                testing::IsSupersetOf({Told(Tell::Warning, "Login failed on the proxy server"),
                                       final(kvr::result::connectionFailed)}));
    const testbed::Program proxy("proxy", {});
    EXPECT_EQ(connect(proxy).back(), final(0));
    EXPECT_THAT(proxy.output(),
                testing::HasSubstr("127.0.0.1:" + std::to_string(gateway_->port())));
}

TEST_F(TunnelTest, KnowsLongAddressesByTheirStart) {
    openGateway({"--user", "ivan:secret"}, "secret");
    const std::string part(60, 'g'), address = part + "." + part + "." + part + ".test";
    std::ofstream("/etc/hosts", std::ios::app) << "127.0.0.1 " << address << '\n';
    editProfile([&](_Account& profile) { profile.connections.front().address = address; });
    front_.send(Ask::Connect, request_);
    EXPECT_EQ(next().first, Tell::TrustQuestion);
    front_.send(Ask::TrustServer, request_);
    EXPECT_EQ(next(), final(0));
    front_.send(Ask::Disconnect, disconnectRequest("ivan", address.substr(0, 127)));
    EXPECT_EQ(next(), final(0));
}

TEST_F(TunnelTest, AsksWhetherAnotherServersGatewayIsTrusted) {
    openGateway({"--user", "ivan:secret", "--address", "0.0.0.0"}, "secret");
    editProfile([&](_Account& profile) { profile.connections.front().address = "127.0.0.2"; });
    front_.send(Ask::Connect, request_);
    EXPECT_EQ(next().first, Tell::TrustQuestion);
    front_.send(Ask::TrustServer, request_);
    EXPECT_EQ(next(), final(0));
}

TEST_F(TunnelTest, NeedsSomebodyWhoVouchesForGateways) {
    for (const auto& entry : std::filesystem::directory_iterator("/etc/kvr/cert/ca"))
        remove_all(entry);
    openGateway({"--user", "ivan:secret"}, "secret");
    front_.send(Ask::Connect, request_);
    EXPECT_EQ(next(), final(kvr::result::rootCertificateNotLoaded));

    // To a wrong clock, all of them are like this one.
    std::filesystem::create_directory("/etc/kvr/cert/ca/0000");
    std::filesystem::copy(files_ / "expired.cer", "/etc/kvr/cert/ca/0000/cert");
    front_.send(Ask::Connect, request_);
    EXPECT_EQ(next(), final(kvr::result::authorityExpired));
}

TEST_F(TunnelTest, RefusesARevokedGateway) {
    EXPECT_EQ(change(Change::ImportCrl, files_ / "intermediate.crl").back(), final(0));
    openGateway({"--user", "ivan:secret"}, "secret", "revoked");
    front_.send(Ask::Connect, request_);
    EXPECT_EQ(next(), final(kvr::result::gatewayCertificateRevoked));
}

TEST_F(TunnelTest, GoesOnWhenAGatewayCallsTheUserRevoked) {
    service_.reset();
    const testbed::Office office;
    office.storeProfiles("ivan");
    const auto contextOf = [this](const std::string& name) {
        std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context(SSL_CTX_new(TLS_server_method()),
                                                                  SSL_CTX_free);
        const std::string files = files_ / name;
        SSL_CTX_set_max_proto_version(context.get(), TLS1_2_VERSION);
        SSL_CTX_use_certificate_chain_file(context.get(), (files + ".pem").c_str());
        SSL_CTX_use_PrivateKey_file(context.get(), (files + ".key").c_str(), SSL_FILETYPE_PEM);
        SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, [](int, X509_STORE_CTX* chain) {
            X509_STORE_CTX_set_error(chain, X509_V_ERR_CERT_REVOKED);
            return 0;
        });
        return context;
    };
    const auto context = contextOf("server"), authority = contextOf("intermediate");
    const WebServer gateway({[&](auto& peer) { peer.secure(context.get()); }});
    // Most of the certificates that gateways sign themselves say that they are authorities.
    const WebServer ownAuthority({[&](auto& peer) { peer.secure(authority.get()); }});
    // Anybody on the way can say so, too, but has not seen whom he means.
    const WebServer hotel({[](auto& peer) {
        peer.send("\x15\3\3\0\2\2\x2C"s);
        peer.linger();
    }});

    const std::string name = testbed::Office::withCertificate;
    const auto connect = [&](std::initializer_list<std::uint16_t> ports) {
        Config store(Personals("ivan", "").CfgPath());
        _Account profile(name);
        EXPECT_EQ(store.GetAccount(profile), 0);
        const ConnectionConfigStruct address = profile.connections.back();
        profile.connections.clear();
        for (const std::uint16_t port : ports) {
            profile.connections.push_back(address);
            if (port) profile.connections.back().tcpPort = port;
        }
        EXPECT_EQ(store.ModifyAccount(profile, "", true), 0);
        front_.send(Ask::Connect, connectRequest("ivan", name));
        return next();
    };
    constexpr std::uint16_t real = 0, silent = 1;
    EXPECT_EQ(connect({gateway.port(), hotel.port(), real}), final(0));
    front_.send(Ask::Disconnect, disconnectRequest("ivan"));
    EXPECT_EQ(next(), final(0));
    EXPECT_EQ(connect({hotel.port()}), final(kvr::result::gatewayNotReached));
    // The revoked have to know it, whatever other gateways do.
    EXPECT_EQ(connect({gateway.port(), silent}), final(kvr::result::certificateRevoked));
    EXPECT_EQ(connect({ownAuthority.port()}), final(kvr::result::certificateRevoked));
}

TEST_F(TunnelTest, AsksForANewKeyPasswordWhenTheOldOneIsOver) {
    service_.reset();
    const testbed::Office office;
    office.storeProfiles("ivan");
    const std::string file = "/home/ivan/.kvr/key/0000/key";
    const auto stored = testbed::read(file);
    const auto container = crypto::createPcks15Container();
    EXPECT_TRUE(container->load({stored.begin(), stored.begin() + 905}));
    K4MaskedSecContainer<32> key;
    K4MaskedSecContainer<40> seed;
    EXPECT_EQ(container->extractPkey(key, K4SecContainer("key"sv)), crypto::cryptoError::NoError);
    EXPECT_EQ(container->extractSeed(seed, K4SecContainer("key"sv)), crypto::cryptoError::NoError);
    const auto setPassword = [&](std::string_view password, unsigned long long time) {
        EXPECT_TRUE(
            container->generate(key, seed, K4SecContainer(password), K4SecContainer(24), time));
        std::ofstream(file).write(container->getBinary().data(), 905);
    };
    const std::string profile = testbed::Office::withCertificate;
    const std::string request = connectRequest("ivan", profile);
    setPassword("key", 1'000'000'000);
    for (const bool changed : {false, true}) {
        front_.send(Ask::Connect, request);
        EXPECT_EQ(next(), Told(Tell::NewKeyPasswordQuestion, profile + '\0'));
        if (changed) setPassword("new", 0);
        changed ? front_.send(Ask::KeyPasswordChanged, "new\0"s)
                : front_.send(Ask::KeyPasswordStays, request);
        EXPECT_EQ(next(), final(0));
        front_.send(Ask::Disconnect, disconnectRequest("ivan"));
        EXPECT_EQ(next(), final(0));
    }
}

TEST_F(TunnelTest, TakesNoStrangeKeyForAWrongPassword) {
    service_.reset();
    const testbed::Office office;
    office.storeProfiles("ivan");
    const auto container = crypto::createPcks15Container();
    K4MaskedSecContainer<32> key;
    key.assign(std::string(32, 'k').data(), 32);
    EXPECT_TRUE(container->generate(key, {}, K4SecContainer("key"sv), K4SecContainer(24), 0));
    std::ofstream("/home/ivan/.kvr/key/0000/key").write(container->getBinary().data(), 905);
    front_.send(Ask::Connect, connectRequest("ivan", testbed::Office::withCertificate, "wrong"));
    EXPECT_EQ(next().first, Tell::KeyPasswordQuestion);
    front_.send(Ask::KeyPassword, "key\0\0"s);
    EXPECT_EQ(next(), final(kvr::result::keyOfAnotherCertificate));
}

TEST_F(TunnelTest, HandsOnOneTimePasswords) {
    openGateway({"--user", "ivan:secret:123456"}, "secret");
    const struct {
        std::string answer;
        std::int32_t result;
        bool wrong;
    } cases[] = {{"123456\0"s, 0, false},
                 {"000000\0"s, kvr::result::authenticationFailed, true},
                 {"\0"s, kvr::result::terminatedByUser, false}};
    for (const auto& [answer, result, wrong] : cases) {
        SCOPED_TRACE(answer);
        front_.send(Ask::Connect, request_);
        EXPECT_EQ(next().first, Tell::OneTimePasswordQuestion);
        front_.send(Ask::OneTimePassword, answer);
        if (wrong) {
            EXPECT_EQ(next().first, Tell::WrongOneTimePassword);
        }
        EXPECT_EQ(next(), final(result));
        front_.send(Ask::Disconnect, disconnectRequest("ivan"));
        front_.answers();
    }
}

TEST_F(TunnelTest, SaysWhyAOneTimePasswordBringsNoTunnelBack) {
    openGateway({"--user", "ivan:secret:123456"}, "secret");
    for (const auto& [answer, reason] :
         {std::pair("000000\0"s, Told(Tell::WrongOneTimePassword, "")),
          std::pair("\0"s, Told(Tell::Warning, "No one-time code has been entered"))}) {
        front_.send(Ask::Connect, request_);
        EXPECT_EQ(next().first, Tell::OneTimePasswordQuestion);
        front_.send(Ask::OneTimePassword, "123456\0"s);
        EXPECT_EQ(next(), final(0));
        kill(gateway_->process(), SIGUSR1);
        EXPECT_EQ(next().first, Tell::OneTimePasswordQuestion);
        front_.send(Ask::OneTimePassword, answer);
        Told last;
        for (bool isOver = false; !isOver;) {
            front_.send(Ask::Statistics);
            isOver = true;
            for (const Told& told : front_.answers()) {
                if (told.first == Tell::Session) isOver = false;
                if (told.first == Tell::Warning || told.first == Tell::WrongOneTimePassword)
                    last = told;
            }
        }
        EXPECT_EQ(last, reason);
    }
}

TEST_F(TunnelTest, IsCalledOffByACopyOfTheRequest) {
    openGateway({"--user", "ivan:secret", "--silent-at", "handshake"}, "secret");
    front_.send(Ask::Connect, request_);
    while (front_.hear().first != Tell::Progress) continue;
    for (int copies = 0; copies < 2; ++copies) front_.send(Ask::Disconnect, request_);
    EXPECT_EQ(next(), final(kvr::result::terminatedByUser));
    EXPECT_EQ(state(), 0);
}

TEST_F(TunnelTest, ComesBackAfterALoss) {
    openGateway({"--user", "ivan:secret"}, "secret");
    editProfile([](_Account& profile) {
        ConnectionConfigStruct dead = profile.connections.front();
        dead.name = dead.address = "127.0.0.2";
        dead.tcpPort = 1;
        profile.connections.push_front(dead);
    });
    front_.send(Ask::Connect, request_);
    EXPECT_EQ(next(), final(0));
    kill(gateway_->process(), SIGUSR1);
    Told told;
    do told = front_.hear();
    while (told.first != Tell::Address);
    EXPECT_EQ(told.second.substr(0, 9), "127.0.0.1");  // not the dead one again
    gateway_->waitFor("client 2");
    while (state() != 2) std::this_thread::sleep_for(10ms);
    EXPECT_THAT(testbed::run("ping -c 1 10.8.0.1"), testing::HasSubstr("1 received"));
}

}  // namespace
