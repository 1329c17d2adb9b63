#include "gui/app/qmlexecutor.h"

#include <QCoreApplication>
#include <chrono>

#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/messages/product.h"
#include "core/settings/older.h"
#include "core/users/personals.h"
#include "gui/app/autostart.h"
#include "gui/app/executor.h"
#include "gui/app/failures.h"
#include "gui/app/systemtray.h"
#include "gui/shared/guarded.h"
#include "gui/shared/texts.h"

QmlExecutor* QmlExecutor::instance() {
    static QmlExecutor* const instance = new Guarded<QmlExecutor>;
    return instance;
}

QmlExecutor::QmlExecutor() : executor_(Executor::instance()) {
    autoConnecting_->setSingleShot(true);
    autoConnecting_->setInterval(std::chrono::seconds(5));
    connect(autoConnecting_, &QTimer::timeout, this, &QmlExecutor::connectByItself);
    listen();
    refreshGUISettings();
    onCheckAgainstCrlModeChanged();

    const Personals user(executor_->username, {});
    kvr::log::info(R"(QmlExecutor: "%s", "%s", "%s", "%s", autoconnect is "%s")") %
        user.Username() % "КС1" % user.CfgPath() % user.GuiSettingsPath() %
        (autoConnect_ ? "true" : "false");
}

/// Takes what the front end tells to the screens.
void QmlExecutor::listen() {
    const auto relay = [this](auto signal, auto receiver) {
        connect(executor_, signal, this, receiver);
    };
    connect(&executor_->questions(), &Questions::openChanged, this, &QmlExecutor::questionChanged);

    relay(&Executor::changeConnectState, &QmlExecutor::onChangeConnectState);
    relay(&Executor::changeConnectMessage, &QmlExecutor::connectionMessageChanged);
    relay(&Executor::changeConnectingAddress, &QmlExecutor::connectAddressChanged);
    relay(&Executor::connectionFailed, &QmlExecutor::onConnectionFailed);
    relay(&Executor::serviceFound, [this](bool isThere) {
        const int result = isThere ? 0 : kvr::result::serviceUnavailable;
        // A tunnel that goes with it is news for those, too, who don't see the window.
        const bool hadTunnel = connectionState_ == Enums::STATE_CONNECTED ||
                               connectionState_ == Enums::STATE_RECONNECTING;
        if (!isThere && hadTunnel) return onConnectionFailed(result);
        emit connectionFailed(failures::reason(result), failures::explanation(result));
        if (isThere && std::exchange(mayTryAgain_, false)) autoConnecting_->start();
    });
    relay(&Executor::blockConnect, &QmlExecutor::onBlockConnect);
    relay(&Executor::crlLoadingComplete, [this] {
        // These may be those of the start, without the one that lacks.
        if (mayTryAgain_ && autoConnect_) connectsByItself_ = connectWithDefaultProfile();
    });
    relay(&Executor::checkAgainstCrlModeChanged, &QmlExecutor::onCheckAgainstCrlModeChanged);
    relay(&Executor::tlsResourcesConfigUpdated, &QmlExecutor::tlsResourcesConfigUpdated);
    relay(&Executor::tlsResourcesImportStatus, &QmlExecutor::onTlsResourcesImportStatus);

    relay(&Executor::showMessage, &QmlExecutor::onShowMessage);
    relay(&Executor::requireStringValue, &QmlExecutor::getPassword);
    relay(&Executor::requirePin, &QmlExecutor::getPin);
    relay(&Executor::requireKeyPassword,
          [this](const QString& title, const QString& prompt, bool emptyForbidden,
                 const QString& container, int attempts) {
              emit getCertificatePassword(title, prompt, emptyForbidden, tr("Key container"),
                                          container, attempts);
          });
    relay(&Executor::requireUserPassword,
          [this](const QString& title, const QString& prompt, bool emptyForbidden,
                 const QString& login, int attempts) {
              emit getPasswordCustom(title, prompt, emptyForbidden, tr("Login"), login, attempts);
          });
    relay(&Executor::requireNewPassword,
          [this] { emit getNewPassword(tr("Set a new password"), {}, {}); });
    relay(&Executor::requireNewKeyPassword,
          [this](const QString& container, const QString& prompt) {
              emit getNewPassword(prompt, tr("Change password"), container);
          });
    relay(&Executor::requestOneTimePassword, &QmlExecutor::getOneTimePassword);
    relay(&Executor::requireAdminCreds, &QmlExecutor::getAdminCreds);
    relay(&Executor::requireKeyStorage, &QmlExecutor::getKeyStorageInfo);
    relay(&Executor::requireRootCert, &QmlExecutor::getRootCertInfo);
    relay(&Executor::requireTlsUserCert, &QmlExecutor::getTlsUserCertInfo);
    relay(&Executor::askProxyCredentials, &QmlExecutor::askProxyCredentials);
    relay(&Executor::askUserToAcceptConfigUpdate, &QmlExecutor::askUserToAcceptConfigUpdate);
    relay(&Executor::askYesNoShow, &QmlExecutor::showYesNoDlg);
    relay(&Executor::getEntropy, &QmlExecutor::getEntropy);
    relay(&Executor::getiButton, &QmlExecutor::askiButtonMessage);

    connect(qApp, &QCoreApplication::aboutToQuit, this, &QmlExecutor::onApplicationAboutToQuit);
}

