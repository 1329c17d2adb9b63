#include "gui/app/machinesettings.h"

#include "core/settings/generalsettings.h"
#include "core/settings/globalsettings.h"
#include "core/settings/proxysettings.h"
#include "gui/app/executor.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

int saveGeneralSettings(const GeneralSettingsData& settings) {
    const auto number = [](std::uint32_t value) { return static_cast<std::int32_t>(value); };
    UserInterface::ParameterBag bag;
    bag.setParam(Param::KeyWarningDays, number(settings.keys_warning_expiration_days));
    bag.setParam(Param::CertWarningDays, number(settings.cert_warning_expiration_days));
    bag.setParam(Param::AskForAddingCert, settings.cert_ask_for_adding);
    bag.setParam(Param::CheckAgainstCrl, settings.cert_check_against_crl);
    bag.setParam(Param::CrlAllowedDays, number(settings.crl_allowed_expiration_days));
    bag.setParam(Param::CrlAutoUpdate, settings.crl_auto_update);
    bag.setParam(Param::CrlUpdateHours, number(settings.crl_update_period));
    return Executor::instance()->run(Command::SetGeneralSettings, bag);
}

int saveProxySettings(const ProxySettingsData& settings) {
    UserInterface::ParameterBag bag;
    bag.setParam(Param::UseSystemProxy, settings.get_proxy_from_system);
    bag.setParam(Param::UseProxy, settings.enabled);
    bag.setParam(Param::UseSessionCredentials, settings.use_current_session_credentials);
    bag.setParam(Param::ProxyPort, settings.port);
    bag.setParam(Param::ProxyExceptions, settings.exceptions);
    bag.setParam(Param::ProxyAddress, settings.address);
    bag.setParam(Param::ProxyDomain, settings.auth_domain);
    bag.setParam(Param::ProxyLogin, settings.auth_login);
    bag.setParam(Param::ProxyPassword, settings.auth_password);
    bag.setParam(Param::ProxyAuthType, settings.auth_type);
    return Executor::instance()->run(Command::SetProxy, bag);
}

int saveTlsSettings(const GlobalSettingsData& settings) {
    UserInterface::ParameterBag bag;
    bag.setParam(Param::TlsCertSubject, settings.default_certificate_subject);
    bag.setParam(Param::TlsCertSerial, settings.default_certificate_serial);
    bag.setParam(Param::TlsPort, settings.port);
    bag.setParam(Param::TlsUpdateHours, settings.check_update_period);
    bag.setParam(Param::TlsTimeout, settings.timeout_connection);
    bag.setParam(Param::TlsUseProxy, settings.use_nontransparent_proxy);
    bag.setParam(Param::TlsSelfTest, settings.self_test);
    bag.setParam(Param::TlsTunneledApplications, settings.tunneled_applications);
    bag.setParam(Param::TlsNotifyLaunch, settings.notify_launch);
    bag.setParam(Param::TlsValidateCert, settings.validate_certificate);
    bag.setParam(Param::TlsAutoUpdate, settings.auto_update);
    bag.setParam(Param::TlsSetCiphers, settings.set_cipher_params);
    bag.setParam(Param::TlsUseMagma, settings.use_magma);
    bag.setParam(Param::TlsUseGrasshopper, settings.use_grasshopper);
    bag.setParam(Param::TlsSimpleMode, settings.simple_mode);
    bag.setParam(Param::TlsProtocol, static_cast<std::int32_t>(settings.protocol_version));
    return Executor::instance()->run(Command::SetTlsSettings, bag);
}
