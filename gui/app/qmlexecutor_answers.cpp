// The user's answers, on their way to whoever has asked.
#include "core/log/log.h"
#include "core/messages/messages.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/shared/texts.h"

int QmlExecutor::question() const {
    return executor_->questions().open();
}

void QmlExecutor::dismissQuestion(int number) {
    Questions& questions = executor_->questions();
    if (number == 0 || number != questions.open()) return;
    // A closed window means no, and some have to be told so.
    if (questions.answer(answer::YesNo{false})) return;
    if (questions.answer(answer::KeyBinding{})) return;
    if (questions.answer(answer::TlsCertificate{}))
        executor_->setTlsUserCert(-1);
    else if (questions.answer(answer::ConfigUpdate{}))
        executor_->rejectTLSServerConfigUpdate();
    else
        questions.dismiss(number);
}

void QmlExecutor::setImportConfigPassword(const QString& password) {
    executor_->setProfilePassword(plain(password));
}

void QmlExecutor::setOneTimePassword(const QString& password) {
    executor_->setProfilePassword(plain(password));
}

void QmlExecutor::rejectPasswordDialog() {
    executor_->rejectPassword();
}

void QmlExecutor::reject2Fa() {
    const QString text = tr("Connection atttempt was cancelled by user");
    SystemTray::instance()->showMessage(text, SystemTray::Information);
    kvr::log::info("%s") % text.toStdString();
    executor_->rejectPassword();
}

void QmlExecutor::onOneTimePasswordTimeout() {
    // For whoever comes back later, it stays in the window.
    const QString details = kvr::messages::otp_timeout_expired();
    emit connectionFailed(kvr::messages::one_time_code_missing(), details);
    connectionMessageChanged(details, REPLY_ERROR_TYPE);
    emit oneTimePasswordTimeout();
}

void QmlExecutor::setAdminCreds(const QString& username, const QString& password) {
    executor_->setAdminCredentials(username.toStdString(), plain(password));
}

void QmlExecutor::rejectAdminCreds() {
    executor_->rejectAdminCredentials();
}

void QmlExecutor::setKeyStorageInfo(const QByteArray& path, const QString& pin, int type) {
    executor_->setKeyStorageInfo(path.toStdString(), plain(pin), type);
}

void QmlExecutor::entropyReady(const QByteArray& seed) {
    executor_->setEntropyReady(seed);
}

void QmlExecutor::entropyCanceled() {
    executor_->setEntropyCanceled();
}

void QmlExecutor::entropyFailed() {
    executor_->setEntropyFailed();
}

void QmlExecutor::acceptConnection() {
    executor_->setConnectionAccepted(true);
}

void QmlExecutor::userAction() {
    executor_->resetWaitUserAction();
}

void QmlExecutor::setYesNoDlgResult(const QString& answer) {
    executor_->setYesNoDlgResult(answer);
}

void QmlExecutor::rootCertInfoReady(int index) {
    executor_->setRootCert(index);
}

// The service takes whatever comes for the answer to its latest question: a second click must not
// reach it.

void QmlExecutor::tlsUserCertInfoReady(int index) {
    if (!executor_->questions().answer(answer::TlsCertificate{})) return;
    executor_->setTlsUserCert(index);
    if (index != -1) checkCertKeys(index);
}

void QmlExecutor::setProxyCredentialsData(const QString& domain, const QString& login,
                                          const QString& password, bool store) {
    if (executor_->questions().answer(answer::ProxyCredentials{}))
        executor_->setProxyCredentialsData(domain, login, password, store);
}

void QmlExecutor::acceptTLSServerConfigUpdate() {
    if (executor_->questions().answer(answer::ConfigUpdate{}))
        executor_->acceptTLSServerConfigUpdate();
}

void QmlExecutor::rejectTLSServerConfigUpdate() {
    if (executor_->questions().answer(answer::ConfigUpdate{}))
        executor_->rejectTLSServerConfigUpdate();
}

void QmlExecutor::onKeyBindingAnswerGiven(const QString& storagePath, int keyIndex,
                                          const QString& keyName, const QString& storagePin,
                                          int storageType, int rasVersion) {
    executor_->questions().answer(answer::KeyBinding{.storagePath = storagePath.toStdString(),
                                                     .storagePin = secret(storagePin),
                                                     .storageType = storageType,
                                                     .keyIndex = keyIndex,
                                                     .keyName = keyName.toStdString(),
                                                     .rasVersion = rasVersion});
}

bool QmlExecutor::getShowSaveLabel() const {
    return executor_->getShowSaveLabel();
}

void QmlExecutor::setStorePassword(bool store) {
    storePassword_ = store;
    executor_->setStorePassword(store);
    emit storePasswordChanged(store);
}

void QmlExecutor::setStorePin(bool store) {
    storePin_ = store;
    executor_->setStorePin(store);
    emit storePinChanged(store);
}
