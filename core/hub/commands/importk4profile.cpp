// Profiles for the newer gateways.
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <unordered_map>

#include "core/certs/encoding.h"
#include "core/hub/commands/profileimport.h"
#include "core/messages/codes.h"
#include "k4proto/import/profile.h"
#include "k4proto/import/profile_parts.h"

namespace UserInterface {

using k4proto::profile::find;
using nlohmann::json;

namespace {

/// Connections are found by their names, so each gets one of its own. `taken` are those given so
/// far, each with the last number that was tried behind it.
std::string freeName(std::unordered_map<std::string, int>& taken, const std::string& name) {
    const auto [entry, isFree] = taken.try_emplace(name, 1);
    if (isFree) return name;
    std::string free;
    do free = name + "_" + std::to_string(++entry->second);
    while (!taken.try_emplace(free, 1).second);
    return free;
}

/// Those of default entries lead the list. Answers whether there are any.
bool readConnections(const json& entries, std::list<ConnectionConfigStruct>& connections) {
    bool hasDefault = false;
    std::unordered_map<std::string, int> taken;
    for (const json& entry : entries) {
        const json* const listed = find(entry, "connections");
        if (!listed) continue;
        int position = 0;
        for (const json& from : *listed) {
            // Some millions fit into a profile, but neither into memory nor into the store.
            if (connections.size() == 10'000) throw std::runtime_error("too many connections");
            ConnectionConfigStruct connection;
            connection.address = from.value("host", "");
            if (from.contains("tcpPort")) connection.tcpPort = portIn(from["tcpPort"]);
            if (from.contains("udpPort")) connection.udpPort = portIn(from["udpPort"]);
            connection.isTcp = true;
            std::string name = from.value("name", "");
            if (name.empty()) name = connection.address;
            if (name.empty()) name = "Connection_" + std::to_string(position);
            connection.name = freeName(taken, name);
            ++position;

            const bool isDefault = entry.value("default", false);
            hasDefault = hasDefault || isDefault;
            connections.insert(isDefault ? connections.begin() : connections.end(), connection);
        }
    }
    return hasDefault;
}

}  // namespace

int HUI::importK4ProfileFromJson(const k4proto::profile::ProfileAdaptParams<char>& params,
                                 ParameterBag& bag, const json& document) try {
    const json* const entries = find(document, "profiles");
    if (!entries) return kvr::result::noProfileInFile;
    const json& first = entries->at(0);
    const json* const keys = find(document, "keys");
    const bool hasCertificate = first.contains("cert_uuid");
    const std::string login = hasCertificate ? "" : first.value("login", "");

    ProfileImport import(*this, bag);
    _Account& profile = import.profile;
    UserConfigStruct& user = profile.userConfig;
    import.isDefault = readConnections(*entries, profile.connections);
    if (const json* const servers = find(document, "server"))
        for (const json& server : *servers)
            import.trustServer(
                SecContainer(std::string_view(server.get_ref<const std::string&>())));
    std::string name;
    if (!bag.isParamExists(Param::Name)) name = first.at(first.contains("name") ? "name" : "login");
    if (const int result = import.complete(
            name, (keys ? KeyStorageWanted : 0) | (login.empty() ? 0 : LoginPasswordWanted)))
        return result;

    if (hasCertificate) {
        const std::string keyName = keys ? keys->at(0).at("containerName").get<std::string>() : "";
        if (const int result = import.storeIdentity(kvr::toContainer(params.userCert),
                                                    kvr::toContainer(params.keyContainer), keyName))
            return result;
    } else if (!login.empty()) {
        user.authType = 1;
        user.login = login;
        profile.presentMask |= _Account::UserLogin;
        if (const int result =
                import.take(Param::LoginPassword, user.password, _Account::UserPassword))
            return result;
    }
    if (const int result = import.save()) return result;
    return !hasCertificate ? -kvr::result::importedWithoutCertificate
           : !keys         ? -kvr::result::importedWithoutKey
                           : 0;
} catch (const std::exception& error) {
    displayMessage(error.what(), 3);
    return kvr::result::profileNotImported;
}

}  // namespace UserInterface
