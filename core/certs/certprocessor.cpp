#include "core/certs/certprocessor.h"

#include <algorithm>
#include <boost/algorithm/hex.hpp>
#include <optional>

#include "core/certs/authorities.h"
#include "core/certs/certchain.h"
#include "core/certs/encoding.h"
#include "core/certs/revocationlists.h"
#include "core/config/config.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/misc.h"
#include "core/regexp.h"
#include "core/settings/globalsettings.h"
#include "core/settings/older.h"
#include "core/users/personals.h"

using namespace kvr;

namespace UserInterface {
namespace {

const std::string& fieldOf(const CertProps& properties, CertProcessor::PropertiesField field) {
    switch (field) {
        case CertProcessor::SubjectName:
            return properties.subject.commonName;
        case CertProcessor::SubjectOrganization:
            return properties.subject.organization;
        case CertProcessor::IssuerName:
            return properties.issuer.commonName;
        default:
            return properties.issuer.organization;
    }
}

bool isUsedByProfile(const Config& config, int index) {
    std::list<_Account> profiles;
    config.ListAccounts(profiles);
    return std::ranges::any_of(profiles, [&](const _Account& profile) {
        const UserConfigStruct& user = profile.userConfig;
        return user.authType == 0 && user.certificateIndex() == index;
    });
}

/// Whether the client for TLS gateways presents this certificate by default.
bool isTlsDefault(const SecContainer& entry) {
    GlobalSettings settings;
    const auto certificates = readCertificates(toVector(entry));
    if (certificates.empty() || !settings.loadConfig()) return false;
    std::string serial;
    boost::algorithm::hex(certificates.front()->getSerial(), std::back_inserter(serial));
    return serial == settings.getData().default_certificate_serial;
}

}  // namespace

CertProcessor::CertProcessor(Context* context, CertStorage::CertType type, int)
    : PContext(context), storeType_(type) {}

CertProcessor::~CertProcessor() = default;

const settings::General& CertProcessor::generalSettings() {
    if (!generalSettings_) {
        generalSettings_ = std::make_shared<settings::General>();
        settings::load(*generalSettings_);
    }
    return *generalSettings_;
}

// ---- lists

int CertProcessor::fillInfoList() {
    const std::unique_ptr<CertStorage> store(CertStorage::Open(*this, storeType_));
    std::list<int> indexes;
    const int count = store ? store->List(indexes) : -1;
    if (count < 0) return kvr::result::unknownError;
    const bool isCa = storeType_ == CertStorage::CaCerts;
    for (const int index : indexes) {
        SecContainer entry;
        if (store->getContainer(entry, index) != 0) {
            log::debug("cant get container");
            continue;
        }
        const auto bytes = toVector(entry);
        Certificates certificates;
        if (isCa)
            certificates = readCertificates(bytes);
        else if (const auto single = std::make_shared<crypto::x509Cert>(); single->load(bytes))
            certificates = {single};
        if (certificates.empty()) log::debug(isCa ? "CA Cert not parsed" : "Cert not parsed");
        for (const auto& certificate : certificates) infoList_.emplace_back(index, *certificate);
    }
    return count;
}

int CertProcessor::fillInfoList(InfoList& out) {
    const int result = fillInfoList();
    out = infoList_;
    return result;
}

int CertProcessor::fillInfoList(const Filters& filters) {
    const int result = storeType_ == CertStorage::Crls ? fillInfoListForCrl() : fillInfoList();
    if (result < 0 || filters.empty()) return result;
    for (const auto& [kind, text] : filters) {
        switch (kind) {
            case filtertype::SubjectName:
            case filtertype::SubjectOrganization:
            case filtertype::IssuerName:
            case filtertype::IssuerOrganization:
                Filter(text, static_cast<PropertiesField>(kind));
                break;
            case filtertype::ValidNow:
            case filtertype::NotValidNow:
                FilterExpired(kind == filtertype::NotValidNow);
                break;
            case filtertype::StoreIndex:
                std::erase_if(infoList_, [&](const Info& entry) {
                    return std::to_string(entry.first) != text;
                });
                break;
            default:
                return kvr::result::invalidParameters;
        }
    }
    return static_cast<int>(infoList_.size());
}

int CertProcessor::fillInfoList(const Filters& filters, InfoList& out) {
    out.clear();
    const int result = fillInfoList(filters);
    if (result >= 0) out = infoList_;
    return result;
}

int CertProcessor::fillInfoListForCrl() {
    for (const auto& [index, list] : storedLists())
        if (!list->properties.issuer.commonName.empty())
            infoList_.emplace_back(index, list->properties);
    return static_cast<int>(infoList_.size());
}

std::vector<int> CertProcessor::getFilteredIndicies() const {
    std::vector<int> indexes;
    for (const auto& entry : infoList_)
        if (indexes.empty() || indexes.back() != entry.first) indexes.push_back(entry.first);
    return indexes;
}

void CertProcessor::Filter(const std::string& expression, PropertiesField field) {
    const RegExp::Matcher matcher(expression);
    std::erase_if(infoList_, [&](const Info& entry) {
        return matcher.Process(fieldOf(entry.second, field)) <= 0;
    });
}

void CertProcessor::FilterExpired(bool expired) {
    std::erase_if(infoList_, [&](const Info& entry) {
        const std::time_t from = entry.second.validFrom, to = entry.second.validTo, now = Time();
        return expired ? from <= now && now <= to : now <= from || to < now;
    });
}

// ---- adding and deleting

int CertProcessor::Add(const SecContainer& data) {
    return kvr::CertChain(*this, data, storeType_).Store();
}

int CertProcessor::Add(const std::string& certPath, const std::string& pin, int keyStorageType,
                       int keyIndex, const std::string& keyStoragePath, const std::string& keyName,
                       const std::string& password, const std::string& replaceIndex) {
    const int index = replaceIndex.empty() ? -1 : std::stoi(replaceIndex, nullptr, 16);
    if (!replaceIndex.empty()) {
        const std::unique_ptr<CertStorage> store(CertStorage::Open(*this, storeType_));
        SecContainer stored;
        if (store && store->getContainer(stored, index) == 0) {
            kvr::CertChain chain(*this, stored, storeType_);
            return SaveKeyInfo(chain, index, false, pin, keyStorageType, keyIndex, keyStoragePath,
                               keyName, password);
        }
    }
    kvr::CertChain chain(*this, certPath, storeType_);
    if (keyStorageType == -1 || storeType_ != CertStorage::UserCerts || keyName.empty())
        return chain.Store();
    return SaveKeyInfo(chain, index, true, pin, keyStorageType, keyIndex, keyStoragePath, keyName,
                       password);
}

int CertProcessor::Del(int index) {
    std::optional<Config> profiles;
    if (storeType_ == CertStorage::UserCerts)
        profiles.emplace(Personals((*this)->username, "").CfgPath());
    try {
        if (profiles && isUsedByProfile(*profiles, index)) return kvr::result::certificateInUse;
    } catch (const std::exception& error) {
        log::error("%s") % error.what();
        return kvr::result::configurationNotRead;  // nobody knows whether a profile needs it
    }

    const std::unique_ptr<CertStorage> store(CertStorage::Open(*this, storeType_));
    if (!store) return -1;
    SecContainer entry;
    if (store->getContainer(entry, index) == 0 && isTlsDefault(entry))
        return kvr::result::certificateInUse;
    CertMetadata metadata;
    store->GetMeta(metadata, index);
    if (const int result = store->Del(index); result != 0) return result;

    const SecContainer keyName = metadata.getRecordData(CertMetadata::KeyName);
    if (!profiles || keyName.empty()) return 0;
    try {
        profiles->DeleteKeyContainerPassword({keyName.begin(), keyName.end()});
    } catch (const std::exception& error) {
        log::error("%s") % error.what();
    }
    return 0;
}

int CertProcessor::Del(const Filters& filters) {
    const int count = fillInfoList(filters);
    if (count <= 0) return count < 0 ? count : kvr::result::entryNotFound;
    for (const int index : getFilteredIndicies())
        if (const int result = Del(index); result != 0) return result;
    return 0;
}

}  // namespace UserInterface
