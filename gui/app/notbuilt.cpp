// What the screens can call and nothing answers yet. Each group moves into its file,
// qmlexecutor_NAME.cpp, as soon as that is built.
#include "core/log/log.h"
#include "gui/app/qmlexecutor.h"

namespace {

void notBuilt(const char* what) {
    kvr::log::warning("QmlExecutor: %s is not built yet") % what;
}

}  // namespace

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
