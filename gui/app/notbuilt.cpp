// What the screens can call and nothing answers yet. Each group moves into its file,
// qmlexecutor_NAME.cpp, as soon as that is built.
#include "core/log/log.h"
#include "gui/app/qmlexecutor.h"

namespace {

void notBuilt(const char* what) {
    kvr::log::warning("QmlExecutor: %s is not built yet") % what;
}

}  // namespace

// preferences
void QmlExecutor::setColorTheme(int) {
    notBuilt(__func__);
}
void QmlExecutor::setAutoConnect(bool) {
    notBuilt(__func__);
}
void QmlExecutor::setAutoDisconnect(bool) {
    notBuilt(__func__);
}
void QmlExecutor::setMinimizeOnStart(bool) {
    notBuilt(__func__);
}
void QmlExecutor::setAutoStart(bool) {
    notBuilt(__func__);
}
void QmlExecutor::setConfirmConnectionReset(bool) {
    notBuilt(__func__);
}
void QmlExecutor::setUseMagma(bool) {
    notBuilt(__func__);
}
void QmlExecutor::setUseGrasshopper(bool) {
    notBuilt(__func__);
}
void QmlExecutor::refreshGUISettings() {
    notBuilt(__func__);
}

// expiry
void QmlExecutor::checkCertKeys(int) {
    notBuilt(__func__);
}

// services
bool QmlExecutor::isEntropyEnabled() {
    notBuilt(__func__);
    return false;
}
int QmlExecutor::checkEntropySeedValidity() {
    notBuilt(__func__);
    return FailedToLoadSeedFromFile;
}
int QmlExecutor::updateEntropySeed() {
    notBuilt(__func__);
    return EntropySeedUpdateFailed;
}
int QmlExecutor::validateProfilePassword(const QString&) {
    notBuilt(__func__);
    return Invalid;
}
bool QmlExecutor::userIsAdmin(const QString&) {
    notBuilt(__func__);
    return false;
}
void QmlExecutor::openMailClient(const QString&, const QString&, const QString&) {
    notBuilt(__func__);
}
void QmlExecutor::deleteSavedPassword(const QString&) {
    notBuilt(__func__);
}
void QmlExecutor::deleteAllSavedPassword() {
    notBuilt(__func__);
}
void QmlExecutor::openLink(const QString&) {
    notBuilt(__func__);
}

// export
void QmlExecutor::exportSettings(ExportType) {
    notBuilt(__func__);
}
QString QmlExecutor::openFileDialog(const QStringList&, FileMode, const QString&, const QString&) {
    notBuilt(__func__);
    return {};
}

// import
void QmlExecutor::importSettings(const QString&) {
    notBuilt(__func__);
}
void QmlExecutor::onStopSettingsImport() {
    notBuilt(__func__);
}
bool QmlExecutor::askAndVerifyAdminCredentials() {
    notBuilt(__func__);
    return false;
}
int QmlExecutor::guessProtocolVersionForKey(const QByteArray&, int, const QString&, int) {
    notBuilt(__func__);
    return K4PROTO;
}
