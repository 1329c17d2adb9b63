// Profiles for the older gateways. They connect like those for the newer ones, which also open the
// older key containers.
#include <nlohmann/json.hpp>

#include "core/certs/encoding.h"
#include "core/hub/commands/profileimport.h"
#include "core/messages/codes.h"
#include "core/messages/messages.h"
#include "core/misc.h"
#include "core/utf8.h"
#include "k4proto/import/profile.h"
#include "k4proto/import/profile_parts.h"

namespace UserInterface {

using k4proto::profile::find, k4proto::profile::decoded;
using nlohmann::json;

namespace {

/// Leaves the target as it is when there is no such member.
template <typename T>
void read(const json& object, const char* name, T& target) {
    if (const json* const member = find(object, name)) target = member->get<T>();
}
void read(const json& object, const char* name, std::uint16_t& port) {
    if (const json* const member = find(object, name)) port = portIn(*member);
}

/// The same, and marks the field of the profile.
template <typename T>
void read(const json& object, const char* name, T& target, _Account& profile,
          _Account::Field field) {
    if (!find(object, name)) return;
    read(object, name, target);
    profile.presentMask |= field;
}

}  // namespace

int HUI::importK3ProfileFromJson(const k4proto::profile::ProfileAdaptParams<unsigned char>& params,
                                 ParameterBag& bag, const json& document) try {
    const json* const common = find(document, "common");
    if (!common) {
        displayMessage(kvr::messages::titled_error_string(kvr::result::noCommonSection), 6);
        return kvr::result::profileNotImported;
    }
    std::string name = "ras3_profile_" + getCurTimeStr("%F_%T");
    read(*common, "connection_name", name);
    const bool hasKey = !params.keyContainer.empty(), hasCertificate = !params.userCert.empty();
    ProfileImport import(*this, bag);
    _Account& profile = import.profile;
    ConnectionConfigStruct connection;
    read(*common, "as_address", connection.address);
    connection.name = connection.address;
    connection.isTcp = find(*common, "protocol");  // whatever it says
    std::uint16_t& port = connection.isTcp ? connection.tcpPort : connection.udpPort;
    port = 4433;  // over TCP, too
    read(*common, "as_port", port);
    if (const json* const proxy = find(document, "proxy");
        proxy && proxy->at("use_proxy").get<bool>()) {
        _proxy_params& own = profile.connection.proxy;
        read(*proxy, "address", own.address, profile, _Account::ProxyIp);
        read(*proxy, "port", own.port, profile, _Account::ProxyPort);
        read(*proxy, "authtype", own.auth, profile, _Account::ProxyAuth);
        read(*proxy, "user", own.login, profile, _Account::ProxyLogin);
        read(*proxy, "password", own.password, profile, _Account::ProxyPassword);
        connection.proxy = own;
    }
    if (!connection.address.empty()) profile.connections.push_back(connection);
    read(*common, "set_connection_as_default", import.isDefault);
    const json* const auth = find(document, "auth");
    if (const json* const chains = auth ? find(*auth, "server_cert_chains") : nullptr)
        for (const json& chain : *chains) {
            const std::string bytes = decoded(chain);
            const auto certificates = kvr::readCertificates({bytes.begin(), bytes.end()});
            if (!certificates.empty())  // the gateway's own is the last one
                import.trustServer(kvr::toContainer(certificates.back()->getDer()));
        }

    if (const int result = import.complete(name, hasKey ? KeyStorageWanted : 0)) return result;
    if (hasCertificate)
        if (const int result = import.storeIdentity(SecContainer(params.userCert),
                                                    SecContainer(params.keyContainer),
                                                    fromWideChar(params.keyName.c_str())))
            return result;
    if (const int result = import.save()) return result;
    return !hasCertificate ? -kvr::result::importedWithoutCertificate
           : !hasKey       ? -kvr::result::importedWithoutKey
                           : 0;
} catch (const std::exception& error) {
    displayMessage(error.what(), 3);
    return kvr::result::profileNotImported;
}

}  // namespace UserInterface
