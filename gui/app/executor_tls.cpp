// Requests to the service for TLS gateways. It answers when it likes, see executor_notifytls.cpp.
#include <QTimer>
#include <clocale>
#include <nlohmann/json.hpp>

#include "core/log/log.h"
#include "core/settings/proxysettings.h"
#include "gui/app/executor.h"
#include "gui/shared/eventloop.h"
#include "gui/shared/texts.h"

void Executor::sendToTls(const Message& message) const {
    sending_.start([issuer = tlsIssuer, message] { issuer->Send(message); });
}

void Executor::sendToTls(int type, std::string_view payload) const {
    sendToTls(Message(type, payload));
}

void Executor::setTlsUserCert(int index) const {
    kvr::log::info("Index of resource certificate selected by user: %d") % index;
    sendToTls(Message(MessageType::TlsUserCert).add(index));
}

void Executor::setProxyCredentialsData(const QString& domain, const QString& login,
                                       const QString& password, bool store) const {
    const nlohmann::json credentials = {
        {"auth_domain", domain.toStdString()},
        {"auth_login", login.toStdString()},
        {"auth_password", ProxySettingsData::maskPassword(plain(password))}};
    sendToTls(MessageType::ProxyCredentials, credentials.dump() + (store ? '\1' : '\0'));
}

void Executor::acceptTLSServerConfigUpdate() const {
    kvr::log::debug("TLS server config update accepted");
    sendToTls(MessageType::TlsConfigUpdateAnswer, "1");
}

void Executor::rejectTLSServerConfigUpdate() const {
    kvr::log::debug("TLS server config update rejected");
    sendToTls(MessageType::TlsConfigUpdateAnswer, "0");
}

void Executor::askServiceToBreaklAllTLSConnections() const {
    sendToTls(MessageType::CloseTlsSessions);
}

int Executor::getActiveTlsSessionCnt() {
    kvr::log::debug("Ask TLS service for count of active sessions");
    EventLoop loop;
    int count = -1;
    connect(this, &Executor::tlsSessionsCounted, &loop, [&](int told) {
        count = told;
        loop.quit();
    });
    QTimer::singleShot(1500, &loop, &QEventLoop::quit);
    sendToTls(MessageType::CountTlsSessions);
    loop.exec();
    if (count < 0) kvr::log::debug("Active TLS session count: Timeout");
    return count;
}

void Executor::getResourcesListFromBackend() const {
    kvr::log::debug("Ask TLS service for list of resources");
    sendToTls(MessageType::ListTlsResources);
}

void Executor::checkConfigUpdateForServer(const QString& host) const {
    sendToTls(MessageType::CheckTlsConfig, host.toStdString());
}

void Executor::askServiceToReloadResourcesConfig() const {
    sendToTls(MessageType::ReloadTlsResources);
}

void Executor::askBackendToImportResourcesConfig(const std::string& json) const {
    kvr::log::debug("Ask TLS service to import resources config");
    sendToTls(MessageType::ImportTlsResources, json);
}

/// Tells both services in which language to speak.
void Executor::sendCurrentLocale() {
    const std::string locale = std::setlocale(LC_MESSAGES, nullptr);
    sendToTls(MessageType::Locale, locale);
    tunnels_.post([=, this] { cmdmIssuer->Put(Message(MessageType::Locale, locale)); });
}
