#include "core/certs/revocationlists.h"

#include <algorithm>
#include <utility>

#include "core/log/log.h"
#include "core/misc.h"

namespace kvr {
namespace {

UserInterface::CertProps describe(const CrlViewer& viewer) {
    UserInterface::CertProps properties;
    if (viewer.isValid()) {
        crypto::Description issuer;
        crypto::describe(X509_CRL_get_issuer(viewer.record()), issuer);
        properties.issuer = issuer;
    }
    const std::tm last = viewer.getLastUpdate(), next = viewer.getNextUpdate();
    properties.validFrom = utc_time_to_seconds(&last);
    properties.validTo = utc_time_to_seconds(&next);
    return properties;
}

}  // namespace

RevocationList::RevocationList(const SecContainer& content)
    : bytes(content),
      viewer(bytes.data(), static_cast<unsigned>(bytes.size())),
      properties(describe(viewer)) {}

bool RevocationList::isSignedBy(const crypto::x509Cert& authority) const {
    if (!viewer.isValid()) return false;
    const std::lock_guard lock(mutex_);
    const auto [answer, isNew] = signers_.try_emplace(authority.getDer());
    if (isNew) {
        ERR_set_mark();
        EVP_PKEY* const key = X509_get0_pubkey(authority.record());
        answer->second = key && X509_CRL_verify(viewer.record(), key) == 1;
        ERR_pop_to_mark();
    }
    return answer->second;
}

bool RevocationList::revokes(const crypto::x509Cert& certificate) const {
    X509_REVOKED* entry = nullptr;
    return viewer.isValid() &&
           X509_CRL_get0_by_serial(viewer.record(), &entry,
                                   X509_get_serialNumber(certificate.record())) != 0 &&
           // Also below 0 for a date that cannot be read, which spares nobody.
           ASN1_TIME_cmp_time_t(X509_REVOKED_get0_revocationDate(entry), std::time(nullptr)) < 0;
}

std::vector<ParsedStore<RevocationList>::Entry> storedLists() {
    static ParsedStore<RevocationList> store(CertStorage::Crls);
    auto lists = store.read();
    if (!lists) {
        log::error("Cannot open CRL storage");
        return {};
    }
    std::erase_if(*lists, [](const auto& entry) {
        if (!entry.object) log::error("Cannot get content of CRL %d") % entry.index;
        return !entry.object;
    });
    return std::move(*lists);
}

Origin findOrigin(const RevocationList& list, const Authorities& authorities) {
    if (!list.viewer.isValid() || list.viewer.isDelta()) return Origin::Forged;
    auto origin = Origin::Unknown;
    for (const auto& authority : authorities) {
        if (X509_NAME_cmp(authority->name(), list.issuer()) != 0) continue;
        if (list.isSignedBy(authority->certificate())) return Origin::Issuer;
        origin = Origin::Forged;
    }
    return origin;
}

std::shared_ptr<const RevocationList> newestList(const crypto::x509Cert& certificate,
                                                 const crypto::x509Cert* issuer,
                                                 const Authorities& authorities,
                                                 std::optional<std::uint32_t> allowedDays) {
    const X509_NAME* const name =
        issuer ? issuer->getRawIssuerName() : X509_get_issuer_name(certificate.record());
    std::shared_ptr<const RevocationList> newest;
    std::pair<bool, std::time_t> best;
    for (const auto& [index, list] : storedLists()) {
        if (!list->viewer.isValid() || X509_NAME_cmp(list->issuer(), name) != 0 ||
            findOrigin(*list, authorities) == Origin::Forged ||
            (allowedDays && checkDates(list->properties, *allowedDays) != 0))
            continue;
        const std::pair rank(issuer && list->isSignedBy(*issuer), list->properties.validFrom);
        if (newest && rank < best) continue;
        newest = list;
        best = rank;
    }
    return newest;
}

int checkDates(const UserInterface::CertProps& list, std::uint32_t allowedDays) {
    constexpr std::int64_t day = 24 * 60 * 60;
    const std::int64_t now = Time();
    if (now < list.validFrom) return -1211;
    return now > list.validTo + allowedDays * day ? -1212 : 0;
}

}  // namespace kvr
