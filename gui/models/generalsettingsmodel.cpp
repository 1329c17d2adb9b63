#include "gui/models/generalsettingsmodel.h"

#include <utility>

#include "core/users/personals.h"
#include "gui/app/executor.h"
#include "gui/app/machinesettings.h"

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
    properties::tellChanges(*this,
                            [&] { data_ = loaded ? file.getData() : GeneralSettingsData(); });
}

int GeneralSettingsModel::onSave() {
    const int result = saveGeneralSettings(data_);
    if (result != 0) refresh();
    Executor::instance()->checkAgainstCrlModeSet(certCheckAgainstCrl());
    return result;
}
