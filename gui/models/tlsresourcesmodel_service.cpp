// What the service for TLS gateways is asked, and what it answers.
#include <libintl.h>

#include <map>
#include <nlohmann/json.hpp>
#include <tuple>

#include "core/log/log.h"
#include "gui/app/executor.h"
#include "gui/models/tlsresourcesmodel.h"
#include "gui/shared/texts.h"

namespace Command = UserInterface::Command;
namespace Param = UserInterface::Param;

namespace {

constexpr const char* failedToRead = "TlsResourcesModel::%s: Exception: %s";

/// By host, port and type.
using States = std::map<std::tuple<QString, std::uint16_t, int>, QString>;

/// The texts of messages, in the user's language.
QString translated(const std::string& message) {
    return message.empty() ? "" : dgettext("kvr", message.c_str());
}

void read(const nlohmann::json& list, int type, States& states) {
    for (const auto& entry : list) try {
            const auto host = entry.at("host").get<std::string>();
            const auto port = entry.at("port").get<std::uint16_t>();
            states[{qt(host), port, type}] = translated(entry.at("status").get<std::string>());
        } catch (const std::exception& error) {
            kvr::log::debug(failedToRead) % __func__ % error.what();
        }
}

}  // namespace

void TlsResourcesModel::listen() {
    Executor* const executor = Executor::instance();
    connect(executor, &Executor::resourcesListReceived, this,
            &TlsResourcesModel::onResourcesListReceived);
    connect(executor, &Executor::tlsServerInfoSaved, this,
            &TlsResourcesModel::onTLSServerInfoSaved);
    connect(executor, &Executor::failedToSaveTlsServerInfo, this,
            &TlsResourcesModel::onFailedToSaveTlsServerInfo);
    connect(executor, &Executor::tlsServerDeleted, this, &TlsResourcesModel::onTlsServerDeleted);
    connect(executor, &Executor::failedToDeleteTlsServer, this,
            &TlsResourcesModel::onFailedToDeleteTlsServer);
}

void TlsResourcesModel::onFailedToSaveTlsServerInfo() {
    warn(tr("Failed to save TLS server information"));
}

void TlsResourcesModel::onFailedToDeleteTlsServer() {
    warn(tr("Failed to remove TLS server"));
}

void TlsResourcesModel::saveServer(const QVariantMap& params, const QVariant& id) {
    UserInterface::ParameterBag bag;
    if (id.isValid()) bag.setParam(Param::TlsServerId, id.toString().toStdString());
    bag.setParam(Param::TlsServerName, params["name"].toString().toStdString());
    bag.setParam(Param::TlsServerHost, params["host"].toString().toStdString());
    if (Executor::instance()->run(Command::SaveTlsServer, bag) != 0) onFailedToSaveTlsServerInfo();
}

void TlsResourcesModel::addServer(const QVariantMap& params) {
    saveServer(params, {});
}

void TlsResourcesModel::setServerParams(const QModelIndex& index, const QVariantMap& params) {
    const QVariant id = index.data(IdRole);
    if (id.isValid()) return saveServer(params, id);
    kvr::log::debug("Cannot update server: Model index is invalid");
    onFailedToSaveTlsServerInfo();
}

void TlsResourcesModel::removeServer(qulonglong id) {
    UserInterface::ParameterBag bag;
    bag.setParam(Param::TlsServerId, std::to_string(id));
    if (Executor::instance()->run(Command::DeleteTlsServer, bag) == 0)
        refresh();
    else
        onFailedToDeleteTlsServer();
}

void TlsResourcesModel::onTLSServerInfoSaved(qulonglong serverId, const QString& name,
                                             const QString& host) {
    if (QStandardItem* const known = server(serverId)) {
        known->setData(name, NameRole);
        known->setData(host, HostRole);
    } else {
        // The group of those added by hand stays last.
        const QStandardItem* const group = server(0);
        source_.insertRow(group ? group->row() : source_.rowCount(),
                          serverItem(serverId, name, host));
    }
    inform(tr("TLS server information has been saved"));
}

void TlsResourcesModel::onTlsServerDeleted(qulonglong serverId) {
    if (const QStandardItem* const gone = server(serverId)) source_.removeRow(gone->row());
    for (const QStandardItem* const item : topItems())
        if (item->data(ServerIdRole) == serverId) source_.removeRow(item->row());
    inform(tr("TLS server has been removed"));
}

void TlsResourcesModel::onResourcesListReceived(const QString& json) {
    States states;
    try {
        const auto lists = nlohmann::json::parse(json.toStdString());
        if (lists.contains("resources")) read(lists["resources"], ProxyResource, states);
        if (lists.contains("tunnels")) read(lists["tunnels"], Tunnel, states);
    } catch (const std::exception& error) {
        kvr::log::debug(failedToRead) % __func__ % error.what();
        return;
    }
    const auto show = [&](QStandardItem* item) {
        const QString state =
            states[{item->data(HostRole).toString(),
                    static_cast<std::uint16_t>(item->data(RemotePortRole).toUInt()),
                    item->data(TypeRole).toInt()}];
        item->setData(state.isEmpty() ? tr("Unknown resource") : state, StatusRole);
    };
    for (QStandardItem* const item : topItems()) {
        if (item->data(TypeRole) != Server) show(item);
        for (int row = 0; row < item->rowCount(); ++row) show(item->child(row));
    }
}
