#include "testbed/service/configuration.h"

#include <algorithm>
#include <chrono>

#include "common/base64.h"
#include "common/json.h"
#include "core/certs/certchain.h"
#include "core/certs/certprocessor.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/settings/generalsettings.h"
#include "core/settings/globalsettings.h"
#include "core/settings/proxysettings.h"
#include "core/users/safefile.h"
#include "testbed/service/access.h"
#include "testbed/service/channel.h"

namespace service {
namespace {

using nlohmann::json;

int addAuthorities(const std::string& base64) {
    Context context;
    const std::string bytes = kvr::decode64(base64);
    return kvr::CertChain(&context, SecContainer(bytes), CertStorage::CaCerts).Store();
}

int deleteAuthority(int index) {
    Context context;
    return UserInterface::CertProcessor(&context, CertStorage::CaCerts).Del(index);
}

template <class Settings>
int save(const json& data) {
    if (!data.is_object()) return kvr::result::invalidParameters;  // and not all defaults
    Settings settings;
    return settings.fromJson(data) && settings.saveConfig() ? 0 : kvr::result::unknownError;
}

int forgetProxyPassword() {
    ProxySettings settings;
    const LoadResult stored = settings.load();
    if (stored != LoadResult::Loaded)
        return stored == LoadResult::Missing ? 0 : kvr::result::unknownError;
    ProxySettingsData data = settings.getData();
    data.auth_password.clear();
    settings.setData(data);
    return settings.saveConfig() ? 0 : kvr::result::unknownError;
}

}  // namespace

void Configuration::handle(const std::shared_ptr<Client>& client, std::uint32_t type,
                           Reader content) {
    Request request(client);
    const auto what = static_cast<Change>(type);
    try {
        const json wish = kvr::parseJson(content.take(content.left()));
        std::string user = wish.at("user");
        if (user.empty()) user = nameOf(*client);  // as front ends do in some requests
        if (!mayActFor(*client, user)) return request.finish(kvr::result::accessDenied);
        const auto start = std::chrono::steady_clock::now();
        const std::lock_guard turn(crls_.changes());
        waitedForOthers = std::chrono::steady_clock::now() - start;
        // Indexes of new entries are no news.
        request.finish(std::min(change(*client, what, user, wish.at("data")), 0));
    } catch (const json::exception&) {  // which may quote a password
        return request.finish(kvr::result::invalidParameters);
    }
    if (what == Change::UpdateCrls) crls_.update(client);
}

int Configuration::change(Client& client, Change what, const std::string& user, const json& data) {
    switch (what) {
        case Change::AddAuthority:
            return addAuthorities(data);
        case Change::DeleteAuthority:
            return deleteAuthority(data);
        case Change::UpdateCrls:  // once the client knows that it is accepted
            return 0;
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
            return Crls::change(client, what, data);
    }
}

}  // namespace service
