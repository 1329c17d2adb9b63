// How the processor tells whether certificates are good.

#include <algorithm>
#include <limits>

#include "core/certs/authorities.h"
#include "core/certs/certificateviewer.h"
#include "core/certs/certprocessor.h"
#include "core/certs/encoding.h"
#include "core/certs/revocationlists.h"
#include "core/log/log.h"
#include "core/messages/codes.h"
#include "core/misc.h"
#include "core/settings/older.h"
#include "k3proto/services.h"
#include "k4proto/tls/cred_provider.h"

using namespace kvr;

namespace UserInterface {
namespace {

int verdict(crypto::cryptoError error) {
    using enum crypto::cryptoError;
    switch (error) {
        case NoError:
            return 0;
        case InvalidData:
        case CertificateInvalid:
            return kvr::result::invalidCertificate;
        case UserCertificateTimeExpired:
        case UserCertificateNotActive:
            return kvr::result::certificateExpired;
        case CaCertificateTimeExpired:
        case CaCertificateNotActive:
            return kvr::result::authorityExpired;
        case RootCertificateInvalid:
            return kvr::result::invalidAuthority;
        case NoRootCert:
            return kvr::result::authorityNotFound;
        case UserCertificateRevoke:
            return kvr::result::certificateRevoked;
        case RootCertificateRevoke:
            return kvr::result::authorityRevoked;
        default:
            return kvr::result::certificateCheckFailed;
    }
}

int verdict(K3Proto::VerifyCertResult result) {
    using enum K3Proto::VerifyCertResult;
    switch (result) {
        case Verified:
            return 0;
        case Expired:
            return kvr::result::certificateExpired;
        case Revoked:
            return kvr::result::certificateRevoked;
        case InvalidKeyUsage:
            return kvr::result::invalidKeyUsage;
        case InvalidChain:
            return kvr::result::authorityNotFound;
        case InvalidCert:
            return kvr::result::invalidCertificate;
        default:
            return kvr::result::certificateCheckFailed;
    }
}

bool isRevoked(int result) {
    return result == kvr::result::certificateRevoked || result == kvr::result::authorityRevoked;
}

/// The authority that an entry holds, or null. Screens check hundreds of them again and again, and
/// reading one writes a line about each of its certificates into the log.
std::shared_ptr<const Authority> findKnown(const SecContainer& entry,
                                           const Authorities& authorities) {
    const auto found = std::ranges::find_if(
        authorities, [&](const auto& authority) { return authority->bytes == entry.text(); });
    return found == authorities.end() ? nullptr : *found;
}

}  // namespace

int CertProcessor::readEntry(SecContainer& out, int index) {
    const std::unique_ptr<CertStorage> store(CertStorage::Open(*this, storeType_));
    if (store && store->getContainer(out, index) == 0) return 0;
    if (store)
        log::debug("cant get container %d") % index;
    else
        log::debug("cant open storage for verifying");
    return kvr::result::certificateStoreError;
}

int CertProcessor::Verify(int index) {
    return Verify(index, generalSettings().cert_check_against_crl);
}

int CertProcessor::Verify(int index, bool checkCrl) {
    SecContainer entry;
    const int result = readEntry(entry, index);
    return result == 0 ? extendedVerify(entry, checkCrl) : result;
}

int CertProcessor::extendedVerify(const SecContainer& item, bool checkCrl) {
    if (rootList_.empty())
        if (const int count = fillRootList(); count < 0) return count;
    if (storeType_ == CertStorage::Crls)
        return getCrlStatus(item, generalSettings().crl_allowed_expiration_days);

    auto error = crypto::cryptoError::NoError;
    Certificates issuers;
    if (storeType_ == CertStorage::CaCerts) {
        auto authority = findKnown(item, rootList_);
        if (!authority) authority = std::make_shared<const Authority>(item);
        const auto& certificates = authority->certificates;
        if (authority->isRoot) {
            issuers = certificates;
        } else if (!certificates.empty()) {
            issuers = certificatesOf(findIssuers(*certificates.front(), rootList_));
            if (!issuers.empty()) issuers.push_front(certificates.front());
        }
        if (issuers.empty()) return kvr::result::invalidCertificate;
    } else {
        const auto certificates = readCertificates(toVector(item));
        if (!certificates.empty())
            issuers = certificatesOf(findIssuers(*certificates.front(), rootList_));
        if (issuers.empty()) return kvr::result::authorityNotFound;
        error = crypto::validateCustomX509(toVector(item), issuers);
    }
    // An authority that is out of date vouches for nobody.
    if (error == crypto::cryptoError::NoError) error = crypto::validateCustomP7B(issuers);
    if (error != crypto::cryptoError::NoError || !checkCrl) return verdict(error);
    return checkRevocation(item);
}

CertProcessor::Revocation CertProcessor::findRevocation(const SecContainer& certificate,
                                                        ListNeeded needed) {
    if (rootList_.empty()) fillRootList();
    const auto authority = findKnown(certificate, rootList_);
    const auto certificates =
        authority ? authority->certificates : readCertificates(toVector(certificate));
    if (certificates.empty()) return {.lists = kvr::result::invalidCertificate};
    const auto path = findIssuers(*certificates.front(), rootList_);
    if (path.empty()) return {.lists = kvr::result::authorityNotFound};

    Revocation result;
    const crypto::x509Cert* subject = certificates.front().get();
    for (const auto& authority : path) {
        const bool isItself = subject == certificates.front().get();
        const crypto::x509Cert& issuer = authority->certificate();
        const auto lists = findLists(*subject, &issuer, rootList_);
        if (result.revoked == 0 && kvr::isRevoked(*subject, lists))
            result.revoked = isItself && storeType_ != CertStorage::CaCerts
                                 ? kvr::result::certificateRevoked
                                 : kvr::result::authorityRevoked;
        const bool isRoot = subject->getDer() == issuer.getDer();
        const bool isNeeded = (isItself && needed == ListNeeded::Always) ||
                              (!isRoot && !subject->getCRLDistributionPoints().empty());
        if (isNeeded && result.lists == 0)
            result.lists = lists.empty() || !lists.front()->tellsAll
                               ? kvr::result::crlNotFound
                               : checkDates(lists.front()->properties,
                                            generalSettings().crl_allowed_expiration_days);
        subject = &issuer;
    }
    return result;
}

int CertProcessor::checkRevocation(const SecContainer& certificate, ListNeeded needed) {
    const auto [revoked, lists] = findRevocation(certificate, needed);
    return revoked != 0 ? revoked : lists;
}

int CertProcessor::checkLists(const SecContainer& certificate) {
    return findRevocation(certificate, ListNeeded::IfPointNamed).lists;
}

int CertProcessor::Verify(const SecContainer& certificate) {
    if (rootList_.empty())
        if (const int count = fillRootList(); count < 0) return count;
    const std::string bytes(certificate.begin(), certificate.end());
    std::vector<std::string> roots;
    for (const auto& authority : rootList_) roots.push_back(authority->bytes);
    try {
        const auto result = storeType_ == CertStorage::CaCerts
                                ? K3Proto::verifyPkcs7CaCert(bytes, "")
                                : K3Proto::verifyUserCertOnRootCert(bytes, roots);
        log::debug("verify result %d") % static_cast<int>(result);
        if (result != K3Proto::VerifyCertResult::Verified) return verdict(result);
        const int revocation = checkRevocation(certificate);
        return isRevoked(revocation) ? revocation : 0;
    } catch (const std::exception&) {
        return kvr::result::certificateCheckFailed;
    }
}

int CertProcessor::verifyBinaryChain(const std::vector<std::string>& chain) {
    if (rootList_.empty())
        if (const int count = fillRootList(); count < 0) return count;
    for (const auto& authority : rootList_) {
        const auto result = K3Proto::verifyBinaryChain(authority->bytes, chain);
        log::debug("K3Proto::verifyServerChain result %d") % static_cast<int>(result);
        if (result == K3Proto::VerifyCertResult::Verified) return 0;
    }
    return kvr::result::gatewayNotAuthentic;
}

// ---- periods

int CertProcessor::checkCertPrivateKey(const SecContainer& certificate, long& keyValidTo) {
    const CertificateViewer viewer(certificate.data(), static_cast<unsigned>(certificate.size()));
    auto period = viewer.getPrivateKeyUsagePeriod();
    if (!period) period = viewer.generatePrivateKeyUsagePeriodFromCertValidityPeriod();
    if (!period) return kvr::result::keyPeriodUnknown;
    const std::int64_t now = Time();
    if (now < period->notBefore) return kvr::result::keyNotYetValid;
    if (now > period->notAfter) return kvr::result::keyExpired;
    keyValidTo = period->notAfter;
    return 0;
}

int CertProcessor::checkCertPrivateKey(int certIndex, long& keyValidTo) {
    SecContainer entry;
    const int result = readEntry(entry, certIndex);
    return result == 0 ? checkCertPrivateKey(entry, keyValidTo) : result;
}

int CertProcessor::getCertRemainingSeconds(const SecContainer& certificate) {
    const CertificateViewer viewer(certificate.data(), static_cast<unsigned>(certificate.size()));
    const auto period = viewer.getCertValidityPeriod();
    const std::int64_t rest = period ? period->notAfter - Time() : -1;
    if (rest < 0) return -1;
    return static_cast<int>(std::min<std::int64_t>(rest, std::numeric_limits<int>::max()));
}

}  // namespace UserInterface
