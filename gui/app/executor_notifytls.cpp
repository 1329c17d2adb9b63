// What the service for TLS gateways tells and asks. Runs on a thread of the hub's.
#include <charconv>
#include <nlohmann/json.hpp>
#include <sstream>

#include "core/log/log.h"
#include "core/messages/messages.h"
#include "core/settings/proxysettings.h"
#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"
#include "gui/app/systemtray.h"
#include "gui/shared/texts.h"

using nlohmann::json;

namespace {

/// A message with a secret in one of its members.
kvr::WipedText written(json message, const char* secret) {
    kvr::WipedText text;
    text = message.dump();
    kvr::wipe(message[secret].get_ref<std::string&>());
    return text;
}

}  // namespace

void Executor::notifyOfTls(const Message& message, const std::string& text) {
    switch (message.type()) {
        // Questions that the screens answer to the service themselves
        case MessageType::AskTlsUserCert:
            kvr::log::debug("Ask user to provide certificate for resource \"%s\"") % text;
            questions_.post<answer::TlsCertificate>(
                [=, this] { emit requireTlsUserCert(qt(text)); });
            break;
        case MessageType::AskTlsConfigUpdate:
            kvr::log::debug("Ask user to accept TLS server configuration update");
            questions_.post<answer::ConfigUpdate>([this] { emit askUserToAcceptConfigUpdate(); });
            break;
        case MessageType::AskProxyCredentials: {
            ProxySettings settings;
            settings.loadConfig();
            const bool domain = qt(settings.getData().auth_type).toLower() == "ntlm";
            questions_.post<answer::ProxyCredentials>(
                [=, this] { emit askProxyCredentials(domain); });
            break;
        }

        // Questions that are answered here
        case MessageType::AskTlsKeyPassword:
            sendTlsKeyPassword(text);
            break;
        case MessageType::AskTlsStoragePin: {
            kvr::log::debug("Ask user to provide pin for key storage \"%s\"") % text;
            kvr::WipedText pin;
            bool store = false;
            askPinQml(pin, store, qt(text));
            sendToTls(MessageType::TlsStoragePin, pin);
            break;
        }
        case MessageType::AskTlsServerCert:
            kvr::log::debug("Ask user to accept server certificate installation");
            sendToTls(MessageType::TlsServerCertAnswer, askYesNo(text, true) == 1 ? "1" : "0");
            break;
        case MessageType::AskNewTlsKeyPassword:
            sendNewTlsKeyPassword(json::parse(text));
            break;
        case MessageType::AskUserName:
            kvr::log::debug("Provide service with username \"%s\"") % username;
            sendToTls(MessageType::UserName, username);
            sendCurrentLocale();
            break;

        // Notices
        case MessageType::TlsError:
            SystemTray::instance()->showMessage(qt(text), SystemTray::Warning);
            break;
        case MessageType::TlsConfigUpdated: {
            int count = 0;
            std::string server;
            std::istringstream(text) >> count >> server;
            SystemTray::instance()->showMessage(
                qt(kvr::messages::downloaded_resources(count, server)));
            announce(&Executor::tlsResourcesConfigUpdated);
            break;
        }
        case MessageType::TlsSessions:
            if (std::uint32_t count; message.read(count))
                announce(&Executor::tlsSessionsCounted, static_cast<int>(count));
            break;
        case MessageType::TlsResources:
            announce(&Executor::resourcesListReceived, qt(text));
            break;
        case MessageType::TlsServerSaved: {
            const json server = json::parse(text);
            announce(&Executor::tlsServerInfoSaved, server.at("serverId").get<qulonglong>(),
                     qt(server.at("name")), qt(server.at("host")));
            break;
        }
        case MessageType::TlsServerSaveFailed:
            kvr::log::debug("Failed to save TLS server info");
            announce(&Executor::failedToSaveTlsServerInfo);
            break;
        case MessageType::TlsServerDeleted:
            announce(&Executor::tlsServerDeleted,
                     json::parse(text).at("serverId").get<qulonglong>());
            break;
        case MessageType::TlsServerDeleteFailed:
            kvr::log::debug("Failed to delete TLS server from config");
            announce(&Executor::failedToDeleteTlsServer);
            break;
        case MessageType::TlsResourcesImported:
            announce(&Executor::tlsResourcesImportStatus, std::stoi(text));
            break;
    }
}

void Executor::sendTlsKeyPassword(const std::string& container) {
    kvr::log::debug("Ask user to provide password for key container \"%s\"") % container;
    kvr::WipedText password;
    bool store = true;
    constexpr int attempts = 5;
    const int result =
        askKeyPasswordQml(password, store, QmlExecutor::tr("Input password"),
                          qt(kvr::messages::enter_password(0)), true, qt(container), attempts);
    kvr::log::debug("Provide password for key container \"%s\": %s") % container %
        (result == 0 ? "success" : "failed");
    sendToTls(MessageType::TlsKeyPassword,
              written({{"password", password}, {"savePassword", store}}, "password"));
}

void Executor::sendNewTlsKeyPassword(json request) {
    auto& member = request.at("keyPassword").get_ref<std::string&>();
    const kvr::WipedText current(member);
    kvr::wipe(member);
    const KeyStorage::key_param key = {.path = request.at("keyPath"),
                                       .name = request.at("keyName"),
                                       .index = request.at("keyIndex")};
    const StorageType type = request.at("storageType");
    kvr::log::debug("Ask user to provide new password for key container \"%s\"") % key.name;
    const kvr::WipedText password = updateTlsKeyPasswdOnRequest(key, type, current);
    // The service expects the choice as a character, under this very name.
    const bool store = !password.empty() && storeAnswerPassword;
    sendToTls(MessageType::NewTlsKeyPassword,
              written({{"keyPassword", password}, {"savePawssword", std::string(1, store)}},
                      "keyPassword"));
}
