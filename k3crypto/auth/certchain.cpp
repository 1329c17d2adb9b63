#include "k3crypto/auth/certchain.h"

#include <algorithm>

#include "k3crypto/core/record.h"
#include "k3crypto/log.h"

using namespace K3CRYPTO;
using namespace std::literals;

namespace {

using Certs = std::span<const Cert>;

// ---- loading

struct CertList : twcX509CertChain_t {
    CertList() { twcX509CertChainInit(this); }
    CertList(const CertList&) = delete;
    ~CertList() { twcX509CertChainFree(this); }
};

int append(twcX509Cert_st* cert, void* certs) {
    static_cast<std::vector<Cert>*>(certs)->emplace_back(
        SecContainer(cert->asn.input.data, cert->asn.input.length));
    return 0;
}

// ---- what a certificate is

bool isSignedBy(const Cert& cert, const Cert& issuer) {
    return cert.IsValid() && issuer.IsValid() &&
           twcX509CertVerify(&issuer.record(), &cert.record()) == TWC_STATUS_OK;
}

/// Whether two roots are the same authority.
bool isSameRoot(const Cert& a, const Cert& b) {
    return isSignedBy(b, a) && twcX509NameCompare(&a.record().issuer, &b.record().subject) == 0;
}

bool isRoot(const Cert& cert) {
    return isSameRoot(cert, cert);
}

const twcX509Ext_t* findExtension(const Cert& cert, const twcASNOid_t& kind) {
    const auto* extension = cert.record().extensions.first;
    while (extension && extension->oid != &kind) extension = extension->next;
    return extension;
}

/// Whether basicConstraints begins with the flag cA.
bool hasAuthorityFlag(const twcX509Ext_t* constraints) {
    constexpr std::size_t headers = 4;  // of the OCTET STRING and the SEQUENCE in it
    if (!constraints || constraints->value.length < headers) return false;
    return text(constraints->value).substr(headers).starts_with("\x01\x01\xFF"sv);
}

bool isAuthority(const Cert& cert) {
    return hasAuthorityFlag(findExtension(cert, twcASNOidid_ce_basicConstraints));
}

/// Gateways that sign their own certificate have the flag cA in a critical extension; it does not
/// count here.
bool isServer(const Cert& cert) {
    constexpr auto serverAuth = "\x06\x08\x2B\x06\x01\x05\x05\x07\x03\x01"sv;
    if (!cert.IsValid()) return false;
    const auto* usage = findExtension(cert, twcASNOidid_ce_extKeyUsage);
    const auto* constraints = findExtension(cert, twcASNOidid_ce_basicConstraints);
    return usage && text(usage->value).find(serverAuth) != std::string_view::npos &&
           !(hasAuthorityFlag(constraints) && !constraints->critical);
}

/// The bits are counted from the last one that the certificate states, so that this one stands for
/// digitalSignature beside keyAgreement, and for keyEncipherment in an issuer of CRLs.
bool hasKeyUsage(const Cert& cert) {
    const auto* usage = cert.record().extensions.keyUsage;
    if (usage && usage->bits & 0x10) return true;
    if (usage) Log::err("InvalidKeyUsage");
    return false;
}

bool isUsable(const Cert& cert) {
    if (cert.IsExpired()) {
        Log::err("validateCert cert, failure time checking");
        return false;
    }
    if (isRoot(cert) || hasKeyUsage(cert)) return true;
    Log::err("validateCert cert, failure checkKeyUsage checking");
    return false;
}

// ---- the path from the gateway to its root

const Cert* findServer(Certs certs) {
    const auto found = std::ranges::find_if(certs, isServer);
    if (found == certs.end()) return nullptr;
    if (std::any_of(found + 1, certs.end(), isServer)) {
        Log::err("getServerCert many server certs, abort");
        return nullptr;
    }
    return &*found;
}

const Cert* findIssuer(const Cert& cert, Certs certs) {
    if (isRoot(cert)) return nullptr;
    const auto found = std::ranges::find_if(
        certs, [&](const Cert& candidate) { return isSignedBy(cert, candidate); });
    return found == certs.end() ? nullptr : &*found;
}

/// The last certificate that the issuers lead to. Null: one of them may not issue certificates.
const Cert* endOfPath(const Cert& server, Certs certs) {
    const Cert* end = &server;
    std::size_t length = 1;
    while (length <= certs.size()) {
        const Cert* issuer = findIssuer(*end, certs);
        if (!issuer) break;
        if (!isUsable(*issuer) || !(isAuthority(*issuer) || isRoot(*issuer))) return nullptr;
        end = issuer;
        ++length;
    }
    Log::err("assembleCertChain size = %zu", length);
    return end;
}

ChainStatus checkPath(const Cert& server, Certs certs, const Cert* trustedRoot) {
    const Cert* end = endOfPath(server, certs);
    if (!end) {
        Log::err("VerifyChain TWC_STATUS_CERT_CHAIN_VERIFY_ERROR ");
        return ChainStatus::CertChainVerifyError;
    }
    if (!isRoot(*end)) {
        Log::err("No RootCert error ");
        return ChainStatus::NoRootCert;
    }
    if (!trustedRoot) {
        Log::err("No RootCert in local storage error ");
        return ChainStatus::RootCertError;
    }
    return isSameRoot(*trustedRoot, *end) ? ChainStatus::Ok : ChainStatus::RootCertError;
}

}  // namespace

