// Certificates and bundles on their way between the containers of the two crypto libraries.
#pragma once

#include <list>
#include <memory>
#include <string_view>
#include <vector>

#include "common/api.h"
#include "k3crypto/auth/seccontainer.h"
#include "k4proto/certificates/p7b.h"

namespace kvr {

inline std::vector<char> toVector(const SecContainer& bytes) {
    return {bytes.begin(), bytes.end()};
}

inline SecContainer toContainer(const std::vector<char>& bytes) {
    return SecContainer(std::string_view(bytes.data(), bytes.size()));
}

using crypto::Certificates;

/// A certificate or those of a bundle. In PEM there may be any number of both, in DER one.
KVR_API Certificates readCertificates(const std::vector<char>& bytes);
/// The authorities among them: a certificate, or a bundle of several; empty when there is none.
std::vector<char> authoritiesIn(const std::vector<char>& bytes);

}  // namespace kvr
