// Parameters of password-based cryptography: RFC 8018.
#pragma once

#include "gostcrypt/libasn/types/certificate.h"

// Describes the parameters that go with id-PBKDF2, id-PBES2 and id-PBMAC1 in the identifier table.
// The last two name a key derivation function by an algorithm identifier, which may be PBKDF2 with
// its own parameters inside.
inline constexpr twc::Type twcASNTypePKCS5AlgorithmIdentifier{"AlgorithmIdentifier",
                                                              twcASNTypeX509AlgorithmIdentifier};
inline constexpr twc::Structure twcASNTypePKCS5Salt{
    "Salt",
    twcASNTypeCHOICE,
    {
        {"specified", twcASNTypeOCTET_STRING},
        {"otherSource", twcASNTypePKCS5AlgorithmIdentifier},
    }};
// A missing keyLength does not hide prf, since one is an INTEGER and the other a SEQUENCE. RFC
// 8018 takes a missing prf as HMAC with SHA-1; here it is merely optional, so whoever reads the
// parameters must apply that default.
inline constexpr twc::Structure twcASNTypePKCS5PBKDF2_params{
    "PBKDF2-params",
    twcASNTypeSEQUENCE,
    {
        {"salt", twcASNTypePKCS5Salt},
        {"iterationCount", twcASNTypeINTEGER},
        {"keyLength", twcASNTypeINTEGER, TWC_ASN_OPTIONAL},
        {"prf", twcASNTypePKCS5AlgorithmIdentifier, TWC_ASN_OPTIONAL},
    }};
inline constexpr twc::Structure twcASNTypePKCS5PBES2_params{
    "PBES2-params",
    twcASNTypeSEQUENCE,
    {
        {"keyDerivationFunc", twcASNTypePKCS5AlgorithmIdentifier},
        {"encryptionScheme", twcASNTypePKCS5AlgorithmIdentifier},
    }};
inline constexpr twc::Structure twcASNTypePKCS5PBMAC1_params{
    "PBMAC1-params",
    twcASNTypeSEQUENCE,
    {
        {"keyDerivationFunc", twcASNTypePKCS5AlgorithmIdentifier},
        {"messageAuthScheme", twcASNTypePKCS5AlgorithmIdentifier},
    }};
