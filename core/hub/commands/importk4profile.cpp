// Profiles for the newer gateways.
#include <algorithm>
#include <nlohmann/json.hpp>

#include "core/certs/encoding.h"
#include "core/hub/commands/profileimport.h"
#include "core/messages/codes.h"
#include "k4proto/import/profile.h"
#include "k4proto/import/profile_parts.h"

namespace UserInterface {

using k4proto::profile::find;
using nlohmann::json;

namespace {

/// Connections are found by their names, so each gets one of its own.
std::string freeName(const std::list<ConnectionConfigStruct>& connections,
                     const std::string& name) {
    std::string free = name;
    for (int i = 2; std::ranges::count(connections, free, &ConnectionConfigStruct::name); ++i)
        free = name + "_" + std::to_string(i);
    return free;
}

/// Those of default entries lead the list. Answers whether there are any.
bool readConnections(const json& entries, std::list<ConnectionConfigStruct>& connections) {
    bool hasDefault = false;
    for (const json& entry : entries) {
        int position = 0;
        for (const json& from : entry.value("connections", json::array())) {
            ConnectionConfigStruct connection;
            connection.address = from.value("host", "");
            connection.tcpPort = from.value("tcpPort", connection.tcpPort);
            connection.udpPort = from.value("udpPort", connection.udpPort);
            connection.isTcp = true;
            std::string name = from.value("name", "");
            if (name.empty()) name = connection.address;
            if (name.empty()) name = "Connection_" + std::to_string(position);
            connection.name = freeName(connections, name);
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
    const bool isDefault = readConnections(*entries, profile.connections);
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
    if (isDefault) import.makeDefault();
    if (const json* const servers = find(document, "server"))
        for (const json& server : *servers)
            import.trustServer(
                SecContainer(std::string_view(server.get_ref<const std::string&>())));
    return !hasCertificate ? -kvr::result::importedWithoutCertificate
           : !keys         ? -kvr::result::importedWithoutKey
                           : 0;
} catch (const std::exception& error) {
    displayMessage(error.what(), 3);
    return kvr::result::profileNotImported;
}

}  // namespace UserInterface
