// Cryptographic messages, above all bundles of certificates: RFC 5652.
#pragma once

#include "gostcrypt/libasn/types/crl.h"

// ---- algorithms and attributes

inline constexpr twc::Type twcASNTypePKCS7AlgorithmIdentifier{"AlgorithmIdentifier",
                                                              twcASNTypeX509AlgorithmIdentifier};
inline constexpr twc::Type twcASNTypePKCS7DigestAlgorithmIdentifier{
    "DigestAlgorithmIdentifier", twcASNTypePKCS7AlgorithmIdentifier};
inline constexpr twc::Type twcASNTypePKCS7SignatureAlgorithmIdentifier{
    "SignatureAlgorithmIdentifier", twcASNTypePKCS7AlgorithmIdentifier};
inline constexpr twc::Type twcASNTypePKCS7KeyEncryptionAlgorithmIdentifier{
    "KeyEncryptionAlgorithmIdentifier", twcASNTypePKCS7AlgorithmIdentifier};
inline constexpr twc::Type twcASNTypePKCS7ContentEncryptionAlgorithmIdentifier{
    "ContentEncryptionAlgorithmIdentifier", twcASNTypePKCS7AlgorithmIdentifier};
inline constexpr twc::Type twcASNTypePKCS7KeyDerivationAlgorithmIdentifier{
    "KeyDerivationAlgorithmIdentifier", twcASNTypePKCS7AlgorithmIdentifier};
inline constexpr twc::Type twcASNTypePKCS7MessageAuthenticationCodeAlgorithm{
    "MessageAuthenticationCodeAlgorithm", twcASNTypePKCS7AlgorithmIdentifier};

// Accepts any element, whatever the identifier beside it says.
inline constexpr twc::Type twcASNTypePKCS7AttributeValue{"AttributeValue", twcASNTypeANY};
// Unlike the attribute in pkcs10.h, the values here are not tied to attrType, so code that needs a
// value has to pick its type from attrType itself.
inline constexpr twc::Structure twcASNTypePKCS7Attribute{
    "Attribute",
    twcASNTypeSEQUENCE,
    {
        {"attrType", twcASNTypeOBJECT_IDENTIFIER},
        {"attrValues", twcASNTypeSET_OF, twcASNTypePKCS7AttributeValue},
    }};

// ---- content

inline constexpr twc::Type twcASNTypePKCS7CMSVersion{"CMSVersion", twcASNTypeINTEGER};
// Used both for the outer message and for the content inside it, so the two levels can be told
// apart by position alone.
inline constexpr twc::Type twcASNTypePKCS7ContentType{"ContentType", twcASNTypeOBJECT_IDENTIFIER};
// The type of content follows from contentType. The explicit tag A0 wraps a complete element, so
// signed data appears as A0, a length, and then a SEQUENCE with its own 30. content is required
// here, unlike eContent below.
inline constexpr twc::Structure twcASNTypePKCS7ContentInfo{
    "ContentInfo",
    twcASNTypeSEQUENCE,
    {
        {"contentType", twcASNTypePKCS7ContentType},
        {"content", twcASNTagexplicit0, twcASNTypeANY_DEFBY_OID},
    }};
// eContent has three layers: the tag A0, an OCTET STRING, and inside its bytes an element whose
// type follows from eContentType. It is missing when the signed content travels apart from the
// signature, and in bundles that carry nothing but certificates.
inline constexpr twc::Structure twcASNTypePKCS7EncapsulatedContentInfo{
    "EncapsulatedContentInfo",
    twcASNTypeSEQUENCE,
    {
        {"eContentType", twcASNTypePKCS7ContentType},
        {"eContent", twcASNTagexplicit0, twcASNTypeOCTET_STRING, twcASNTypeANY_DEFBY_OID,
         TWC_ASN_OPTIONAL},
    }};

// ---- signed data

inline constexpr twc::Structure twcASNTypePKCS7OtherCertificateFormat{
    "OtherCertificateFormat",
    twcASNTypeSEQUENCE,
    {
        {"otherCertFormat", twcASNTypeOBJECT_IDENTIFIER},
        {"otherCert", twcASNTypeANY_DEFBY_OID},
    }};
// A certificate is recognised by its 30 and the other format by A3. The tags 0 to 2 have no
// alternative here.
inline constexpr twc::Structure twcASNTypePKCS7CertificateChoices{
    "CertificateChoices",
    twcASNTypeCHOICE,
    {
        {"certificate", twcASNTypeX509Certificate},
        {"other", twcASNTagimplicit3, twcASNTypePKCS7OtherCertificateFormat},
    }};
