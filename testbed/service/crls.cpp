#include "testbed/service/crls.h"

#include <malloc.h>

#include <algorithm>
#include <boost/algorithm/string/join.hpp>
#include <chrono>
#include <map>
#include <nlohmann/json.hpp>
#include <set>
#include <utility>

#include "core/certs/certprocessor.h"
#include "core/certs/crlmanager.h"
#include "core/messages/codes.h"
#include "core/settings/generalsettings.h"
#include "core/users/personals.h"
#include "core/users/rights.h"
#include "testbed/service/access.h"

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

void tell(const auto& clients, std::list<std::string> failures) {
    failures.sort();
    failures.unique();  // those of one server are all the same
    for (const auto& [user, waiting] : clients)
        waiting.client()->tell(failures.empty() ? Tell::CrlsUpdated : Tell::CrlsNotUpdated,
                               boost::join(failures, "; "));
}

}  // namespace

int Crls::change(Client& client, Change what, const json& data) {
    // The only news of the first two that the graphical client shows.
    const auto tell = [&](Tell done, Tell failed, int result) {
        client.tell(result < 0 ? failed : done);
        return result;
    };
    switch (what) {
        case Change::ImportCrl:
            return tell(
                Tell::CrlAdded, Tell::CrlNotAdded,
                CrlManager().importUserCrl(data, nameOf(client)) ? 0 : kvr::result::invalidCrl);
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
    const std::string user = nameOf(*client);
    const auto [begin, end] = waiting_.equal_range(user);
    const auto isHis = [&](const auto& entry) { return entry.second.client() == client; };
    if (std::any_of(begin, end, isHis)) return;  // however often he asks, he waits once
    waiting_.emplace(user, client);
    wanted_.notify_one();
}

void Crls::keepUpToDate(const std::stop_token& stop) {
    kvr::keepToOwnMounts();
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
        // Whoever comes from now on gets an update of his own.
        Waiting clients = std::exchange(waiting_, {});
        lock.unlock();
        updateFor(std::move(clients));
        malloc_trim(0);
        lock.lock();
        latest = steady_clock::now();
    }
}

/// The machine's points go first. Those in users' certificates may lead anywhere: each user has
/// some time for his own, and is told before those of others are asked.
void Crls::updateFor(Waiting clients) try {
    std::set<std::string> asked;
    const auto fetch = [&](CrlManager::Urls points, std::chrono::milliseconds limit) {
        std::erase_if(points, [&](const auto& point) { return !asked.insert(point).second; });
        return CrlManager().updateCrls(points, changes_, limit);
    };
    const auto machines = fetch(CrlManager::loadAllCdps({}), 24h);
    auto users = Personals::Users();
    std::ranges::stable_partition(users, [&](const auto& user) { return clients.contains(user); });
    for (const std::string& user : users) {
        auto failures = fetch(CrlManager::loadCertCdps({user}), 5min);
        failures.insert(failures.begin(), machines.begin(), machines.end());
        const auto [begin, end] = clients.equal_range(user);
        tell(std::ranges::subrange(begin, end), failures);
        clients.erase(begin, end);
    }
    tell(clients, machines);
} catch (const std::exception& error) {
    tell(clients, {error.what()});
}

}  // namespace service
