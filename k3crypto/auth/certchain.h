// The certificates of a PKCS#7 bundle: what a gateway sends, or the authorities that the user
// trusts.
#pragma once

#include <utility>
#include <vector>

#include "k3crypto/auth/cert.h"
#include "k3crypto/auth/crl.h"

class KVR_API CertChain {
public:
    /// The bundle in DER. One that cannot be read is a chain without certificates.
    explicit CertChain(const SecContainer& bundle);

    /// In the order of the bundle.
    const std::vector<Cert>& getChainList() const& { return certs_; }
    std::vector<Cert> getChainList() && { return std::move(certs_); }
    std::size_t getSize() const { return certs_.size(); }

private:
    std::vector<Cert> certs_;
};
