// Settings on their way in, and what they need.
#include <QScopeGuard>
#include <memory>

#include "common/json.h"
#include "common/wipe.h"
#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "core/users/personals.h"
#include "core/users/safefile.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/settingsexport.h"
#include "gui/app/settingsimport.h"
#include "gui/app/systemtray.h"
#include "gui/shared/localpath.h"
#include "gui/shared/texts.h"

namespace {

/// Null, which is no exchange file either, when the text does not begin with JSON.
nlohmann::json parse(const std::string& text) try {
    return kvr::parseFirstJson(text);
} catch (const nlohmann::json::exception& error) {
    // The parser quotes what it read last. That may be a password.
    const std::string reason = error.what();
    kvr::log::debug("QmlExecutor::%s: Failed to parse configuration file: %s") % "importSettings" %
        reason.substr(0, reason.find("; last read: "));
    return {};
}

}  // namespace

void QmlExecutor::importSettings(const QString& path) {
    if (importing_) return;
    const QString title = tr("Settings import");
    const std::string file = localPath(path).toStdString();
    std::string text;
    try {
        text = safefile::readRegularFile(file);
    } catch (const std::exception&) {
        kvr::log::debug("QmlExecutor::%s: Failed to get content of file \"%s\"") %
            "importSettings" % file;
        return tell(title, tr("Cannot open settings file provided by user"));
    }
    nlohmann::json document = parse(text);
    const auto type = exportTypeOf(document);
    if (!type) return tell(title, tr("Incorrect settings file format provided by user"));

    SettingsImport import(*this, *executor_, std::move(document));
    importing_ = true;
    const auto over = qScopeGuard([this] { importing_ = false; });
    const bool complete = executor_->run([&] { return import.run(); });

    // What has changed before somebody stopped it has changed.
    if (import.preferences) refreshGUISettings();
    if (import.certificates) emit executor_->updateCertificatesList();
    if (import.profiles) emit executor_->updateProfilesList();
    if (!complete)
        return SystemTray::instance()->showMessage(tr("Settings import has been interrupted"),
                                                   SystemTray::Warning);
    if (const QStringList failures = import.failures(); !failures.empty())
        tell(title, failures.join('\n'));
    else if (type == OnlyProfiles)
        tell(title, tr("Profile configuration import completed successfully without certificate "
                       "binding"));
    else if (type != OnlyResources)  // whose service tells by itself
        tell(title, tr("Settings import completed successfully."));
    emit importSettingsFinished();
    if (!import.certificates) return;
    // Without the revocation lists that they name, the first connection would fail.
    UserInterface::ParameterBag none;
    executor_->runBeside(UserInterface::Command::UpdateCrls, none);
}

void QmlExecutor::onStopSettingsImport() {
    executor_->questions().refuse<answer::KeyBinding>();
}

bool QmlExecutor::askAndVerifyAdminCredentials() {
    int status = Success;
    while (true) {
        std::string user;
        kvr::WipedText password;
        if (executor_->askAdministratorPassword(user, password, status) < 0) return false;
        if (!Personals::userIsAdmin(user))
            status = UserNotAdmin;
        else if (!executor_->run([&] { return Personals::checkUserPassword(user, password); }))
            status = WrongCredentials;  // which took some seconds to find out
        else
            return true;
    }
}

int QmlExecutor::guessProtocolVersionForKey(const QByteArray& storagePath, int storageType,
                                            const QString& pin, int keyIndex) {
    return executor_->run([&] {
        const std::unique_ptr<KeyStorage> storage(KeyStorage::Open(
            executor_, storagePath.toStdString(), plain(pin), StorageType(storageType)));
        SecContainer key;
        const int size = storage ? storage->Get(key, keyIndex, -1) : -1;
        return size < 0 ? -1 : KeyStorage::generation(size);
    });
}
