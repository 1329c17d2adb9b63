// The distribution points.
#include <unistd.h>

#include <algorithm>
#include <boost/algorithm/string/case_conv.hpp>
#include <boost/algorithm/string/join.hpp>
#include <chrono>
#include <fstream>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "common/unlessgivenup.h"
#include "core/certs/certificateviewer.h"
#include "core/certs/certstorage.h"
#include "core/certs/crlmanager.h"
#include "core/log/log.h"
#include "core/users/rights.h"
#include "core/users/safefile.h"

namespace {

constexpr const char* path = "/etc/kvr/cdps.conf";  // one URL on each line

using Clock = CrlManager::Clock;
using Points = std::vector<std::string>;

Points load() {
    const auto urls = CrlManager::loadUserCdps();
    return {urls.begin(), urls.end()};
}

bool save(const Points& points) {
    return CrlManager::saveUserCdps({points.begin(), points.end()});
}

/// Everybody has to read the list. What is given as one address may be several lines of it.
bool hasRoomFor(const Points& points) {
    constexpr std::size_t longestText = 16 << 20;
    constexpr int mostLines = 500'000;
    const std::string text = boost::join(points, "\n");
    return text.size() < longestText && std::ranges::count(text, '\n') < mostLines;
}

/// Finds points by their address, or by their position, which counts from 1.
class Places {
public:
    using Place = std::optional<std::size_t>;

    explicit Places(const Points& points) : count_(points.size()) {
        for (std::size_t i = 0; i < count_; ++i) byUrl_.emplace(points[i], i);
        for (std::size_t i = 0; i < count_; ++i) byUrl_.emplace(lower(points[i]), i);
    }
    /// Front ends may name a point in lower case.
    Place find(const std::string& url) const {
        auto found = byUrl_.find(url);
        if (found == byUrl_.end()) found = byUrl_.find(lower(url));
        return found == byUrl_.end() ? Place() : found->second;
    }
    Place find(int position) const {
        const bool exists = position >= 1 && static_cast<std::size_t>(position) <= count_;
        return exists ? Place(position - 1) : Place();
    }

private:
    static std::string lower(const std::string& url) {
        return boost::to_lower_copy(url, std::locale::classic());
    }

    std::size_t count_;
    std::map<std::string, std::size_t> byUrl_;
};

/// Of all certificates in a store, which may be null. Users may store anything: beyond 16 MB or
/// 5,000 points, the rest doesn't count.
std::set<std::string> pointsIn(CertStorage* opened) {
    const std::unique_ptr<CertStorage> store(opened);
    std::list<int> indexes;
    if (store) store->List(indexes);
    std::set<std::string> urls;
    std::size_t size = 0;
    for (const int index : indexes) {
        if (urls.size() >= 5000) break;
        SecContainer object;
        if (store->getContainer(object, index) == 0 && (size += object.size()) <= 16 << 20)
            urls.merge(CertificateViewer(object.data(), static_cast<unsigned>(object.size()))
                           .getCrlDistributionPoints());
    }
    return urls;
}

/// Those of a user's own certificates. Of a home on a server that is gone nobody ever returns: only
/// one goes there, on a thread of his own, and the others get theirs.
std::set<std::string> pointsOf(const std::string& user, Clock::time_point patience) try {
    static std::mutex mutex;
    static std::map<std::string, std::weak_ptr<void>> visitors;
    const std::lock_guard lock(mutex);
    if (!visitors[user].expired()) return {};
    auto visitor = std::make_shared<char>();
    visitors[user] = visitor;
    const auto visit = [user, visitor = std::move(visitor)]() mutable {
        const auto leaving = std::move(visitor);
        // Root can't enter every home, and follows no links of users.
        if (geteuid() == 0) kvr::takeRightsOf(user);
        std::set<std::string> urls;
        for (const auto type : {CertStorage::ServerCerts, CertStorage::UserCerts})
            urls.merge(pointsIn(CertStorage::Open(user, type)));
        return urls;
    };
    const auto urls = kvr::unlessGivenUp(visit, [&] { return Clock::now() >= patience; });
    if (!urls) throw std::runtime_error("no answer");
    return *urls;
} catch (const std::exception& error) {
    kvr::log::warning("The home of %s: %s") % user % error.what();
    return {};
}

template <typename Key>
bool modify(const std::map<Key, std::string>& changes) {
    Points points = load();
    const Places places(points);
    for (const auto& [key, url] : changes) {
        const auto place = places.find(key);
        if (!place) return false;
        points[*place] = url;
    }
    return hasRoomFor(points) && save(points);
}

}  // namespace

CrlManager::Urls CrlManager::loadCertCdps(const std::list<std::string>& users,
                                          Clock::time_point patience) {
    std::set<std::string> urls = pointsIn(CertStorage::Open(std::string(), CertStorage::CaCerts));
    for (const std::string& user : users) urls.merge(pointsOf(user, patience));
    return {urls.begin(), urls.end()};
}

CrlManager::Urls CrlManager::loadUserCdps() {
    std::set<std::string> urls;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) urls.insert(line);
    urls.erase("");
    return {urls.begin(), urls.end()};
}

CrlManager::Urls CrlManager::loadAllCdps(const std::list<std::string>& users) {
    Urls urls = loadCertCdps(users);
    urls.merge(loadUserCdps());
    urls.unique();
    return urls;
}

bool CrlManager::saveUserCdps(const Urls& urls) {
    std::string text;
    for (const std::string& url : urls) text += url + '\n';
    try {
        safefile::replaceFile(path, text);
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

bool CrlManager::appendUserCdps(const Urls& urls) const {
    Points points = load();
    std::set<std::string> known(points.begin(), points.end());
    for (const std::string& url : urls)
        if (known.insert(url).second) points.push_back(url);
    return hasRoomFor(points) && save(points);
}

bool CrlManager::removeUserCdps(const Urls& urls, const std::list<int>& positions) const {
    Points points = load();
    const Places places(points);
    // An address names a point once. A position may name the same one.
    const auto clear = [&](const std::string& url) {
        const auto place = places.find(url);
        return place && !std::exchange(points[*place], "").empty();
    };
    const auto clearAt = [&](int position) {
        const auto place = places.find(position);
        if (place) points[*place].clear();
        return place.has_value();
    };
    if (!std::ranges::all_of(urls, clear) || !std::ranges::all_of(positions, clearAt)) return false;
    std::erase(points, "");
    return save(points);
}

bool CrlManager::modifyUserCdps(const std::map<std::string, std::string>& newByOld) const {
    return modify(newByOld);
}

bool CrlManager::modifyUserCdps(const std::map<int, std::string>& newByPosition) const {
    return modify(newByPosition);
}
