#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "common/tests/fulldisk.h"
#include "common/tests/ownroot.h"
#include "core/log/log.h"
#include "core/settings/generalsettings.h"
#include "core/settings/globalsettings.h"
#include "core/settings/guisettings.h"
#include "core/settings/proxysettings.h"
#include "core/settings/publicsettings.h"
#include "core/settings/tlsserverconfiginfo.h"
#include "core/settings/usersettings.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

template <typename Settings>
std::unique_ptr<SettingsFile> systemWide() {
    return std::make_unique<Settings>();
}

template <typename Settings>
std::unique_ptr<SettingsFile> ofAnn() {
    return std::make_unique<Settings>("ann");
}

/// Each settings file, with no value at its default.
const struct {
    std::unique_ptr<SettingsFile> (*make)();
    const char *path, *text;
} files[] = {
    {systemWide<GeneralSettings>, "/etc/kvr/settings-general.json", R"({
    "cert_ask_for_adding": false,
    "cert_check_against_crl": false,
    "cert_warning_expiration_days": 2,
    "crl_allowed_expiration_days": 3,
    "crl_auto_update": false,
    "crl_update_period": 4,
    "keys_warning_expiration_days": 4294967295
})"},
    {systemWide<GlobalSettings>, "/etc/kvr/settings-tlsGlobal.json", R"({
    "auto_update": false,
    "check_update_period": 2,
    "default_certificate_serial": "00a1",
    "default_certificate_subject": "CN=Анна",
    "max_attempt_count": 4294967295,
    "notify_launch": false,
    "port": 65535,
    "protocol_version": "1_2",
    "self_test": false,
    "set_cipher_params": false,
    "simple_mode": true,
    "timeout_connection": 3,
    "tunneled_applications": true,
    "use_grasshopper": true,
    "use_magma": true,
    "use_nontransparent_proxy": true,
    "validate_certificate": false
})"},
    {systemWide<ProxySettings>, "/etc/kvr/settings-proxy-velt.json", R"({
    "address": "proxy.example",
    "auth_domain": "OFFICE",
    "auth_login": "ann",
    "auth_password": "E]\u0007FVC",
    "auth_type": "NTLM",
    "enabled": true,
    "exceptions": "localhost;10.0.0.1",
    "get_proxy_from_system": false,
    "port": 3128,
    "use_current_session_credentials": true
})"},
    {systemWide<PublicSettings>, "/etc/kvr/tls-servers.json", R"({
    "servers": [
        {
            "host": "one.example",
            "name": "One",
            "tlsServerId": 18446744073709551615
        },
        {
            "host": "two.example",
            "name": "Two",
            "tlsServerId": 2
        }
    ]
})"},
    {ofAnn<GuiSettings>, "/home/ann/.kvr/settings.conf", R"({
    "auto_connect": true,
    "auto_disconnect": true,
    "auto_start": true,
    "color_theme": 1,
    "confirm_connection_reset": false,
    "minimize_on_start": false,
    "use_grasshopper": true,
    "use_magma": true
})"},
    {ofAnn<TlsServerConfigInfo>, "/home/ann/.kvr/tls-server-config-info.json", R"({
    "configInfo": [
        {
            "configHash": "5d41",
            "isConfigActual": false,
            "tlsServerId": 1,
            "updateCertName": "updates"
        }
    ]
})"},
    {ofAnn<UserSettings>, "/home/ann/.kvr/protected-resources.json", R"({
    "resources": [
        {
            "description": "news",
            "host": "portal.example",
            "hostForHandshake": "gate.example",
            "id": 1,
            "isFavorite": true,
            "isStartPage": true,
            "localPort": 1443,
            "name": "Portal",
            "remotePort": 443,
            "tlsServerId": 2,
            "type": -5
        }
    ],
    "tunnels": []
})"},
};

struct Lines final : kvr::log::Target {
    std::string id() const override { return "lines"; }
    void write(int, const std::string& text, const std::string&) override { lines.push_back(text); }
    std::vector<std::string> lines;
};

class SettingsFiles : public OwnRoot {
protected:
    void SetUp() override {
        ProxySettings::togglePasswordMask("x");  // while the key file can be reached
        OwnRoot::SetUp();
        if (IsSkipped()) return;
        write("/etc/passwd", "ann:x:1001:1002::/home/ann:/bin/sh\n");
        std::filesystem::create_directories("/home/ann");
        std::filesystem::create_directories("/etc/kvr");
        kvr::log::options().threshold = 7;
        kvr::log::add_target(log);
    }
    void TearDown() override {
        kvr::log::drop_targets();
        OwnRoot::TearDown();
    }

    std::vector<std::string> lines() const { return std::exchange(log->lines, {}); }

    const std::shared_ptr<Lines> log = std::make_shared<Lines>();
};

TEST_F(SettingsFiles, AreWrittenAsTheyWereRead) {
    for (const auto& [make, path, text] : files) {
        EXPECT_EQ(make()->load(), LoadResult::Missing) << path;
        write(path, "");  // made, but never saved to
        EXPECT_EQ(make()->load(), LoadResult::Missing) << path;
        write(path, text);
        const auto settings = make();
        EXPECT_EQ(settings->load(), LoadResult::Loaded) << path;
        std::filesystem::remove(path);
        EXPECT_TRUE(settings->saveConfig()) << path;
        EXPECT_EQ(read(path), text);

        const bool ofAnn = std::string(path).starts_with("/home");
        EXPECT_EQ(status(path).st_mode, S_IFREG | 0644u) << path;
        EXPECT_EQ(status(path).st_uid, ofAnn ? 1001u : 0u) << path;
        EXPECT_EQ(status(path).st_gid, ofAnn ? 1002u : 0u) << path;
    }
}

