// What only the service may change: settings of the machine, revocation lists, TLS gateways.
#include <fstream>

#include "core/messages/codes.h"
#include "core/settings/guisettings.h"
#include "core/tests/hub.h"

namespace {

using service::Client;
using service::Tell;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Heard = ServiceSocket::Heard;

// The tests put up the socket that their commands speak to: kvrcfgs.soc hears the settings and the
// revocation lists, kvrtlscmdm.soc the TLS gateways.
struct RequestsTest : HubTest {
    FrontEnd hub;
};

TEST_F(RequestsTest, ConfigurationGoesOutAsJson) {
    // What the bag doesn't mention comes from these files: the period of 3 and the count of 9 both
    // turn up again in the messages sent below.
    std::ofstream("/etc/kvr/settings-general.json") << R"({"crl_update_period":3})";
    std::ofstream("/etc/kvr/settings-tlsGlobal.json") << R"({"max_attempt_count":9})";
    ServiceSocket service("/tmp/kvrcfgs.soc");
    hub.initCmdIface();
    // The port of 70000 asked for below is out of range, so 4464 goes out, and UseProxy with the
    // value 5 simply means enabled.
    const std::string proxy =
        R"("address":"","auth_domain":"","auth_login":"","auth_password":"","auth_type":"Automatic",)"
        R"("enabled":true,"exceptions":"","get_proxy_from_system":true,"port":4464,)"
        R"("use_current_session_credentials":false)";
    // For AppendCdps, entries of other kinds between the addresses are skipped. ModifyCdps needs
    // pairs: a position with an address, or two texts in a row, so four texts make two pairs and
    // three are refused, while a second position without an address is dropped. The -1 for the key
    // warning goes out as 4294967295, its unsigned 32-bit form.
    const struct {
        int command;
        Bag bag;
        std::string data;  // empty: refused
        int type;          // or the result
    } cases[] = {
        {Command::UpdateCrls, {}, "null", 204},
        {Command::AppendCdps, {}, "[]", 206},
        {Command::AppendCdps,
         bagOf({{Param::CdpUrl, "http://a"}, {Param::Name, "x"}, {Param::CdpUrl, "http://ё"}}),
         R"(["http://a","http://ё"])", 206},
        {Command::RemoveCdps, bagOf({{Param::CdpUrl, "a"}}, {{Param::Position, 3}}), R"(["a",3])",
         207},
        {Command::RemoveCdps, {}, "", -22},
        {Command::ModifyCdps,
         bagOf({{Param::CdpUrl, "a"}}, {{Param::Position, 1}, {Param::Position, 2}}),
         R"([[1,"a"]])", 208},
        {Command::ModifyCdps, bagOf({{70, "a"}, {70, "b"}, {70, "c"}, {70, "d"}}),
         R"([["a","b"],["c","d"]])", 208},
        {Command::ModifyCdps, bagOf({{70, "a"}, {70, "b"}, {70, "c"}}), "", -22},
        {Command::ModifyCdps, bagOf({{Param::CdpUrl, "a"}}, {{Param::Result, 1}}), "", -22},
        {Command::SetProxy, bagOf({}, {{Param::UseProxy, 5}, {Param::ProxyPort, 70000}}),
         "{" + proxy + "}", 209},
        {Command::ResetProxyPassword, {}, "null", 210},
        {Command::SetGeneralSettings, bagOf({}, {{Param::KeyWarningDays, -1}}),
         R"({"cert_ask_for_adding":false,"cert_check_against_crl":true,)"
         R"("cert_warning_expiration_days":14,"crl_allowed_expiration_days":0,)"
         R"("crl_auto_update":true,"crl_update_period":3,)"
         R"("keys_warning_expiration_days":4294967295})",
         211},
    };
    // The rows are constant but a command may change its bag, so each gets a copy.
    for (Bag bag; const auto& [command, given, data, type] : cases) {
        bag = given;
        EXPECT_EQ(hub.SendCommand(command, bag), data.empty() ? type : 0);
        // This hands over what has come since the last call, so each command is judged by its own
        // message alone.
        const auto heard = service.heard();
        if (data.empty())
            EXPECT_THAT(heard, IsEmpty());
        else
            EXPECT_THAT(heard, ElementsAre(Heard(type, "{\"data\":" + data +
                                                           ",\"type\":" + std::to_string(type) +
                                                           ",\"user\":\"ivan\"}")));
    }

    // The serial comes from the bag and the attempt count from the file, so the message is the
    // stored settings with the changes laid over them.
    Bag tls = bagOf({{Param::TlsCertSerial, "07"}}, {{Param::TlsProtocol, 0xC00}});
    EXPECT_EQ(hub.SendCommand(Command::SetTlsSettings, tls), 0);
    EXPECT_THAT(service.heard().at(0).second,
                testing::AllOf(HasSubstr(R"("default_certificate_serial":"07")"),
                               HasSubstr(R"("max_attempt_count":9)"),
                               HasSubstr(R"("protocol_version":"1_2")")));

    // Nobody replaces a file that cannot be read.
    std::ofstream("/etc/kvr/settings-tlsGlobal.json") << "{";
    std::ofstream("/etc/kvr/settings-general.json") << "{";
    EXPECT_EQ(hub.SendCommand(Command::SetTlsSettings, tls), kvr::result::configurationNotRead);
    EXPECT_EQ(hub.SendCommand(Command::SetGeneralSettings, tls), kvr::result::configurationNotRead);
    EXPECT_THAT(service.heard(), IsEmpty());
}

TEST_F(RequestsTest, RevocationListsCanBeAwaited) {
    // The handler captures this by reference, so assigning it between the commands changes how the
    // next update ends.
    Tell end = Tell::CrlsUpdated;
    ServiceSocket service("/tmp/kvrcfgs.soc", [&](Client& client, const Heard&) {
        // The request itself is answered with 0 both times. An error can therefore reach the
        // caller only if the command goes on waiting for the message that follows.
        ServiceSocket::finish(client, 0);
        client.tell(end, "reason");
    });
    hub.initCmdIface();
    // The value is 0 and the command waits all the same: it is the presence of the parameter that
    // counts.
    Bag wait = bagOf({}, {{Param::AwaitCrls, 0}});
    EXPECT_EQ(hub.SendCommand(Command::UpdateCrls, wait), 0);
    end = Tell::CrlsNotUpdated;
    EXPECT_EQ(hub.SendCommand(Command::UpdateCrls, wait), kvr::result::unknownError);
}

TEST_F(RequestsTest, TlsGatewaysAreToldWithoutWaiting) {
    // The handler gives no answer at all, so a command that waited for one could not return 0
    // here.
    ServiceSocket service("/tmp/kvrtlscmdm.soc", [](Client&, const Heard&) {});
    hub.initCmdIface();
    Bag fresh = bagOf({{Param::TlsServerName, "ё"}, {Param::TlsServerHost, "tls.test"}});
    Bag known = bagOf({{Param::TlsServerId, "42"}});
    // The id has to come as text. The number 42 is refused, although the text "42" goes out as a
    // number in the JSON.
    Bag unreadable = bagOf({}, {{Param::TlsServerId, 42}}), none;
    EXPECT_EQ(hub.SendCommand(Command::SaveTlsServer, fresh), 0);
    EXPECT_EQ(hub.SendCommand(Command::SaveTlsServer, known), 0);
    EXPECT_EQ(hub.SendCommand(Command::DeleteTlsServer, known), 0);
    EXPECT_EQ(hub.SendCommand(Command::SaveTlsServer, unreadable), kvr::result::invalidParameters);
    EXPECT_EQ(hub.SendCommand(Command::DeleteTlsServer, none), kvr::result::invalidParameters);
    // The commands return before the service has read anything, so one look might come too early.
    // The messages are gathered until the third is there.
    std::vector<Heard> heard;
    while (heard.size() < 3) std::ranges::move(service.heard(), std::back_inserter(heard));
    EXPECT_THAT(heard, ElementsAre(Heard(117, R"({"host":"tls.test","name":"ё"})"),
                                   Heard(117, R"({"host":"","name":"","serverId":42})"),
                                   Heard(118, R"({"serverId":42})")));
}

TEST_F(RequestsTest, WithoutTheServiceTheyFailAtOnce) {
    // AwaitCrls is set on purpose: if the request cannot even be sent, the command must not start
    // waiting for news of the lists.
    Bag bag = bagOf({{Param::CdpUrl, "a"}, {Param::TlsServerId, "1"}}, {{Param::AwaitCrls, 1}});
    // The first round has no command interface yet; the second has one, but nobody listens at the
    // other end. Both have to give the same error.
    for (const bool hasWay : {false, true}) {
        if (hasWay) hub.initCmdIface();
        for (const int command : {Command::Disconnect, Command::Statistics, Command::UpdateCrls,
                                  Command::AppendCdps, Command::ResetProxyPassword})
            EXPECT_EQ(hub.SendCommand(command, bag), kvr::result::serviceUnavailable) << command;
        EXPECT_LT(hub.SendCommand(Command::SaveTlsServer, bag), 0);
        EXPECT_EQ(hub.AppendLog(6, "text"), kvr::result::serviceUnavailable);
    }
}

TEST_F(RequestsTest, PreferencesStayWithTheUser) {
    // The two bags touch different settings, so finding both values afterwards shows that the
    // second command kept what the first had stored.
    Bag theme = bagOf({}, {{Param::ColorTheme, 1}, {92, 1}}),
        start = bagOf({}, {{Param::AutoStart, 2}});
    EXPECT_EQ(hub.SendCommand(Command::SetGuiSettings, theme), 0);
    EXPECT_EQ(hub.SendCommand(Command::SetGuiSettings, start), 0);
    GuiSettings settings("ivan");
    ASSERT_TRUE(settings.loadConfig());
    EXPECT_EQ(settings.getData().color_theme, 1);
    EXPECT_TRUE(settings.getData().auto_start);

    // Both commands change one file, each a different setting in it. If they read it at the same
    // time and wrote in turn, one change would be lost. The values alternate from round to round,
    // so a lost change shows as the value of the round before.
    for (int i = 0; i < 50; ++i) {  // one may still be on its way to the disk
        Bag first = bagOf({}, {{Param::ColorTheme, i % 2}}),
            second = bagOf({}, {{Param::AutoStart, i % 2}});
        std::thread other([&] { hub.SendCommand(Command::SetGuiSettings, first); });
        hub.SendCommand(Command::SetGuiSettings, second);
        // The thread uses a bag that lives in this round only, and its change has to be finished
        // before the file is loaded.
        other.join();
        ASSERT_TRUE(settings.loadConfig());
        EXPECT_EQ(settings.getData().color_theme, i % 2);
        EXPECT_EQ(settings.getData().auto_start, i % 2);
    }
    // A file that is no longer valid JSON is refused rather than replaced, so the user's settings
    // are not overwritten with defaults.
    std::ofstream(settings.getPath()) << "[";
    EXPECT_EQ(hub.SendCommand(Command::SetGuiSettings, theme), kvr::result::configurationNotRead);
}

TEST_F(RequestsTest, UnknownCommandsAreRefused) {
    Bag bag;
    for (const int command : {-1, 0, 3, 11, 14, 37, 39})
        EXPECT_EQ(hub.SendCommand(command, bag), kvr::result::invalidParameters);
}

}  // namespace
