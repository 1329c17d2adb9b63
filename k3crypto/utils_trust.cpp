/*
 * Decides whether certificates can be trusted and extracts public keys. The verify functions parse
 * their input, let CertChain and Cert do the checking, and turn the outcome into a
 * VerifyCertResult. What differs is how they treat several roots and a missing CRL: a server chain
 * is tried against one root after another, and an empty CRL switches the check for revocation off.
 */
#include <algorithm>
#include <cstdio>

#include "k3crypto/auth/certchain.h"
#include "k3crypto/core/crypto.h"
#include "k3crypto/core/record.h"
#include "k3crypto/log.h"
#include "k3crypto/utils.h"

using namespace K3CRYPTO;
using K3Proto::VerifyCertResult;

namespace {

VerifyCertResult resultOf(ChainStatus status) {
    switch (status) {
        case ChainStatus::Ok:
            return VerifyCertResult::Verified;
        case ChainStatus::CertExpired:
            return VerifyCertResult::Expired;
        case ChainStatus::CertRevoked:
            return VerifyCertResult::Revoked;
        // Other failures of the chain are not told apart for the caller.
        default:
            return VerifyCertResult::InvalidChain;
    }
}

// Hands the result through, so it can wrap a return value while printing it to stderr.
VerifyCertResult shown(const char* name, VerifyCertResult result) {
    std::fprintf(stderr, "%s = %u\n", name, static_cast<unsigned>(result));
    return result;
}

}  // namespace

VerifyCertResult Utils::verifyServerChain(const std::string& serverChain,
                                          const std::vector<std::string>& localRoots,
                                          const std::string& crl) {
    const CertChain chain{SecContainer(serverChain)};
    if (chain.getChainList().empty()) {
        Log::err("verifyServerChain::server_chain_impl->getChainList().size() == 0");
        return VerifyCertResult::NoTrust;
    }
    const CRL revoked{SecContainer(crl)};
    // Stays so if there are no local roots or none of them can be parsed.
    auto result = VerifyCertResult::Undecided;
    for (const auto& root : localRoots) {
        const CertChain trusted{SecContainer(root)};
        if (trusted.getChainList().empty()) {
            Log::err("verifyServerChain::current_local_root->getChainList().size() == 0");
            continue;
        }
        // Each usable root overwrites the result of the one before. If none verifies the chain,
        // the last one decides: Expired followed by InvalidChain gives InvalidChain. The null
        // pointer stands for no CRL, as `revoked` is built even from an empty string.
        result = resultOf(chain.Verify(trusted, crl.empty() ? nullptr : &revoked));
        // Revocation is final, so no later root may turn it into Verified. This way out skips the
        // line on stderr.
        if (result == VerifyCertResult::Revoked) return result;
        if (result == VerifyCertResult::Verified) break;
    }
    return shown("result", result);
}

VerifyCertResult Utils::verifyBinaryChain(const std::string& caBundle,
                                          const std::vector<std::string>& certs) {
    const CertChain trusted{SecContainer(caBundle)};
    const Cert* root = trusted.getRootCert();
    // Without a root to check against, or without certificates to check, there is no chain.
    if (!root || certs.empty()) return VerifyCertResult::InvalidChain;
    return shown("verifyBinaryChain result", resultOf(CertChain::verifyBinaryChain(certs, *root)));
}

VerifyCertResult Utils::verifyPkcs7CaCert(const std::string& caBundle, const std::string& crl) {
    const CertChain chain{SecContainer(caBundle)};
    const Cert* root = chain.getRootCert();
    if (!root) return VerifyCertResult::InvalidChain;
    // The date comes before the CRL, so a root that is expired and also revoked is reported as
    // Expired.
    if (root->IsExpired()) return VerifyCertResult::Expired;
    if (crl.empty()) return VerifyCertResult::Verified;
    const CRL revoked{SecContainer(crl)};
    // A CRL that was given but cannot be read fails the check; it is not treated like an absent
    // one.
    if (!revoked.crlIsValid()) return VerifyCertResult::InvalidChain;
    return chain.isRevoked(revoked) ? VerifyCertResult::Revoked : VerifyCertResult::Verified;
}

// The user's certificate is checked by itself first, so InvalidCert and Expired speak of it alone.
// Trouble with the roots ends in NoTrust.
VerifyCertResult Utils::verifyUserCertOnRootCert(const std::string& userCert,
                                                 const std::vector<std::string>& roots) {
    const Cert user{SecContainer(userCert)};
    if (!user.IsValid()) return VerifyCertResult::InvalidCert;
    if (user.IsExpired()) return VerifyCertResult::Expired;
    const auto vouches = [&](const std::string& bundle) {
        const CertChain chain{SecContainer(bundle)};
        // An unfit entry is logged and passed over, and the remaining roots still get their turn.
        if (chain.getSize() != 1) {
            Log::err("verifyUserCertOnRootCert::current_list.size() error;");
            return false;
        }
        const Cert& root = chain.getChainList().front();
        // The cheap questions about the root come first; the certificate is verified only against
        // a current one that is a root.
        return !root.IsExpired() && root.isRootCert() && user.verifyOnRootCert(root);
    };
    // Stops at the first root that vouches. An empty list gives NoTrust.
    return std::ranges::any_of(roots, vouches) ? VerifyCertResult::Verified
                                               : VerifyCertResult::NoTrust;
}

std::string Utils::getPublicKeyFromReq(const std::string& request) {
    // The parse function comes with its matching free function, so the helper can release the
    // record.
    const auto record = parseRecord(SecContainer(request), twcPKCS10ParseBinary, twcPKCS10Free);
    return record ? std::string(text(record->keyInfo.publicKey)) : std::string();
}

std::string Utils::getPublicKeyFromCert(const std::string& cert) {
    unsigned char key[Crypto::public_key_size];
    // The buffer is read only if public_key() reports success; before that its bytes are not
    // initialized.
    return Cert(SecContainer(cert)).public_key(key) ? std::string(key, std::end(key))
                                                    : std::string();
}