CertChain::CertChain(const SecContainer& bundle) {
    const auto parsed = parseRecord(bundle, twcPKCS7ParseBinary, twcPKCS7Free);
    if (!parsed) {
        Log::err(" CertChain::LoadCert twcPKCS7ParseBinary error");
        return;
    }
    CertList list;
    if (twcPKCS7ExtractCertChain(parsed.get(), &list) != TWC_STATUS_OK)
        Log::err(" CertChain::FillPkcs7Chain twcPKCS7ExtractCertChain error");
    twcX509CertChainForEach(&list, append, &certs_);
}

const Cert* CertChain::getServerCert() const {
    const Cert* server = findServer(certs_);
    return server && isUsable(*server) ? server : nullptr;
}

const Cert* CertChain::getShownCert() const {
    constexpr auto isIssued = [](const Cert& cert) { return cert.IsValid() && !cert.isRootCert(); };
    for (bool (*const fits)(const Cert&) : {+isServer, +isIssued})
        if (const auto found = std::ranges::find_if(certs_, fits); found != certs_.end())
            return &*found;
    return certs_.empty() ? nullptr : &certs_.front();
}

const Cert* CertChain::getRootCert() const {
    const auto found = std::find_if(certs_.rbegin(), certs_.rend(),
                                    [](const Cert& cert) { return isSignedBy(cert, cert); });
    return found == certs_.rend() ? nullptr : &*found;
}

bool CertChain::isRevoked(const CRL& crl) const {
    if (std::ranges::none_of(certs_, [&](const Cert& cert) { return crl.revokes(cert); }))
        return false;
    Log::err("checkCertsByCRL cert revoked");
    return true;
}

ChainStatus CertChain::Verify(const CertChain& trusted, const CRL* crl) const {
    if (certs_.empty() || trusted.certs_.empty()) {
        Log::err("Root Cert or CA Cert chain ary empty.");
        return ChainStatus::ServerCertError;
    }
    const Cert* server = getServerCert();
    if (!server) Log::err("assembleCertChain TWC_STATUS_SERVER_CERT_ERROR");
    const auto status =
        server ? checkPath(*server, certs_, trusted.getRootCert()) : ChainStatus::ServerCertError;
    if (status != ChainStatus::Ok) Log::err("VerifyChain error %d", static_cast<int>(status));
    if (status != ChainStatus::Ok || !crl) return status;
    if (!crl->crlIsValid()) return ChainStatus::ServerCertError;
    return trusted.isRevoked(*crl) || isRevoked(*crl) ? ChainStatus::CertRevoked : ChainStatus::Ok;
}

ChainStatus CertChain::verifyBinaryChain(const std::vector<std::string>& certs, const Cert& root) {
    std::vector<Cert> all;
    for (const auto& cert : certs) all.emplace_back(SecContainer(std::string_view(cert)));
    all.push_back(root);
    const Cert* server = findServer(Certs(all).first(certs.size()));
    if (!server) {
        Log::err("getServerCertFromBinary TWC_STATUS_SERVER_CERT_ERROR");
        return ChainStatus::ServerCertError;
    }
    if (server->IsExpired()) return ChainStatus::CertExpired;
    return checkPath(*server, all, &root);
}
