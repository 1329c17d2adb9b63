#include "gui/models/tlsresourcesmodel.h"

#include <QTimer>
#include <algorithm>
#include <array>
#include <map>
#include <utility>

#include "core/log/log.h"
#include "core/settings/publicsettings.h"
#include "gui/app/executor.h"
#include "gui/shared/texts.h"

namespace {

bool isServer(const QStandardItem& item) {
    return item.data(TlsResourcesModel::TypeRole) == TlsResourcesModel::Server;
}

bool isAt(const QStandardItem& item, const QString& host) {
    return item.data(TlsResourcesModel::HostRole).toString().toLower() == host.toLower();
}

}  // namespace

TlsResourcesModel::TlsResourcesModel(QObject* parent) : QSortFilterProxyModel(parent) {
    setSourceModel(&source_);
    listen();
    QTimer::singleShot(0, this, &TlsResourcesModel::refresh);
}

QHash<int, QByteArray> TlsResourcesModel::roleNames() const {
    static const QHash<int, QByteArray> names = {{TypeRole, "type"},
                                                 {IdRole, "id"},
                                                 {NameRole, "name"},
                                                 {HostRole, "host"},
                                                 {RemotePortRole, "remotePort"},
                                                 {DescriptionRole, "description"},
                                                 {ServerIdRole, "serverId"},
                                                 {HasStartPageRole, "hasStartPage"},
                                                 {IsFavoriteRole, "isFavorite"},
                                                 {ServerDescriptionRole, "serverDescription"},
                                                 {StatusRole, "status"}};
    return names;
}

void TlsResourcesModel::refresh() {
    emit modelDataAboutToBeRefreshed();
    source_.clear();

    std::map<qulonglong, QStandardItem*> servers;
    PublicSettings known;
    known.loadConfig();
    for (const TlsServer& one : known.getData().servers) {
        if (one.tlsServerId == 0) continue;
        servers[one.tlsServerId] = serverItem(one.tlsServerId, qt(one.name), qt(one.host));
        source_.appendRow(servers[one.tlsServerId]);
    }

    UserSettings own(Executor::instance()->username);
    own.loadConfig();
    UserSettingsData data = own.getData();
    data.resources.splice(data.resources.end(), data.tunnels);
    for (const Resource& resource : data.resources)
        if (resource.tlsServerId == 0) servers[0] = createParentItemForManuallyAddedResources();
    for (const Resource& resource : data.resources) {
        const auto place = servers.find(resource.tlsServerId);
        if (place != servers.end())
            append(resource, *place->second);
        else
            kvr::log::debug("Skip resource (serverId=%u name=%s host=%s port=%u)") %
                resource.tlsServerId % resource.name % resource.host % resource.remotePort;
    }

    QTimer::singleShot(0, Executor::instance(), &Executor::getResourcesListFromBackend);
    emit modelDataRefreshed();
}

QStandardItem* TlsResourcesModel::serverItem(qulonglong id, const QString& name,
                                             const QString& host) {
    auto* const item = new QStandardItem;
    item->setData(Server, TypeRole);
    item->setData(id, IdRole);
    item->setData(name, NameRole);
    item->setData(host, HostRole);
    return item;
}

void TlsResourcesModel::append(const Resource& resource, QStandardItem& server) {
    server.appendRow(createResourceItem(resource, true));
    source_.appendRow(createResourceItem(resource, false));
}

QStandardItem* TlsResourcesModel::createResourceItem(const Resource& resource,
                                                     bool isTreeItem) const {
    auto* const item = new QStandardItem;
    item->setData(resource.type == ProxyResource ? ProxyResource : Tunnel, TypeRole);
    item->setData(qulonglong(resource.id), IdRole);
    item->setData(qulonglong(resource.tlsServerId), ServerIdRole);
    item->setData("good", StatusRole);
    item->setData(isTreeItem, IsTreeItemRole);
    item->setData(isTreeItem ? "" : makeServerDescription(resource.tlsServerId),
                  ServerDescriptionRole);
    updateResourceItem(*item, resource);
    return item;
}

