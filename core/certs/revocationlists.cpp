/*
 * Reads the machine's stored revocation lists, picks those that count for a certificate and tells
 * whether they revoke it. Each stored entry becomes a RevocationList, which works out its
 * description and completeness once and is shared between calls and threads. findLists() filters
 * these by coverage, origin and, if asked, dates, and sorts them. isRevoked() relies on that
 * order, as it measures the others against the first.
 */
#include "core/certs/revocationlists.h"

#include <openssl/x509v3.h>

#include <algorithm>
#include <functional>
#include <initializer_list>
#include <tuple>

#include "core/log/log.h"
#include "core/messages/codes.h"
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

/// `entry` is a list or one of its entries, whose extensions `at` and `next` give.
template <typename Entry>
bool knowsCritical(const Entry* entry, int (*next)(const Entry*, int, int),
                   X509_EXTENSION* (*at)(const Entry*, int), std::initializer_list<int> known) {
    // Each search resumes behind the last hit: critical extensions at 0 and 2 give 0, 2, then -1.
    // One that OpenSSL does not know has NID_undef, which is in none of the sets, and so fails.
    for (int i = next(entry, 1, -1); i >= 0; i = next(entry, 1, i))
        if (std::ranges::count(known, OBJ_obj2nid(X509_EXTENSION_get_object(at(entry, i)))) == 0)
            return false;
    return true;
}

using PartOfList = osslwrap::Owned<ISSUING_DIST_POINT, ISSUING_DIST_POINT_free>;

/// Null: the list is about all certificates of its issuer.
PartOfList partOf(const CrlViewer& viewer) {
    return PartOfList(static_cast<ISSUING_DIST_POINT*>(
        X509_CRL_get_ext_d2i(viewer.record(), NID_issuing_distribution_point, nullptr, nullptr)));
}

bool isComplete(const CrlViewer& viewer) {
    if (!viewer.isValid()) return false;
    if (const auto part = partOf(viewer); part && part->onlysomereasons) return false;
    if (!knowsCritical<X509_CRL>(viewer.record(), X509_CRL_get_ext_by_critical, X509_CRL_get_ext,
                                 {NID_issuing_distribution_point, NID_authority_key_identifier,
                                  NID_crl_number, NID_delta_crl}))
        return false;
    const auto* entries = X509_CRL_get_REVOKED(viewer.record());
    // A list without entries may have no stack at all; its count is then -1 and the loop does not
    // run.
    for (int i = 0; i < sk_X509_REVOKED_num(entries); ++i)
        if (!knowsCritical<X509_REVOKED>(
                sk_X509_REVOKED_value(entries, i), X509_REVOKED_get_ext_by_critical,
                X509_REVOKED_get_ext,
                {NID_certificate_issuer, NID_crl_reason, NID_invalidity_date}))
            return false;
    return true;
}

}  // namespace

// Members are initialised in the order of their declaration, and those after the bytes are made
// from earlier ones, so the order in the class must stay.
RevocationList::RevocationList(const SecContainer& content)
    : bytes(content),
      viewer(bytes.data(), static_cast<unsigned>(bytes.size())),
      properties(describe(viewer)),
      tellsAll(isComplete(viewer)) {}

bool RevocationList::isSignedBy(const crypto::x509Cert& authority) const {
    if (!viewer.isValid()) return false;
    // Held during the verification too, so that a second thread waits for the answer instead of
    // working it out again.
    const std::lock_guard lock(mutex_);
    const auto [answer, isNew] = signers_.try_emplace(authority.getDer());
    if (isNew) {
        // A failed check leaves errors in the thread's queue; the mark drops these and keeps older
        // ones.
        ERR_set_mark();
        EVP_PKEY* const key = X509_get0_pubkey(authority.record());
        answer->second = key && X509_CRL_verify(viewer.record(), key) == 1;
        ERR_pop_to_mark();
    }
    return answer->second;
}

