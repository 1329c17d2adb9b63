/*
 * Decodes one revocation list from memory or from a file and answers questions about it from
 * OpenSSL's record. Both constructors and the path overload end in load() on a buffer, which
 * replaces whatever crl_ held. The queries test isValid() before they touch the record, so after a
 * failed load they give false, zeros or empty results.
 */
#include "core/certs/crlviewer.h"

#include <openssl/x509v3.h>

#include <boost/algorithm/string/join.hpp>
#include <fstream>
#include <iterator>

#include "common/text.h"
#include "core/misc.h"

using osslwrap::content;

namespace {

/// Tells apart the keys of one authority. Empty when the list does not say.
std::string authorityKey(const X509_CRL* crl) {
    // OpenSSL allocates this structure for the caller, so Owned has to free it.
    const osslwrap::Owned<AUTHORITY_KEYID, AUTHORITY_KEYID_free> identifier(
        static_cast<AUTHORITY_KEYID*>(
            X509_CRL_get_ext_d2i(crl, NID_authority_key_identifier, nullptr, nullptr)));
    return identifier ? content<std::string>(identifier->keyid) : "";
}

/// What the list says about the part that it covers, as it is encoded. Empty when it covers all.
std::string scope(const X509_CRL* crl) {
    // The search starts behind position -1, so 0 is already a hit and a negative result means that
    // there is none.
    const int at = X509_CRL_get_ext_by_NID(crl, NID_issuing_distribution_point, -1);
    return at < 0 ? "" : content<std::string>(X509_EXTENSION_get_data(X509_CRL_get_ext(crl, at)));
}

}  // namespace

CrlViewer::CrlViewer(const void* data, unsigned int size) {
    load(data, size);
}

CrlViewer::CrlViewer(const std::string& path) {
    load(path);
}

bool CrlViewer::load(const void* data, unsigned int size) {
    crl_.reset(osslwrap::decode(data, size, d2i_X509_CRL, PEM_read_bio_X509_CRL));
    return isValid();
}

bool CrlViewer::load(const std::string& path) {
    // A file that cannot be opened gives no bytes and then goes the way of an empty one.
    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    return load(bytes.data(), static_cast<unsigned>(bytes.size()));
}

bool CrlViewer::isUpToDate() const {
    const std::tm last = getLastUpdate(), next = getNextUpdate();
    const std::int64_t now = Time();
    return isValid() && utc_time_to_seconds(&last) <= now && now <= utc_time_to_seconds(&next);
}

bool CrlViewer::isDelta() const {
    return isValid() && X509_CRL_get_ext_by_NID(crl_.get(), NID_delta_crl, -1) >= 0;
}

bool CrlViewer::hasSameSource(const CrlViewer& other) const {
    if (!isValid() || !other.isValid()) return false;
    const X509_NAME* const name = X509_CRL_get_issuer(crl_.get());
    // Two empty names would compare as equal, hence the count first. An extension missing from
    // both lists matches; one missing from a single list does not.
    return X509_NAME_entry_count(name) > 0 &&
           X509_NAME_cmp(name, X509_CRL_get_issuer(other.crl_.get())) == 0 &&
           authorityKey(crl_.get()) == authorityKey(other.crl_.get()) &&
           scope(crl_.get()) == scope(other.crl_.get());
}

std::tm CrlViewer::getUpdate(const ASN1_TIME* (*getter)(const X509_CRL*)) const {
    std::tm utc{};
    const ASN1_TIME* const time = isValid() ? getter(crl_.get()) : nullptr;
    // Given null, ASN1_TIME_to_tm would fill in the current time, and a missing date would look
    // like today.
    if (time) ASN1_TIME_to_tm(time, &utc);
    return utc;
}

std::tm CrlViewer::getLastUpdate() const {
    return getUpdate(X509_CRL_get0_lastUpdate);
}

std::tm CrlViewer::getNextUpdate() const {
    return getUpdate(X509_CRL_get0_nextUpdate);
}

std::map<int, std::string> CrlViewer::getIssuerFields() const {
    std::map<int, std::string> fields;
    const X509_NAME* const name = isValid() ? X509_CRL_get_issuer(crl_.get()) : nullptr;
    for (int i = 0; name && i < X509_NAME_entry_count(name); ++i) {
        const X509_NAME_ENTRY* const entry = X509_NAME_get_entry(name, i);
        // Attributes for which OpenSSL has no number share the key NID_undef.
        fields[OBJ_obj2nid(X509_NAME_ENTRY_get_object(entry))] =
            content<std::string>(X509_NAME_ENTRY_get_data(entry));
    }
    return fields;
}

std::list<std::string> CrlViewer::getIssuerFields(const std::list<int>& nids) const {
    auto fields = getIssuerFields();
    std::list<std::string> values;
    // Looking up an absent number adds an empty string to this local copy, which the test then
    // skips.
    for (const int nid : nids)
        if (!fields[nid].empty()) values.push_back(fields[nid]);
    return values;
}

// Common name Example CA, no organisation and country DE give "Example CA; DE".
std::string CrlViewer::getLaconicIssuer() const {
    return kvr::printable(boost::join(
        getIssuerFields({NID_commonName, NID_organizationName, NID_countryName}), "; "));
}
