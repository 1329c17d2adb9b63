// Certification requests: RFC 2986.
#pragma once

#include "gostcrypt/libasn/types/certificate.h"

// Describes a signed request for a certificate: its attributes, the information to be signed, and
// the whole with its signature. The type of an attribute's values depends on its identifier, such
// as extensions under pkcs9-extensionRequest.
inline constexpr twc::Structure twcASNTypePKCS10Attribute{
    "Attribute",
    twcASNTypeSEQUENCE,
    {
        {"type", twcASNTypeOBJECT_IDENTIFIER},
        {"values", twcASNTypeSET_OF, twcASNTypeANY_DEFBY_OID},
    }};
inline constexpr twc::Type twcASNTypePKCS10Attributes{"Attributes", twcASNTypeSET_OF,
                                                      twcASNTypePKCS10Attribute};
/// For the encoder: the attributes with the tag that they have in a request.
inline constexpr twc::Type twcASNTypePKCS10TaggedAttributes{"Attributes", twcASNTagimplicit0,
                                                            twcASNTypePKCS10Attributes};
// attributes is not optional, so a request without any still carries an empty set, A0 00, where A0
// replaces the 31 of SET OF.
inline constexpr twc::Structure twcASNTypePKCS10CertificationRequestInfo{
    "CertificationRequestInfo",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypeINTEGER},
        {"subject", twcASNTypeX509Name},
        {"subjectPKInfo", twcASNTypeX509SubjectPublicKeyInfo},
        {"attributes", twcASNTagimplicit0, twcASNTypePKCS10Attributes},
    }};
// The signature is made over the DER encoding of certificationRequestInfo, tag and length
// included.
inline constexpr twc::Structure twcASNTypePKCS10CertificationRequest{
    "CertificationRequest",
    twcASNTypeSEQUENCE,
    {
        {"certificationRequestInfo", twcASNTypePKCS10CertificationRequestInfo},
        {"signatureAlgorithm", twcASNTypeX509AlgorithmIdentifier},
        {"signature", twcASNTypeBIT_STRING},
    }};
