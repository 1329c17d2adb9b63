#include "gui/models/tlssettingsmodel.h"

#include <utility>

#include "core/log/log.h"
#include "core/messages/messages.h"
#include "core/users/personals.h"
#include "gui/app/executor.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

namespace {

constexpr TlsProtocolCode codes[] = {TlsProtocolCode::Tls1_0, TlsProtocolCode::Tls1_2,
                                     TlsProtocolCode::Tls1_0or1_2};

TlsSettingsModel::ProtocolVersion versionOf(TlsProtocolCode code) {
    switch (code) {
        case TlsProtocolCode::Tls1_0or1_2:
            return TlsSettingsModel::TLS1_0_OR_1_2;
        case TlsProtocolCode::Tls1_2:
            return TlsSettingsModel::TLS1_2;
        default:
            return TlsSettingsModel::TLS1_0;
    }
}

}  // namespace

TlsSettingsModel::TlsSettingsModel(QObject* parent)
    : QObject(parent), readOnly_(!Personals::IsRoot()) {
    refresh();
}

void TlsSettingsModel::setProtocolVersion(int version) {
    if (std::exchange(protocolVersion_, version) != version) emit protocolVersionChanged();
}

void TlsSettingsModel::setReadOnly(bool readOnly) {
    if (std::exchange(readOnly_, readOnly) != readOnly) emit readOnlyModeChanged();
}

void TlsSettingsModel::refresh() {
    GlobalSettings file;
    const bool loaded = file.loadConfig();
    settings::tellChanges(*this, [&] {
        data_ = loaded ? file.getData() : GlobalSettingsData();
        protocolVersion_ = versionOf(data_.protocol_version);
    });
}

int TlsSettingsModel::save() {
    const bool known = protocolVersion_ >= TLS1_0 && protocolVersion_ <= TLS1_0_OR_1_2;
    const auto code = known ? codes[protocolVersion_] : TlsProtocolCode();
    UserInterface::ParameterBag bag;
    bag.setParam(Param::TlsCertSubject, data_.default_certificate_subject);
    bag.setParam(Param::TlsCertSerial, data_.default_certificate_serial);
    bag.setParam(Param::TlsPort, data_.port);
    bag.setParam(Param::TlsUpdateHours, data_.check_update_period);
    bag.setParam(Param::TlsTimeout, data_.timeout_connection);
    bag.setParam(Param::TlsUseProxy, data_.use_nontransparent_proxy);
    bag.setParam(Param::TlsSelfTest, data_.self_test);
    bag.setParam(Param::TlsTunneledApplications, data_.tunneled_applications);
    bag.setParam(Param::TlsNotifyLaunch, data_.notify_launch);
    bag.setParam(Param::TlsValidateCert, data_.validate_certificate);
    bag.setParam(Param::TlsAutoUpdate, data_.auto_update);
    bag.setParam(Param::TlsSetCiphers, data_.set_cipher_params);
    bag.setParam(Param::TlsUseMagma, data_.use_magma);
    bag.setParam(Param::TlsUseGrasshopper, data_.use_grasshopper);
    bag.setParam(Param::TlsSimpleMode, data_.simple_mode);
    bag.setParam(Param::TlsProtocol, static_cast<int>(code));
    const int result = Executor::instance()->run(Command::SetTlsSettings, bag);
    if (result != 0)
        kvr::log::error("Failed to save TLS settings: %s") % kvr::messages::error_string(result);
    return result;
}
