#include "gui/models/proxysettingsmodel.h"

#include <QFileInfo>
#include <utility>

#include "core/messages/codes.h"
#include "gui/app/executor.h"
#include "gui/app/machinesettings.h"

namespace {

constexpr const char* authTypes[] = {"Automatic", "No authentication", "Basic", "Ntlm",
                                     "Negotiate"};

}  // namespace

ProxySettingsModel::ProxySettingsModel(QObject* parent) : QObject(parent) {
    for (const auto changed :
         {&QFileSystemWatcher::fileChanged, &QFileSystemWatcher::directoryChanged})
        connect(&watcher_, changed, this, &ProxySettingsModel::refresh);
    refresh();
}

/// The file is replaced as a whole, which ends the watch of it. While there is none, its folder
/// tells when it comes.
void ProxySettingsModel::watch() {
    const QString file = qt(ProxySettings().getPath());
    if (watcher_.files().contains(file) || watcher_.addPath(file)) {
        if (!watcher_.directories().empty()) watcher_.removePaths(watcher_.directories());
        return;
    }
    if (watcher_.directories().empty()) watcher_.addPath(QFileInfo(file).path());
}

void ProxySettingsModel::refresh() {
    watch();
    ProxySettings file;
    damaged_ = file.isDamaged();
    stored_ = file.getData();
    properties::tellChanges(*this, [this] { data_ = stored_; });
}

int ProxySettingsModel::getProxyAuthType() const {
    const QString type = qt(data_.auth_type);
    for (const int known : {AUTOMATIC, BASIC, NTLM, NEGOTIATE})
        if (type.compare(authTypes[known], Qt::CaseInsensitive) == 0) return known;
    return NO_AUTHENTICATION;
}

void ProxySettingsModel::setProxyAuthType(int type) {
    // Another spelling of the same type is no change.
    if (type == getProxyAuthType()) return;
    data_.auth_type = authTypes[type >= AUTOMATIC && type <= NEGOTIATE ? type : NO_AUTHENTICATION];
}

void ProxySettingsModel::setUseCurrentSessionCredentials(bool use) {
    if (std::exchange(data_.use_current_session_credentials, use) != use)
        emit useCurrentSessionCredentialsChanged();
}

int ProxySettingsModel::save() {
    if (data_ == stored_) return 0;
    if (damaged_) return kvr::result::configurationNotRead;
    ProxySettingsData settings = data_;
    settings.auth_type = authTypes[getProxyAuthType()];
    return saveProxySettings(settings);
}

bool ProxySettingsModel::resetProxyPassword() {
    UserInterface::ParameterBag bag;
    if (Executor::instance()->run(UserInterface::Command::ResetProxyPassword, bag) != 0)
        return false;
    kvr::wipe(data_.auth_password);
    kvr::wipe(stored_.auth_password);
    return true;
}
