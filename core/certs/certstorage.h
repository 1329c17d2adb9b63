// The stores of certificates, bundles of authorities and revocation lists: numbered entries, each
// with its bytes as they came and, if somebody set it, metadata.
//
// Whoever asks gets what is on disk at that moment. There are no locks: entries appear, change and
// go as a whole, and changes are made one at a time.
#pragma once

#include <list>
#include <string>

#include "common/api.h"
#include "core/certs/certmetadata.h"
#include "core/users/context.h"
#include "k3crypto/auth/cert.h"

class CrlViewer;

class KVR_API CertStorage {
public:
    enum CertType : int {
        UserCerts = 0,
        ServerCerts = 1,    // of access servers that the user trusts
        CaCerts = 2,        // the machine's, as all below
        ResourceCerts = 3,  // the user's again: of TLS gateways
        TlsCaCerts = 4,
        Crls = 5,
    };

    /// The caller owns the store. Null for an unknown type or user. An empty name is the process's
    /// real user.
    static CertStorage* Open(const PContext& context, CertType type);
    static CertStorage* Open(const std::string& user, CertType type);
    static void Close(CertStorage* store);

    virtual ~CertStorage() = default;

    // Indexes are 0 to 999; failures are negative. What is written into a user's store belongs to
    // the user, whoever writes it.

    /// Answers the new entry's index, the lowest free one.
    virtual int Add(const SecContainer& object) = 0;
    virtual int Add(const Cert& certificate) = 0;
    /// Answers the index. The metadata stay.
    virtual int Replace(int index, const SecContainer& object) = 0;
    virtual int Del(int index) = 0;
    /// Lists in ascending order and answers the number of entries.
    virtual int List(std::list<int>& out) = 0;

    virtual int getContainer(SecContainer& out, int index) = 0;
    /// Any file; empty when it cannot be read.
    virtual SecContainer getContainer(const std::string& path) = 0;
    virtual int getCertFilePath(int index, std::string& out) = 0;
    /// As a certificate of the older gateways' kind. `kind` names it in the log: 0 a user's, 1 an
    /// access server's, 2 an authority's.
    virtual int Get(Cert& out, int index, int kind) = 0;

    virtual int SetMeta(const CertMetadata& metadata, int index) = 0;
    virtual int GetMeta(CertMetadata& out, int index) = 0;

    /// The entry with the same certificate or bundle, however it is encoded; -2 when there is none.
    virtual int getCertIndex(const SecContainer& object) = 0;
    int Find(const SecContainer& object) { return getCertIndex(object); }
    /// The entry that a newer list of the same source replaces; -1 when there is none.
    int Find(const CrlViewer& crl);
};
