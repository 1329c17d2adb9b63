// The gateway connections of a profile: addresses that are tried in turn.
#include <algorithm>

#include "core/config/config.h"
#include "core/hub/hui.h"
#include "core/messages/codes.h"

namespace UserInterface {

namespace {

using Connections = std::list<ConnectionConfigStruct>;

Connections::iterator find(Connections& connections, const std::string& name) {
    return std::ranges::find(connections, name, &ConnectionConfigStruct::name);
}

/// Takes over what the bag brings. False: that is nothing.
bool apply(const ParameterBag& bag, ConnectionConfigStruct& connection) {
    const auto port = [&](ParameterType id) {
        return static_cast<std::uint16_t>(bag.getIntValue(id));
    };
    bool changed = false;
    const auto brings = [&](ParameterType id) {
        const bool exists = bag.isParamExists(id);
        changed = changed || exists;
        return exists;
    };
    if (const std::string server = bag.getStrValue(Param::Server); !server.empty()) {
        connection.address = server;
        changed = true;
    }
    if (brings(Param::TcpPort)) connection.tcpPort = connection.udpPort = port(Param::TcpPort);
    if (brings(Param::UdpPort)) connection.udpPort = port(Param::UdpPort);
    if (brings(Param::Note)) connection.note = bag.getStrValue(Param::Note);
    if (brings(Param::Protocol))
        connection.isTcp = static_cast<std::uint8_t>(bag.getIntValue(Param::Protocol)) == 1;
    return changed;
}

/// Only a new connection brings its proxy.
_proxy_params proxyOf(const ParameterBag& bag) {
    _proxy_params proxy;
    proxy.address = bag.getStrValue(Param::ProxyAddress);
    proxy.port = static_cast<std::uint16_t>(bag.getIntValue(Param::ProxyPort, 0));
    if (bag.isParamExists(Param::ProxyAuthType)) proxy.auth = bag.getStrValue(Param::ProxyAuthType);
    proxy.login = bag.getStrValue(Param::ProxyLogin);
    proxy.password = bag.getStrValue(Param::ProxyPassword);
    return proxy;
}

/// The place for what is to be the n-th.
Connections::iterator place(Connections& connections, int position) {
    if (position <= 0 || static_cast<std::size_t>(position) > connections.size())
        return connections.end();
    return std::next(connections.begin(), position - 1);
}

/// Only the connections are new. Everything else, stored passwords above all, stays as it is in the
/// store, even if it cannot be read now.
int save(Config config, _Account& profile, bool keepConnections) {
    profile.presentMask = 0;
    return config.ModifyAccount(profile, "", keepConnections);
}

}  // namespace

int HUI::addConnectionHandler(ParameterBag& bag) {
    _Account profile(bag.getStrValue(Param::Profile));
    if (profile.name.empty() || profileStore().GetAccount(profile) < 0)
        return kvr::result::noSuchProfile;

    ConnectionConfigStruct connection;
    connection.isTcp = true;
    connection.proxy = proxyOf(bag);
    apply(bag, connection);
    if (connection.address.empty()) return kvr::result::invalidParameters;
    connection.name = bag.getStrValue(Param::Name);
    if (connection.name.empty()) connection.name = connection.address;
    if (find(profile.connections, connection.name) != profile.connections.end())
        return kvr::result::alreadyExists;

    profile.connections.insert(place(profile.connections, bag.getIntValue(Param::Position)),
                               connection);
    return save(profileStore(), profile, false);
}

int HUI::modifyConnectionHandler(ParameterBag& bag) {
    _Account profile(bag.getStrValue(Param::Profile));
    if (profile.name.empty() || profileStore().GetAccount(profile) < 0)
        return kvr::result::noSuchProfile;
    const std::string name = bag.getStrValue(Param::Name);
    if (name.empty()) return kvr::result::invalidParameters;
    Connections& connections = profile.connections;
    const auto connection = find(connections, name);
    if (connection == connections.end()) return kvr::result::connectionNotFound;

    const bool changed = apply(bag, *connection);
    const int count = static_cast<int>(connections.size());
    const int from = static_cast<int>(std::distance(connections.begin(), connection)) + 1;
    const int to = std::min(bag.getIntValue(Param::Position), count);
    const bool moves = to > 0 && to != from;
    if (moves) {
        Connections moved;
        moved.splice(moved.end(), connections, connection);
        connections.splice(place(connections, to), moved);
    }
    return changed || moves ? save(profileStore(), profile, false) : kvr::result::nothingChanged;
}

int HUI::delConnectionHandler(ParameterBag& bag) {
    _Account profile(bag.getStrValue(Param::Profile));
    const std::string name = bag.getStrValue(Param::Name);
    if (profile.name.empty() || name.empty()) return kvr::result::invalidParameters;
    if (profileStore().GetAccount(profile) < 0) return kvr::result::noSuchProfile;
    const auto connection = find(profile.connections, name);
    if (connection == profile.connections.end()) return kvr::result::connectionNotFound;
    profile.connections.erase(connection);
    return save(profileStore(), profile, true);
}

}  // namespace UserInterface