void TlsResourcesModel::updateResourceItem(QStandardItem& item, const Resource& resource) {
    item.setData(qt(resource.name), NameRole);
    item.setData(qt(resource.host), HostRole);
    item.setData(resource.remotePort, RemotePortRole);
    item.setData(qt(resource.description), DescriptionRole);
    item.setData(resource.isStartPage, HasStartPageRole);
    item.setData(resource.isFavorite, IsFavoriteRole);
}

TlsResourcesModel::Items TlsResourcesModel::topItems() const {
    Items items;
    for (int row = 0; row < source_.rowCount(); ++row) items.push_back(source_.item(row));
    return items;
}

TlsResourcesModel::Items TlsResourcesModel::itemsOf(qulonglong id, int type) const {
    Items found;
    const auto look = [&](QStandardItem* item) {
        if (item->data(IdRole) == id && item->data(TypeRole) == type) found.push_back(item);
    };
    for (QStandardItem* const item : topItems()) {
        look(item);
        for (int row = 0; row < item->rowCount(); ++row) look(item->child(row));
    }
    return found;
}

TlsResourcesModel::Items TlsResourcesModel::itemsOf(const QModelIndex& resource) const {
    Items items = itemsOf(resource.data(IdRole).toULongLong(), resource.data(TypeRole).toInt());
    std::erase_if(items, [&](const QStandardItem* item) {
        return std::ranges::any_of(std::array{NameRole, HostRole, RemotePortRole}, [&](int role) {
            return item->data(role) != resource.data(role);
        });
    });
    return items;
}

QStandardItem* TlsResourcesModel::server(qulonglong id) const {
    const Items found = itemsOf(id, Server);
    return found.empty() ? nullptr : found.front();
}

QStandardItem* TlsResourcesModel::createParentItemForManuallyAddedResources() {
    if (!server(0)) source_.appendRow(serverItem(0, tr("Manually added"), ""));
    return server(0);
}

QString TlsResourcesModel::makeServerDescription(qulonglong serverId) const {
    const QStandardItem* const item = serverId ? server(serverId) : nullptr;
    if (!item) return "";
    const QString name = item->data(NameRole).toString(), host = item->data(HostRole).toString();
    if (name.isEmpty() || host.isEmpty()) return name + host;
    return name + QString(" (%1)").arg(host);
}

void TlsResourcesModel::show(bool tree) {
    if (std::exchange(treeMode_, tree) != tree) invalidateFilter();
}

void TlsResourcesModel::setTreeMode(bool tree) {
    if (std::exchange(treeMode_, tree) != tree) emit treeModeChanged();
}

bool TlsResourcesModel::filterAcceptsRow(int row, const QModelIndex& parent) const {
    const QModelIndex index = source_.index(row, 0, parent);
    if (index.data(TypeRole) == Server) return treeMode_;
    return index.data(IsTreeItemRole) == treeMode_;
}

QVariantMap TlsResourcesModel::getItem(const QModelIndex& index) const {
    const QVariant type = index.data(TypeRole);
    if (!type.isValid()) {
        kvr::log::debug("Cannot get item: Model index is invalid");
        return {};
    }
    QVariantMap item;
    const int last = type == Server ? HostRole : IsFavoriteRole;
    for (int role = TypeRole; role <= last; ++role) item[roleNames()[role]] = index.data(role);
    return item;
}

bool TlsResourcesModel::checkIfServerIsAlreadyAdded(const QString& host) const {
    return std::ranges::any_of(topItems(), [&](const QStandardItem* item) {
        return isServer(*item) && isAt(*item, host);
    });
}

bool TlsResourcesModel::checkIfResourceIsAlreadyAdded(const QString& host, int port) const {
    return std::ranges::any_of(topItems(), [&](const QStandardItem* item) {
        return !isServer(*item) && isAt(*item, host) &&
               item->data(RemotePortRole) == static_cast<std::uint16_t>(port);
    });
}
