#include "testbed/service/configuration.h"

#include "core/log/log.h"
#include "core/settings/generalsettings.h"
#include "core/settings/globalsettings.h"
#include "core/settings/proxysettings.h"
#include "core/users/safefile.h"
#include "testbed/service/access.h"

namespace service {
namespace {

constexpr int accessDenied = -1, unknownError = -14, badParameters = -22;

template <class Settings>
int save(const nlohmann::json& data) {
    Settings settings;
    return settings.fromJson(data) && settings.saveConfig() ? 0 : unknownError;
}

int forgetProxyPassword() {
    ProxySettings settings;
    const LoadResult stored = settings.load();
    if (stored != LoadResult::Loaded) return stored == LoadResult::Missing ? 0 : unknownError;
    ProxySettingsData data = settings.getData();
    data.auth_password.clear();
    settings.setData(data);
    return settings.saveConfig() ? 0 : unknownError;
}

}  // namespace

void Configuration::handle(const std::shared_ptr<Client>& client, std::uint32_t type,
                           Reader content) {
    Request request(client);
    try {
        const auto json = nlohmann::json::parse(content.text(content.left()));
        const std::string user = json.at("user");
        // Some requests name nobody.
        if (!user.empty() && !mayActFor(*client, user)) return request.finish(accessDenied);
        request.finish(change(static_cast<Change>(type), user, json.at("data")));
    } catch (const nlohmann::json::exception&) {  // which may quote a password
        request.finish(badParameters);
    }
}

int Configuration::change(Change what, const std::string& user, const nlohmann::json& data) {
    switch (what) {
        case Change::ProxySettings:
            return save<ProxySettings>(data);
        case Change::ForgetProxyPassword:
            return forgetProxyPassword();
        case Change::GeneralSettings:
            return save<GeneralSettings>(data);
        case Change::TlsSettings:
            return save<GlobalSettings>(data);
        case Change::StopCollectingEntropy:
            // For everybody, and no front end can take it back.
            kvr::log::notice("<%s> Entropy is not collected any more") % user;
            safefile::createFile("/etc/kvr/rng0", "", 0644);
            return 0;
        default:
            return badParameters;
    }
}

}  // namespace service
