// Our ciphers and MACs in the form that OpenSSL takes.
#pragma once

#include <openssl/evp.h>

#include "k4proto/tls/ciphers/suites.h"

namespace tls {

/// What OpenSSL has to know of a suite. It also finds the MAC by its name.
struct Methods {
    EVP_CIPHER* cipher;
    EVP_MD* mac;
    EVP_PKEY_ASN1_METHOD* macKey;  // under the name by which TLS asks for it
};
/// In the order of the suites. Made once, and then kept as long as the process lives.
const std::array<Methods, suites.size()>& methods();

/// The number of keys for all our MACs, which tell the keys' use.
int macKeyType();

}  // namespace tls
