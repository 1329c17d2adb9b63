#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "core/settings/globalsettings.h"
#include "core/settings/older.h"
#include "core/settings/publicsettings.h"
#include "core/settings/tlsserverconfiginfo.h"
#include "core/settings/usersettings.h"

using nlohmann::json;

namespace {

/// What reading a text changes in a record.
template <typename Settings>
std::string changes(Settings settings, const char* text) {
    const json before = settings.toJson();
    std::string end;
    try {
        if (!settings.fromJson(json::parse(text))) end = " refused";
    } catch (const json::exception&) {
        end = " failed";
    }
    const json now = settings.toJson();
    json changed = json::object();
    for (const auto& [key, value] : now.items())
        if (value != before[key]) changed[key] = value;
    return changed.dump() + end;
}

TEST(SettingsRecords, StartWithTheDefaultsOfTheirModel) {
    const json general = json::parse(R"({
        "keys_warning_expiration_days": 14, "cert_warning_expiration_days": 14,
        "cert_ask_for_adding": true, "cert_check_against_crl": true,
        "crl_allowed_expiration_days": 0, "crl_auto_update": true, "crl_update_period": 12})");
    EXPECT_EQ(GeneralSettings().toJson(), general);
    EXPECT_EQ(changes(settings::General(), general.dump().c_str()),
              R"({"cert_ask_for_adding":true})");

    const json gui = json::parse(R"({
        "color_theme": 0, "auto_connect": false, "auto_disconnect": false,
        "minimize_on_start": true, "auto_start": false, "confirm_connection_reset": true,
        "use_magma": false, "use_grasshopper": false})");
    EXPECT_EQ(GuiSettings("ann").toJson(), gui);
    EXPECT_EQ(changes(settings::GUI("/home/ann"), gui.dump().c_str()), R"({"auto_start":false})");

    const json proxy = json::parse(R"({
        "enabled": false, "get_proxy_from_system": true, "address": "", "port": 0,
        "exceptions": "", "auth_type": "Automatic", "use_current_session_credentials": false,
        "auth_domain": "", "auth_login": "", "auth_password": ""})");
    EXPECT_EQ(ProxySettings().toJson(), proxy);
    EXPECT_EQ(changes(settings::Proxy(), proxy.dump().c_str()), "{}");

    EXPECT_EQ(GlobalSettings().toJson(), json::parse(R"({
        "default_certificate_subject": "", "default_certificate_serial": "",
        "use_nontransparent_proxy": false, "port": 15197, "self_test": true,
        "validate_certificate": true, "tunneled_applications": false, "notify_launch": true,
        "auto_update": true, "check_update_period": 1, "timeout_connection": 120,
        "max_attempt_count": 3, "protocol_version": "1_0_OR_1_2", "set_cipher_params": true,
        "use_magma": false, "use_grasshopper": false, "simple_mode": false})"));
}

TEST(SettingsRecords, FillNoMemory) {
    json resources = {{"resources", json::array()}, {"tunnels", json::array()}};
    json& list = resources["tunnels"];
    list.get_ref<json::array_t&>().resize(10'000, json::object());
    UserSettings settings("ann");
    EXPECT_TRUE(settings.fromJson(resources));
    list.push_back(json::object());
    EXPECT_THROW(settings.fromJson(resources), std::length_error);
    EXPECT_TRUE(settings.getData().tunnels.empty());
}

TEST(SettingsRecords, TakeWhatTheyFindUpToAWrongType) {
    const GuiSettings gui("ann");
    for (const char* nothing : {"[]", "42", "{}", R"({"color_theme":null,"auto_start":null})"})
        EXPECT_EQ(changes(gui, nothing), "{}") << nothing;
    EXPECT_EQ(changes(gui, R"({"color_theme":true})"), R"({"color_theme":1})");
    EXPECT_EQ(changes(gui, R"({"color_theme":2.9})"), R"({"color_theme":2})");
    EXPECT_EQ(changes(gui, R"({"color_theme":"1"})"), "{} failed");
    EXPECT_EQ(changes(gui, R"({"color_theme":1,"auto_connect":true,"auto_disconnect":"yes",
                               "minimize_on_start":false,"use_magma":true})"),
              R"({"auto_connect":true,"color_theme":1} failed)");
    EXPECT_EQ(changes(GeneralSettings(), R"({"cert_ask_for_adding":false,
                               "cert_check_against_crl":0,"crl_update_period":24})"),
              R"({"cert_ask_for_adding":false} failed)");
    EXPECT_EQ(changes(GlobalSettings(), R"({"port":"15197","use_nontransparent_proxy":true,
                               "default_certificate_serial":"1","self_test":false})"),
              R"({"default_certificate_serial":"1","use_nontransparent_proxy":true} failed)");
    EXPECT_EQ(changes(ProxySettings(), R"({"port":3128,"exceptions":["localhost"],
                               "auth_login":"ann"})"),
              R"({"port":3128} failed)");
}

