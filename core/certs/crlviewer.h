// What a certificate revocation list says about itself.
#pragma once

#include <ctime>
#include <list>
#include <map>
#include <string>

#include "common/api.h"
#include "k4proto/keys/openssl.h"

/// DER or PEM. What cannot be read is a viewer without a list.
class KVR_API CrlViewer {
public:
    CrlViewer(const void* data, unsigned int size);
    explicit CrlViewer(const std::string& path);

    bool load(const void* data, unsigned int size);
    bool load(const std::string& path);

    bool isValid() const { return crl_ != nullptr; }
    /// Between its last and its next update.
    bool isUpToDate() const;
    /// A delta list holds only changes and cannot stand alone.
    bool isDelta() const;
    /// Whether both come from the same authority, are signed with the same key and are about the
    /// same part of its certificates.
    bool hasSameSource(const CrlViewer& other) const;

    /// UTC; zeros when the list does not say.
    std::tm getLastUpdate() const;
    std::tm getNextUpdate() const;

    /// The issuer's attributes by OpenSSL's numbers, as they are stored. Of a repeated one the last
    /// counts.
    std::map<int, std::string> getIssuerFields() const;
    /// Those that are not empty, in the order of the numbers given.
    std::list<std::string> getIssuerFields(const std::list<int>& nids) const;
    /// Common name, organisation and country for one line of a log.
    std::string getLaconicIssuer() const;

    /// For OpenSSL's calls; null when there is no list.
    X509_CRL* record() const { return crl_.get(); }

private:
    std::tm getUpdate(const ASN1_TIME* (*getter)(const X509_CRL*)) const;

    osslwrap::Crl crl_;
};
