#include "testbed/service/crls.h"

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
#include "core/messages/download.h"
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

using Lists = std::vector<Downloads::List>;

/// Whether all of them have come, or failed to, by then.
bool await(const Lists& lists, steady_clock::time_point end) {
    return std::ranges::all_of(lists, [&](const auto& list) {
        return !list.valid() || list.wait_until(end) == std::future_status::ready;
    });
}

void tell(Client& client, const Lists& lists) {
    std::set<std::string> failures;  // those of one server are all the same
    for (const auto& list : lists) {
        if (!list.valid())
            failures.insert(kvr::messages::connecting_failed());
        else if (!await({list}, {}))
            failures.insert(kvr::messages::crl_slow());
        else
            failures.insert(list.get().begin(), list.get().end());
    }
    client.tell(failures.empty() ? Tell::CrlsUpdated : Tell::CrlsNotUpdated,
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
    Downloads downloads(changes_, stop);
    std::list<Late> late;
    auto latest = steady_clock::now();
    std::unique_lock lock(mutex_);
    while (!stop.stop_requested()) {
        wanted_.wait_for(lock, stop, late.empty() ? 1h : 5s, [this] { return !waiting_.empty(); });
        GeneralSettings settings;
        settings.load();
        const auto [automatic, hours] =
            std::pair(settings.getData().crl_auto_update, settings.getData().crl_update_period);
        const bool due = automatic && steady_clock::now() - latest >= std::chrono::hours(hours);
        if (stop.stop_requested()) continue;
        std::erase_if(late, [](const Late& news) {
            Client& client = *news.waiting.client();
            const bool isComplete = await(news.lists, {});
            if (isComplete) tell(client, news.lists);
            return isComplete || client.gone();
        });
        if (waiting_.empty() && !due) continue;
        // Whoever comes from now on gets an update of his own.
        Waiting clients = std::exchange(waiting_, {});
        lock.unlock();
        updateFor(std::move(clients), downloads, late);
        lock.lock();
        latest = steady_clock::now();
    }
}

/// Whoever waits is told soon, even if some servers are slow.
void Crls::updateFor(Waiting clients, Downloads& downloads, std::list<Late>& late) try {
    const auto loadOwn = [&](const std::string& user, steady_clock::time_point patience) {
        return downloads.load(user, CrlManager::loadCertCdps({user}, patience));
    };
    downloads.beginRound();
    const Lists machines = downloads.load("", CrlManager::loadAllCdps({}));
    std::map<std::string, Lists> wanted;
    const auto patience = steady_clock::now() + 5s;
    for (const auto& [user, waiting] : clients) {
        const auto [lists, isNew] = wanted.try_emplace(user, machines);
        if (isNew) std::ranges::copy(loadOwn(user, patience), std::back_inserter(lists->second));
    }
    for (const auto& [user, waiting] : clients) {
        const auto& client = waiting.client();
        const Lists& lists = wanted[user];
        std::erase_if(late, [&](const Late& news) { return news.waiting.client() == client; });
        if (!await(lists, patience)) late.push_back({Busy(client), lists});
        tell(*client, lists);
    }
    clients.clear();
    const auto patienceWithOthers = steady_clock::now() + 5s;
    for (const std::string& user : Personals::Users(false))
        if (!wanted.contains(user)) loadOwn(user, patienceWithOthers);
} catch (const std::exception& error) {
    for (const auto& [user, waiting] : clients)
        waiting.client()->tell(Tell::CrlsNotUpdated, error.what());
}

}  // namespace service
