// The addresses of the profile that is being edited.
#include <algorithm>
#include <iterator>
#include <ranges>

#include "gui/models/profilesmodel.h"
#include "gui/shared/texts.h"

namespace {

void change(ConnectionConfigStruct& connection, const QString& address, const QString& port,
            int isTcp, const QString& note) {
    connection.address = address.toStdString();
    connection.isTcp = isTcp == 1;
    (connection.isTcp ? connection.tcpPort : connection.udpPort) =
        static_cast<std::uint16_t>(port.toInt());
    connection.note = note.toStdString();
}

}  // namespace

/// Older configurations have no list for the older gateways, whose profiles hold an address of
/// their own. It is tried first.
void ProfilesModel::listOwnAddress(_Account& profile) {
    const ConnectionConfigStruct& own = profile.connection;
    const auto listed =
        std::ranges::find(profile.connections, own.address, &ConnectionConfigStruct::address);
    if (own.params.rasVersion == 4 || own.address.empty() || listed != profile.connections.end())
        return;
    ConnectionConfigStruct first;
    first.name = first.address = own.address;
    first.tcpPort = first.udpPort = own.params.serverPort;
    first.isTcp = own.isTcp;
    profile.connections.push_front(first);
}

/// Null when the row is neither -1 nor that of a profile.
ProfilesModel::Connections* ProfilesModel::connectionsOf(int row) {
    if (row == -1) return &newConnections_;
    _Account* const edited = profile(row);
    return edited ? &edited->connections : nullptr;
}

void ProfilesModel::addConnection(int row, const QString& name, const QString& address,
                                  const QString& port, int isTcp, const QString& note) {
    Connections* const connections = connectionsOf(row);
    if (!connections) return;
    ConnectionConfigStruct connection;
    connection.name = name.toStdString();
    change(connection, address, port, isTcp, note);
    connections->push_back(connection);
}

void ProfilesModel::setConnectionParams(int row, const QString& name, const QString& address,
                                        const QString& port, int isTcp, const QString& note) {
    Connections* const connections = connectionsOf(row);
    if (!connections) return;
    const auto reversed = *connections | std::views::reverse;
    const auto found =
        std::ranges::find(reversed, name.toStdString(), &ConnectionConfigStruct::name);
    if (found != reversed.end()) change(*found, address, port, isTcp, note);
}

void ProfilesModel::removeConnection(int row, const QString& name) {
    Connections* const connections = connectionsOf(row);
    if (!connections) return;
    const auto found =
        std::ranges::find(*connections, name.toStdString(), &ConnectionConfigStruct::name);
    if (found == connections->end()) return;
    beginResetModel();
    connections->erase(found);
    if (row != -1) removedConnections_ << name;
    endResetModel();
}

void ProfilesModel::moveConnection(int row, int connection, int by) {
    Connections* const connections = connectionsOf(row);
    if (!connections) return;
    const int count = static_cast<int>(connections->size()), other = connection + by;
    if (std::min(connection, other) < 0 || std::max(connection, other) >= count) return;
    std::swap(*std::next(connections->begin(), connection),
              *std::next(connections->begin(), other));
}

QVariantList ProfilesModel::getConnections() {
    QVariantList rows;
    if (const Connections* const connections = connectionsOf(currentProfile_))
        for (const ConnectionConfigStruct& one : *connections)
            rows << QVariant(QStringList{qt(one.name), qt(one.address),
                                         QString::number(one.isTcp ? one.tcpPort : one.udpPort),
                                         qt(one.note)});
    return rows;
}
