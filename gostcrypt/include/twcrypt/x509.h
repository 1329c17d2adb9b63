// Certificates, CRLs, PKCS#7 bundles and PKCS#10 requests with GOST keys, in DER or BER.
//
//     twcX509Cert_st cert;
//     if (twcX509CertParseBinary(&cert, &der) == TWC_STATUS_OK) {
//         trusted = twcX509CertVerify(&issuer, &cert) == TWC_STATUS_OK;
//         twcX509CertFree(&cert);
//     }
//
// The ParseBinary functions fill any memory, without an Init before them, and ignore what follows
// the first element of their input. Parsed records own a copy of it, and their byte strings point
// into that copy. A record that did not parse holds nothing; to free it again does no harm.
//
// Verification here is the signature alone: dates, key usage and the chain of names are the
// caller's business. Any answer but TWC_STATUS_OK means that the signature does not hold;
// TWC_STATUS_BAD_FORMAT, that the issuer's key is not a GOST key.
#pragma once

#include <time.h>

#include "twcrypt/key.h"
#include "twcrypt/sign.h"

#ifdef __cplusplus
extern "C" {
#endif

// ---- ASN.1 types and values. Callers need the identifiers, and the string types for names.

typedef struct twcASNTag_t {
    uint16_t is_explicit;
    uint16_t tag_class;  // 0 universal, 1 application, 2 context, 3 private, 4 the engine's own
    uint16_t number;
} twcASNTag_t;

// Describes a type or a member. A type refines its base; the last base is its root.
typedef struct twcASNType_t {
    const twcASNTag_t* tag;           // null: the base's
    const struct twcASNType_t* base;  // null: a root type
    const struct twcASNType_t* data;  // its members, closed by an empty entry; or what a list or
                                      // string holds
    const char* name;
    uint32_t flags;
} twcASNType_t;
#define TWC_ASN_OPTIONAL 0x80000000u  // may be missing, and counts as missing if it doesn't decode
#define TWC_ASN_INTACT 0x40000000u  // with it: missing only where the end or a later member follows

extern TWC_API const twcASNType_t twcASNTypeBOOLEAN;
extern TWC_API const twcASNType_t twcASNTypeINTEGER;
extern TWC_API const twcASNType_t twcASNTypeBIT_STRING;
extern TWC_API const twcASNType_t twcASNTypeOCTET_STRING;
extern TWC_API const twcASNType_t twcASNTypeNULL_TYPE;
extern TWC_API const twcASNType_t twcASNTypeOBJECT_IDENTIFIER;
extern TWC_API const twcASNType_t twcASNTypeENUMERATED;
extern TWC_API const twcASNType_t twcASNTypeUTF8String;
extern TWC_API const twcASNType_t twcASNTypeNumericString;
extern TWC_API const twcASNType_t twcASNTypePrintableString;
extern TWC_API const twcASNType_t twcASNTypeTeletexString;
extern TWC_API const twcASNType_t twcASNTypeIA5String;
extern TWC_API const twcASNType_t twcASNTypeUTCTime;
extern TWC_API const twcASNType_t twcASNTypeGeneralizedTime;
extern TWC_API const twcASNType_t twcASNTypeUniversalString;
extern TWC_API const twcASNType_t twcASNTypeBMPString;

// A decoded value.
typedef struct twcASNValue_t {
    uint64_t length;       // of the whole element, header included
    const uint8_t* start;  // its first byte
    binstr_t content;
    const twcASNType_t* type;
    int64_t parent;  // index of the enclosing value, -1 at the top
    uint32_t constructed;
    uint32_t tag_class;
    uint32_t number;
    uint8_t unused_bits;  // of a BIT STRING, whose content starts after this count
} twcASNValue_t;

// All values of one encoding in document order. They move when the vector grows: keep indexes.
typedef struct twcASNObject_t {
    binstr_t input;       // owned copy of what was decoded
    twcpVector_t values;  // of twcASNValue_t
} twcASNObject_t;

// An object identifier. Identifiers are compared by the address of these objects.
typedef struct twcASNOid_t {
    const twcASNType_t* type;  // of values that it defines; null: they stay undecoded
    const char* name;
    const binstr_t* der;  // complete encoding
} twcASNOid_t;

extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost3410_12_256;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost3410_12_512;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost3411_12_256;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost3411_12_512;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_signwithdigest_gost3410_12_94;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_signwithdigest_gost3410_12_256;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_signwithdigest_gost3410_12_512;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost_3410_12_256_paramSetA;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost_3410_12_256_paramSetB;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost_3410_12_256_paramSetC;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost_3410_12_256_paramSetD;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost_3410_12_512_paramSetTest;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost_3410_12_512_paramSetA;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost_3410_12_512_paramSetB;
extern TWC_API const twcASNOid_t twcASNOidid_tc26_gost_28147_param_Z;
extern TWC_API const twcASNOid_t twcASNOidid_at_commonName;
extern TWC_API const twcASNOid_t twcASNOidid_at_surname;
extern TWC_API const twcASNOid_t twcASNOidid_at_serialNumber;
extern TWC_API const twcASNOid_t twcASNOidid_at_countryName;
extern TWC_API const twcASNOid_t twcASNOidid_at_localityName;
extern TWC_API const twcASNOid_t twcASNOidid_at_stateOrProvinceName;
extern TWC_API const twcASNOid_t twcASNOidid_at_streetAddress;
extern TWC_API const twcASNOid_t twcASNOidid_at_organizationName;
extern TWC_API const twcASNOid_t twcASNOidid_at_organizationalUnitName;
extern TWC_API const twcASNOid_t twcASNOidid_at_title;
extern TWC_API const twcASNOid_t twcASNOidid_at_description;
extern TWC_API const twcASNOid_t twcASNOidid_at_name;
extern TWC_API const twcASNOid_t twcASNOidid_at_givenName;
extern TWC_API const twcASNOid_t twcASNOidid_at_initials;
extern TWC_API const twcASNOid_t twcASNOidid_at_generationQualifier;
extern TWC_API const twcASNOid_t twcASNOidid_at_dnQualifier;
extern TWC_API const twcASNOid_t twcASNOidid_at_pseudonym;
extern TWC_API const twcASNOid_t twcASNOidOGRN;
extern TWC_API const twcASNOid_t twcASNOidSNILS;
extern TWC_API const twcASNOid_t twcASNOidINN;
extern TWC_API const twcASNOid_t twcASNOidOGRNIP;
extern TWC_API const twcASNOid_t twcASNOidid_ce_authorityKeyIdentifier;
extern TWC_API const twcASNOid_t twcASNOidid_ce_subjectKeyIdentifier;
extern TWC_API const twcASNOid_t twcASNOidid_ce_keyUsage;
extern TWC_API const twcASNOid_t twcASNOidid_ce_privateKeyUsagePeriod;
extern TWC_API const twcASNOid_t twcASNOidid_ce_subjectAltName;
extern TWC_API const twcASNOid_t twcASNOidid_ce_basicConstraints;
extern TWC_API const twcASNOid_t twcASNOidid_ce_CRLNumber;
extern TWC_API const twcASNOid_t twcASNOidid_ce_CRLReasons;
extern TWC_API const twcASNOid_t twcASNOidid_ce_invalidityDate;
extern TWC_API const twcASNOid_t twcASNOidid_ce_issuingDistributionPoint;
extern TWC_API const twcASNOid_t twcASNOidid_ce_CRLDistributionPoints;
extern TWC_API const twcASNOid_t twcASNOidid_ce_certificatePolicies;
extern TWC_API const twcASNOid_t twcASNOidid_ce_authorityKeyIdentifier2;
extern TWC_API const twcASNOid_t twcASNOidid_ce_extKeyUsage;
extern TWC_API const twcASNOid_t twcASNOidid_pe_authorityInfoAccess;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3411_94_with_GostR3410_2001;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3411_94_with_GostR3410_94;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3411_94;
extern TWC_API const twcASNOid_t twcASNOidid_HMACGostR3411_94;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_2001;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_94;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3411_94_TestParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3411_94_CryptoProParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3411_94_CryptoPro_B_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3411_94_CryptoPro_C_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3411_94_CryptoPro_D_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_Gost28147_89_TestParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_Gost28147_89_CryptoPro_A_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_Gost28147_89_CryptoPro_B_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_Gost28147_89_CryptoPro_C_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_Gost28147_89_CryptoPro_D_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_94_TestParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_94_CryptoPro_A_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_94_CryptoPro_B_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_94_CryptoPro_C_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_94_CryptoPro_D_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_TestParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_A_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_B_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_C_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_XchA_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_XchB_ParamSet;
extern TWC_API const twcASNOid_t twcASNOidmd2WithRSAEncryption;
extern TWC_API const twcASNOid_t twcASNOidmd5WithRSAEncryption;
extern TWC_API const twcASNOid_t twcASNOidsha1WithRSAEncryption;
extern TWC_API const twcASNOid_t twcASNOidsha256WithRSAEncryption;
extern TWC_API const twcASNOid_t twcASNOidsha384WithRSAEncryption;
extern TWC_API const twcASNOid_t twcASNOidsha512WithRSAEncryption;
extern TWC_API const twcASNOid_t twcASNOidid_hmacWithSHA1;
extern TWC_API const twcASNOid_t twcASNOidid_PBKDF2;
extern TWC_API const twcASNOid_t twcASNOidid_PBES2;
extern TWC_API const twcASNOid_t twcASNOidid_PBMAC1;
extern TWC_API const twcASNOid_t twcASNOidid_data;
extern TWC_API const twcASNOid_t twcASNOidid_signedData;
extern TWC_API const twcASNOid_t twcASNOidid_envelopedData;
extern TWC_API const twcASNOid_t twcASNOidpkcs9_emailAddress;
extern TWC_API const twcASNOid_t twcASNOidpkcs9_unstructuredName;
extern TWC_API const twcASNOid_t twcASNOidpkcs9_contentType;
extern TWC_API const twcASNOid_t twcASNOidpkcs9_extendedCertificateAttributes;
extern TWC_API const twcASNOid_t twcASNOidpkcs9_challengePassword;
extern TWC_API const twcASNOid_t twcASNOidpkcs9_extensionRequest;
extern TWC_API const twcASNOid_t twcASNOidid_ct_contentInfo;
extern TWC_API const twcASNOid_t twcASNOidcertReqExtensions;
extern TWC_API const twcASNOid_t twcASNOidpkcs15_ct_PKCS15Token;
extern TWC_API const twcASNOid_t twcASNOidid_twcsp_gost3410_2001_key;
extern TWC_API const twcASNOid_t twcASNOidid_twcsp_gost3410_2001;
extern TWC_API const twcASNOid_t twcASNOidid_twcsp_gost3410_2012_key;
extern TWC_API const twcASNOid_t twcASNOidid_twcsp_gost3410_2012;

// ---- public keys

typedef struct twcGost3410KeyInfo_t {
    const twcASNOid_t* algorithm;  // the only field set for a key that is not GOST; null: unknown
    const twcASNOid_t* publicKeyParamSet;
    const gost3410_param_t* curve;
    const twcASNOid_t* digestParamSet;
    uint32_t hashSbox;  // TWC_SBOX_* of GOST R 34.11-94, 0 for GOST R 34.11-2012
    const twcASNOid_t* encryptionParamSet;
    uint32_t cipherSbox;  // TWC_SBOX_* of GOST 28147-89
    binstr_t publicKey;   // x, then y, as twcrypt/sign.h takes them
} twcGost3410KeyInfo_t;

// ---- names

typedef struct twcX509NameValue_t {
    const twcASNOid_t* oid;           // null: not a known attribute
    const twcASNType_t* type;         // the string's type, which tells the encoding of the text
    binstr_t value;                   // owned
    struct twcX509NameValue_t* next;  // in the same relative distinguished name; null: the last
} twcX509NameValue_t;

typedef struct twcX509Name_t {
    twcpVector_t values;  // of twcX509NameValue_t
} twcX509Name_t;

TWC_API twcStatus_t twcX509NameInit(twcX509Name_t* name);  // before values are added
// Appends a copy of the value, to the last relative distinguished name when `same_rdn` is not 0.
TWC_API twcStatus_t twcX509NameAddValue(twcX509Name_t* name, const twcASNOid_t* oid,
                                        const twcASNType_t* type, const binstr_t* value,
                                        int same_rdn);
TWC_API twcStatus_t twcX509NameCopy(twcX509Name_t* target, const twcX509Name_t* source);
// 0: the same string types and bytes in the same order. Attribute identifiers are not compared.
TWC_API int twcX509NameCompare(const twcX509Name_t* a, const twcX509Name_t* b);
// Calls back for the first value of each relative distinguished name, until it answers other than
// 0, which is then the answer of the whole call.
TWC_API int twcX509NameForEach(const twcX509Name_t* name,
                               int (*callback)(const twcX509NameValue_t* rdn, void* user),
                               void* user);
TWC_API void twcX509NameFree(twcX509Name_t* name);

// ---- extensions

typedef struct twcX509Ext_t {
    struct twcX509Ext_t *next, *prev;
    const twcASNOid_t* oid;  // null: not a known extension
    int32_t critical;
    binstr_t value;  // complete encoding of the extnValue OCTET STRING
} twcX509Ext_t;

typedef struct twcX509ExtKeyUsage_t {
    twcX509Ext_t ext;
    uint32_t bits;  // as one number, unused bits shifted out
} twcX509ExtKeyUsage_t;

typedef struct twcX509ExtList_t {
    twcX509Ext_t *first, *last;
    const twcX509ExtKeyUsage_t* keyUsage;  // null: none
} twcX509ExtList_t;

// ---- certificates

// Head of a circular list of certificates, and the links inside each of them.
typedef struct twcX509CertChain_t {
    struct twcX509CertChain_t *next, *prev;
} twcX509CertChain_t;

// Times are in UTC, as certificates write them. An unknown algorithm is null.
typedef struct twcX509Cert_st {
    binstr_t tbs;           // the signed bytes
    uint32_t version;       // 2 for X.509 v3
    binstr_t serialNumber;  // big-endian, with its sign
    twcX509Name_t issuer;
    struct tm notBefore, notAfter;
    twcX509Name_t subject;
    binstr_t issuerUniqueID, subjectUniqueID;  // empty: absent
    twcGost3410KeyInfo_t keyInfo;
    const twcASNOid_t* tbsSignatureAlgorithm;
    twcX509ExtList_t extensions;
    const twcASNOid_t* signatureAlgorithm;
    binstr_t signature;
    // Checks what this certificate's key signed; null when it is not a GOST key.
    twcStatus_t (*verifier)(const struct twcX509Cert_st* issuer, const binstr_t* data,
                            const binstr_t* signature);
    twcX509CertChain_t link;
    twcASNObject_t asn;
} twcX509Cert_st;

TWC_API twcStatus_t twcX509CertInit(twcX509Cert_st* cert);  // an empty record
TWC_API twcStatus_t twcX509CertParseBinary(twcX509Cert_st* cert, const binstr_t* der);
TWC_API twcStatus_t twcX509CertCopy(twcX509Cert_st* target, const twcX509Cert_st* source);
// The bytes that the certificate was parsed from, to be released with binstr_free.
TWC_API twcStatus_t twcX509CertCopyRaw(binstr_t* out, const twcX509Cert_st* cert);
TWC_API void twcX509CertFree(twcX509Cert_st* cert);
TWC_API twcStatus_t twcX509CertVerify(const twcX509Cert_st* issuer, const twcX509Cert_st* cert);
// The same for anything else that the issuer's key signed.
TWC_API twcStatus_t twcX509CertVerifyBlob(const twcX509Cert_st* issuer, const binstr_t* data,
                                          const binstr_t* signature);

// A list owns its certificates, records in memory from malloc. The callback is called for each of
// them until it answers other than 0, which is then the answer of the whole call.
TWC_API twcStatus_t twcX509CertChainInit(twcX509CertChain_t* chain);
TWC_API twcStatus_t twcX509CertChainAddHead(twcX509CertChain_t* chain, twcX509Cert_st* cert);
TWC_API twcStatus_t twcX509CertChainAddTail(twcX509CertChain_t* chain, twcX509Cert_st* cert);
TWC_API int twcX509CertChainForEach(twcX509CertChain_t* chain,
                                    int (*callback)(twcX509Cert_st* cert, void* user), void* user);
TWC_API void twcX509CertChainFree(twcX509CertChain_t* chain);

// ---- certificate revocation lists

typedef struct twcX509CRLEntry_t {
    binstr_t serialNumber;
    struct tm revocationDate;
    twcX509ExtList_t extensions;
} twcX509CRLEntry_t;

typedef struct twcX509CRL_t {
    binstr_t tbs;
    uint32_t version;
    const twcASNOid_t* tbsSignatureAlgorithm;
    twcX509Name_t issuer;
    struct tm thisUpdate, nextUpdate;  // nextUpdate all zero: absent
    twcpVector_t entries;              // of twcX509CRLEntry_t
    twcX509ExtList_t extensions;
    const twcASNOid_t* signatureAlgorithm;
    binstr_t signature;
    twcASNObject_t asn;
} twcX509CRL_t;

TWC_API twcStatus_t twcX509CRLInit(twcX509CRL_t* crl);  // an empty record
// Fails when any of the entries cannot be read: a list is never shorter than it was signed.
TWC_API twcStatus_t twcX509CRLParseBinary(twcX509CRL_t* crl, const binstr_t* der);
// Calls back for each entry, until it answers other than 0, which is then the answer of the whole
// call.
TWC_API int twcX509CRLForEach(const twcX509CRL_t* crl,
                              int (*callback)(const twcX509CRLEntry_t* entry, void* user),
                              void* user);
TWC_API twcStatus_t twcX509CRLVerify(const twcX509CRL_t* crl, const twcX509Cert_st* issuer);
TWC_API void twcX509CRLFree(twcX509CRL_t* crl);

// ---- PKCS#7 bundles of certificates

typedef struct twcPKCS7_t {
    twcASNObject_t asn;
} twcPKCS7_t;

TWC_API twcStatus_t twcPKCS7Init(twcPKCS7_t* bundle);
TWC_API twcStatus_t twcPKCS7ParseBinary(twcPKCS7_t* bundle, const binstr_t* der);
// Makes a list of all certificates in the bundle, in its order; one that cannot be read fails the
// whole. The list does not need the bundle.
TWC_API twcStatus_t twcPKCS7ExtractCertChain(const twcPKCS7_t* bundle, twcX509CertChain_t* chain);
TWC_API void twcPKCS7Free(twcPKCS7_t* bundle);

// ---- PKCS#10 requests

typedef struct twcPKCS10Attribute_t {
    const twcASNOid_t* oid;
    twcpVector_t values;  // of binstr_t, each an owned complete encoding
} twcPKCS10Attribute_t;

// To create a request: twcPKCS10Init, add values to the subject, set algorithm, publicKeyParamSet
// and digestParamSet of keyInfo, add attributes, and sign.
typedef struct twcPKCS10_t {
    binstr_t body;  // the signed bytes
    uint32_t version;
    twcX509Name_t subject;
    twcGost3410KeyInfo_t keyInfo;
    twcpVector_t attributes;  // of twcPKCS10Attribute_t; those of a parsed request are left out
    const twcASNOid_t* signatureAlgorithm;
    binstr_t signature;
    twcASNObject_t asn;
} twcPKCS10_t;

TWC_API twcStatus_t twcPKCS10Init(twcPKCS10_t* request);
TWC_API twcStatus_t twcPKCS10SetSubjectName(twcPKCS10_t* request, const twcX509Name_t* name);
// Adds a copy of the value, a complete encoding. Values with the same identifier share an
// attribute.
TWC_API twcStatus_t twcPKCS10AttributeAdd(twcPKCS10_t* request, const twcASNOid_t* oid,
                                          const binstr_t* value);
// Signs with the pair's private key; `out` receives the request, to be released with binstr_free.
// TWC_STATUS_SIGN_FAILED is an accident that does not repeat: try again.
TWC_API twcStatus_t twcPKCS10CreateRequest(twcPKCS10_t* request, const genkey_pair_t* keys,
                                           binstr_t* out);
// The same, but leaves body and signature to the caller, who releases them with binstr_free before
// the request itself.
TWC_API twcStatus_t twcpPKCS10CreateRequestReal(twcPKCS10_t* request, const genkey_pair_t* keys,
                                                binstr_t* out);
// Does not verify the signature.
TWC_API twcStatus_t twcPKCS10ParseBinary(twcPKCS10_t* request, const binstr_t* der);
TWC_API void twcPKCS10Free(twcPKCS10_t* request);

#ifdef __cplusplus
}
#endif
