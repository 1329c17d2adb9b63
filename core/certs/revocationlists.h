// Stored revocation lists, and which of them count.
#pragma once

#include <ctime>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "core/certs/authorities.h"
#include "core/certs/certprops.h"
#include "core/certs/crlviewer.h"
#include "core/certs/parsedstore.h"

namespace kvr {

class RevocationList {
public:
    explicit RevocationList(const SecContainer& bytes);

    const SecContainer bytes;
    const CrlViewer viewer;  // without a list when the bytes are none
    const UserInterface::CertProps properties;
    /// Whoever is not in it is not revoked. A list of some reasons only, or one that marks as
    /// critical what nobody here knows, revokes those that it names and clears nobody.
    const bool tellsAll;

    const X509_NAME* issuer() const { return X509_CRL_get_issuer(viewer.record()); }
    /// Remembers the answer: verifying a long list takes long.
    bool isSignedBy(const crypto::x509Cert& authority) const;
    /// An authority may have one list for users and another one for authorities.
    bool covers(const crypto::x509Cert& certificate) const;
    /// By serial number; an entry counts once its date is over.
    bool revokes(const crypto::x509Cert& certificate) const;

private:
    mutable std::mutex mutex_;
    mutable std::map<std::vector<char>, bool> signers_;  // by certificate
};

/// All entries of the store, by index.
std::vector<ParsedStore<RevocationList>::Entry> storedLists();

/// Anybody can offer a list under any name.
enum class Origin {
    Issuer,   // a key of its issuer signed it
    Unknown,  // nobody can tell: its issuer is not among the authorities
    Forged,   // none of the issuer's keys signed it, or it is no list that can stand alone
};
Origin findOrigin(const RevocationList& list, const Authorities& authorities);

/// The lists that speak for a certificate: first those that tell all, of these those that its
/// issuer's key signed before those of the same authority's other keys, and the newest first. The
/// issuer is null when it is unknown. With a number of days, only lists whose dates are right
/// count.
using RevocationLists = std::vector<std::shared_ptr<const RevocationList>>;
RevocationLists findLists(const crypto::x509Cert& certificate, const crypto::x509Cert* issuer,
                          const Authorities& authorities,
                          std::optional<std::uint32_t> allowedDays = {});
/// Whether the first of them revokes the certificate, or another one that is newer or up to date:
/// that of a new key may speak for older certificates, too.
bool isRevoked(const crypto::x509Cert& certificate, const RevocationLists& lists);

/// 0, crlNotYetValid when it is not valid yet, crlOutdated when it is out of date for more than the
/// allowed days.
int checkDates(const UserInterface::CertProps& list, std::uint32_t allowedDays);

}  // namespace kvr
