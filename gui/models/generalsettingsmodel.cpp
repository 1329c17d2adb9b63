#include "gui/models/generalsettingsmodel.h"

#include <utility>

#include "core/users/personals.h"
#include "gui/app/executor.h"

namespace Param = UserInterface::Param;

GeneralSettingsModel::GeneralSettingsModel(QObject* parent)
    : QObject(parent), readOnly_(!Personals::IsRoot()) {
    refresh();
}

void GeneralSettingsModel::setCertCheckAgainstCrl(bool check) {
    if (std::exchange(data_.cert_check_against_crl, check) != check)
        emit certCheckAgainstCrlChanged(check);
}

void GeneralSettingsModel::setReadOnly(bool readOnly) {
    if (std::exchange(readOnly_, readOnly) != readOnly) emit readOnlyModeChanged();
}

void GeneralSettingsModel::refresh() {
    GeneralSettings file;
    const bool loaded = file.loadConfig();
    settings::tellChanges(*this, [&] { data_ = loaded ? file.getData() : GeneralSettingsData(); });
}

int GeneralSettingsModel::onSave() {
    UserInterface::ParameterBag bag;
    bag.setParam(Param::KeyWarningDays, keysWarningExpirationDays());
    bag.setParam(Param::CertWarningDays, certWarningExpirationDays());
    bag.setParam(Param::AskForAddingCert, certAskForAdding());
    bag.setParam(Param::CheckAgainstCrl, certCheckAgainstCrl());
    bag.setParam(Param::CrlAllowedDays, crlAllowedExpirationDays());
    bag.setParam(Param::CrlAutoUpdate, crlAutoUpdate());
    bag.setParam(Param::CrlUpdateHours, crlUpdatePeriod());
    const int result = Executor::instance()->run(UserInterface::Command::SetGeneralSettings, bag);
    if (result != 0) refresh();
    Executor::instance()->checkAgainstCrlModeSet(certCheckAgainstCrl());
    return result;
}
