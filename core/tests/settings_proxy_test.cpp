#include <gtest/gtest.h>

#include <cstdlib>
#include <nlohmann/json.hpp>

#include "core/settings/older.h"

namespace {

TEST(SettingsProxy, PasswordsAreMaskedInTheFile) {
    // The mask begins with "68d4". Masked bytes above 0x7F become one character each.
    EXPECT_EQ(ProxySettings::togglePasswordMask("abc"), "WZ\a");
    EXPECT_EQ(ProxySettingsData::maskPassword("6\xD0"), std::string("\0è", 3));

    for (const std::string& password :
         {std::string(), std::string("secret"), std::string("Пароль ёж"),
          std::string("68d43752e17dd0824b708c545e1d9c2ec9ac2bdc91a62691a40de4204e8e95d36?"),
          std::string("a\0b\xFF", 4)}) {
        ProxySettingsData data;
        data.auth_password = password;
        ProxySettings settings, other;
        settings.setData(data);
        const std::string text = settings.toJson().dump();
        EXPECT_TRUE(other.fromJson(nlohmann::json::parse(text)));
        EXPECT_EQ(other.getData(), data) << text;

        settings::Proxy older;
        EXPECT_TRUE(older.fromText(text));
        EXPECT_EQ(older.auth_password, password);
        EXPECT_TRUE(other.fromJson(older.toJson()));
        EXPECT_EQ(other.getData(), data) << text;
    }
}

TEST(SettingsProxy, LoginsCarryTheDomainUnlessBasic) {
    const struct {
        const char *type, *domain, *login, *password, *fullLogin, *credentials;
    } cases[] = {
        {"NTLM", "OFFICE", "ann", "pw", "OFFICE\\ann", "OFFICE\\ann:pw"},
        {"Automatic", "OFFICE", "ann", "", "OFFICE\\ann", "OFFICE\\ann"},
        {"BASIC", "OFFICE", "ann", "pw", "ann", "ann:pw"},
        {"NTLM", "", "ann", "pw", "ann", "ann:pw"},
        {"NTLM", "OFFICE", "", "pw", "", ""},
    };
    for (const auto& expected : cases) {
        ProxySettingsData data;
        data.auth_type = expected.type;
        data.auth_domain = expected.domain;
        data.auth_login = expected.login;
        data.auth_password = expected.password;
        ProxySettings settings;
        settings.setData(data);
        EXPECT_EQ(settings.getFullLogin(), expected.fullLogin);
        EXPECT_EQ(settings.getCredentials(), expected.credentials);
    }
}

class SystemProxy : public testing::Test {
protected:
    SystemProxy() { clear(); }
    ~SystemProxy() override { clear(); }

    static void clear() {
        for (const char* name : {"http_proxy", "HTTP_PROXY", "https_proxy", "HTTPS_PROXY"})
            unsetenv(name);
    }
};

TEST_F(SystemProxy, ForHttpComesFirst) {
    setenv("https_proxy", "http://secure.example:2", 1);
    ProxySettingsData expected;
    expected.enabled = true;
    expected.address = "secure.example";
    expected.port = 2;
    EXPECT_EQ(ProxySettings::fromSystem(), expected);
    setenv("http_proxy", "http://plain.example", 1);
    expected.address = "plain.example";
    expected.port = 0;
    EXPECT_EQ(ProxySettings::fromSystem(), expected);
    setenv("http_proxy", "", 1);
    setenv("https_proxy", "", 1);
    EXPECT_EQ(ProxySettings::fromSystem(), ProxySettingsData());
}

TEST_F(SystemProxy, OfTheOlderRecordHasALogin) {
    const auto read = [](const char* value) {
        setenv("https_proxy", value, 1);
        const settings::Proxy proxy = settings::Proxy::fromSystem("https");
        EXPECT_FALSE(proxy.enabled);
        return proxy.address + "|" + std::to_string(proxy.port) + "|" + proxy.auth_domain + "|" +
               proxy.auth_login + "|" + proxy.auth_password;
    };
    EXPECT_EQ(read("http://OFFICE\\ann:pw@proxy.example:3128"), "proxy.example|3128|OFFICE|ann|pw");
    EXPECT_EQ(read("proxy.example"), "proxy.example|0|||");
    EXPECT_THROW(read("proxy.example:31a"), std::runtime_error);
    EXPECT_THROW(read(""), std::runtime_error);
    EXPECT_THROW(settings::Proxy::fromSystem("http"), std::runtime_error);
}

}  // namespace
