// GOST public keys as certificates and requests carry them, and signatures under them.
#pragma once

#include "gostcrypt/libasn/encode.h"
#include "gostcrypt/libasn/members.h"

enum : uint32_t {
    TWC_KEY_GOSTR3410_94 = 0x3010001,
    TWC_KEY_GOSTR3410_2001 = 0x3010002,
    TWC_KEY_GOSTR3410_2012_256 = 0x3010003,
    TWC_KEY_GOSTR3410_2012_512 = 0x3010004,
    TWC_KEY_OTHER = 0x7FFFFFFF,
};

/// What kind of key the algorithm names.
uint32_t twcpPKIXGost3410AlgorithmId(const twcASNOid_t* oid);

namespace twc {
/// What signatures with a GOST key are called; null for other keys.
const twcASNOid_t* signatureAlgorithm(const twcASNOid_t* key);
}  // namespace twc

/// Reads a SubjectPublicKeyInfo and checks the key. Of one that is not GOST it keeps the algorithm
/// alone, and answers TWC_STATUS_OK.
twcStatus_t twcpPKIXGost3410ParseSubjectPublicKeyInfo(const twc::Members& source,
                                                      twcGost3410KeyInfo_t* info);
/// Checks a key record and fills in the curve, the S-boxes and a missing cipher parameter set.
twcStatus_t twcpPKIXGost3410SubjectPublicKeyInfoValidate(twcGost3410KeyInfo_t* info);
/// The SubjectPublicKeyInfo of a checked record.
twc::Encoding twcpX509SubjectPKInfoEncode(const twcGost3410KeyInfo_t& info);

/// Signs the data's digest under the key's algorithm. Allocates the signature when it has no buffer
/// yet; one that it has must fit exactly.
twcStatus_t twcpPKIXGost3410CreateSignature(const twcGost3410KeyInfo_t* info,
                                            const genkey_t* secret, const binstr_t* data,
                                            binstr_t* signature);
twcStatus_t twcpPKIXGost3410VerifySignature(const twcGost3410KeyInfo_t* info,
                                            const binstr_t* public_key, const binstr_t* data,
                                            const binstr_t* signature);
/// The verifier of certificates with a GOST key.
twcStatus_t twcpPKIXGost3410CertSignVerifier(const twcX509Cert_st* issuer, const binstr_t* data,
                                             const binstr_t* signature);
