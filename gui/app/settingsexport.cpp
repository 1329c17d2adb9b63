#include "gui/app/settingsexport.h"

#include <memory>

#include "common/base64.h"
#include "core/certs/certprocessor.h"
#include "core/config/config.h"
#include "core/log/log.h"
#include "core/misc.h"
#include "core/settings/generalsettings.h"
#include "core/settings/globalsettings.h"
#include "core/settings/guisettings.h"
#include "core/settings/proxysettings.h"
#include "core/settings/publicsettings.h"
#include "core/settings/tlsserverconfiginfo.h"
#include "core/settings/usersettings.h"
#include "core/users/personals.h"
#include "gui/models/certificatemodel.h"

using nlohmann::json;

namespace {

/// A missing or damaged file counts as the defaults.
template <typename Settings>
json load(Settings settings) {
    settings.loadConfig();
    return settings.toJson();
}

void addProxy(json& object, const _proxy_params& proxy) {
    if (proxy.address.empty()) return;
    object["pp"] = {{"proxy_ip", proxy.address},
                    {"proxy_port", proxy.port},
                    {"proxy_auth", proxy.auth},
                    {"proxy_login", proxy.login},
                    {"proxy_pass", proxy.password}};
}

json connectionToJson(const ConnectionConfigStruct& connection) {
    json object = {
        {"conn_name", connection.name},   {"connection_type", unsigned(connection.isTcp)},
        {"note", connection.note},        {"remote_address", connection.address},
        {"tcp_port", connection.tcpPort}, {"udp_port", connection.udpPort}};
    addProxy(object, connection.proxy);
    return object;
}

json accountToJson(const _Account& profile,
                   const UserInterface::CertProcessor::InfoList& certificates) {
    const ConnectionConfigStruct& connection = profile.connection;
    json object = {{"name", profile.name},
                   {"connection_type", unsigned(connection.isTcp)},
                   {"remote_address", connection.address},
                   {"remote_port", connection.params.serverPort},
                   {"local_address", connection.params.localAddress},
                   {"local_port", connection.params.localPort},
                   {"ctc", connection.params.connectTryCount},
                   {"cti", connection.params.connectTryInterval},
                   {"dot", connection.params.disconnectOnTimeout},
                   {"ras_version", connection.params.rasVersion},
                   {"auth_type", std::int32_t(profile.userConfig.authType)},
                   {"connections", json::array()}};
    for (const ConnectionConfigStruct& further : profile.connections)
        object["connections"].push_back(connectionToJson(further));
    addProxy(object, connection.proxy);

    // Another machine has other indexes.
    for (const auto& [index, certificate] : certificates) {
        if (indexToString(index) != profile.userConfig.cert) continue;
        object["certificate"] = certificate.subject.commonName;
        // Several may have that name: for each customer one, and those that they renew.
        object["certificate_issuer"] = CertificateModel::formatDn(certificate.issuer).toStdString();
        object["certificate_from"] = certificate.validFrom;
        break;
    }
    return object;
}

json collectProfiles(const std::string& user) {
    const std::string path = Personals(user, "").CfgPath();
    kvr::log::debug("Exporting profiles from file \"%s\"") % path;
    std::list<_Account> profiles;
    Config(path).ListAccounts(profiles);
    Context context;
    context.username = user;
    UserInterface::CertProcessor::InfoList certificates;
    UserInterface::CertProcessor(&context, CertStorage::UserCerts).fillInfoList(certificates);

    json section = json::array();
    for (const _Account& profile : profiles)
        section.push_back(accountToJson(profile, certificates));
    kvr::log::debug("Profiles collected num: %u") % section.size();
    return section;
}

void addCertificates(json& document, const char* section, const std::string& user,
                     CertStorage::CertType type) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open(user, type));
    std::list<int> indexes;
    if (!store || store->List(indexes) < 0) return;
    json& certificates = document[section] = json::array();
    for (const int index : indexes) {
        SecContainer bytes;
        if (store->getContainer(bytes, index) == 0)
            certificates.push_back(kvr::encode64({bytes.data(), bytes.size()}));
    }
}

}  // namespace

json collectSettings(const std::string& user, QmlExecutor::ExportType type) {
    const bool all = type == QmlExecutor::All;
    json document = json::object();
    if (type != QmlExecutor::OnlyCertificates) {
        document["gui"] = load(GuiSettings(user));
        document["general"] = load(GeneralSettings());
        document["proxy"] = load(ProxySettings());
    }
    if (all || type == QmlExecutor::OnlyProfiles) document["profiles"] = collectProfiles(user);
    if (all || type == QmlExecutor::OnlyResources) {
        document["tls"] = load(GlobalSettings());
        document["publicSettings"] = load(PublicSettings());
        document["userSettings"] = load(UserSettings(user));
        document["resourceDownloadSettings"] = load(TlsServerConfigInfo(user));
    }
    if (all || type == QmlExecutor::OnlyCertificates) {
        addCertificates(document, "userCertificates", user, CertStorage::UserCerts);
        addCertificates(document, "serverCertificates", user, CertStorage::ServerCerts);
        addCertificates(document, "rootCertificates", user, CertStorage::CaCerts);
    }
    return document;
}

std::optional<QmlExecutor::ExportType> exportTypeOf(const json& document) {
    const bool certificates = document.contains("userCertificates"),
               profiles = document.contains("profiles"),
               resources = document.contains("userSettings");
    if (certificates && profiles && resources) return QmlExecutor::All;
    if (profiles) return QmlExecutor::OnlyProfiles;
    if (resources) return QmlExecutor::OnlyResources;
    if (certificates) return QmlExecutor::OnlyCertificates;
    return {};
}