// A SET OF has no meaningful order, so the first certificate need not be that of the signer;
// SignerIdentifier tells which one is.
inline constexpr twc::Type twcASNTypePKCS7CertificateSet{"CertificateSet", twcASNTypeSET_OF,
                                                         twcASNTypePKCS7CertificateChoices};

// Same shape as OtherCertificateFormat: an identifier, then a value whose type depends on it.
inline constexpr twc::Structure twcASNTypePKCS7OtherRevocationInfoFormat{
    "OtherRevocationInfoFormat",
    twcASNTypeSEQUENCE,
    {
        {"otherRevInfoFormat", twcASNTypeOBJECT_IDENTIFIER},
        {"otherRevInfo", twcASNTypeANY_DEFBY_OID},
    }};
// A revocation list starts with 30 and the other format with A1, which replaces the 30 of its
// SEQUENCE.
inline constexpr twc::Structure twcASNTypePKCS7RevocationInfoChoice{
    "RevocationInfoChoice",
    twcASNTypeCHOICE,
    {
        {"crl", twcASNTypeX509CertificateList},
        {"other", twcASNTagimplicit1, twcASNTypePKCS7OtherRevocationInfoFormat},
    }};
// Brings the lists of crl.h into a message, which is why this header includes that one.
inline constexpr twc::Type twcASNTypePKCS7RevocationInfoChoices{
    "RevocationInfoChoices", twcASNTypeSET_OF, twcASNTypePKCS7RevocationInfoChoice};

// Names a certificate by who issued it and by number; the number alone is unique only for one
// issuer.
inline constexpr twc::Structure twcASNTypePKCS7IssuerAndSerialNumber{
    "IssuerAndSerialNumber",
    twcASNTypeSEQUENCE,
    {
        {"issuer", twcASNTypeX509Name},
        {"serialNumber", twcASNTypeX509CertificateSerialNumber},
    }};
// Holds the bare identifier, the same bytes that the extension of that name carries in a
// certificate.
inline constexpr twc::Type twcASNTypePKCS7SubjectKeyIdentifier{"SubjectKeyIdentifier",
                                                               twcASNTypeOCTET_STRING};
// The first alternative starts with 30. The second is an OCTET STRING under an implicit tag, so it
// starts with 80 and the usual 04 does not appear.
inline constexpr twc::Structure twcASNTypePKCS7SignerIdentifier{
    "SignerIdentifier",
    twcASNTypeCHOICE,
    {
        {"issuerAndSerialNumber", twcASNTypePKCS7IssuerAndSerialNumber},
        {"subjectKeyIdentifier", twcASNTagimplicit0, twcASNTypePKCS7SubjectKeyIdentifier},
    }};
// An OCTET STRING, whereas certificates, requests and revocation lists keep their signature in a
// BIT STRING, with a leading count of unused bits.
inline constexpr twc::Type twcASNTypePKCS7SignatureValue{"SignatureValue", twcASNTypeOCTET_STRING};
// With signedAttrs present, the signature covers these attributes and not the content directly; a
// digest of the content is one of them. It is computed over their encoding with the tag 31 of SET
// OF, not the A0 that stands in the message, so that byte has to be exchanged before hashing.
// unsignedAttrs, under A1, are outside the signature.
inline constexpr twc::Structure twcASNTypePKCS7SignerInfo{
    "SignerInfo",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypePKCS7CMSVersion},
        {"sid", twcASNTypePKCS7SignerIdentifier},
        {"digestAlgorithm", twcASNTypePKCS7DigestAlgorithmIdentifier},
        {"signedAttrs", twcASNTagimplicit0, twcASNTypeSET_OF, twcASNTypePKCS7Attribute,
         TWC_ASN_OPTIONAL},
        {"signatureAlgorithm", twcASNTypePKCS7SignatureAlgorithmIdentifier},
        {"signature", twcASNTypePKCS7SignatureValue},
        {"unsignedAttrs", twcASNTagimplicit1, twcASNTypeSET_OF, twcASNTypePKCS7Attribute,
         TWC_ASN_OPTIONAL},
    }};
// May be empty, 31 00, which is the case in a bundle of certificates that nobody signed.
inline constexpr twc::Type twcASNTypePKCS7SignerInfos{"SignerInfos", twcASNTypeSET_OF,
                                                      twcASNTypePKCS7SignerInfo};
