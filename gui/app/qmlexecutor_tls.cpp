// Requests of the screens to the service for TLS gateways.
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"

void QmlExecutor::checkConfigUpdate() {
    executor_->checkConfigUpdate();
}

void QmlExecutor::checkConfigUpdateForServer(const QString& host) {
    executor_->checkConfigUpdateForServer(host);
}

void QmlExecutor::breaklAllTLSConnections() {
    executor_->askServiceToBreaklAllTLSConnections();
}

int QmlExecutor::getActiveTlsSessionCnt() {
    return executor_->getActiveTlsSessionCnt();
}

void QmlExecutor::onTlsResourcesImportStatus(int status) {
    const bool imported = status == 1;
    tell(tr("Settings import"),
         imported
             ? tr("Information about TLS servers and protected resources imported successfully")
             : tr("Failed to import information about TLS servers and protected resources"));
    if (imported) emit tlsResourcesConfigUpdated();
}
