// Who vouches for whom.
#pragma once

#include <string>
#include <vector>

#include "k3crypto/auth/seccontainer.h"

namespace service {

// Authorities of this machine, as PKCS #7 bundles.

/// Those above a certificate, its own issuer first.
std::vector<char> issuersOf(const SecContainer& certificate);
/// The same, and then all others that are valid now. The certificate may be empty. Throws Failure
/// when there are some, but none is valid.
std::vector<char> authoritiesFor(const SecContainer& certificate);

/// Whether an authority of this machine vouches for the certificates of an older gateway, in DER.
bool isTrusted(const std::vector<std::string>& chain);

/// What the revocation lists on this machine say against a user's certificate: 0, or an error code
/// of the message catalogue. The machine's settings may not want to know.
int revocationOf(const SecContainer& certificate);
/// Whether one of them lists the certificate of a gateway. A missing list must not keep anybody
/// from the network where it is to be had.
bool isRevoked(const SecContainer& certificate);

}  // namespace service
