// The certificates of a gateway, or of the authorities that the user trusts.
#pragma once

#include <string>
#include <vector>

#include "k3crypto/auth/cert.h"
#include "k3crypto/auth/crl.h"

/// How the check of a gateway's certificates ends. The log shows the numbers.
enum class ChainStatus {
    Ok = 0,
    RootCertError = 1,         // there is no trusted root, or the path ends at another one
    CertExpired = 2,           // the gateway's certificate, or not valid yet
    CertRevoked = 3,           // one of the certificates, the trusted ones included
    CertChainVerifyError = 5,  // an issuer on the path may not be one, or is expired
    ServerCertError = 6,       // no usable gateway certificate, or nothing to check it with
    NoRootCert = 8,            // the path ends before a root
};

class KVR_API CertChain {
public:
    /// A PKCS#7 bundle in DER. One that cannot be read is a chain without certificates.
    explicit CertChain(const SecContainer& bundle);

    /// In the order of the bundle.
    const std::vector<Cert>& getChainList() const& { return certs_; }
    void getChainList() && = delete;
    /// Copies that outlive the chain.
    std::vector<Cert> createCertChain() const { return certs_; }
    std::size_t getSize() const { return certs_.size(); }

    /// The gateway's own certificate. Null unless there is exactly one and it is valid now.
    const Cert* getServerCert() const;
    /// The one to show as the gateway's own, be it expired or not meant for servers. Null when
    /// there is no certificate at all.
    const Cert* getShownCert() const;
    /// The last one that is signed with its own key, or null.
    const Cert* getRootCert() const;
    bool isRevoked(const CRL& crl) const;

    /// Whether the issuers of the gateway's certificate lead to the trusted root. Without a CRL
    /// (null), nothing is revoked.
    ChainStatus Verify(const CertChain& trusted, const CRL* crl) const;
    /// The same for a gateway's certificates one by one, each in DER, which may lack the root.
    static ChainStatus verifyBinaryChain(const std::vector<std::string>& certs, const Cert& root);

private:
    std::vector<Cert> certs_;
};
