// Lists of revoked certificates.
#pragma once

#include <ctime>
#include <memory>

#include "common/api.h"
#include "k4proto/certificates/cert.h"
#include "k4proto/keys/openssl.h"

namespace crypto {

/// Whether the list is the issuer's own, signed and recent, is for the caller to find out.
class KVR_API crl_ossl {
public:
    /// DER or PEM.
    crl_ossl(const char* bytes, std::size_t length);
    bool isValid() const { return crl_ != nullptr; }

    /// True when the certificate is not revoked by now. Only serial numbers are compared. False
    /// also when one of the two did not load.
    bool check(std::shared_ptr<x509Cert> certificate) const;
    /// DER or PEM.
    bool check(const char* certificate, std::size_t length) const;

    /// Whether this list is by the certificate's issuer and names it.
    bool revokes(const x509Cert& certificate) const;

    /// Attributes as they are stored, without conversion.
    bool getIssuer(Description& issuer) const;

    /// In UTC; zeros when the list does not say.
    std::tm getLastUpdate() const { return lastUpdate_; }
    std::tm getNextUpdate() const { return nextUpdate_; }
    /// Reads both again. False when the list has neither.
    bool getUpdateTimes();

private:
    osslwrap::Crl crl_;
    std::tm lastUpdate_{}, nextUpdate_{};
};

}  // namespace crypto
