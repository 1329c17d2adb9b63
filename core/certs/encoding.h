// Certificates and bundles on their way between the containers of the two crypto libraries.
#pragma once

#include <list>
#include <memory>
#include <string_view>
#include <vector>

#include "k3crypto/auth/seccontainer.h"
#include "k4proto/certificates/p7b.h"

namespace kvr {

inline std::vector<char> toVector(const SecContainer& bytes) {
    return {bytes.begin(), bytes.end()};
}

inline SecContainer toContainer(const std::vector<char>& bytes) {
    return SecContainer(std::string_view(bytes.data(), bytes.size()));
}

using Certificates = std::list<std::shared_ptr<crypto::x509Cert>>;

/// One certificate in DER or PEM, or those of a bundle; none when the bytes are neither.
inline Certificates readCertificates(const std::vector<char>& bytes) {
    const auto single = std::make_shared<crypto::x509Cert>();
    if (single->load(bytes)) return {single};
    crypto::p7b bundle;
    return bundle.load(bytes) ? bundle.getCerts() : Certificates();
}

}  // namespace kvr
