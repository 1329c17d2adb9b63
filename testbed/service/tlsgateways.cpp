#include "testbed/service/tlsgateways.h"

#include <algorithm>

#include "common/json.h"
#include "core/log/log.h"
#include "core/settings/publicsettings.h"
#include "core/settings/tlsserverconfiginfo.h"
#include "core/settings/usersettings.h"
#include "core/users/rights.h"
#include "testbed/service/access.h"

namespace service {
namespace {

using nlohmann::json;

/// Throws when they are too much for a file that everybody reads.
void checkLength(const std::list<TlsServer>& servers) {
    const auto isLong = [](const TlsServer& server) {
        return std::max(server.name.size(), server.host.size()) > 255;
    };
    if (servers.size() > 1000 || std::ranges::any_of(servers, isLong))
        throw std::length_error("too many gateways, or a name is too long");
}

/// Saves them changed. Throws when that fails, as all below.
void changeServers(const std::function<void(std::list<TlsServer>&)>& change) {
    PublicSettings servers;
    if (servers.isDamaged()) throw std::runtime_error("damaged settings");
    PublicSettingsData data = servers.getData();
    change(data.servers);
    servers.setData(data);
    if (!servers.saveConfig()) throw std::runtime_error("settings not saved");
}

json saveServer(const json& wanted) {
    TlsServer server{0, wanted.at("name"), wanted.at("host")};
    changeServers([&](std::list<TlsServer>& servers) {
        const auto place = [&](std::uint64_t id) {
            return std::ranges::find(servers, id, &TlsServer::tlsServerId);
        };
        if (wanted.contains("serverId")) {
            server.tlsServerId = wanted["serverId"];
            const auto known = place(server.tlsServerId);
            if (known == servers.end()) throw std::runtime_error("no such gateway");
            *known = server;
        } else {
            while (place(++server.tlsServerId) != servers.end()) continue;
            servers.push_back(server);
        }
        checkLength(servers);
    });
    return {{"serverId", server.tlsServerId}, {"name", server.name}, {"host", server.host}};
}

json deleteServer(const json& wanted) {
    const std::uint64_t id = wanted.at("serverId");
    changeServers([&](std::list<TlsServer>& servers) {
        if (!std::erase_if(servers, [&](const auto& server) { return server.tlsServerId == id; }))
            throw std::runtime_error("no such gateway");
    });
    return {{"serverId", id}};
}

json resourcesOf(const std::string& user) {
    const auto states = [](const std::list<Resource>& resources) {
        json all = json::array();
        for (const auto& resource : resources)
            all.push_back(
                {{"host", resource.host}, {"port", resource.remotePort}, {"status", "good"}});
        return all;
    };
    const UserSettingsData data = kvr::asUser(user, [&] {
        UserSettings stored(user);
        stored.load();
        return stored.getData();
    });
    return {{"resources", states(data.resources)}, {"tunnels", states(data.tunnels)}};
}

/// Each file takes what it knows.
json import(const json& all, const std::string& user) {
    const auto take = [&](const char* member, SettingsFile&& file) {
        if (!all.contains(member)) return;
        if (!file.fromJson(all) || !file.saveConfig())
            throw std::runtime_error(std::string(member) + " not saved");
    };
    PublicSettings gateways;
    if (all.contains("servers") && gateways.fromJson(all)) checkLength(gateways.getData().servers);
    take("servers", std::move(gateways));
    kvr::asUser(user, [&] {
        take("resources", UserSettings(user));
        take("configInfo", TlsServerConfigInfo(user));
    });
    return 1;
}

}  // namespace

void TlsGateways::handle(const std::shared_ptr<Client>& client, std::uint32_t type,
                         Reader content) {
    const std::string user = nameOf(*client), text = content.text(content.left());
    const auto answer = [&](Tell done, Tell failed, const auto& work) {
        try {
            client->tell(done, work(kvr::parseJson(text)).dump());
        } catch (const std::exception& error) {
            kvr::log::error("<%s> TLS gateways: %s") % user % error.what();
            client->tell(failed, "0");
        }
    };
    switch (static_cast<Tls>(type)) {
        case Tls::SaveServer:
            return answer(Tell::ServerSaved, Tell::ServerNotSaved, saveServer);
        case Tls::DeleteServer:
            return answer(Tell::ServerDeleted, Tell::ServerNotDeleted, deleteServer);
        case Tls::ImportResources:
            return answer(Tell::ResourcesImported, Tell::ResourcesImported,
                          [&](const json& all) { return import(all, user); });
        case Tls::CountConnections:
            return client->tell(Tell::ConnectionCount, std::string(4, '\0'));
        case Tls::ListResources:
            return client->tell(Tell::Resources, resourcesOf(user).dump());
        case Tls::UpdateResources: {
            PublicSettings stored;
            stored.load();
            for (const TlsServer& server : stored.getData().servers)
                if (text.empty() || text == server.host)
                    client->tell(Tell::ResourcesUpdated, "0 " + server.host);
            return;
        }
        case Tls::CloseConnections:
        case Tls::ReadResourcesAgain:
        case Tls::Locale:
            return;
    }
}

}  // namespace service
