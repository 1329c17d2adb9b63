// The processor's questions about revocation lists.

#include "core/certs/certprocessor.h"
#include "core/certs/encoding.h"
#include "core/certs/revocationlists.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/messages/text.h"
#include "core/settings/older.h"
#include "k4proto/certificates/crl.h"
#include "k4proto/log.h"

using namespace kvr;

namespace UserInterface {
namespace {

/// For how long lists may be out of date, in days, as the settings say now.
std::uint32_t allowedDays() {
    settings::General settings;
    settings::load(settings);
    return settings.crl_allowed_expiration_days;
}

}  // namespace

std::vector<std::pair<int, SecContainer>> CertProcessor::CRLList(bool onlyValid) {
    std::vector<std::pair<int, SecContainer>> lists;
    for (const auto& [index, list] : storedLists()) {
        if (onlyValid && !list->viewer.isValid())
            log::debug("Skip invalid CRL %d") % index;
        else
            lists.emplace_back(index, list->bytes);
    }
    return lists;
}

std::vector<SecContainer> CertProcessor::getCrlsWithIssuer(const KvrDn& issuer, bool onlyValid) {
    const auto authorities = storedAuthorities().value_or(Authorities());
    const std::uint32_t days = onlyValid ? allowedDays() : 0;
    std::vector<SecContainer> lists;
    for (const auto& [index, list] : storedLists())
        if (list->properties.issuer == issuer && findOrigin(*list, authorities) != Origin::Forged &&
            (!onlyValid || checkDates(list->properties, days) == 0))
            lists.push_back(list->bytes);
    return lists;
}

CertProcessor::InfoList CertProcessor::getCrlInfoList() {
    const auto authorities = storedAuthorities().value_or(Authorities());
    InfoList lists;
    for (const auto& [index, list] : storedLists())
        if (list->viewer.isValid() && findOrigin(*list, authorities) != Origin::Forged)
            lists.emplace_back(index, list->properties);
    return lists;
}

SecContainer CertProcessor::getCrlForCurrentRoot(const SecContainer& root, bool onlyValid) {
    if (root.empty()) return {};
    const auto certificates = readCertificates(toVector(root));
    if (certificates.empty()) {
        log::debug("CertProcessor::%s: Cannot get cert properties") % __func__;
        return {};
    }
    const crypto::x509Cert& last = *certificates.back();
    if (rootList_.empty()) fillRootList();
    const auto path = findIssuers(last, rootList_);
    const crypto::x509Cert* issuer = path.empty() ? nullptr : &path.front()->certificate();
    if (last.isSelfSigned()) issuer = &last;

    const auto days = onlyValid ? std::optional(allowedDays()) : std::nullopt;
    const auto lists = findLists(last, issuer, rootList_, days);
    const std::string name = CertProps(last).issuer.commonName;
    if (lists.empty() || !lists.front()->tellsAll) {
        log::debug("CertProcessor::%s: CRLs issued by \"%s\" not found") % __func__ % name;
        return {};
    }
    const SecContainer& newest = lists.front()->bytes;
    log::debug("CertProcessor::%s: CRL size: %d bytes, issuer: \"%s\"") % __func__ % newest.size() %
        name;
    return newest;
}

SecContainer CertProcessor::getCrlForCert(const SecContainer& certificate, bool onlyValid) {
    const auto certificates = readCertificates(toVector(certificate));
    if (certificates.empty()) return {};
    // A bundle is about its first certificate; the others are that one's issuers.
    return getCrlForCurrentRoot(toContainer(certificates.front()->getDer()), onlyValid);
}

SecContainer CertProcessor::getCrlForCert(int index, bool onlyValid) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open(*this, storeType_));
    SecContainer entry;
    if (!store) {
        log::debug("failed to open storage");
        return {};
    }
    if (store->getContainer(entry, index) != 0) {
        log::debug("failed to get container");
        return {};
    }
    return storeType_ == CertStorage::Crls ? entry : getCrlForCert(entry, onlyValid);
}

std::uint32_t CertProcessor::graceDays() {
    return options.useCrlExpirationDays ? generalSettings().crl_allowed_expiration_days : 0;
}

int CertProcessor::getCrlStatus(const SecContainer& crl) {
    return getCrlStatus(crl, graceDays());
}

int CertProcessor::getCrlStatus(const CertProps& crl) {
    return getCrlStatus(crl, graceDays());
}

int CertProcessor::getCrlStatus(const SecContainer& crl, std::uint32_t allowedDays) {
    if (crl.empty()) return kvr::result::crlNotFound;
    const RevocationList list(crl);
    const auto authorities = storedAuthorities().value_or(Authorities());
    if (findOrigin(list, authorities) == Origin::Forged) return kvr::result::invalidCrl;
    return getCrlStatus(list.properties, allowedDays);
}

int CertProcessor::getCrlStatus(const CertProps& crl, std::uint32_t allowedDays) {
    if (const int result = checkDates(crl, allowedDays); result != 0) return result;
    clearRoot();  // the authority may have come meanwhile
    return getCaCertByCertIssuer(crl.issuer).size() > 0 ? 0 : kvr::result::crlIssuerNotFound;
}

int CertProcessor::getCrlStatusForCert(int index) {
    return getCrlStatus(getCrlForCert(index, false));
}

int CertProcessor::checkCertAgainstCrl(const SecContainer& certificate, const SecContainer& crl) {
    using messages::Text;
    const auto fail = [](int result, Text text) { return k4proto::log::fail(result, text()); };
    const auto listBytes = toVector(crl);
    const crypto::crl_ossl list(listBytes.data(), listBytes.size());
    if (!list.isValid()) return fail(-kvr::result::invalidCrl, Text("Failed to load the CRL"));
    const auto loaded = std::make_shared<crypto::x509Cert>();
    if (!loaded->load(toVector(certificate)))
        return fail(-kvr::result::invalidCertificate,
                    Text("User certificate is in the wrong format"));
    return list.check(loaded)
               ? 0
               : fail(-kvr::result::namedByRevocationList, Text("User certificate is revoked"));
}

}  // namespace UserInterface
