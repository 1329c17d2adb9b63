#include "gui/tests/doubles/resources.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QTimer>

namespace {

const QStringList roles = {
    "type",        "id",       "name",         "host",       "remotePort",
    "description", "serverId", "hasStartPage", "isFavorite", "serverDescription",
    "status"};

QVariantMap server(int id, const char* name, const char* host) {
    return {{"type", ResourcesDouble::Server}, {"id", id}, {"name", name}, {"host", host}};
}

QVariantMap resource(int server, int id, const char* name, const char* host, int port, int type,
                     const char* status = "good") {
    return {{"type", type},
            {"id", id},
            {"name", name},
            {"host", host},
            {"remotePort", port},
            {"description", ""},
            {"serverId", server},
            {"hasStartPage", false},
            {"isFavorite", id == 1},
            {"serverDescription", server ? "Центральный офис (tls1.example.ru)" : ""},
            {"status", status}};
}

}  // namespace

ResourcesDouble::ResourcesDouble(QObject* parent) : QStandardItemModel(parent) {
    items_ = {
        server(7, "Центральный офис", "tls1.example.ru"),
        server(9, "Branch", "tls2.example.ru"),
        server(0, "Manually added", ""),
        resource(7, 1, "Портал", "portal.example.ru", 443, ProxyResource),
        resource(7, 2, "База данных", "db.example.ru", 5432, Tunnel, "Server does not answer"),
        resource(0, 3, "Wiki", "wiki.example.ru", 443, ProxyResource)};
    QHash<int, QByteArray> names;
    for (int i = 0; i < roles.size(); ++i) names[Qt::UserRole + 1 + i] = roles[i].toLatin1();
    setItemRoleNames(names);
    QTimer::singleShot(0, this, &ResourcesDouble::refresh);
}

void ResourcesDouble::refresh() {
    emit modelDataAboutToBeRefreshed();
    show(tree_);
    emit modelDataRefreshed();
}

void ResourcesDouble::show(bool tree) {
    tree_ = tree;
    clear();
    QHash<int, QStandardItem*> servers;
    for (const QVariantMap& values : items_) {
        const bool isServer = values["type"] == Server;
        if (isServer && !tree) continue;
        auto* item = new QStandardItem;
        for (int i = 0; i < roles.size(); ++i)
            item->setData(values[roles[i]], Qt::UserRole + 1 + i);
        if (isServer) servers[values["id"].toInt()] = item;
        (tree && !isServer ? servers[values["serverId"].toInt()] : invisibleRootItem())
            ->appendRow(item);
    }
}

QVariantMap ResourcesDouble::getItem(const QModelIndex& index) const {
    if (!index.isValid()) return {};
    const int last = roles.indexOf(index.data(Qt::UserRole + 1) == Server ? "host" : "isFavorite");
    QVariantMap values;
    for (int i = 0; i <= last; ++i) values[roles[i]] = index.data(Qt::UserRole + 1 + i);
    return values;
}

bool ResourcesDouble::checkIfServerIsAlreadyAdded(const QString& host) const {
    return std::any_of(items_.begin(), items_.end(), [&](const QVariantMap& item) {
        return item["type"] == Server && item["host"] == host;
    });
}

bool ResourcesDouble::checkIfResourceIsAlreadyAdded(const QString& host, int port) const {
    return std::any_of(items_.begin(), items_.end(), [&](const QVariantMap& item) {
        return item["type"] != Server && item["host"] == host && item["remotePort"] == port;
    });
}

void ResourcesDouble::note(const char* function, const QModelIndex& index,
                           const QVariantMap& params) {
    const auto values = QJsonDocument(QJsonObject::fromVariantMap(params));
    calls_ += function + ('(' + getItem(index)["name"].toString().toStdString()) + ") " +
              values.toJson(QJsonDocument::Compact).toStdString() + '\n';
}
