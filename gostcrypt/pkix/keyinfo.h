// GOST public keys as certificates and requests carry them, and signatures under them.
#pragma once

#include "gostcrypt/libasn/engine.h"

enum : uint32_t {
    TWC_KEY_GOSTR3410_94 = 0x3010001,
    TWC_KEY_GOSTR3410_2001 = 0x3010002,
    TWC_KEY_GOSTR3410_2012_256 = 0x3010003,
    TWC_KEY_GOSTR3410_2012_512 = 0x3010004,
    TWC_KEY_OTHER = 0x7FFFFFFF,
};

uint32_t twcpPKIXGost3410AlgorithmId(const twcASNOid_t* oid);

/// Reads the SubjectPublicKeyInfo at the iterator into the key record that is its user pointer,
/// checks it and steps past it. Of a key that is not GOST only the algorithm is read, and the
/// status is TWC_STATUS_BAD_FORMAT, or TWC_STATUS_BAD_ARGUMENT for an unknown algorithm.
twcStatus_t twcpPKIXGost3410ParseSubjectPublicKeyInfo(twcASNObjectIterator_t* it);
/// Checks a key record and fills in the curve, the S-boxes and a missing cipher parameter set.
twcStatus_t twcpPKIXGost3410SubjectPublicKeyInfoValidate(twcGost3410KeyInfo_t* info);
/// Appends a SubjectPublicKeyInfo made from a checked record.
twcStatus_t twcpX509SubjectPKInfoEncode(const twcGost3410KeyInfo_t* info,
                                        twcASNEncodeIterator_t* it);

/// Allocates the signature when it has no buffer yet; one that it has must fit exactly.
twcStatus_t twcpPKIXGost3410CreateSignature(const twcGost3410KeyInfo_t* info,
                                            const genkey_t* secret, const binstr_t* data,
                                            binstr_t* signature);
twcStatus_t twcpPKIXGost3410VerifySignature(const twcGost3410KeyInfo_t* info,
                                            const binstr_t* public_key, const binstr_t* data,
                                            const binstr_t* signature);
/// The verifier of certificates with a GOST key.
twcStatus_t twcpPKIXGost3410CertSignVerifier(const twcX509Cert_st* issuer, const binstr_t* data,
                                             const binstr_t* signature);
