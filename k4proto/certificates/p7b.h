// Bundles of certificates: PKCS #7 without signatures.
#pragma once

#include <list>
#include <memory>
#include <vector>

#include "common/api.h"
#include "k4proto/certificates/cert.h"

namespace crypto {

using Certificates = std::list<std::shared_ptr<x509Cert>>;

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
    bool load(const Certificates& certificates);
    bool isValid() const { return valid_; }

    const Certificates& getCerts() const { return certs_; }
    const std::vector<char>& getBinary() const { return der_; }

private:
    bool valid_ = false;
    Certificates certs_;
    std::vector<char> der_;
};

}  // namespace crypto