bool RevocationList::covers(const crypto::x509Cert& certificate) const {
    const auto part = partOf(viewer);
    if (!part) return true;
    const bool isCA = certificate.isCA();
    return part->onlyattr <= 0 && !(isCA && part->onlyuser > 0) && !(!isCA && part->onlyCA > 0);
}

bool RevocationList::revokes(const crypto::x509Cert& certificate) const {
    X509_REVOKED* entry = nullptr;
    // The serial number is all that is looked up, so the caller must have settled that this list
    // speaks for the certificate. The entry stays the list's property and is set only when the
    // lookup succeeds.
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
    // Bytes that are no revocation list still make an object, so callers must test its viewer all
    // the same.
    std::erase_if(*lists, [](const auto& entry) {
        if (!entry.object) log::error("Cannot get content of CRL %d") % entry.index;
        return !entry.object;
    });
    return std::move(*lists);
}

Origin findOrigin(const RevocationList& list, const Authorities& authorities) {
    if (!list.viewer.isValid() || list.viewer.isDelta()) return Origin::Forged;
    // A fitting name without a fitting key is not final, since an authority may have several: if
    // the new key signed, the old one leaves Forged and the new one still returns Issuer.
    const auto judge = [&](auto isIssuer) {
        auto origin = Origin::Unknown;
        for (const auto& authority : authorities) {
            if (!isIssuer(*authority)) continue;
            if (list.isSignedBy(authority->certificate())) return Origin::Issuer;
            origin = Origin::Forged;
        }
        return origin;
    };
    const auto origin = judge([&](const Authority& authority) {
        return X509_NAME_cmp(authority.name(), list.issuer()) == 0;
    });
    if (origin != Origin::Unknown) return origin;
    // Nor may it pass for an authority's because both names read the same.
    return judge([&](const Authority& authority) {
        return UserInterface::CertProps(authority.certificate()).subject == list.properties.issuer;
    });
}

RevocationLists findLists(const crypto::x509Cert& certificate, const crypto::x509Cert* issuer,
                          const Authorities& authorities,
                          std::optional<std::uint32_t> allowedDays) {
    const X509_NAME* const name =
        issuer ? issuer->getRawIssuerName() : X509_get_issuer_name(certificate.record());
    RevocationLists lists;
    // Validity comes first, as issuer() and covers() use the record untested. Origin::Unknown
    // passes, and without a number of days so do outdated lists.
    for (const auto& [index, list] : storedLists())
        if (list->viewer.isValid() && X509_NAME_cmp(list->issuer(), name) == 0 &&
            list->covers(certificate) && findOrigin(*list, authorities) != Origin::Forged &&
            (!allowedDays || checkDates(list->properties, *allowedDays) == 0))
            lists.push_back(list);
    std::ranges::reverse(lists);  // of two with the same date, the one stored last goes first
    // Signatures are asked for again at each comparison, which is cheap only because isSignedBy()
    // remembers them.
    std::ranges::stable_sort(lists, std::greater(), [&](const auto& list) {
        return std::tuple(list->tellsAll, issuer && list->isSignedBy(*issuer),
                          list->properties.validFrom);
    });
    return lists;
}

bool isRevoked(const crypto::x509Cert& certificate, const RevocationLists& lists) {
    // With a first list from day 200, one from day 100 counts only while it is up to date, one
    // from day 300 in any case. Without lists front() is not reached and the answer is false.
    return std::ranges::any_of(lists, [&](const auto& list) {
        return (list->properties.validFrom >= lists.front()->properties.validFrom ||
                checkDates(list->properties, 0) == 0) &&
               list->revokes(certificate);
    });
}

// Both limits are inclusive. With validTo 1000000 and 2 days, 172800 seconds are added, and
// 1172801 is the first outdated second. The 64-bit day keeps the product from overflowing.
int checkDates(const UserInterface::CertProps& list, std::uint32_t allowedDays) {
    constexpr std::int64_t day = 24 * 60 * 60;
    const std::int64_t now = Time();
    if (now < list.validFrom) return result::crlNotYetValid;
    return now > list.validTo + allowedDays * day ? result::crlOutdated : 0;
}

}  // namespace kvr
