// TLS gateways ("servers"), and what the user reaches through them: resources behind the gateway's
// proxy and tunnels.
//
// The model is both a tree, of servers with their resources, and a list of the resources alone. The
// source has each resource twice, as a child of its server and at the top, and the filter shows one
// of them. Resources without a server have a group of their own, which counts as server 0.
//
// Resources are the user's own and change in their file. Servers are the machine's: the service
// changes them, and answers some time after it was asked.
#pragma once

#include <QSortFilterProxyModel>
#include <QStandardItemModel>
#include <QVariantMap>
#include <functional>
#include <vector>

#include "core/settings/usersettings.h"

class TlsResourcesModel : public QSortFilterProxyModel {
    Q_OBJECT

    /// For the screens. What is shown changes with switchToTree() and switchToList().
    Q_PROPERTY(bool treeMode READ treeMode WRITE setTreeMode NOTIFY treeModeChanged)

public:
    enum ItemType { ProxyResource = 1, Tunnel = 2, Server = 3 };
    Q_ENUM(ItemType)
    enum DataRole {
        TypeRole = Qt::UserRole + 1,
        IdRole,  // of servers, or of resources and tunnels together
        NameRole,
        HostRole,
        RemotePortRole,
        DescriptionRole,
        ServerIdRole,
        HasStartPageRole,
        IsFavoriteRole,
        ServerDescriptionRole,
        StatusRole,      // "good", or what the service says
        IsTreeItemRole,  // not of servers
    };
    Q_ENUM(DataRole)

    /// The rows follow when the event loop is idle.
    explicit TlsResourcesModel(QObject* parent = nullptr);

    QHash<int, QByteArray> roleNames() const override;

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void switchToTree() { show(true); }
    Q_INVOKABLE void switchToList() { show(false); }
    /// The roles by their names, without what belongs to the display.
    Q_INVOKABLE QVariantMap getItem(const QModelIndex& index) const;
    Q_INVOKABLE bool checkIfServerIsAlreadyAdded(const QString& host) const;
    Q_INVOKABLE bool checkIfResourceIsAlreadyAdded(const QString& host, int port) const;

    // Changes take the keys that getItem() gives, and notifications tell what came of them.

    Q_INVOKABLE void addResource(const QVariantMap& params);
    Q_INVOKABLE void setResourceParams(const QModelIndex& index, const QVariantMap& params);
    Q_INVOKABLE void toggleIsFavoriteFlag(const QModelIndex& index);
    Q_INVOKABLE void addServer(const QVariantMap& params);
    Q_INVOKABLE void setServerParams(const QModelIndex& index, const QVariantMap& params);
    Q_INVOKABLE void removeItem(const QModelIndex& index);

    bool treeMode() const { return treeMode_; }
    void setTreeMode(bool tree);

signals:
    void treeModeChanged();
    void favoritesUpdated();
    /// Indexes are void in between.
    void modelDataAboutToBeRefreshed();
    void modelDataRefreshed();
    void resourceAddedByUser();

protected:
    bool filterAcceptsRow(int row, const QModelIndex& parent) const override;

private:
    using Items = std::vector<QStandardItem*>;

    void show(bool tree);
    Items topItems() const;
    Items itemsOf(qulonglong id, int type) const;
    /// Both items of a resource.
    Items itemsOf(const QModelIndex& resource) const;
    QStandardItem* server(qulonglong id) const;
    /// Their group, which appears with the first of them.
    QStandardItem* createParentItemForManuallyAddedResources();
    QString makeServerDescription(qulonglong serverId) const;
    static QStandardItem* serverItem(qulonglong id, const QString& name, const QString& host);
    QStandardItem* createResourceItem(const Resource& resource, bool isTreeItem) const;
    static void updateResourceItem(QStandardItem& item, const Resource& resource);
    void append(const Resource& resource, QStandardItem& server);

    // tlsresourcesmodel_editing.cpp
    bool changeFile(const std::function<bool(UserSettingsData&)>& change) const;
    static void inform(const QString& text);
    static void warn(const QString& text);
    static void tellWhetherSaved(bool saved);

    // tlsresourcesmodel_service.cpp
    void listen();
    void saveServer(const QVariantMap& params, const QVariant& id);
    void removeServer(qulonglong id);
    void onResourcesListReceived(const QString& json);
    void onTLSServerInfoSaved(qulonglong serverId, const QString& name, const QString& host);
    static void onFailedToSaveTlsServerInfo();
    void onTlsServerDeleted(qulonglong serverId);
    static void onFailedToDeleteTlsServer();

    QStandardItemModel source_;
    bool treeMode_ = true;
};
