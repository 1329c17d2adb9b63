// Changes of the user's own resources: first in their file, then in the rows.
#include <algorithm>
#include <cstdint>

#include "core/log/log.h"
#include "gui/app/executor.h"
#include "gui/app/systemtray.h"
#include "gui/models/tlsresourcesmodel.h"
#include "gui/shared/texts.h"

namespace {

std::list<Resource>& listOf(UserSettingsData& data, int type) {
    return type == TlsResourcesModel::ProxyResource ? data.resources : data.tunnels;
}

/// The record of a row. Those that came without an id share one: the rest tells them apart.
std::list<Resource>::iterator findIn(std::list<Resource>& list, const QModelIndex& row) {
    using Model = TlsResourcesModel;
    const auto id = row.data(Model::IdRole).toULongLong();
    const auto shown = std::ranges::find_if(list, [&](const Resource& resource) {
        return resource.id == id && row.data(Model::NameRole) == qt(resource.name) &&
               row.data(Model::HostRole) == qt(resource.host) &&
               row.data(Model::RemotePortRole) == resource.remotePort;
    });
    return shown != list.end() ? shown : std::ranges::find(list, id, &Resource::id);
}

/// Ids in the two lists can overlap, so only the type tells which one is meant.
Resource* find(UserSettingsData& data, const QModelIndex& row, int type) {
    auto& list = listOf(data, type);
    const auto found = findIn(list, row);
    if (found != list.end()) return &*found;
    kvr::log::debug("Cannot update resource: Resource with ID \"%u\" not found") %
        row.data(TlsResourcesModel::IdRole).toULongLong();
    return nullptr;
}

std::uint64_t nextId(const UserSettingsData& data) {
    std::uint64_t last = 0;
    for (const auto* list : {&data.resources, &data.tunnels})
        for (const Resource& resource : *list)
            if (resource.id != Resource().id) last = std::max(last, resource.id);  // has one
    return last + 1;
}

/// Takes over what the map holds.
void update(Resource& resource, const QVariantMap& params) {
    const auto take = [&](const char* key, auto assign) {
        if (params.contains(key)) assign(params[key]);
    };
    take("name", [&](const QVariant& name) { resource.name = name.toString().toStdString(); });
    take("host", [&](const QVariant& host) {
        resource.host = resource.hostForHandshake = host.toString().toStdString();
    });
    take("remotePort", [&](const QVariant& port) {
        resource.remotePort = static_cast<std::uint16_t>(port.toInt());
    });
    take("description",
         [&](const QVariant& text) { resource.description = text.toString().toStdString(); });
    take("hasStartPage", [&](const QVariant& has) { resource.isStartPage = has.toBool(); });
    take("isFavorite", [&](const QVariant& is) { resource.isFavorite = is.toBool(); });
}

}  // namespace

void TlsResourcesModel::inform(const QString& text) {
    SystemTray::instance()->showMessage(tr("TLS resources"), text, SystemTray::Information);
}

void TlsResourcesModel::warn(const QString& text) {
    SystemTray::instance()->showMessage(tr("TLS resources"), text, SystemTray::Warning);
}

void TlsResourcesModel::tellWhetherSaved(bool saved) {
    if (saved)
        inform(tr("Resource information saved"));
    else
        warn(tr("Failed to save resource information"));
}

/// Each change reads the file anew. False when `change` says so, and for a file that would be lost.
bool TlsResourcesModel::changeFile(const std::function<bool(UserSettingsData&)>& change) const {
    UserSettings file(Executor::instance()->username);
    if (file.isDamaged()) return false;
    UserSettingsData data = file.getData();
    if (!change(data)) return false;
    file.setData(data);
    return file.saveConfig();
}

void TlsResourcesModel::addResource(const QVariantMap& params) {
    Resource resource;
    resource.type = params["type"] == ProxyResource ? ProxyResource : Tunnel;
    resource.tlsServerId = params["serverId"].toULongLong();
    update(resource, params);
    QStandardItem* const group = createParentItemForManuallyAddedResources();
    const bool saved = changeFile([&](UserSettingsData& data) {
        resource.id = nextId(data);
        listOf(data, resource.type).push_back(resource);
        return true;
    });
    if (saved) {
        append(resource, *group);
        emit resourceAddedByUser();
        if (resource.isFavorite) emit favoritesUpdated();
        Executor::instance()->askServiceToReloadResourcesConfig();
    } else {
        kvr::log::debug("Cannot add resource: Failed to save information to file");
    }
    tellWhetherSaved(saved);
}

void TlsResourcesModel::setResourceParams(const QModelIndex& index, const QVariantMap& params) {
    if (!index.data(IdRole).isValid()) {
        kvr::log::debug("Cannot update resource: Model index is invalid");
        return tellWhetherSaved(false);
    }
    Resource resource;
    const bool saved = changeFile([&](UserSettingsData& data) {
        Resource* const stored = find(data, index, params["type"].toInt());
        if (!stored) return false;
        update(*stored, params);
        resource = *stored;
        return true;
    });
    if (saved) {
        const bool wasFavorite = index.data(IsFavoriteRole).toBool();
        for (QStandardItem* const item : itemsOf(index)) updateResourceItem(*item, resource);
        if (resource.isFavorite != wasFavorite) emit favoritesUpdated();
        Executor::instance()->askServiceToReloadResourcesConfig();
    } else {
        kvr::log::debug("Cannot update resource: Failed to save information to file");
    }
    tellWhetherSaved(saved);
}

void TlsResourcesModel::toggleIsFavoriteFlag(const QModelIndex& index) {
    if (!index.data(IdRole).isValid()) {
        kvr::log::debug("Cannot update resource: Model index is invalid");
        return;
    }
    const int type = index.data(TypeRole).toInt();
    const bool favorite = !index.data(IsFavoriteRole).toBool();
    const bool saved = changeFile([&](UserSettingsData& data) {
        Resource* const stored = find(data, index, type);
        if (stored) stored->isFavorite = favorite;
        return stored != nullptr;
    });
    if (!saved) return tellWhetherSaved(false);
    for (QStandardItem* const item : itemsOf(index)) item->setData(favorite, IsFavoriteRole);
    emit favoritesUpdated();
}

void TlsResourcesModel::removeItem(const QModelIndex& index) {
    const QVariant type = index.data(TypeRole);
    if (!type.isValid()) {
        kvr::log::debug("Cannot remove item: Model index is invalid");
        return;
    }
    if (type == Server) return removeServer(index.data(IdRole).toULongLong());

    const bool wasFavorite = index.data(IsFavoriteRole).toBool();
    const bool saved = changeFile([&](UserSettingsData& data) {
        auto& list = listOf(data, type.toInt());
        const auto place = findIn(list, index);
        if (place != list.end()) list.erase(place);
        return true;
    });
    if (!saved) return tellWhetherSaved(false);
    refresh();
    if (wasFavorite) emit favoritesUpdated();
    Executor::instance()->askServiceToReloadResourcesConfig();
}
