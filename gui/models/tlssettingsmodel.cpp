#include "gui/models/tlssettingsmodel.h"

#include <utility>

#include "core/log/log.h"
#include "core/messages/messages.h"
#include "core/users/personals.h"
#include "gui/app/machinesettings.h"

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
    properties::tellChanges(*this, [&] {
        data_ = loaded ? file.getData() : GlobalSettingsData();
        protocolVersion_ = versionOf(data_.protocol_version);
    });
}

int TlsSettingsModel::save() {
    const bool known = protocolVersion_ >= TLS1_0 && protocolVersion_ <= TLS1_0_OR_1_2;
    GlobalSettingsData settings = data_;
    settings.protocol_version = known ? codes[protocolVersion_] : TlsProtocolCode();
    const int result = saveTlsSettings(settings);
    if (result != 0)
        kvr::log::error("Failed to save TLS settings: %s") % kvr::messages::error_string(result);
    return result;
}