TEST(SettingsRecords, ListsHoldWhatWasReadBeforeAFault) {
    PublicSettings servers;
    servers.setData({{{7, "old", ""}}});
    for (const char* missing : {"{}", "[]"})
        EXPECT_EQ(changes(servers, missing), R"({"servers":[]} failed)");
    EXPECT_EQ(changes(servers, R"({"servers":null})"), R"({"servers":[]})");
    EXPECT_EQ(changes(servers, R"({"servers":[{"name":"one"},{"tlsServerId":true}]})"),
              R"({"servers":[{"host":"","name":"one","tlsServerId":0}]} failed)");

    TlsServerConfigInfo info("ann");
    info.setData({{}});
    EXPECT_EQ(changes(info, "{}"), "{} refused");
    EXPECT_EQ(changes(info, R"({"configInfo":[{"tlsServerId":true}]})"),
              R"({"configInfo":[]} failed)");

    EXPECT_EQ(changes(UserSettings("ann"), R"({"resources":[{"name":"one"}]})"),
              R"({"resources":[{"description":"","host":"","hostForHandshake":"",)"
              R"("id":18446744073709551615,"isFavorite":false,"isStartPage":false,"localPort":0,)"
              R"("name":"one","remotePort":0,"tlsServerId":0,"type":1}]} failed)");
    EXPECT_EQ(changes(UserSettings("ann"), R"({"resources":[{"id":true}],"tunnels":[]})"),
              "{} failed");
}

TEST(SettingsRecords, AnEntryTakesNothingFromTheOneBefore) {
    EXPECT_EQ(changes(TlsServerConfigInfo("ann"), R"({"configInfo":[{"tlsServerId":1,
                      "configHash":"5d41","isConfigActual":false},{"tlsServerId":2}]})"),
              R"({"configInfo":[)"
              R"({"configHash":"5d41","isConfigActual":false,"tlsServerId":1,"updateCertName":""},)"
              R"({"configHash":"","isConfigActual":true,"tlsServerId":2,"updateCertName":""}]})");
}

TEST(SettingsRecords, TlsVersionsHaveNames) {
    GlobalSettingsData data;
    GlobalSettings settings;
    data.protocol_version = static_cast<TlsProtocolCode>(0x0100);
    settings.setData(data);
    EXPECT_EQ(settings.toJson()["protocol_version"], "Unknown TLS protocol code: 256");
    EXPECT_EQ(changes(settings, R"({"protocol_version":7})"), "{} failed");
    for (const char* text :
         {"{}", "[]", R"({"protocol_version":null})", R"({"protocol_version":"1_2 "})",
          R"({"protocol_version":"Unknown TLS protocol code: 256"})"})
        EXPECT_EQ(changes(settings, text), R"({"protocol_version":"1_0_OR_1_2"})") << text;
    EXPECT_EQ(GlobalSettings::strToTlsProtocolCode("1_0"), TlsProtocolCode{0x00C0});
    EXPECT_EQ(GlobalSettings::strToTlsProtocolCode("1_2"), TlsProtocolCode{0x0C00});
}

TEST(SettingsRecords, ASetFlagTakesItsCipherSuiteOutOfTheList) {
    const std::string kuznyechik = "GOST2012-KUZNYECHIK-OMAC:", magma = "GOST2012-MAGMA-OMAC:",
                      others =
                          "GOST2012-GOST8912-GOST8912:LEGACY-GOST2012-GOST8912-GOST8912:"
                          "GOST2001-GOST89-GOST89";
    const struct {
        bool set, magma, grasshopper;
        std::string list;
    } cases[] = {
        {true, false, false, kuznyechik + magma + others},
        {true, true, false, kuznyechik + others},
        {true, false, true, magma + others},
        {true, true, true, others},
        {false, true, true, kuznyechik + magma + others},
    };
    for (const auto& expected : cases) {
        GlobalSettingsData data;
        data.set_cipher_params = expected.set;
        data.use_magma = expected.magma;
        data.use_grasshopper = expected.grasshopper;
        EXPECT_EQ(GlobalSettings::getCipherList(data), expected.list);
    }
}

}  // namespace
