// What certificates allow and where their revocation lists are.
#pragma once

#include <cstdint>
#include <limits>
#include <list>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "common/api.h"
#include "k4proto/certificates/cert.h"

/// Seconds since 1970. A bound that the certificate does not give is open.
struct PrivateKeyUsagePeriod {
    std::int64_t notBefore = 0;
    std::int64_t notAfter = std::numeric_limits<std::int64_t>::max();
};

struct CertValidityPeriod {
    std::int64_t notBefore = 0;
    std::int64_t notAfter = 0;
};

/// One certificate in DER or PEM, or a PKCS #7 bundle. What cannot be read is a viewer without
/// certificates, and that one has every purpose: ask isEmpty() where it matters.
class KVR_API CertificateViewer {
public:
    CertificateViewer(const void* data, unsigned int size);
    explicit CertificateViewer(const std::string& path);
    explicit CertificateViewer(const std::vector<char>& data);

    /// Adds the certificates found. True when there are any now.
    bool load(const void* data, unsigned int size);
    bool load(const std::string& path);
    bool isEmpty() const { return certificates_.empty(); }

    std::set<std::string> extractCdps(const crypto::x509Cert& certificate) const;
    /// Of all certificates, whatever the scheme. Beyond a hundred, those of one do not count.
    std::set<std::string> getCrlDistributionPoints() const;
    /// Of one kind, such as GEN_URI.
    std::set<std::string> getSubjectAlternativeNames(const crypto::x509Cert& certificate,
                                                     int kind) const;
    /// What follows "SCHEME://" in the first such name.
    std::string getSubjectAlternativeUri(const std::string& scheme) const;

    // Of the first certificate; null when it does not say
    std::shared_ptr<PrivateKeyUsagePeriod> getPrivateKeyUsagePeriod() const;
    /// One year and three months from the certificate's first day.
    std::shared_ptr<PrivateKeyUsagePeriod> generatePrivateKeyUsagePeriodFromCertValidityPeriod()
        const;
    std::shared_ptr<CertValidityPeriod> getCertValidityPeriod() const;

    // Of all certificates
    bool isCA() const;
    /// One of OpenSSL's X509_PURPOSE numbers, as a certificate that issues no others.
    bool hasPurpose(int purpose) const;
    // These two also accept certificates that state other purposes: users have such ones. Never
    // trust a gateway by them.
    bool hasClientPurpose() const;
    bool hasServerPurpose() const;

private:
    std::list<std::shared_ptr<crypto::x509Cert>> certificates_;
};