// Stands ahead of the content so that a reader can start the digests before the content arrives.
inline constexpr twc::Type twcASNTypePKCS7DigestAlgorithmIdentifiers{
    "DigestAlgorithmIdentifiers", twcASNTypeSET_OF, twcASNTypePKCS7DigestAlgorithmIdentifier};
// The tags A0 and A1 replace the 31 of the two optional sets. Without them certificates, crls and
// signerInfos would look alike, and a missing set could not be noticed. digestAlgorithms and
// signerInfos are required, so a bare bundle still carries both as 31 00.
inline constexpr twc::Structure twcASNTypePKCS7SignedData{
    "SignedData",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypePKCS7CMSVersion},
        {"digestAlgorithms", twcASNTypePKCS7DigestAlgorithmIdentifiers},
        {"encapContentInfo", twcASNTypePKCS7EncapsulatedContentInfo},
        {"certificates", twcASNTagimplicit0, twcASNTypePKCS7CertificateSet, TWC_ASN_OPTIONAL},
        {"crls", twcASNTagimplicit1, twcASNTypePKCS7RevocationInfoChoices, TWC_ASN_OPTIONAL},
        {"signerInfos", twcASNTypePKCS7SignerInfos},
    }};

// ---- enveloped and authenticated data, which no identifier of the table leads to

inline constexpr twc::Structure twcASNTypePKCS7OriginatorInfo{
    "OriginatorInfo",
    twcASNTypeSEQUENCE,
    {
        {"certs", twcASNTagimplicit0, twcASNTypePKCS7CertificateSet, TWC_ASN_OPTIONAL},
        {"crls", twcASNTagimplicit1, twcASNTypePKCS7RevocationInfoChoices, TWC_ASN_OPTIONAL},
    }};
// The content key in encrypted form, common to four of the recipient kinds below.
inline constexpr twc::Type twcASNTypePKCS7EncryptedKey{"EncryptedKey", twcASNTypeOCTET_STRING};
// Has the same two alternatives as the identifier of a signer, so a change made there for
// signatures applies to recipients too.
inline constexpr twc::Type twcASNTypePKCS7RecipientIdentifier{"RecipientIdentifier",
                                                              twcASNTypePKCS7SignerIdentifier};
// For a recipient with a public key that encrypts the content key directly; rid tells whose key it
// is.
inline constexpr twc::Structure twcASNTypePKCS7KeyTransRecipientInfo{
    "KeyTransRecipientInfo",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypePKCS7CMSVersion},
        {"rid", twcASNTypePKCS7RecipientIdentifier},
        {"keyEncryptionAlgorithm", twcASNTypePKCS7KeyEncryptionAlgorithmIdentifier},
        {"encryptedKey", twcASNTypePKCS7EncryptedKey},
    }};

// keyAttr may be missing, and then the identifier alone carries the meaning.
inline constexpr twc::Structure twcASNTypePKCS7OtherKeyAttribute{
    "OtherKeyAttribute",
    twcASNTypeSEQUENCE,
    {
        {"keyAttrId", twcASNTypeOBJECT_IDENTIFIER},
        {"keyAttr", twcASNTypeANY_DEFBY_OID, TWC_ASN_OPTIONAL},
    }};
// The public key of the sender itself, for a key that no certificate in the message has to vouch
// for.
inline constexpr twc::Structure twcASNTypePKCS7OriginatorPublicKey{
    "OriginatorPublicKey",
    twcASNTypeSEQUENCE,
    {
        {"algorithm", twcASNTypePKCS7AlgorithmIdentifier},
        {"publicKey", twcASNTypeBIT_STRING},
    }};
// The alternatives start with 30, 80 and A1. The last needs its tag because it is a SEQUENCE, as
// the first one is.
inline constexpr twc::Structure twcASNTypePKCS7OriginatorIdentifierOrKey{
    "OriginatorIdentifierOrKey",
    twcASNTypeCHOICE,
    {
        {"issuerAndSerialNumber", twcASNTypePKCS7IssuerAndSerialNumber},
        {"subjectKeyIdentifier", twcASNTagimplicit0, twcASNTypePKCS7SubjectKeyIdentifier},
        {"originatorKey", twcASNTagimplicit1, twcASNTypePKCS7OriginatorPublicKey},
    }};
// A missing date does not hide other: a GeneralizedTime starts with 18 and a SEQUENCE with 30.
inline constexpr twc::Structure twcASNTypePKCS7RecipientKeyIdentifier{
    "RecipientKeyIdentifier",
    twcASNTypeSEQUENCE,
    {
        {"subjectKeyIdentifier", twcASNTypePKCS7SubjectKeyIdentifier},
        {"date", twcASNTypeGeneralizedTime, TWC_ASN_OPTIONAL},
        {"other", twcASNTypePKCS7OtherKeyAttribute, TWC_ASN_OPTIONAL},
    }};
