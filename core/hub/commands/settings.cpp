// Settings of the machine, which the service writes, and what the user prefers in the graphical
// client.
//
// What the bag does not bring stays as it is in the file. A file that cannot be read is not
// replaced.
#include <mutex>

#include "core/hub/cfgcommand.h"
#include "core/hub/hui.h"
#include "core/messages/codes.h"
#include "core/settings/generalsettings.h"
#include "core/settings/globalsettings.h"
#include "core/settings/guisettings.h"
#include "core/settings/proxysettings.h"

namespace UserInterface {

// What the bag lacks goes back to its default: a bag with nothing but UseProxy also sends a
// default port, address and login, and so drops the ones set earlier. Callers therefore have to
// bring the complete settings.
int HUI::SetProxyHandler(ParameterBag& bag) {
    ProxySettingsData data;  // unlike the others, these start anew
    // Here as in the other handlers the loop goes through all entries without stopping at a match,
    // so of two with the same id the later one counts. Ids that no line names are ignored.
    for (const auto& [id, value] : bag.numbers) {
        if (id == Param::UseProxy) data.enabled = value;
        if (id == Param::UseSystemProxy) data.get_proxy_from_system = value;
        if (id == Param::ProxyPort) data.port = static_cast<std::uint16_t>(value);
        if (id == Param::UseSessionCredentials) data.use_current_session_credentials = value;
    }
    for (const auto& [id, value] : bag.strings) {
        if (id == Param::ProxyAddress) data.address = value;
        if (id == Param::ProxyExceptions) data.exceptions = value;
        if (id == Param::ProxyAuthType) data.auth_type = value;
        if (id == Param::ProxyDomain) data.auth_domain = value;
        if (id == Param::ProxyLogin) data.auth_login = value;
        if (id == Param::ProxyPassword) data.auth_password = value;
    }
    // Serves only to turn the data into JSON. Nothing is written here: configure passes the
    // message on, and its answer is the command's result.
    ProxySettings settings;
    settings.setData(data);
    return configure({MessageType::SetProxy, username, settings.toJson()});
}

int HUI::ResetProxyPasswordHandler(ParameterBag&) {
    // There are no settings to send, so the body is null; the type of the message says it all.
    return configure({MessageType::ResetProxyPassword, username, nullptr});
}

int HUI::SetGeneralSettingsHandler(ParameterBag& bag) {
    GeneralSettings settings;
    GeneralSettingsData data;
    data.cert_ask_for_adding = false;  // while there is no file
    // Has to come before getData. The numbers of the bag are laid over what that answers, so
    // AskForAddingCert in the bag wins over the default set here.
    settings.setData(data);
    if (settings.isDamaged()) return kvr::result::configurationNotRead;
    data = settings.getData();
    for (const auto& [id, value] : bag.numbers) {
        if (id == Param::KeyWarningDays) data.keys_warning_expiration_days = value;
        if (id == Param::CertWarningDays) data.cert_warning_expiration_days = value;
        if (id == Param::AskForAddingCert) data.cert_ask_for_adding = value;
        if (id == Param::CheckAgainstCrl) data.cert_check_against_crl = value;
        if (id == Param::CrlAllowedDays) data.crl_allowed_expiration_days = value;
        if (id == Param::CrlAutoUpdate) data.crl_auto_update = value;
        if (id == Param::CrlUpdateHours) data.crl_update_period = value;
    }
    settings.setData(data);
    // The message carries the whole set of settings, not just the changes, which is why the data
    // had to start from the present ones.
    return configure({MessageType::SetGeneralSettings, username, settings.toJson()});
}

// Works like the general settings, but gives no default of its own before it reads.
int HUI::SetTlsSettingsHandler(ParameterBag& bag) {
    GlobalSettings settings;
    if (settings.isDamaged()) return kvr::result::configurationNotRead;
    GlobalSettingsData data = settings.getData();
    for (const auto& [id, value] : bag.numbers) {
        // Worked out for every number, but used only for the port, the update period, the timeout
        // and the protocol. It keeps the low 16 bits: 443 stays 443, while 70000 would become
        // 4464. The other lines take the full value.
        const auto shortValue = static_cast<std::uint16_t>(value);
        if (id == Param::TlsUseProxy) data.use_nontransparent_proxy = value;
        if (id == Param::TlsPort) data.port = shortValue;
        if (id == Param::TlsSelfTest) data.self_test = value;
        if (id == Param::TlsTunneledApplications) data.tunneled_applications = value;
        if (id == Param::TlsNotifyLaunch) data.notify_launch = value;
        if (id == Param::TlsValidateCert) data.validate_certificate = value;
        if (id == Param::TlsAutoUpdate) data.auto_update = value;
        if (id == Param::TlsUpdateHours) data.check_update_period = shortValue;
        if (id == Param::TlsTimeout) data.timeout_connection = shortValue;
        if (id == Param::TlsMaxAttempts) data.max_attempt_count = value;
        // The number is taken as the protocol's code itself; there is no table in between.
        if (id == Param::TlsProtocol) data.protocol_version = TlsProtocolCode(shortValue);
        if (id == Param::TlsSetCiphers) data.set_cipher_params = value;
        if (id == Param::TlsUseMagma) data.use_magma = value;
        if (id == Param::TlsUseGrasshopper) data.use_grasshopper = value;
        if (id == Param::TlsSimpleMode) data.simple_mode = value;
    }
    for (const auto& [id, value] : bag.strings) {
        if (id == Param::TlsCertSubject) data.default_certificate_subject = value;
        if (id == Param::TlsCertSerial) data.default_certificate_serial = value;
    }
    settings.setData(data);
    return configure({MessageType::SetTlsSettings, username, settings.toJson()});
}

// Unlike the other handlers, this one writes the file itself, in the settings of the user it runs
// for, and sends no message through configure.
int HUI::SetGuiSettingsHandler(ParameterBag& bag) {
    // Static, so one mutex serves all HUI objects of the process. It has to be held from reading
    // to saving: if two commands read the same state, one changing ColorTheme and the other
    // AutoStart, the later save would undo the earlier change.
    static std::mutex turn;  // as this command takes no lock
    const std::lock_guard lock(turn);
    GuiSettings settings(username);
    if (settings.isDamaged()) return kvr::result::configurationNotRead;
    GuiSettingsData data = settings.getData();
    for (const auto& [id, value] : bag.numbers) {
        if (id == Param::ColorTheme) data.color_theme = value;
        if (id == Param::AutoConnect) data.auto_connect = value;
        if (id == Param::AutoDisconnect) data.auto_disconnect = value;
        if (id == Param::MinimizeOnStart) data.minimize_on_start = value;
        if (id == Param::AutoStart) data.auto_start = value;
        if (id == Param::ConfirmReset) data.confirm_connection_reset = value;
        if (id == Param::GuiUseMagma) data.use_magma = value;
        if (id == Param::GuiUseGrasshopper) data.use_grasshopper = value;
    }
    settings.setData(data);
    // Still under the lock, which is released on return. A failed save is told only as
    // unknownError, without a reason.
    return settings.saveConfig() ? 0 : kvr::result::unknownError;
}

}  // namespace UserInterface
