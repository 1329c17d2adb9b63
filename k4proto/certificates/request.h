// Certificate requests: a new key pair, sealed, and the request for its certificate.
#pragma once

#include <vector>

#include "common/api.h"
#include "k4proto/keys/keypair.h"

namespace crypto {

/// The answers of generatePKCS10.
enum pkcs10Result {
    noRandom = 0,     // the generator took no seed or gave no key
    noSeed = 1,       // the record holds none
    noPublicKey = 2,  // the private key gave none
    notSealed = 3,    // no container for the private key
    notBuilt = 4,     // no request; `keyContainer` is filled all the same
    generated = 5,
};

/// Makes a key pair and a signed request for it, and seals the private key under the record's
/// password. A container for the K4 gateways replaces what `keyContainer` holds, one for K3 is
/// appended. Nothing is thrown.
KVR_API int generatePKCS10(const pcks10Info& info, std::vector<char>& derRequest,
                           std::vector<char>& keyContainer, std::vector<char>& pemRequest,
                           bool useOpenSsl);

/// The two ways to build the request; empty on failure. The second writes a fixed set of extensions
/// for each kind of gateway, whatever usages, class and period the record asks for.
std::vector<unsigned char> makeCertRequestOssl(const pcks10Info& info,
                                               const K4MaskedSecContainer<32>& privateKey);
std::vector<unsigned char> makeCertRequestTwc(const pcks10Info& info,
                                              const K4MaskedSecContainer<32>& privateKey,
                                              const K4FixedSecContainer<64>& publicKey);

}  // namespace crypto
