/*
 * Keeps the machine's proxy settings as JSON, builds the login texts for the proxy and reads the
 * proxy set up in the system. The password is in clear in the record and changes form at the file:
 * saving masks its bytes and encodes them as UTF-8, and loading undoes both steps in reverse
 * order.
 */
#include "core/settings/proxysettings.h"

#include <strings.h>

#include "common/keyfile.h"
#include "core/settings/fields.h"
#include "core/utf8.h"
#include "platform/proxy.h"

using Data = ProxySettingsData;

std::span<const settings::Field<Data>> Data::fields() {
    static constexpr settings::Coded<Data> password = {
        [](const Data& data) { return maskPassword(data.auth_password); },
        [](Data& data, const std::string* text) {
            // Without a text in the file, the password in the record stays.
            if (text) data.auth_password = unmaskPassword(*text);
        }};
    static constexpr settings::Field<Data> fields[] = {
        {"enabled", &Data::enabled},
        {"get_proxy_from_system", &Data::get_proxy_from_system, settings::Newer},
        {"address", &Data::address},
        {"port", &Data::port},
        {"exceptions", &Data::exceptions},
        {"auth_type", &Data::auth_type},
        {"use_current_session_credentials", &Data::use_current_session_credentials},
        {"auth_domain", &Data::auth_domain},
        {"auth_login", &Data::auth_login},
        {"auth_password", password},
    };
    return fields;
}

std::string Data::getFullLogin() const {
    // strcasecmp returns 0 for equal texts. Domain "CORP" and login "ann" give "CORP\ann" with
    // "NTLM", but "ann" with "basic" or "BASIC".
    const bool withDomain =
        !auth_login.empty() && !auth_domain.empty() && strcasecmp(auth_type.c_str(), "basic") != 0;
    return withDomain ? auth_domain + "\\" + auth_login : auth_login;
}

std::string Data::getCredentials() const {
    // A password without a login is dropped, and the result is then empty.
    const bool withPassword = !auth_login.empty() && !auth_password.empty();
    return withPassword ? getFullLogin() + ":" + auth_password : getFullLogin();
}

std::string Data::togglePasswordMask(std::string text) {
    const std::string_view mask = kvr::keyfile::text("proxy_mask", 64);
    // XOR with the same byte twice restores the original, so one function serves both ways. The
    // mask repeats when the text is longer. It must not be empty, as the remainder would divide by
    // zero, and a different mask would make stored passwords unreadable.
    for (std::size_t i = 0; i < text.size(); ++i) text[i] ^= mask[i % mask.size()];
    return text;
}

std::string Data::maskPassword(const std::string& password) {
    std::wstring characters;
    // The byte has to be unsigned: where char is signed, 0xE9 would widen to a negative value
    // instead of U+00E9.
    for (const unsigned char byte : togglePasswordMask(password)) characters += byte;
    return kvr::encodeUtf8(characters);
}

std::string Data::unmaskPassword(const std::string& text) {
    std::string masked;
    for (const wchar_t character : kvr::decodeUtf8(text).text)
        masked += static_cast<char>(character);
    // Each character has been cut back to its low byte, so U+00E9 is 0xE9 again and the mask can
    // be removed.
    return togglePasswordMask(std::move(masked));
}

std::string ProxySettings::getPath() const {
    return "/etc/kvr/settings-proxy-velt.json";
}

nlohmann::json ProxySettings::toJson() const {
    return settings::writeFields(data_);
}

bool ProxySettings::fromJson(const nlohmann::json& value) {
    settings::readFields(value, data_);
    return true;
}

std::string ProxySettings::togglePasswordMask(std::string text) {
    return Data::togglePasswordMask(std::move(text));
}

Data ProxySettings::fromSystem() {
    const platform::SystemProxies system = platform::systemProxy();
    Data data;
    // The HTTP proxy wins over the HTTPS one. With neither, the record keeps its defaults, which
    // have enabled off.
    if (const auto& proxy = system.http ? system.http : system.https) {
        data.enabled = true;
        data.address = proxy->host;
        data.port = static_cast<std::uint16_t>(proxy->port);
    }
    return data;
}
