// Certificate revocation lists: RFC 5280.
#pragma once

#include "gostcrypt/libasn/types/certificate.h"

// Describes the layout of a revocation list as constant tables that refer to one another, from a
// single entry up to the signed whole, followed by the types of extension values. A type stands
// below the ones it names, since an initializer can use only what is already declared. The table
// in identifiers.cpp leads to the extension types, while the whole list is reached through
// RevocationInfoChoice in pkcs7.h.
inline constexpr twc::Structure twcASNTypeX509RevokedCertificate{
    "RevokedCertificate",
    twcASNTypeSEQUENCE,
    {
        {"userCertificate", twcASNTypeX509CertificateSerialNumber},
        {"revocationDate", twcASNTypeX509Time},
        {"crlEntryExtensions", twcASNTypeX509Extensions, TWC_ASN_OPTIONAL},
    }};
// crlExtensions needs its tag A0: it and revokedCertificates are both sequences, so without the
// tag the extensions after a missing list would read as the list.
inline constexpr twc::Structure twcASNTypeX509TBSCertList{
    "TBSCertList",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypeX509Version, TWC_ASN_OPTIONAL},
        {"signature", twcASNTypeX509AlgorithmIdentifier},
        {"issuer", twcASNTypeX509Name},
        {"thisUpdate", twcASNTypeX509Time},
        {"nextUpdate", twcASNTypeX509Time, TWC_ASN_OPTIONAL},
        // A damaged list must not pass for an empty one.
        {"revokedCertificates", twcASNTypeSEQUENCE_OF, twcASNTypeX509RevokedCertificate,
         TWC_ASN_OPTIONAL | TWC_ASN_INTACT},
        {"crlExtensions", twcASNTagexplicit0, twcASNTypeX509Extensions, TWC_ASN_OPTIONAL},
    }};
// The signature is made over the DER encoding of tbsCertList, so a change in those bytes makes it
// fail.
inline constexpr twc::Structure twcASNTypeX509CertificateList{
    "CertificateList",
    twcASNTypeSEQUENCE,
    {
        {"tbsCertList", twcASNTypeX509TBSCertList},
        {"signatureAlgorithm", twcASNTypeX509AlgorithmIdentifier},
        {"signature", twcASNTypeBIT_STRING},
    }};

// ---- values of extensions

inline constexpr twc::Type twcASNTypeX509CRLNumber{"CRLNumber", twcASNTypeINTEGER};
// Has the tag 0A, so a reason written as an INTEGER, tag 02, does not fit.
inline constexpr twc::Type twcASNTypeX509CRLReason{"CRLReason", twcASNTypeENUMERATED};
inline constexpr twc::Type twcASNTypeX509InvalidityDate{"InvalidityDate",
                                                        twcASNTypeGeneralizedTime};
// Four fields are optional booleans that differ by tag number alone: 82 01 FF sets
// onlyContainsCACerts.
inline constexpr twc::Structure twcASNTypeX509IssuingDistributionPoint{
    "IssuingDistributionPoint",
    twcASNTypeSEQUENCE,
    {
        {"distributionPoint", twcASNTagimplicit0, twcASNTypeX509DistributionPointName,
         TWC_ASN_OPTIONAL},
        {"onlyContainsUserCerts", twcASNTagimplicit1, twcASNTypeBOOLEAN, TWC_ASN_OPTIONAL},
        {"onlyContainsCACerts", twcASNTagimplicit2, twcASNTypeBOOLEAN, TWC_ASN_OPTIONAL},
        {"onlySomeReasons", twcASNTagimplicit3, twcASNTypeX509ReasonFlags, TWC_ASN_OPTIONAL},
        {"indirectCRL", twcASNTagimplicit4, twcASNTypeBOOLEAN, TWC_ASN_OPTIONAL},
        {"onlyContainsAttributeCerts", twcASNTagimplicit5, twcASNTypeBOOLEAN, TWC_ASN_OPTIONAL},
    }};
