// Bundles of certificates: PKCS #7 without signatures.
#pragma once

#include <list>
#include <memory>
#include <vector>

#include "common/api.h"
#include "k4proto/certificates/cert.h"

namespace crypto {

/// Loads once.
class KVR_API p7b {
public:
    p7b() = default;
    p7b(const p7b&) = delete;
    p7b& operator=(const p7b&) = delete;

    /// DER only.
    bool load(const std::vector<char>& bytes);
    bool load(const unsigned char* bytes, std::size_t length);
    /// Makes a bundle of loaded certificates.
    bool load(const std::list<std::shared_ptr<x509Cert>>& certificates);
    bool isValid() const { return valid_; }

    const std::list<std::shared_ptr<x509Cert>>& getCerts() const { return certs_; }
    const std::vector<char>& getBinary() const { return der_; }

private:
    bool valid_ = false;
    std::list<std::shared_ptr<x509Cert>> certs_;
    std::vector<char> der_;
};

}  // namespace crypto
