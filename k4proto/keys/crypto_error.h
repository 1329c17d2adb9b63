// How key containers, credential providers and the checks of certificates report.
#pragma once

#include <cstdint>

namespace crypto {

enum class cryptoError : std::uint32_t {
    NoError = 0,
    InvalidData = 1,  // something that does not load, or a bundle without a self-signed certificate
    UserCertificateTimeExpired = 2,
    CaCertificateTimeExpired = 3,
    UserCertificateNotActive = 4,
    CaCertificateNotActive = 5,
    CertificateInvalid = 6,      // answered by nothing here
    RootCertificateInvalid = 7,  // answered by nothing here
    WrongPassword = 8,           // or a key that is not the certificate's
    UpdateSeedFail = 9,          // the caller did not store a new seed or key container
    NoRootCert = 10,             // no issuer vouches for the certificate
    UserCertificateRevoke = 11,
    RootCertificateRevoke = 12,
    GenerateFail = 13,  // the random generator took no seed, or no container was made
};

}  // namespace crypto
