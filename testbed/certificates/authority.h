// Authorities that issue certificates and revocation lists in no time, for tests that need many or
// odd ones. Everything is in DER; the keys are on the curve P-256.
#pragma once

#include <openssl/x509.h>

#include <ctime>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace testbed {

/// Seconds from now.
struct Period {
    std::time_t from = -24 * 60 * 60, to = 24 * 60 * 60;
};

/// OpenSSL's numbers, and values in the syntax of its configuration.
using Extensions = std::vector<std::pair<int, std::string>>;

/// A PKCS #7 bundle of certificates.
std::string bundle(const std::vector<std::string>& certificates);

class Authority {
public:
    /// Without an issuer it is a root.
    explicit Authority(const std::string& name, const Authority* issuer = nullptr,
                       Period period = {}, const Extensions& extensions = {});
    /// The same name and key in another certificate.
    Authority renewed(Period period, const Authority* issuer = nullptr) const;

    std::string certificate() const;
    long serial() const;  // of the certificate
    std::string issue(const std::string& name, long serial, Period period = {},
                      const Extensions& extensions = {}) const;
    std::string revocationList(const std::vector<long>& revoked, Period period = {},
                               const Extensions& extensions = {}) const;

private:
    Authority(std::string name, std::shared_ptr<EVP_PKEY> key) : name_(name), key_(key) {}
    std::shared_ptr<X509> sign(const std::string& name, long serial, EVP_PKEY* key, Period period,
                               const Extensions& extensions) const;

    std::string name_;
    std::shared_ptr<EVP_PKEY> key_;
    std::shared_ptr<X509> certificate_;
};

}  // namespace testbed
