// The HTTP proxy through which this machine reaches the outside.
#pragma once

#include <cstdint>
#include <span>

#include "common/api.h"
#include "core/settings/isettings.h"

struct KVR_API ProxySettingsData {
    bool enabled = false;
    bool get_proxy_from_system = true;  // in place of enabled, address and port
    std::string address;
    std::uint16_t port = 0;
    std::string exceptions;               // hosts reached without the proxy, separated by ";"
    std::string auth_type = "Automatic";  // or "Basic", "NTLM" and others, in any case
    bool use_current_session_credentials = false;
    std::string auth_domain;
    std::string auth_login;
    std::string auth_password;  // in clear here, masked in the file

    bool operator==(const ProxySettingsData&) const = default;

    /// The login as the proxy wants it, with the domain unless the authentication is Basic.
    std::string getFullLogin() const;
    /// "login:password", or the login alone.
    std::string getCredentials() const;

    /// Masks a clear text and unmasks a masked one, byte by byte.
    static std::string togglePasswordMask(std::string text);
    /// The masked form for JSON, whose texts are UTF-8: a character from U+0000 to U+00FF for each
    /// byte.
    static std::string maskPassword(const std::string& password);
    static std::string unmaskPassword(const std::string& text);

    static std::span<const settings::Field<ProxySettingsData>> fields();
};

class KVR_API ProxySettings : public ISettings<ProxySettingsData> {
public:
    std::string getPath() const override;
    nlohmann::json toJson() const override;
    bool fromJson(const nlohmann::json& value) override;

    std::string getFullLogin() const { return data_.getFullLogin(); }
    std::string getCredentials() const { return data_.getCredentials(); }
    static std::string togglePasswordMask(std::string text);

    /// The proxy that the system is set up to use, enabled if there is one.
    static ProxySettingsData fromSystem();
};
