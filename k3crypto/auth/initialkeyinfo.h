// What the user brings to a handshake with an older gateway.
#pragma once

#include <optional>
#include <string>

#include "k3crypto/auth/certchain.h"
#include "k3crypto/interfaces.h"
#include "k3crypto/keyfactory.h"

namespace K3CRYPTO {

struct InitialKeyInfo {
    InitialKeyInfo(const std::string& userCert, const std::string& caBundle,
                   const std::string& crlBundle);

    Cert cert;
    CertChain authorities;   // that the user trusts
    std::optional<CRL> crl;  // without it nothing is revoked
    KeyFactory::PrivateKey key;

    /// Gets the private key from the user's store. The random generator is ready afterwards.
    K3Proto::Auth::InitResult unlock(const K3Proto::ClientId& clientId,
                                     K3Proto::ICredProvider& store);
};

}  // namespace K3CRYPTO