// rKeyId is a SEQUENCE under an implicit tag and starts with A0, where the plain key identifier of
// a signer starts with 80.
inline constexpr twc::Structure twcASNTypePKCS7KeyAgreeRecipientIdentifier{
    "KeyAgreeRecipientIdentifier",
    twcASNTypeCHOICE,
    {
        {"issuerAndSerialNumber", twcASNTypePKCS7IssuerAndSerialNumber},
        {"rKeyId", twcASNTagimplicit0, twcASNTypePKCS7RecipientKeyIdentifier},
    }};
// Pairs one recipient with the content key encrypted for that recipient.
inline constexpr twc::Structure twcASNTypePKCS7RecipientEncryptedKey{
    "RecipientEncryptedKey",
    twcASNTypeSEQUENCE,
    {
        {"rid", twcASNTypePKCS7KeyAgreeRecipientIdentifier},
        {"encryptedKey", twcASNTypePKCS7EncryptedKey},
    }};
// A SEQUENCE OF, so the order is kept as written, unlike in the sets of this file.
inline constexpr twc::Type twcASNTypePKCS7RecipientEncryptedKeys{
    "RecipientEncryptedKeys", twcASNTypeSEQUENCE_OF, twcASNTypePKCS7RecipientEncryptedKey};
// Extra bytes from the sender that enter the key agreement, so that the same pair of keys can
// yield different results.
inline constexpr twc::Type twcASNTypePKCS7UserKeyingMaterial{"UserKeyingMaterial",
                                                             twcASNTypeOCTET_STRING};
// originator is a CHOICE, so its tag is explicit: an implicit one would replace the very tag that
// tells the alternatives apart. A key identifier thus appears as A0, a length, then 80. One such
// element can serve several recipients, who share originator and ukm.
inline constexpr twc::Structure twcASNTypePKCS7KeyAgreeRecipientInfo{
    "KeyAgreeRecipientInfo",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypePKCS7CMSVersion},
        {"originator", twcASNTagexplicit0, twcASNTypePKCS7OriginatorIdentifierOrKey},
        {"ukm", twcASNTagexplicit1, twcASNTypePKCS7UserKeyingMaterial, TWC_ASN_OPTIONAL},
        {"keyEncryptionAlgorithm", twcASNTypePKCS7KeyEncryptionAlgorithmIdentifier},
        {"recipientEncryptedKeys", twcASNTypePKCS7RecipientEncryptedKeys},
    }};

// Names a symmetric key that both sides already hold, so there is no certificate to refer to.
inline constexpr twc::Structure twcASNTypePKCS7KEKIdentifier{
    "KEKIdentifier",
    twcASNTypeSEQUENCE,
    {
        {"keyIdentifier", twcASNTypeOCTET_STRING},
        {"date", twcASNTypeGeneralizedTime, TWC_ASN_OPTIONAL},
        {"other", twcASNTypePKCS7OtherKeyAttribute, TWC_ASN_OPTIONAL},
    }};
// The content key is encrypted under the key that kekid names.
inline constexpr twc::Structure twcASNTypePKCS7KEKRecipientInfo{
    "KEKRecipientInfo",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypePKCS7CMSVersion},
        {"kekid", twcASNTypePKCS7KEKIdentifier},
        {"keyEncryptionAlgorithm", twcASNTypePKCS7KeyEncryptionAlgorithmIdentifier},
        {"encryptedKey", twcASNTypePKCS7EncryptedKey},
    }};
// Both algorithms have the same layout, so the tag A0 is what shows whether the optional first one
// is there. When it is missing, the key for the encryption has to come from elsewhere than a
// derivation described in the message.
inline constexpr twc::Structure twcASNTypePKCS7PasswordRecipientInfo{
    "PasswordRecipientInfo",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypePKCS7CMSVersion},
        {"keyDerivationAlgorithm", twcASNTagimplicit0,
         twcASNTypePKCS7KeyDerivationAlgorithmIdentifier, TWC_ASN_OPTIONAL},
        {"keyEncryptionAlgorithm", twcASNTypePKCS7KeyEncryptionAlgorithmIdentifier},
        {"encryptedKey", twcASNTypePKCS7EncryptedKey},
    }};
