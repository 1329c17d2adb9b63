// A certificate, a bundle or a revocation list on its way into a store, which takes only what
// belongs there.
#pragma once

#include <list>
#include <string>

#include "common/api.h"
#include "core/certs/certstorage.h"
#include "core/users/context.h"
#include "k3crypto/auth/cert.h"

namespace kvr {

class KVR_API CertChain {
public:
    /// An unreadable file gives an empty chain.
    CertChain(const PContext& context, const std::string& path, CertStorage::CertType kind);
    CertChain(const PContext& context, const Cert& certificate, CertStorage::CertType kind);
    CertChain(const PContext& context, const SecContainer& data, CertStorage::CertType kind);

    /// Takes the data in place of what was there. Answers 1.
    int Load(const SecContainer& data);
    int LoadCRL(const SecContainer& data) { return Load(data); }
    int LoadCert(const SecContainer& data) { return Load(data); }
    /// What Store() takes comes first. Others follow when a bundle has several of the user's.
    std::list<SecContainer>& GetChainContainerList() { return elements_; }

    /// Answers the index of the entry that holds the object now, new or not, or a negative result
    /// code:
    /// - a certificate that is stored already stays as it is;
    /// - of a bundle of authorities, each becomes an entry, and the last one's index is answered;
    /// - a revocation list replaces the older one of the same issuer, key and part of certificates.
    ///   It is refused when it is a delta list, or when the store knows its issuer and no key of
    ///   the issuer signed it.
    int Store();

private:
    int storeCertificate(CertStorage& store, const SecContainer& data);
    int storeAuthorities(CertStorage& store, const SecContainer& data);
    int storeCrl(CertStorage& store, const SecContainer& data);

    std::list<SecContainer> elements_;
    CertStorage::CertType kind_;
    PContext context_;
};

}  // namespace kvr
