// PKCS#10 requests for certificates.
#pragma once

#include <map>
#include <string>

#include "k3crypto/types.h"

namespace Crypto {

/// A request in DER, signed with the private key; empty when that failed, and `form` unchanged.
///
/// The subject's keys are n for the attribute 2.5.4.n and 0 for the e-mail address; others are left
/// out. The algorithm is one of Cert::getClientVersion. Private keys have 32 bytes, public ones 64.
std::string make_cert_request(const std::map<unsigned, std::string>& subject, int algorithm,
                              const unsigned char* public_key, const unsigned char* private_key,
                              K3Proto::CertRequest::PrintableFormInfo& form);

}  // namespace Crypto