TEST_F(SettingsFiles, CutOffAnywhereAreDamaged) {
    for (const auto& [make, path, text] : files) {
        const std::string_view whole = text;
        for (std::size_t size = 1; size < whole.size(); ++size) {
            write(path, whole.substr(0, size));
            ASSERT_EQ(make()->load(), LoadResult::Damaged) << path << " after " << size;
        }
    }
}

TEST_F(SettingsFiles, PassOverNumbersThatDoNotFit) {
    ProxySettings proxy;
    for (const std::string port : {"65537", "-1", "1e300"}) {
        write(proxy.getPath(), R"({"port": )" + port + R"(, "auth_login": "ann"})");
        EXPECT_EQ(proxy.load(), LoadResult::Loaded);
        EXPECT_EQ(proxy.getData().port, 0) << port;
        EXPECT_EQ(proxy.getData().auth_login, "ann");
    }
}

TEST_F(SettingsFiles, KeepTheirContentWhenTheDiskIsFull) {
    for (const auto& [make, path, text] : files) {
        write(path, text);
        const auto settings = make();
        {
            const FullDisk disk(16);
            EXPECT_FALSE(settings->saveConfig()) << path;
        }
        EXPECT_EQ(read(path), text);
    }
}

TEST_F(SettingsFiles, AreNeverTooLongToBeReadAgain) {
    UserSettings settings("ann");
    Resource resource;
    resource.description.assign(8 << 20, 'x');
    settings.setData({{resource}, {}});
    EXPECT_FALSE(settings.saveConfig());
    EXPECT_EQ(settings.load(), LoadResult::Missing);
    write(settings.getPath(), settings.toJson().dump());
    EXPECT_EQ(settings.load(), LoadResult::Damaged);
}

TEST_F(SettingsFiles, TellTheLogWhatWentWrong) {
    ProxySettings proxy;
    const std::string path = proxy.getPath();
    EXPECT_FALSE(proxy.loadConfig());
    EXPECT_TRUE(proxy.saveConfig());
    write(path, R"({"auth_password": "first half of a passw)");
    EXPECT_FALSE(proxy.loadConfig());
    EXPECT_THAT(
        lines(),
        ElementsAre("Cannot open file \"" + path + "\" for reading",
                    "Saved settings to file \"" + path + "\"",
                    AllOf(StartsWith("Failed to load settings from file \"" + path + "\": "),
                          HasSubstr("parse error"), Not(HasSubstr("passw")))));

    GlobalSettings global;
    ASSERT_TRUE(global.saveConfig());
    const std::string before = read(global.getPath());
    GlobalSettingsData data;
    data.default_certificate_subject = "\xff";
    global.setData(data);
    lines();
    EXPECT_FALSE(global.saveConfig());
    EXPECT_EQ(read(global.getPath()), before);
    EXPECT_THAT(lines(), ElementsAre(StartsWith("Failed to serialize settings to file \"" +
                                                global.getPath() + "\": ")));

    TlsServerConfigInfo info("ann");
    write(info.getPath(), "{}");
    EXPECT_EQ(info.load(), LoadResult::Damaged);
    EXPECT_THAT(lines(), ElementsAre("Cannot parse settings from file \"" + info.getPath() + "\""));
}

TEST_F(SettingsFiles, OfAUserLeadRootNowhereElse) {
    write("/root/secret", "{}");
    GuiSettings settings("ann");
    std::filesystem::create_symlink("/root/secret", settings.getPath());
    ASSERT_EQ(lchown(settings.getPath().c_str(), 1001, 1002), 0);
    EXPECT_EQ(settings.load(), LoadResult::Damaged);
    EXPECT_FALSE(settings.saveConfig());
    EXPECT_EQ(read("/root/secret"), "{}");
    EXPECT_EQ(status("/root/secret").st_uid, 0u);
}

TEST_F(SettingsFiles, OfAnUnknownUserAreNowhere) {
    const auto entries = [] { return std::distance(std::filesystem::directory_iterator("/"), {}); };
    const auto before = entries();
    GuiSettings settings("nobody");
    EXPECT_EQ(settings.load(), LoadResult::Missing);
    EXPECT_FALSE(settings.saveConfig());
    EXPECT_THAT(lines(), ElementsAre("Cannot open file \"\" for reading",
                                     "Cannot open file \"\" for writing"));
    EXPECT_EQ(entries(), before);

    struct Elsewhere : GuiSettings {
        Elsewhere() : GuiSettings("nobody") {}
        std::string getPath() const override { return "/etc/kvr/gui"; }
    };
    EXPECT_TRUE(Elsewhere().saveConfig());
    EXPECT_THAT(lines(), ElementsAre("Cannot change ownership of file \"/etc/kvr/gui\"",
                                     "Saved settings to file \"/etc/kvr/gui\""));
}

}  // namespace
