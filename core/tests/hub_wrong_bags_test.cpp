// Every command against a bag that it cannot use.
#include <map>
#include <optional>

#include "core/messages/codes.h"
#include "core/tests/hub.h"

namespace {

using testing::IsEmpty;

// All three sockets are listening, so a refusal here comes from the check of the bag and not from
// a service that is absent.
struct WrongBagsTest : HubTest {
    FrontEnd hub;
    // These are optional because they can be made only after the base class has prepared the test,
    // and not at all if it was skipped.
    std::optional<ServiceSocket> configuration, connections, tlsGateways;

    void SetUp() override {
        HubTest::SetUp();
        // A skip inside the base's SetUp() leaves only that function, so it has to be noticed here
        // before anything is set up on top.
        if (IsSkipped()) return;
        // This profile exists but is not made the default, so a command without a name has nothing
        // to fall back on.
        addProfile("office");
        configuration.emplace("/tmp/kvrcfgs.soc");
        connections.emplace("/tmp/kvrcmdm.soc");
        tlsGateways.emplace("/tmp/kvrtlscmdm.soc");  // hears later: commands don't wait for it
        hub.initCmdIface();
    }

    /// A refused command asks neither the service nor the user.
    void expect(int result, int command, Bag bag) {
        EXPECT_EQ(hub.SendCommand(command, bag), result);
        // Both sockets are emptied after accepted commands as well, or their messages would be
        // held against the next refused one.
        const auto told = {configuration->heard(), connections->heard()};
        if (result != 0) {
            EXPECT_THAT(told, testing::Each(IsEmpty()));
        }
        // Taking the questions out leaves the list empty for the next command. The check holds for
        // accepted commands too: with these bags none may turn to the user.
        EXPECT_THAT(std::exchange(hub.asked, {}), IsEmpty());
    }
};

TEST_F(WrongBagsTest, EmptyOnesAreRefusedByWhatNeedsMore) {
    // Only results other than invalidParameters are listed. A command that is missing here is
    // expected to refuse an empty bag in the same way as a number that is no command.
    const std::map<int, int> results{
        {Command::Connect, kvr::result::profileNotFound},  // there is no default profile
        {Command::AddConnection, kvr::result::noSuchProfile},
        {Command::ModifyConnection, kvr::result::noSuchProfile},
        {Command::ChangeKeyPassword, kvr::result::invalidKeyInfo},
        {Command::ImportKey, kvr::result::keyStorageNotOpened},
        {Command::DeletePasswords, kvr::result::profileNotFound},
        // These need nothing.
        {Command::Disconnect, 0},
        {Command::Statistics, 0},
        {Command::PrintEvents, 0},
        {Command::SetParameters, 0},
        {Command::ResetParameters, 0},
        {Command::UpdateCrls, 0},
        {Command::AppendCdps, 0},
        {Command::SetProxy, 0},
        {Command::ResetProxyPassword, 0},
        {Command::SetGeneralSettings, 0},
        {Command::SetGuiSettings, 0},
        {Command::SetTlsSettings, 0},
        {Command::SaveTlsServer, 0},
        {Command::DeleteAllPasswords, 0},
    };
    // The commands run one after another on the same files, so each one meets what the accepted
    // ones before it have left.
    for (int command = 0; command < 100; ++command) {  // the numbers of no command, too
        // The expectations stand in expect(), so a failure there would not tell which command it
        // was without this.
        SCOPED_TRACE(command);
        const auto known = results.find(command);
        expect(known == results.end() ? kvr::result::invalidParameters : known->second, command,
               {});
    }
}

TEST_F(WrongBagsTest, EachIsRefusedWithItsOwnError) {
    const struct {
        int result, command;
        Bag bag;
    } rows[] = {
        {kvr::result::profileNotFound, Command::Connect, bagOf({{Param::Name, "nowhere"}})},
        {kvr::result::passwordTooLong, Command::Connect,
         bagOf({{Param::Password, std::string(66, 'x')}})},
        {kvr::result::profileNotFound, Command::Disconnect, bagOf({{Param::Name, "nowhere"}})},
        {-22, Command::PrintEvents, bagOf({{Param::LogCategory, "LOUD"}})},
        {-22, Command::PrintEvents, bagOf({{Param::LogStart, "yesterday"}})},
        {-17, Command::AddProfile, bagOf({{Param::Name, "office"}})},
        {-22, Command::AddProfile, bagOf({{Param::Name, "a"}, {Param::LocalAddress, "1.2.3.256"}})},
        {kvr::result::noSuchProfile, Command::ModifyProfile, bagOf({{Param::Name, "nowhere"}})},
        {kvr::result::noSuchProfile, Command::DeleteProfile, bagOf({{Param::Name, "nowhere"}})},
        {-2, Command::ImportProfile, bagOf({{Param::ProfileFile, "/nowhere"}})},
        {kvr::result::profileNotImported, Command::ImportProfile,
         bagOf({{Param::ProfileFile, "/tmp"}})},
        {-22, Command::AddConnection, bagOf({{Param::Profile, "office"}})},
        {-22, Command::ModifyConnection, bagOf({{Param::Profile, "office"}})},
        {kvr::result::noSuchProfile, Command::DeleteConnection,
         bagOf({{Param::Profile, "nowhere"}, {Param::Name, "a"}})},
        {kvr::result::noSuchProfile, Command::SetParameters, bagOf({{Param::Name, "nowhere"}})},
        {-22, Command::AddCertificate, bagOf({{Param::CertKind, "mine"}, {Param::CertPath, "/a"}})},
        {-22, Command::DeleteCertificates, bagOf({{Param::CertKind, "user"}})},
        {-22, Command::AddTrustedServer, bagOf({{Param::Name, "gateway"}})},
        {kvr::result::entryNotFound, Command::DeleteTrustedServer,
         bagOf({{Param::Name, "gateway"}})},
        {-22, Command::ModifyCdps, bagOf({{Param::CdpUrl, "http://ca/old"}})},
        {kvr::result::profileNotFound, Command::ChangeKeyPassword,
         bagOf({{Param::Name, "nowhere"}})},
        {kvr::result::unknownGatewayVersion, Command::ImportKey,
         bagOf({}, {{Param::RasVersion, 7}})},
        {kvr::result::unknownGatewayVersion, Command::AddKeyPair,
         bagOf({}, {{Param::RasVersion, 7}})},
        {-22, Command::AddKeyPair, bagOf({{Param::CertPath, "/a"}})},
        {kvr::result::unknownGatewayVersion, Command::BindCertificate,
         bagOf({}, {{Param::RasVersion, 7}})},
        {-22, Command::BindCertificate, bagOf({{Param::CertPath, "/a"}})},
        {kvr::result::profileNotFound, Command::DeletePasswords, bagOf({{Param::Name, "nowhere"}})},
        {-22, Command::SaveTlsServer, bagOf({{Param::TlsServerId, "seven"}})},
        {-22, Command::DeleteTlsServer, bagOf({{Param::TlsServerId, "seven"}})},
    };
    for (const auto& [result, command, bag] : rows) {
        SCOPED_TRACE(command);
        // The bag is copied on the way in, so the command can change it although the row is
        // constant.
        expect(result, command, bag);
    }
}

}  // namespace
