// The main road, from the command that a click sends to the ping that comes back.
#include "core/certs/certstorage.h"
#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "core/tests/hub.h"
#include "testbed/machine/card.h"
#include "testbed/machine/office.h"
#include "testbed/service/identity.h"

#include <boost/asio.hpp>

namespace {

using namespace std::string_literals;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

const std::string ping = std::string("ping -c 1 ") + testbed::Office::address;

TEST_F(HubTest, LeadsToTheOfficeAndBack) {
    const testbed::Office office;
    office.storeProfiles("ivan");
    FrontEnd front;  // whose user answers no question
    front.initCmdIface();
    const auto connections = [&] {
        Bag bag;
        EXPECT_EQ(front.SendCommand(Command::Statistics, bag), 0);
        return bag.sessions;
    };
    for (const char* profile : testbed::Office::profiles) {
        SCOPED_TRACE(profile);
        Bag connect = bagOf({{Param::Name, profile}}), none;
        EXPECT_EQ(front.SendCommand(Command::Connect, connect), 0);
        const auto made = connections();
        ASSERT_THAT(made, SizeIs(1));
        EXPECT_EQ(made.front().status, SessionStatus::Connected);
        EXPECT_STREQ(made.front().profile, profile);
        EXPECT_THAT(testbed::run(ping), HasSubstr("1 received"));

        EXPECT_EQ(front.SendCommand(Command::Disconnect, none), 0);
        EXPECT_THAT(connections(), IsEmpty());
        connect.setParam(Param::Password, "wrong");
        const bool isOfKey = profile != testbed::Office::profiles[0];
        EXPECT_EQ(front.SendCommand(Command::Connect, connect),
                  isOfKey ? kvr::result::wrongKeyPassword : kvr::result::authenticationFailed);
    }
}

TEST_F(HubTest, ImportedProfilesLeadThereToo) {
    const testbed::Office office;
    const std::string files = importFiles();
    for (const std::string user : {"root", "ivan"})
        for (const std::string file : {"v4.ts4", "v4.json", "v3.apcfg"}) {
            SCOPED_TRACE(user + " " + file);
            testbed::run("rm -r /etc/kvr/cert/ca/*");  // the profile brings the authorities
            std::optional<AsUser> asUser;
            if (user == "ivan") asUser.emplace();
            FrontEnd front(user);
            front.initCmdIface();
            front.entropy = std::string(40, 'e');
            front.storeAnswers = true;
            front.answer = [](const std::string& question) {
                return question.starts_with("new password") ? "New1!" : "key";
            };
            front.complete = [](Bag& bag, unsigned int) {
                bag.setParam(Param::KeyStorageType, KeyStorage::FS);
                return 0;
            };
            const auto run = [&](int command, Bag bag) { return front.SendCommand(command, bag); };
            EXPECT_EQ(run(Command::ImportProfile, bagOf({{Param::ProfileFile, files + "/" + file},
                                                         {Param::FilePassword, "profile"},
                                                         {Param::Name, file}})),
                      0);
            EXPECT_EQ(run(Command::ModifyConnection,
                          bagOf({{Param::Profile, file},
                                 {Param::Name, file == "v3.apcfg" ? "gateway.test" : "Main"},
                                 {Param::Server, "127.0.0.1"}},
                                {{Param::TcpPort, office.port()}})),
                      0);
            EXPECT_EQ(run(Command::Connect, bagOf({{Param::Name, file}})), 0);
            asUser.reset();
            EXPECT_THAT(testbed::run(ping), HasSubstr("1 received"));
            if (user == "ivan") asUser.emplace();
            EXPECT_EQ(run(Command::Disconnect, {}), 0);
        }
}

TEST_F(HubTest, GoesPastGatewaysThatWontHaveHim) {
    using boost::asio::ip::tcp;
    const testbed::Office office;
    office.storeProfiles("ivan");
    const auto files = testbed::certificates("2012-256"), older = testbed::certificates("2001");
    const auto k4 = [&](const std::string& fault, const std::string& stage) {
        return testbed::Program("k4gateway", {"--certificate", files / "server.pem", "--key",
                                              files / "server.key", fault, stage});
    };
    const testbed::Program closing = k4("--close-at", "handshake"),
                           refusing = k4("--close-at", "request"),
                           full("k3gateway", {"--certificates", older / "server.p7b", "--key",
                                              older / "server.key", "--error", "auth2",
                                              "Превышено максимальное количество соединений"});
    // A hotel's page, whatever is asked for.
    boost::asio::io_context context;
    tcp::acceptor hotel(context, {boost::asio::ip::address_v4::loopback(), 0});
    const std::uint16_t page = hotel.local_endpoint().port();
    const std::jthread host([&] {
        for (boost::system::error_code end; !end;) {
            tcp::socket guest = hotel.accept(end);
            if (!end) write(guest, boost::asio::buffer("HTTP/1.1 200 OK\r\n\r\nWelcome!"s), end);
        }
    });

    FrontEnd front;
    front.initCmdIface();
    for (const char* name : {testbed::Office::withPassword, testbed::Office::older}) {
        SCOPED_TRACE(name);
        const bool isOlder = name == testbed::Office::older;
        _Account account = profile(name);
        ConnectionConfigStruct address = isOlder ? account.connection : account.connections.front();
        if (isOlder) address.tcpPort = address.params.serverPort;
        address.isTcp = true;
        account.presentMask &= ~(_Account::ServerAddress | _Account::ServerPort);
        account.connection.address.clear();
        account.connections.clear();
        for (const std::uint16_t port :
             {std::uint16_t(1), page, isOlder ? full.port() : closing.port(), refusing.port(),
              address.tcpPort}) {
            address.name = std::to_string(port);
            address.tcpPort = port;
            account.connections.push_back(address);
        }
        account.name = "several";
        ASSERT_EQ(store().AddAccount(account), 0);
        Bag connect = bagOf({{Param::Name, account.name}}), none;
        EXPECT_EQ(front.SendCommand(Command::Connect, connect), 0);
        EXPECT_THAT(testbed::run(ping), HasSubstr("1 received"));
        EXPECT_EQ(front.SendCommand(Command::Disconnect, none), 0);
        EXPECT_EQ(store().DelAccount(account), 0);
    }
    shutdown(hotel.native_handle(), SHUT_RDWR);
}

TEST_F(HubTest, ARefusedCertificateIsNoLackOfAGateway) {
    const testbed::Office office;
    office.storeProfiles("ivan");
    FrontEnd front;
    front.initCmdIface();
    _Account account = profile(testbed::Office::withCertificate);
    account.name = "of another certificate";
    account.userConfig.cert = profile(testbed::Office::older).userConfig.cert;
    ASSERT_EQ(store().AddAccount(account), 0);
    Bag connect = bagOf({{Param::Name, account.name}});
    EXPECT_EQ(front.SendCommand(Command::Connect, connect), kvr::result::certificateCheckFailed);
}

TEST_F(HubTest, ANewKeyPasswordServesTheTunnelThatStands) {
    const testbed::Office office;
    office.storeProfiles("ivan");
    FrontEnd front;
    front.initCmdIface();
    Bag connect = bagOf({{Param::Name, testbed::Office::withCertificate}}),
        change = bagOf(
            {{Param::Name, testbed::Office::withCertificate}, {Param::NewKeyPassword, "New1!"}});
    ASSERT_EQ(front.SendCommand(Command::Connect, connect), 0);
    ASSERT_EQ(front.SendCommand(Command::ChangeKeyPassword, change), 0);
    const auto status = [&] {
        Bag bag;
        EXPECT_EQ(front.SendCommand(Command::Statistics, bag), 0);
        return bag.sessions.empty() ? SessionStatus() : bag.sessions.front().status;
    };
    testbed::run("pkill -USR1 -P " + std::to_string(getpid()) +
                 " k4gateway");  // it drops everybody
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (status() == SessionStatus::Connected && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    while (status() == SessionStatus::Reconnecting && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    EXPECT_EQ(status(), SessionStatus::Connected);
}

TEST_F(HubTest, NoSeedTakesANewKeyPasswordBack) {
    const testbed::Office office;
    office.storeProfiles("ivan");
    const service::Plan plan{"ivan", profile(testbed::Office::withCertificate), {}, {}};
    service::Identity identity(plan);
    SecContainer container = identity.key();
    container.data()[0] ^= 1;
    EXPECT_TRUE(identity.replaceKey(container));
    EXPECT_TRUE(identity.replaceKey(container));
    EXPECT_EQ(service::Identity(plan).key(), container);

    const std::string file = "/home/ivan/.kvr/key/0000/key", changed(910, 'x');
    std::ofstream(file) << changed;
    EXPECT_FALSE(identity.replaceKey(container));
    EXPECT_EQ(read(file), changed);
}

TEST_F(HubTest, AMistypedPinCostsOneTry) {
    const testbed::Office office;
    office.storeProfiles("ivan");
    const testbed::Card card;
    const std::unique_ptr<CertStorage> store(CertStorage::Open("ivan", CertStorage::UserCerts));
    CertMetadata place;
    place.add(CertMetadata::KeyIndex, 0x1000);
    place.add(CertMetadata::KeyStoragePath, card.serial);
    place.add(CertMetadata::KeyStorageType, KeyStorage::RUTOKEN);
    ASSERT_EQ(store->SetMeta(place, 0), 0);
    FrontEnd front;
    front.initCmdIface();
    Bag connect =
        bagOf({{Param::Name, testbed::Office::withCertificate}, {Param::Pin, "87654321"}});
    EXPECT_EQ(front.SendCommand(Command::Connect, connect), kvr::result::keyStorageNotOpened);
    EXPECT_EQ(card.commands.wrongPins, 1);

    // A stored one, too, however often the user connects.
    Bag stored = bagOf({{Param::Name, testbed::Office::withCertificate}, {Param::Pin, "87654321"}},
                       {{Param::StorePassword, 1}}),
        again = bagOf({{Param::Name, testbed::Office::withCertificate}});
    ASSERT_EQ(front.SendCommand(Command::ModifyProfile, stored), 0);
    EXPECT_EQ(front.SendCommand(Command::Connect, again), kvr::result::keyStorageNotOpened);
    EXPECT_EQ(front.SendCommand(Command::Connect, again), kvr::result::terminatedByUser);
    EXPECT_THAT(front.asked, testing::ElementsAre(testing::StartsWith("PIN of Rutoken")));
    EXPECT_EQ(card.commands.wrongPins, 2);
}

}  // namespace