// Leaves room for further kinds of recipient, with the identifier deciding the type of the value.
inline constexpr twc::Structure twcASNTypePKCS7OtherRecipientInfo{
    "OtherRecipientInfo",
    twcASNTypeSEQUENCE,
    {
        {"oriType", twcASNTypeOBJECT_IDENTIFIER},
        {"oriValue", twcASNTypeANY_DEFBY_OID},
    }};
// The five alternatives are sequences, so ktri keeps its 30 and the others are told apart by A1 to
// A4. A new kind without a tag would be confused with ktri.
inline constexpr twc::Structure twcASNTypePKCS7RecipientInfo{
    "RecipientInfo",
    twcASNTypeCHOICE,
    {
        {"ktri", twcASNTypePKCS7KeyTransRecipientInfo},
        {"kari", twcASNTagimplicit1, twcASNTypePKCS7KeyAgreeRecipientInfo},
        {"kekri", twcASNTagimplicit2, twcASNTypePKCS7KEKRecipientInfo},
        {"pwri", twcASNTagimplicit3, twcASNTypePKCS7PasswordRecipientInfo},
        {"ori", twcASNTagimplicit4, twcASNTypePKCS7OtherRecipientInfo},
    }};
// One message can address several recipients in different ways; each element holds what its kind
// needs to obtain the same content key.
inline constexpr twc::Type twcASNTypePKCS7RecipientInfos{"RecipientInfos", twcASNTypeSET_OF,
                                                         twcASNTypePKCS7RecipientInfo};

// encryptedContent has an implicit tag, so it starts with 80 in its simple form and has no 04
// inside, unlike eContent. Its bytes are ciphertext, hence no type that depends on contentType:
// that applies after decryption. The field is missing when the ciphertext is kept elsewhere.
inline constexpr twc::Structure twcASNTypePKCS7EncryptedContentInfo{
    "EncryptedContentInfo",
    twcASNTypeSEQUENCE,
    {
        {"contentType", twcASNTypePKCS7ContentType},
        {"contentEncryptionAlgorithm", twcASNTypePKCS7ContentEncryptionAlgorithmIdentifier},
        {"encryptedContent", twcASNTagimplicit0, twcASNTypeOCTET_STRING, TWC_ASN_OPTIONAL},
    }};
// Reading runs from recipientInfos, which yields the content key, to encryptedContentInfo, which
// is decrypted with it. unprotectedAttrs, as the name says, are not encrypted.
inline constexpr twc::Structure twcASNTypePKCS7EnvelopedData{
    "EnvelopedData",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypePKCS7CMSVersion},
        {"originatorInfo", twcASNTagimplicit0, twcASNTypePKCS7OriginatorInfo, TWC_ASN_OPTIONAL},
        {"recipientInfos", twcASNTypePKCS7RecipientInfos},
        {"encryptedContentInfo", twcASNTypePKCS7EncryptedContentInfo},
        {"unprotectedAttrs", twcASNTagimplicit1, twcASNTypeSET_OF, twcASNTypePKCS7Attribute,
         TWC_ASN_OPTIONAL},
    }};
// digestAlgorithm needs its tag A1, since macAlgorithm before it and encapContentInfo after it are
// sequences too. By RFC 5652 it goes together with authAttrs: when these are present, the MAC
// covers them, encoded with the tag 31 and not A2, and they hold the digest of the content.
// Without them the MAC covers the content itself.
inline constexpr twc::Structure twcASNTypePKCS7AuthenticatedData{
    "AuthenticatedData",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTypePKCS7CMSVersion},
        {"originatorInfo", twcASNTagimplicit0, twcASNTypePKCS7OriginatorInfo, TWC_ASN_OPTIONAL},
        {"recipientInfos", twcASNTypePKCS7RecipientInfos},
        {"macAlgorithm", twcASNTypePKCS7MessageAuthenticationCodeAlgorithm},
        {"digestAlgorithm", twcASNTagimplicit1, twcASNTypePKCS7DigestAlgorithmIdentifier,
         TWC_ASN_OPTIONAL},
        {"encapContentInfo", twcASNTypePKCS7EncapsulatedContentInfo},
        {"authAttrs", twcASNTagimplicit2, twcASNTypeSET_OF, twcASNTypePKCS7Attribute,
         TWC_ASN_OPTIONAL},
        {"mac", twcASNTypeOCTET_STRING},
        {"unauthAttrs", twcASNTagimplicit3, twcASNTypeSET_OF, twcASNTypePKCS7Attribute,
         TWC_ASN_OPTIONAL},
    }};
