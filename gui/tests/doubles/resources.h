// The TLS servers and resources of somebody who has a few of each. QML has no trees of its own.
#pragma once

#include <QStandardItemModel>
#include <QVariantMap>

class ResourcesDouble : public QStandardItemModel {
    Q_OBJECT

public:
    enum ItemType { ProxyResource = 1, Tunnel = 2, Server = 3 };
    Q_ENUM(ItemType)

    explicit ResourcesDouble(QObject* parent = nullptr);

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void switchToTree() { show(true); }
    Q_INVOKABLE void switchToList() { show(false); }
    Q_INVOKABLE QVariantMap getItem(const QModelIndex& index) const;
    Q_INVOKABLE bool checkIfServerIsAlreadyAdded(const QString& host) const;
    Q_INVOKABLE bool checkIfResourceIsAlreadyAdded(const QString& host, int port) const;

    Q_INVOKABLE void addResource(const QVariantMap& params) { note("addResource", {}, params); }
    Q_INVOKABLE void setResourceParams(const QModelIndex& index, const QVariantMap& params) {
        note("setResourceParams", index, params);
    }
    Q_INVOKABLE void toggleIsFavoriteFlag(const QModelIndex& index) {
        note("toggleIsFavoriteFlag", index);
    }
    Q_INVOKABLE void addServer(const QVariantMap& params) { note("addServer", {}, params); }
    Q_INVOKABLE void setServerParams(const QModelIndex& index, const QVariantMap& params) {
        note("setServerParams", index, params);
    }
    Q_INVOKABLE void removeItem(const QModelIndex& index) { note("removeItem", index); }

    /// What was told to change since the last time.
    std::string takeCalls() { return std::exchange(calls_, {}); }

signals:
    void favoritesUpdated();
    void modelDataAboutToBeRefreshed();
    void modelDataRefreshed();
    void resourceAddedByUser();

private:
    void show(bool tree);
    void note(const char* function, const QModelIndex& index, const QVariantMap& params = {});

    QList<QVariantMap> items_;
    bool tree_ = true;
    std::string calls_;
};
