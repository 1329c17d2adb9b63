#include "testbed/service/crls.h"

#include <boost/algorithm/string/join.hpp>
#include <chrono>
#include <map>
#include <nlohmann/json.hpp>

#include "core/certs/certprocessor.h"
#include "core/certs/crlmanager.h"
#include "core/messages/codes.h"
#include "core/settings/generalsettings.h"
#include "core/users/personals.h"

namespace service {
namespace {

using namespace std::chrono_literals;
using nlohmann::json;
using std::chrono::steady_clock;

int removePoints(const json& points) {
    CrlManager::Urls addresses;
    std::list<int> positions;
    for (const json& point : points)
        point.is_string() ? addresses.push_back(point) : positions.push_back(point);
    return CrlManager().removeUserCdps(addresses, positions) ? 0 : kvr::result::entryNotFound;
}

int modifyPoints(const json& pairs) {
    std::map<std::string, std::string> byAddress;
    std::map<int, std::string> byPosition;
    for (const json& pair : pairs) {
        const json& old = pair.at(0);
        (old.is_string() ? byAddress[old] : byPosition[old]) = pair.at(1);
    }
    const CrlManager manager;
    const bool done = (byAddress.empty() || manager.modifyUserCdps(byAddress)) &&
                      (byPosition.empty() || manager.modifyUserCdps(byPosition));
    return done ? 0 : kvr::result::entryNotFound;
}

int remove(int index) {
    Context context;
    return UserInterface::CertProcessor(&context, CertStorage::Crls).Del(index);
}

}  // namespace

int Crls::change(Client& client, Change what, const std::string& user, const json& data) {
    // The only news of the first two that the graphical client shows.
    const auto tell = [&](Tell done, Tell failed, int result) {
        client.tell(result < 0 ? failed : done);
        return result;
    };
    switch (what) {
        case Change::ImportCrl:
            return tell(Tell::CrlAdded, Tell::CrlNotAdded,
                        CrlManager().importUserCrl(data, user) ? 0 : kvr::result::invalidCrl);
        case Change::DeleteCrl:
            return tell(Tell::CrlDeleted, Tell::CrlNotDeleted, remove(data));
        case Change::AddCrlPoints:
            return CrlManager().appendUserCdps(data) ? 0 : kvr::result::entryNotFound;
        case Change::RemoveCrlPoints:
            return removePoints(data);
        case Change::ModifyCrlPoints:
            return modifyPoints(data);
        default:
            return kvr::result::invalidParameters;
    }
}

void Crls::update(const std::shared_ptr<Client>& client) {
    const std::lock_guard lock(mutex_);
    waiting_.push_back(client);
    wanted_.notify_one();
}

void Crls::keepUpToDate(const std::stop_token& stop) {
    auto latest = steady_clock::now();
    std::unique_lock lock(mutex_);
    while (!stop.stop_requested()) {
        wanted_.wait_for(lock, stop, 1h, [this] { return !waiting_.empty(); });
        GeneralSettings settings;
        settings.load();
        const auto [automatic, hours] =
            std::pair(settings.getData().crl_auto_update, settings.getData().crl_update_period);
        const bool due = automatic && steady_clock::now() - latest >= std::chrono::hours(hours);
        if (stop.stop_requested() || (waiting_.empty() && !due)) continue;
        lock.unlock();
        updateNow();
        lock.lock();
        latest = steady_clock::now();
    }
}

void Crls::updateNow() {
    const auto tellAll = [this](Tell type, const std::string& text = {}) {
        for (const auto& client : waiting_) client->tell(type, text);
    };
    std::list<std::string> failures;
    try {
        // Every silent point takes a while.
        const auto next = [&](const std::string&) {
            const std::lock_guard lock(mutex_);
            tellAll(Tell::Alive);
        };
        failures = CrlManager().updateCrls(CrlManager::loadAllCdps(Personals::Users()), next);
    } catch (const std::exception& error) {
        failures.push_back(error.what());
    }
    const std::lock_guard lock(mutex_);
    if (failures.empty())
        tellAll(Tell::CrlsUpdated);
    else
        tellAll(Tell::CrlsNotUpdated, boost::join(failures, "; "));
    waiting_.clear();
}

}  // namespace service
