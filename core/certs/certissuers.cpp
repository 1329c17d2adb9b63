// The processor's questions about authorities.

#include "core/certs/authorities.h"
#include "core/certs/certprocessor.h"
#include "core/certs/encoding.h"
#include "core/log/log.h"
#include "core/messages/codes.h"

using namespace kvr;

namespace UserInterface {
namespace {

std::vector<char> makeBundle(const Certificates& certificates) {
    crypto::p7b bundle;
    if (bundle.load(certificates)) return bundle.getBinary();
    log::debug("failed to load full root chain");
    return {};
}

}  // namespace

int CertProcessor::fillRootList() {
    const auto authorities = storedAuthorities();
    if (!authorities) {
        log::debug("CertStorage::Open ERROR open CA store");
        return kvr::result::certificateStoreError;
    }
    rootList_ = *authorities;
    return static_cast<int>(rootList_.size());
}

void CertProcessor::addRoot(const std::string& entry) {
    const auto authority = std::make_shared<const Authority>(SecContainer(std::string_view(entry)));
    if (!authority->certificates.empty()) rootList_.push_back(authority);
}

std::vector<char> CertProcessor::getRootForCert(const std::vector<char>& certificate) {
    const auto certificates = readCertificates(certificate);
    if (certificates.empty()) {
        log::error("failed to load cert");
        return {};
    }
    if (rootList_.empty() && fillRootList() < 0) log::info("failed to fill root list");
    const auto issuers = certificatesOf(findIssuers(*certificates.front(), rootList_));
    return issuers.empty() ? std::vector<char>() : makeBundle(issuers);
}

SecContainer CertProcessor::getRootForCert(const SecContainer& certificate) {
    if (certificate.empty()) return {};
    return toContainer(getRootForCert(toVector(certificate)));
}

std::vector<char> CertProcessor::appendRootChainToCert(const std::vector<char>& certificate,
                                                       const std::vector<char>& rootChain) {
    const auto first = std::make_shared<crypto::x509Cert>();
    if (!first->load(certificate)) {
        log::error("failed to load x509 cert");
        return {};
    }
    crypto::p7b chain;
    if (!chain.load(rootChain)) {
        log::debug("failed to load root p7b");
        return {};
    }
    Certificates all = chain.getCerts();
    all.push_front(first);
    return makeBundle(all);
}

SecContainer CertProcessor::getFullChainP7bForShortP7b(const SecContainer& bundle) {
    crypto::p7b chain;
    if (!chain.load(bundle.data(), bundle.size()) || chain.getCerts().empty()) {
        log::debug("failed to load root p7b");
        return {};
    }
    const auto& first = *chain.getCerts().front();
    if (first.isSelfSigned()) return bundle;
    return toContainer(appendRootChainToCert(first.getDer(), getRootForCert(first.getDer())));
}

KvrSecContainer CertProcessor::getCaCertByCertIssuer(const KvrDn& issuer) {
    if (rootList_.empty()) fillRootList();
    for (const auto& authority : rootList_)
        if (CertProps(authority->certificate()).subject == issuer)
            return KvrSecContainer(authority->bytes);
    return {};
}

KvrSecContainer CertProcessor::getCaCertForCrl(const KvrSecContainer& crl) {
    return getCaCertByCertIssuer(parseCrl(crl).issuer);
}

}  // namespace UserInterface