void QmlExecutor::onChangeConnectState(int state) {
    // Whoever has ended a tunnel meanwhile does not want another one.
    if (state != Enums::STATE_FREE && state != Enums::STATE_FAILED) forgetNextAttempt();
    if (state != Enums::STATE_CONNECTING) connectsByItself_ = false;
    // The tunnel may be older than this program, or made by another one.
    const std::string current = executor_->currentConnectionName();
    if (state == Enums::STATE_CONNECTED && !current.empty()) wanted_ = current;
    if (std::exchange(connectionState_, state) != state) emit connectStateChanged(state);
}

/// A message may have two parts, for two notifications.
void QmlExecutor::connectionMessageChanged(const QString& message, int type) {
    for (QString part : message.split("|||").mid(0, 2)) {
        connectMessage_ = part.remove(QChar(0));
        connectMessageType_ = type;
        emit connectMessageChanged(connectMessage_, type);
    }
}

void QmlExecutor::onConnectionFailed(int result) {
    awaitWhatLacks(result);
    const QString explanation = failures::explanation(result);
    emit connectionFailed(failures::reason(result), explanation);
    // These two are told to the user elsewhere. Still, it is connecting no more.
    if (result == kvr::result::keyExpired || result == kvr::result::authorityNotFound)
        SystemTray::instance()->forgetConnection();
    else
        connectionMessageChanged(explanation, REPLY_ERROR_TYPE);
}

void QmlExecutor::onShowMessage(const QString& message, int level) {
    connectMessage_ = message;
    connectMessageType_ = REPLY_INFO_TYPE;
    emit showMessage(kvr::messages::log_level(level), message);
}

void QmlExecutor::tell(const QString& title, const QString& text) {
    executor_->questions().post<answer::Consent>([=, this] { emit showMessage(title, text); });
}

void QmlExecutor::onBlockConnect() {
    isConnectBlock_ = true;
    emit connectBlock();
    QTimer::singleShot(std::chrono::seconds(10), this, [this] {
        isConnectBlock_ = false;
        emit connectUnblock();
    });
}

void QmlExecutor::onCheckAgainstCrlModeChanged() {
    settings::General settings;
    settings::load(settings);
    if (std::exchange(checkCrl_, settings.cert_check_against_crl) != checkCrl_)
        emit checkCrlChanged();
}

QString QmlExecutor::currentConnection() const {
    return qt(executor_->currentConnectionName());
}

QString QmlExecutor::username() const {
    return qt(executor_->username);
}

QString QmlExecutor::appVersion() const {
    return qt(kvr::messages::version());
}

QString QmlExecutor::website() const {
    return kvr::messages::website();
}

QString QmlExecutor::supportEmail() const {
    return kvr::messages::support_email();
}

bool QmlExecutor::isAdministratorMode() const {
    return Personals::IsRoot();
}

bool QmlExecutor::modifyEnableMode() const {
    return Personals::IsModifyMode();
}

bool QmlExecutor::startedAtLogin() const {
    return QCoreApplication::arguments().contains(autostart::argument);
}

QString QmlExecutor::applicationTitle() const {
    return isAdministratorMode() ? tr("Kavrel Velt Client (administrator mode)")
                                 : tr("Kavrel Velt Client");
}

QString QmlExecutor::errorString(int error) const {
    return qt(kvr::messages::error_string(error));
}
