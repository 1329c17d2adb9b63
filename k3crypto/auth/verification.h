// What the tunnel engine asks about certificates. All byte strings hold DER.
#pragma once

#include <string>
#include <vector>

#include "k3crypto/types.h"

namespace K3CRYPTO {

/// A gateway's PKCS#7 bundle. Each of the trusted roots stands in a bundle of its own, and the
/// first that accepts the chain decides. The CRL may be empty.
K3Proto::VerifyCertResult verifyServerChain(const std::string& serverChain,
                                            const std::vector<std::string>& localRoots,
                                            const std::string& crl);
/// The same for a gateway's certificates one by one and the bundle with one trusted root.
K3Proto::VerifyCertResult verifyBinaryChain(const std::string& caBundle,
                                            const std::vector<std::string>& certs);
/// Whether a bundle of authorities has a root to trust now. The CRL may be empty.
K3Proto::VerifyCertResult verifyPkcs7CaCert(const std::string& caBundle, const std::string& crl);
/// Each of the roots stands alone in a bundle; others count for nothing.
K3Proto::VerifyCertResult verifyUserCertOnRootCert(const std::string& userCert,
                                                   const std::vector<std::string>& roots);

/// Empty when the request does not parse.
std::string getPublicKeyFromReq(const std::string& request);
/// Empty when it is no certificate, or its key has not 64 bytes.
std::string getPublicKeyFromCert(const std::string& cert);

}  // namespace K3CRYPTO
