// Connecting from the screens.
#include <QTimer>
#include <chrono>
#include <filesystem>
#include <stdexcept>
#include <system_error>

#include "core/config/config.h"
#include "core/keys/keystorage.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/settings/usersettings.h"
#include "core/users/personals.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/shared/guarded.h"
#include "gui/shared/ibutton.h"
#include "gui/shared/texts.h"
#include "platform/network.h"

using namespace std::chrono_literals;

namespace {

KvrSecContainer stored(const KvrPasswd& password) {
    KvrSecContainer out;
    password.getPasswdContainer(out);
    return out;
}

bool lacksNetwork() {
    return platform::networkReachability() == platform::Reachability::NotReachable;
}

}  // namespace

/// Reads a stored profile, warns of what expires, and sees to the iButton that may hold its key.
/// False: there is nothing to connect with.
bool QmlExecutor::prepare(_Account& profile) {
    try {
        const Config config(Personals(executor_->username, {}).CfgPath());
        if (config.GetAccount(profile) < 0) {
            kvr::log::debug("Cannot get profile with name \"%s\" from config") % profile.name;
            if (config.IsDamaged())
                tellOfDamage();
            else
                SystemTray::instance()->showMessage(
                    qt(profile.name), qt(kvr::messages::error_string(kvr::result::profileNotFound)),
                    SystemTray::Warning);
            return false;
        }
    } catch (const std::exception& error) {
        kvr::log::error("Cannot read the profiles: %s") % error.what();
        tellOfDamage();
        return false;
    }
    if (profile.userConfig.authType != CertAuth) return true;

    try {
        checkCertKeys(std::stoi(profile.userConfig.cert, nullptr, 16));
    } catch (const std::logic_error& error) {
        kvr::log::error("Cannot convert certificate index from string to int: %s") % error.what();
    }
    return executor_->getKeyStorTypeForProfile(profile) != KeyStorage::IBUTTON ||
           askUserToTouchIButton();
}

void QmlExecutor::connectWithProfile(const QString& name, const QString& password,
                                     const QString& pin, int address) {
    forgetNextAttempt();
    _Account profile(name.toStdString());
    if (!prepare(profile)) return;
    wanted_ = profile.name;
    executor_->ExecuteConnect(profile.name, secret(password), secret(pin), storePassword_,
                              storePin_, address);
    storePassword_ = storePin_ = false;
}

/// Empty when there is none.
std::string QmlExecutor::defaultProfile() const {
    KvrParamsStruct params;
    try {
        Config(Personals(executor_->username, {}).CfgPath()).GetParams(params);
    } catch (const std::exception& error) {
        kvr::log::error("Cannot read the profiles: %s") % error.what();
    }
    return params.defAccount;
}

bool QmlExecutor::connectWithDefaultProfile(int address) {
    forgetNextAttempt();
    _Account profile(defaultProfile());
    if (profile.name.empty()) {
        kvr::log::debug("Default profile is not set");
        tellOfDamage();  // screens know of one that can't be read any more
        return false;
    }
    if (!prepare(profile)) return false;
    wanted_ = profile.name;
    executor_->ExecuteConnect(profile.name, stored(profile.userConfig.password),
                              stored(profile.userConfig.pin), false, false, address);
    return true;
}

void QmlExecutor::connectByItself() {
    if (awaitsNetwork_ && lacksNetwork()) return autoConnecting_->start();
    connectsByItself_ = autoConnect_ && !defaultProfile().empty() && connectWithDefaultProfile();
}

/// The user decides himself, which may take him minutes: to find an iButton, say.
void QmlExecutor::forgetNextAttempt() {
    autoConnecting_->stop();
    awaitsNetwork_ = mayTryAgain_ = false;
}

/// Whoever logs in may be quicker than the service and the network, a tunnel may go with its
/// service, and after holidays the revocation lists are old.
void QmlExecutor::awaitWhatLacks(int result) {
    const bool byItself = std::exchange(connectsByItself_, false);
    const bool isLost =
        result == kvr::result::connectionFailed || result == kvr::result::gatewayNotReached;
    if (byItself && isLost && lacksNetwork()) {
        awaitsNetwork_ = true;
        autoConnecting_->start();
    }

    const bool lacksLists =
        byItself && (result == kvr::result::crlNotFound || result == kvr::result::crlOutdated);
    const bool lacksService = result == kvr::result::serviceUnavailable &&
                              (wanted_.empty() || wanted_ == defaultProfile());
    if (lacksLists || lacksService) mayTryAgain_ = true;
    if (!lacksLists || std::exchange(hasLoadedLists_, true)) return;
    QTimer::singleShot(0, this, [this] {
        UserInterface::ParameterBag none;
        executor_->runBeside(UserInterface::Command::UpdateCrls, none);
    });
}

void QmlExecutor::setTestConnection() {
    executor_->ExecuteTestConnect();
}

void QmlExecutor::rejectTestConnection() {
    executor_->clearTestConnectionCredentials();
}

void QmlExecutor::disconnectLink() {
    forgetNextAttempt();  // the tunnel may have gone while he was asked whether he is sure
    executor_->CancelConnect();
}

void QmlExecutor::importProfile(const QString& file) {
    const int result = executor_->importProfile(file.toStdString(), 0);
    switch (result) {
        case -kvr::result::importedWithoutCertificate:
            emit profileImportStatus(ProfileImportedNeedAuthInfo);
            break;
        case -kvr::result::importedWithoutKey:
            emit profileImportStatus(ProfileImportedNeedKeyInfo);
            break;
        case kvr::result::terminatedByUser:
            emit profileImportStatus(ProfileImportInterrupted);
            break;
        default:
            emit profileImportStatus(result);
    }
}

void QmlExecutor::onApplicationInitialized() {
    executor_->onApplicationInitialized();
    tellOfDamage();
    SystemTray::instance()->showTray();
    SystemTray::instance()->refreshFavorites();
    updateSystemTrayIcon();
    QTimer::singleShot(3s, this, [this] { checkCertKeys(); });
    autoConnecting_->start();
}

/// Without a word, files that cannot be read would look like empty ones.
void QmlExecutor::tellOfDamage() {
    const auto tellOf = [this](const QString& title, const std::string& path) {
        tell(title, tr("The file that holds them is damaged, or belongs to somebody else:\n\n%1\n\n"
                       "It stays as it is. Until it is mended or moved away, none can be saved.")
                        .arg(qt(path)));
    };
    const Config store(Personals(executor_->username, {}).CfgPath());
    // One that cannot even be opened, or its folder, is often root's, after `sudo`.
    std::error_code error;
    bool isLost = std::filesystem::exists(store.Path(), error) || error;
    guarded(__func__, [&] { isLost = store.IsDamaged(); });
    if (isLost) tellOf(tr("Your profiles cannot be read"), store.Path());

    UserSettings resources(executor_->username);
    if (resources.isDamaged()) tellOf(tr("Your resources cannot be read"), resources.getPath());
}

/// The screens take the request away when the connection stands or has failed.
bool QmlExecutor::askUserToTouchIButton() {
    if (checkiButton() == 0) return true;
    emit showIButtonRequest(
        tr("Touch identificator and hold it until a connection is established"));
    return awaitIButton(*this, 150s);
}

void QmlExecutor::askiButtonMessage() {
    executor_->setiButtonReadyness(askForIButton(*this, *this, 1s));
}
