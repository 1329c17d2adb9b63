// The checks of certificates, whoever asks for them.
#pragma once

#include <memory>

#include "k4proto/certificates/crl.h"
#include "k4proto/certificates/p7b.h"
#include "k4proto/keys/crypto_error.h"

namespace crypto {

/// What the log says of each outcome.
struct BundleTexts {
    const char *empty, *noSelfSigned, *notActive, *expired, *revoked;
};
struct CertificateTexts {
    const char *notActive, *expired, *empty, *noRoot, *revoked;
};

/// Without a CRL nothing counts as revoked.
cryptoError checkBundle(const Certificates& bundle, const crl_ossl* crl, const BundleTexts& texts);
/// Only the first certificate of the bundle counts as issuer.
cryptoError checkCertificate(const std::shared_ptr<x509Cert>& certificate,
                             const Certificates& bundle, const crl_ossl* crl,
                             const CertificateTexts& texts);

}  // namespace crypto
