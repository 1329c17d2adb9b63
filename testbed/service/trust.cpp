#include "testbed/service/trust.h"

#include <algorithm>
#include <list>
#include <memory>

#include "core/certs/certprocessor.h"
#include "core/certs/certstorage.h"
#include "core/messages/codes.h"
#include "core/settings/generalsettings.h"
#include "k4proto/certificates/cert.h"
#include "k4proto/certificates/p7b.h"
#include "testbed/service/failure.h"

namespace service {
namespace {

using UserInterface::CertProcessor;
using Certificates = std::list<std::shared_ptr<crypto::x509Cert>>;

void append(Certificates& all, const Certificates& more) {
    for (const auto& one : more)
        if (std::ranges::none_of(
                all, [&](const auto& other) { return other->getDer() == one->getDer(); }))
            all.push_back(one);
}

/// An entry of the store, which is a certificate or a bundle.
Certificates read(const std::vector<char>& entry) {
    crypto::p7b bundle;
    if (bundle.load(entry)) return bundle.getCerts();
    auto certificate = std::make_shared<crypto::x509Cert>();
    if (certificate->load(entry)) return {certificate};
    return {};
}

}  // namespace

std::vector<char> issuersOf(const SecContainer& certificate) {
    Context context;
    return CertProcessor(&context, CertStorage::CaCerts)
        .getRootForCert(std::vector<char>(certificate.begin(), certificate.end()));
}

std::vector<char> authoritiesFor(const SecContainer& certificate) {
    Context context;
    Certificates all;
    if (!certificate.empty()) append(all, read(issuersOf(certificate)));
    const std::unique_ptr<CertStorage> store(CertStorage::Open(&context, CertStorage::CaCerts));
    std::list<int> indexes;
    if (store) store->List(indexes);
    for (const int index : indexes) {
        SecContainer entry;
        if (store->getContainer(entry, index) >= 0) append(all, read({entry.begin(), entry.end()}));
    }
    // Engines refuse a bundle in which any has expired. Where all have, the clock may be wrong.
    const auto isOutOfDate = [](const auto& one) {
        return !one->checkValidNotBefore() || !one->checkValidNotAfter();
    };
    if (all.remove_if(isOutOfDate) && all.empty()) throw Failure(kvr::result::authorityExpired);
    crypto::p7b bundle;
    bundle.load(all);
    return bundle.getBinary();
}

bool isTrusted(const std::vector<std::string>& chain) {
    Context context;
    return CertProcessor(&context, CertStorage::CaCerts).verifyBinaryChain(chain) == 0;
}

int revocationOf(const SecContainer& certificate) {
    GeneralSettings settings;
    settings.load();
    if (!settings.getData().cert_check_against_crl) return 0;
    Context context;
    return CertProcessor(&context, CertStorage::UserCerts)
        .checkRevocation(certificate, CertProcessor::ListNeeded::IfPointNamed);
}

bool isRevoked(const SecContainer& certificate) {
    const int result = revocationOf(certificate);
    return result == kvr::result::certificateRevoked ||
           result == kvr::result::authorityRevoked;  // it, or an authority above it
}

}  // namespace service
