// What lists of certificates and revocation lists show of one entry.
#pragma once

#include <ctime>
#include <memory>
#include <string>
#include <vector>

#include "common/api.h"
#include "common/distinguishedname.h"
#include "k3crypto/auth/cert.h"
#include "k4proto/certificates/cert.h"

namespace UserInterface {

/// A distinguished name in UTF-8; attributes that it lacks are empty.
struct KVR_API KvrDn {
    KvrDn() = default;
    explicit KvrDn(const DistinguishedName& name);
    KvrDn& operator=(const crypto::Description& name);

    /// Whether both name the same authority. The last six fields do not count, nor does the
    /// description, which only one of the two kinds of certificates fills.
    bool operator==(const KvrDn& other) const;

    std::string commonName, surname, country, locality, stateOrProvince, streetAddress,
        organization, orgUnit, description, email, givenName, title, SNILS, OGRN, INN, OGRNIP;
};

struct KVR_API CertProps {
    CertProps() = default;
    explicit CertProps(const crypto::x509Cert& certificate);
    explicit CertProps(const std::shared_ptr<crypto::x509Cert>& certificate)
        : CertProps(*certificate) {}
    /// Without the serial number.
    explicit CertProps(const PkiProperties& properties);

    KvrDn subject;  // empty for a revocation list
    KvrDn issuer;
    std::time_t validTo = 0;  // the next update of a list
    std::time_t validFrom = 0;
    std::vector<char> serial;  // a big-endian number
};

}  // namespace UserInterface
