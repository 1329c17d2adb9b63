#include "core/certs/certchain.h"

#include <openssl/x509v3.h>

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <string_view>

#include "core/certs/certificateviewer.h"
#include "core/certs/encoding.h"
#include "core/certs/revocationlists.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/users/safefile.h"

namespace kvr {
namespace {

bool isCertificate(const SecContainer& data) {
    return crypto::x509Cert().load(toVector(data));
}

/// The certificates that a file is about: not authorities, and not the other side's. A bundle may
/// have several of one user: what is valid comes first, and of that the newest.
std::list<SecContainer> findOwn(const SecContainer& file, CertStorage::CertType kind) {
    Certificates certificates = readCertificates(toVector(file));
    // In DER, since not everybody who reads the store knows Base64 without the lines around it.
    if (certificates.size() == 1 && isCertificate(file))
        return {toContainer(certificates.front()->getDer())};
    const auto isAuthority = [](const auto& each) { return each->isCA(); };
    // A server that vouches for itself may say that it is one.
    const bool hasOthers = !std::ranges::all_of(certificates, isAuthority);
    if (hasOthers) certificates.remove_if(isAuthority);
    // What has no purpose is the user's when no other name is there.
    const bool isAlone = hasOthers && std::ranges::all_of(certificates, [&](const auto& each) {
                             return X509_NAME_cmp(each->getRawIssuerName(),
                                                  certificates.front()->getRawIssuerName()) == 0;
                         });
    const auto rank = [](const auto& each) {
        return std::pair(each->checkValidNotBefore() && each->checkValidNotAfter(),
                         each->validNotBefore());
    };
    const auto first = certificates.begin();
    certificates.sort([&](const auto& a, const auto& b) { return rank(a) > rank(b); });
    constexpr std::size_t most = 100;  // keys are tried with each, which takes its time
    // Of a whole company's, the user's own may be none of the newest, but come first.
    if (certificates.size() > most)
        certificates.insert(std::next(certificates.begin(), most - 1), *first);
    std::list<SecContainer> own;
    for (const auto& certificate : certificates) {
        if (own.size() == most) break;
        const CertificateViewer viewer(certificate->getDer());
        const bool isServers = viewer.hasPurpose(X509_PURPOSE_SSL_SERVER);
        const bool isUsers = viewer.hasPurpose(X509_PURPOSE_SSL_CLIENT) && (!isServers || isAlone);
        if (kind == CertStorage::ServerCerts ? isServers : isUsers)
            own.push_back(toContainer(certificate->getDer()));
    }
    return own.empty() ? std::list{file} : own;
}

/// Anybody can make a list whose issuer nobody knows, and all programs that show lists keep it in
/// memory. So one of them may have some 100,000 entries, and all together, however short, a part of
/// the store.
bool hasRoomForStranger(const RevocationList& offered, const Authorities& authorities) {
    constexpr std::size_t longest = 4 << 20, room = 4 * longest, least = room / 500;
    std::size_t taken = std::max(offered.bytes.size(), least);
    for (const auto& [index, list] : storedLists())
        if (findOrigin(*list, authorities) == Origin::Unknown &&
            !list->viewer.hasSameSource(offered.viewer))
            taken += std::max(list->bytes.size(), least);
    return offered.bytes.size() <= longest && taken <= room;
}

}  // namespace

CertChain::CertChain(const PContext& context, const std::string& path, CertStorage::CertType kind)
    : kind_(kind), context_(context) {
    try {
        const std::string content = safefile::readRegularFile(path);
        if (content.empty())
            log::debug("File is empty or failed to read size of the file \"%s\"") % path;
        else
            Load(SecContainer(std::string_view(content)));
    } catch (const safefile::OpenError&) {
        log::debug("Failed to open the file \"%s\" for reading") % path;
    } catch (const std::exception&) {
        log::debug("Failed to read content of the file \"%s\"") % path;
    }
}

CertChain::CertChain(const PContext& context, const Cert& certificate, CertStorage::CertType kind)
    : CertChain(context, SecContainer(certificate.der()), kind) {}

CertChain::CertChain(const PContext& context, const SecContainer& data, CertStorage::CertType kind)
    : kind_(kind), context_(context) {
    Load(data);
}

int CertChain::Load(const SecContainer& data) {
    const bool isOne = kind_ == CertStorage::UserCerts || kind_ == CertStorage::ServerCerts;
    elements_ = isOne ? findOwn(data, kind_) : std::list{data};
    return 1;
}

int CertChain::Store() {
    if (elements_.empty()) {
        log::debug("Failed to store - the chain is empty");
        return result::unknownError;
    }
    const std::unique_ptr<CertStorage> store(CertStorage::Open(context_, kind_));
    if (!store) {
        log::error("Failed to open CertStorage of type %d") % kind_;
        return result::certificateStoreError;
    }
    switch (kind_) {
        case CertStorage::UserCerts:
        case CertStorage::ServerCerts:
            return storeCertificate(*store, elements_.front());
        case CertStorage::CaCerts:
            return storeAuthorities(*store, elements_.front());
        case CertStorage::Crls:
            return storeCrl(*store, elements_.front());
        default:
            return result::unknownError;
    }
}

int CertChain::storeCertificate(CertStorage& store, const SecContainer& data) {
    const CertificateViewer viewer(data.data(), static_cast<unsigned>(data.size()));
    if (!isCertificate(data) ||
        !(kind_ == CertStorage::UserCerts ? viewer.hasClientPurpose() : viewer.hasServerPurpose()))
        return result::invalidCertificate;
    const int stored = store.Find(data);
    if (stored < 0) return store.Add(data);
    SecContainer bytes;  // earlier versions kept them as they came
    const bool isSame = store.getContainer(bytes, stored) == 0 && bytes == data;
    return isSame ? stored : store.Replace(stored, data);
}

int CertChain::storeAuthorities(CertStorage& store, const SecContainer& data) {
    const auto certificates = readCertificates(toVector(data));
    if (certificates.empty()) return result::unknownError;
    // Bundles may be long, and so may be the store: it is read once.
    std::map<std::vector<char>, int> known;
    std::list<int> indexes;
    store.List(indexes);
    for (const int index : indexes) {
        SecContainer entry;
        if (store.getContainer(entry, index) != 0) continue;
        const auto stored = readCertificates(toVector(entry));
        if (stored.size() == 1) known.try_emplace(stored.front()->getDer(), index);
    }

    int result = -1;
    std::optional<int> failure;
    for (const auto& certificate : certificates) {
        if (!certificate->isCA()) {
            crypto::Description subject, issuer;
            certificate->info(subject, issuer);
            log::debug("Skip adding of non-CA certificate \"%s\" to CA storage") %
                subject.commonName;
            continue;
        }
        crypto::p7b bundle;
        if (!bundle.load({certificate})) continue;
        int& index = known.try_emplace(certificate->getDer(), -1).first->second;
        if (index < 0) index = store.Add(toContainer(bundle.getBinary()));
        result = index;
        if (result < 0 && !failure) failure = result;
    }
    return failure.value_or(result);
}

int CertChain::storeCrl(CertStorage& store, const SecContainer& data) {
    const auto authorities = storedAuthorities().value_or(Authorities());
    const RevocationList offered(data);
    const auto origin = findOrigin(offered, authorities);
    if (origin == Origin::Forged) return result::invalidCrl;
    if (origin == Origin::Unknown && !hasRoomForStranger(offered, authorities))
        return result::invalidCrl;

    const int index = store.Find(offered.viewer);
    if (index < 0) return store.Add(data);
    // A mirror may lag behind, or somebody may play back a list from before a revocation.
    SecContainer bytes;
    if (store.getContainer(bytes, index) == 0) {
        const RevocationList stored(bytes);
        if ((stored.viewer.isUpToDate() || !offered.viewer.isUpToDate()) &&
            stored.properties.validFrom > offered.properties.validFrom &&
            findOrigin(stored, authorities) == Origin::Issuer)
            return index;
    }
    return store.Replace(index, data);
}

}  // namespace kvr
