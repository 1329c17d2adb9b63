#include "core/certs/crlmanager.h"

#include <http_parser.h>
#include <strings.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string_view>

#include "common/text.h"
#include "core/certs/certchain.h"
#include "core/certs/certstorage.h"
#include "core/certs/crlviewer.h"
#include "core/easy_net/httpclient.h"
#include "core/log/log.h"
#include "core/messages/download.h"
#include "core/messages/result.h"
#include "core/users/rights.h"
#include "core/users/safefile.h"

namespace http = easy_net::http;
namespace messages = kvr::messages;

namespace {

CrlViewer view(const std::string& crl) {
    return {crl.data(), static_cast<unsigned>(crl.size())};
}

/// Whether the point is reached by other means than HTTP. Many authorities also name LDAP servers.
bool isForeign(const std::string& url) {
    const std::size_t end = url.find("://");
    const std::string scheme = url.substr(0, end);
    return end != url.npos && strcasecmp(scheme.c_str(), "http") != 0 &&
           strcasecmp(scheme.c_str(), "https") != 0;
}

/// Why an answer is none, in the usual words for errors. The server's own would pass for ours, and
/// a hotel may answer in its place.
std::string refusal(unsigned int status) {
    const bool isError = status >= 400 && status < 512;  // the last one is 511
    const std::string words = isError ? http_status_str(static_cast<http_status>(status)) : "";
    return words.empty() || words == "<unknown>" ? "HTTP " + std::to_string(status) : words;
}

/// An authority with a new key has a new entry. The old one goes when it is out of date: until then
/// it speaks for certificates that the new list may not know.
void deleteSuperseded(CertStorage& lists, int current, const std::map<int, std::string>& issuer,
                      const CertMetadata::Record& point) {
    std::list<int> indexes;
    lists.List(indexes);
    for (const int index : indexes) {
        CertMetadata metadata;
        SecContainer bytes;
        if (index == current || lists.GetMeta(metadata, index) != 0 ||
            std::ranges::find(metadata.records, point) == metadata.records.end() ||
            lists.getContainer(bytes, index) != 0)
            continue;
        const CrlViewer old(bytes.data(), static_cast<unsigned>(bytes.size()));
        if (!old.isUpToDate() && old.getIssuerFields() == issuer) lists.Del(index);
    }
}

}  // namespace

int CrlManager::store(const std::string& crl) const {
    Context context = context_;
    return kvr::CertChain(&context, SecContainer(std::string_view(crl)), CertStorage::Crls).Store();
}

bool CrlManager::importUserCrl(const std::string& path, const std::string& user) const {
    const auto refuse = [&](messages::Text reason) {
        kvr::log::error(reason()) % path;
        return false;
    };
    std::string crl;
    try {
        crl = kvr::asUser(user, [&] { return safefile::readRegularFile(path); });
    } catch (const std::exception&) {
        return refuse(messages::crl_import_unreadable);
    }
    // Only its issuer is kept: long lists take much room, and storing them reads them again.
    std::optional<CrlViewer> viewer = view(crl);
    if (!viewer->isValid()) return refuse(messages::crl_import_invalid);
    const std::string issuer = viewer->getLaconicIssuer();
    viewer.reset();
    if (store(crl) < 0) return refuse(messages::crl_import_not_saved);
    kvr::log::info(messages::crl_imported()) % user % issuer % path;
    return true;
}

void CrlManager::saveCrl(const std::string& url, const std::string& crl) {
    std::optional<CrlViewer> viewer = view(crl);
    if (!viewer->isValid()) throw std::runtime_error(messages::crl_invalid());
    if (!viewer->isUpToDate()) throw std::runtime_error(messages::crl_out_of_date());
    const auto issuer = viewer->getIssuerFields();
    viewer.reset();  // as above
    const std::unique_ptr<CertStorage> lists(CertStorage::Open("", CertStorage::Crls));
    if (!lists) throw std::runtime_error(messages::crl_store_failed());
    const int index = store(crl);
    if (index < 0)
        throw std::runtime_error(std::string(messages::crl_not_stored()) + ": " +
                                 messages::error_string(index));

    const CertMetadata::Record point{CertMetadata::Url, SecContainer(std::string_view(url))};
    CertMetadata metadata;
    lists->GetMeta(metadata, index);
    metadata.addRecordUniquely({CertMetadata::Origin, SecContainer(std::string_view("cdp"))});
    metadata.addRecordUniquely(point);
    if (lists->SetMeta(metadata, index) != 0)
        throw std::runtime_error(messages::crl_metadata_failed());
    deleteSuperseded(*lists, index, issuer, point);
}

std::list<std::string> CrlManager::updateCrls(const Urls& urls, std::mutex& changes,
                                              std::chrono::milliseconds limit,
                                              const std::stop_token& stop) {
    std::list<std::string> failures;
    for (const std::string& url : urls) {
        const std::string shown = kvr::printable(http::withoutCredentials(url));
        if (stop.stop_requested()) break;
        if (isForeign(url)) {
            kvr::log::debug("Skip the distribution point <%s>") % shown;
            continue;
        }
        try {
            const auto response = HttpClient(limit, stop).get(http::Url(url));
            if (!response.isOk()) throw std::runtime_error(refusal(response.status_code));
            const std::lock_guard turn(changes);
            saveCrl(url, response.content);
            kvr::log::info(messages::crl_downloaded()) % shown %
                view(response.content).getLaconicIssuer();
        } catch (const std::exception& error) {
            kvr::log::error(messages::crl_download_failed()) % shown % error.what();
            failures.push_back(error.what());
        }
    }
    return failures;
}
