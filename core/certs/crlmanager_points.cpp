// The distribution points.
#include <strings.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <memory>
#include <vector>

#include "core/certs/certificateviewer.h"
#include "core/certs/certstorage.h"
#include "core/certs/crlmanager.h"
#include "core/users/safefile.h"

namespace {

constexpr const char* path = "/etc/kvr/cdps.conf";  // one URL on each line

using Points = std::vector<std::string>;

Points load() {
    const auto urls = CrlManager::loadUserCdps();
    return {urls.begin(), urls.end()};
}

bool save(const Points& points) {
    return CrlManager::saveUserCdps({points.begin(), points.end()});
}

/// Null when there is none. Front ends may name a point in lower case.
std::string* find(Points& points, const std::string& url) {
    for (const auto compare : {std::strcmp, strcasecmp})
        for (std::string& point : points)
            if (compare(point.c_str(), url.c_str()) == 0) return &point;
    return nullptr;
}

/// The same by its position, which counts from 1.
std::string* find(Points& points, int position) {
    const bool exists = position >= 1 && static_cast<std::size_t>(position) <= points.size();
    return exists ? &points[static_cast<std::size_t>(position) - 1] : nullptr;
}

/// Of all certificates in a store, which may be null.
std::set<std::string> pointsIn(CertStorage* opened) {
    const std::unique_ptr<CertStorage> store(opened);
    std::list<int> indexes;
    if (store) store->List(indexes);
    std::set<std::string> urls;
    for (const int index : indexes) {
        SecContainer object;
        if (store->getContainer(object, index) == 0)
            urls.merge(CertificateViewer(object.data(), static_cast<unsigned>(object.size()))
                           .getCrlDistributionPoints());
    }
    return urls;
}

template <typename Key>
bool modify(const std::map<Key, std::string>& changes) {
    Points before = load(), points = before;
    for (const auto& [key, url] : changes) {
        const std::string* const found = find(before, key);
        if (!found) return false;
        points[static_cast<std::size_t>(found - before.data())] = url;
    }
    return save(points);
}

}  // namespace

CrlManager::Urls CrlManager::loadCertCdps(const std::list<std::string>& users) {
    std::set<std::string> urls = pointsIn(CertStorage::Open(std::string(), CertStorage::CaCerts));
    for (const std::string& user : users)
        for (const auto type : {CertStorage::ServerCerts, CertStorage::UserCerts})
            urls.merge(pointsIn(CertStorage::Open(user, type)));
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
    for (const std::string& url : urls)
        if (std::ranges::find(points, url) == points.end()) points.push_back(url);
    return save(points);
}

bool CrlManager::removeUserCdps(const Urls& urls, const std::list<int>& positions) const {
    Points points = load();
    const auto clear = [&](const auto& key) {
        std::string* const found = find(points, key);
        if (found) found->clear();
        return found != nullptr;
    };
    if (!std::ranges::all_of(urls, clear) || !std::ranges::all_of(positions, clear)) return false;
    std::erase(points, "");
    return save(points);
}

bool CrlManager::modifyUserCdps(const std::map<std::string, std::string>& newByOld) const {
    return modify(newByOld);
}

bool CrlManager::modifyUserCdps(const std::map<int, std::string>& newByPosition) const {
    return modify(newByPosition);
}
