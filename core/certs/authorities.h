// The authorities that the machine trusts, and the way from a certificate up to one of them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "k3crypto/auth/seccontainer.h"
#include "k4proto/certificates/p7b.h"

namespace kvr {

/// One entry of the store: a bundle whose first certificate is the authority.
struct Authority {
    explicit Authority(const SecContainer& entry);

    const crypto::x509Cert& certificate() const { return *certificates.front(); }
    const X509_NAME* name() const { return certificate().getRawIssuerName(); }

    std::string bytes;                  // as stored
    crypto::Certificates certificates;  // none: it cannot be read
    bool isRoot = false;                // signed with its own key
};
using Authorities = std::vector<std::shared_ptr<const Authority>>;

/// Those that can be read, in the store's order. Nothing when there is no store.
std::optional<Authorities> storedAuthorities();

/// The certificate's own issuer, the issuer's issuer and so on, up to a root; empty when there is
/// no such way. Best is one on which all are valid now and nobody is revoked, as authorities get
/// new certificates for their keys; then one on which all are valid, then the shortest.
Authorities findIssuers(const crypto::x509Cert& certificate, const Authorities& authorities);
/// The certificates of such a way, and what comes along with the root.
crypto::Certificates certificatesOf(const Authorities& path);

}  // namespace kvr
