/*
 * Decodes a revocation list once, in the constructor, and then looks certificates up in it. Both
 * forms of check compare serial numbers alone; revokes first compares the issuers and leaves the
 * rest to check. A null crl_ marks a list that did not load, and it is tested before the list is
 * read.
 */
#include "k4proto/certificates/crl.h"

#include "k4proto/certificates/names.h"
#include "k4proto/log.h"

using k4proto::log::fail;

namespace crypto {
namespace {

bool readTime(const ASN1_TIME* time, std::tm& utc) {
    // ASN1_TIME_to_tm takes null for the current time, so without this test an absent date would
    // come out as today's.
    if (!time) return false;
    ASN1_TIME_to_tm(time, &utc);
    return true;
}

}  // namespace

crl_ossl::crl_ossl(const char* bytes, std::size_t length)
    : crl_(osslwrap::decode(bytes, length, d2i_X509_CRL, PEM_read_bio_X509_CRL)) {
    getUpdateTimes();
}

bool crl_ossl::check(std::shared_ptr<x509Cert> certificate) const {
    return check(certificate->getDer().data(), certificate->getDer().size());
}

bool crl_ossl::check(const char* certificate, std::size_t length) const {
    if (!crl_) return fail(false, "crl_ossl::check: crl invalid");
    const osslwrap::Certificate parsed(
        osslwrap::decode(certificate, length, d2i_X509, PEM_read_bio_X509));
    if (!parsed) return fail(false, "crl_ossl::check: failed to parse cert");
    const ASN1_INTEGER* const serial = X509_get0_serialNumber(parsed.get());
    const std::time_t now = std::time(nullptr);
    // Null when the list has no entries; the count is then -1 and the loop does not run.
    const auto* const entries = X509_CRL_get_REVOKED(crl_.get());
    for (int i = 0; i < sk_X509_REVOKED_num(entries); ++i) {
        const X509_REVOKED* const entry = sk_X509_REVOKED_value(entries, i);
        // Also below 0 for a date that cannot be read, which spares nobody.
        if (ASN1_INTEGER_cmp(X509_REVOKED_get0_serialNumber(entry), serial) == 0 &&
            ASN1_TIME_cmp_time_t(X509_REVOKED_get0_revocationDate(entry), now) < 0)
            return false;
    }
    return true;
}

bool crl_ossl::revokes(const x509Cert& certificate) const {
    // check also answers false for a list that did not load, which would seem to revoke everything
    // if this were not tested first.
    return crl_ && certificate.isValid() &&
           X509_NAME_cmp(X509_get_issuer_name(certificate.record()),
                         X509_CRL_get_issuer(crl_.get())) == 0 &&
           !check(certificate.getDer().data(), certificate.getDer().size());
}

bool crl_ossl::getIssuer(Description& issuer) const {
    if (!crl_) return fail(false, "crl_ossl::check: crl invalid");
    issuer = {};
    const X509_NAME* const name = X509_CRL_get_issuer(crl_.get());
    // Each match overwrites the one before, so the last of a repeated attribute counts: with
    // organizational units at places 2 and 4, the one at 4 stays.
    for (const auto& [label, nid, value] : attributes())
        for (int at = -1; (at = X509_NAME_get_index_by_NID(name, nid, at)) >= 0;)
            issuer.*value = osslwrap::content<std::string>(
                X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, at)));
    return true;
}

bool crl_ossl::getUpdateTimes() {
    if (!crl_) return false;
    // Two separate reads, because a single || expression would skip the second date once the first
    // was found.
    const bool last = readTime(X509_CRL_get0_lastUpdate(crl_.get()), lastUpdate_);
    const bool next = readTime(X509_CRL_get0_nextUpdate(crl_.get()), nextUpdate_);
    return last || next;
}

}  // namespace crypto
