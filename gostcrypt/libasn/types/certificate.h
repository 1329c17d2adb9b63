// Certificates, names, public keys and extensions: RFC 5280 and RFC 4491.
//
// A decoded CHOICE has the type of the alternative that was found: a Name is an RDNSequence, a
// DirectoryString a UTF8String and so on.
#pragma once

#include "gostcrypt/libasn/types/universal.h"

// ---- names

inline constexpr twc::Structure twcASNTypeX520UnboundedDirectoryString{
    "UnboundedDirectoryString",
    twcASNTypeCHOICE,
    {
        {"teletexString", twcASNTypeTeletexString},
        {"printableString", twcASNTypePrintableString},
        {"universalString", twcASNTypeUniversalString},
        {"utf8String", twcASNTypeUTF8String},
        {"bmpString", twcASNTypeBMPString},
    }};
// Descriptors are told apart by address, as asnp_time2tm does with the two time types. Being
// inline, each has one address in the whole program. One that builds on another has to stand below
// it.
inline constexpr twc::Type twcASNTypeX520DirectoryString{"DirectoryString",
                                                         twcASNTypeX520UnboundedDirectoryString};

inline constexpr twc::Type twcASNTypeX520Description{"X520Description",
                                                     twcASNTypeX520UnboundedDirectoryString};
// This and the types below that build on DirectoryString add a name, but neither a tag nor a limit
// of length. Which attribute a string belongs to is told by the identifier in front of it.
inline constexpr twc::Type twcASNTypeX509X520Name{"X520name", twcASNTypeX520DirectoryString};
inline constexpr twc::Type twcASNTypeX509X520CommonName{"X520CommonName",
                                                        twcASNTypeX520DirectoryString};
inline constexpr twc::Type twcASNTypeX509X520LocalityName{"X520LocalityName",
                                                          twcASNTypeX520DirectoryString};
inline constexpr twc::Type twcASNTypeX509X520StateOrProvinceName{"X520StateOrProvinceName",
                                                                 twcASNTypeX520DirectoryString};
inline constexpr twc::Type twcASNTypeX509X520StreetAddress{"X520StreetAddress",
                                                           twcASNTypeX520DirectoryString};
inline constexpr twc::Type twcASNTypeX509X520OrganizationName{"X520OrganizationName",
                                                              twcASNTypeX520DirectoryString};
inline constexpr twc::Type twcASNTypeX509X520OrganizationalUnitName{"X520OrganizationalUnitName",
                                                                    twcASNTypeX520DirectoryString};
inline constexpr twc::Type twcASNTypeX509X520Title{"X520Title", twcASNTypeX520DirectoryString};
inline constexpr twc::Type twcASNTypeX509X520Pseudonym{"X520Pseudonym",
                                                       twcASNTypeX520DirectoryString};
// One string type instead of the choice, which leaves 13 as the only tag.
inline constexpr twc::Type twcASNTypeX509X520DNQualifier{"X520dnQualifier",
                                                         twcASNTypePrintableString};
inline constexpr twc::Type twcASNTypeX509X520CountryName{"X520countryName",
                                                         twcASNTypePrintableString};
inline constexpr twc::Type twcASNTypeX509X520SerialNumber{"X520SerialNumber",
                                                          twcASNTypePrintableString};
// Holds a single label, so a domain name of three labels takes three attributes.
inline constexpr twc::Type twcASNTypeX509DomainComponent{"DomainComponent", twcASNTypeIA5String};
inline constexpr twc::Type twcASNTypeX509EmailAddress{"EmailAddress", twcASNTypeIA5String};
// Numbers of this kind are text of digits and not an INTEGER, so leading zeros are kept and count
// in a comparison.
inline constexpr twc::Type twcASNTypeX509INN{"INN", twcASNTypeNumericString};
inline constexpr twc::Type twcASNTypeX509OGRN{"OGRN", twcASNTypeNumericString};
inline constexpr twc::Type twcASNTypeX509SNILS{"SNILS", twcASNTypeNumericString};
inline constexpr twc::Type twcASNTypeX509OGRNIP{"OGRNIP", twcASNTypeNumericString};
// A choice within a choice works because no tag occurs twice: 16 is the IA5String, and 0C, 13, 14,
// 1C and 1E belong to the directory string.
inline constexpr twc::Structure twcASNTypePKCS9PKCS9String{
    "PKCS9String",
    twcASNTypeCHOICE,
    {
        {"ia5String", twcASNTypeIA5String},
        {"directoryString", twcASNTypeX520DirectoryString},
    }};

inline constexpr twc::Type twcASNTypeX509AttributeType{"AttributeType",
                                                       twcASNTypeOBJECT_IDENTIFIER};
// The tag alone does not say what the value means. The identifier stands earlier in the same
// SEQUENCE and is thus known by the time the value is reached.
inline constexpr twc::Type twcASNTypeX509AttributeValue{"AttributeValue", twcASNTypeANY_DEFBY_OID};
// Here one identifier has a whole SET of values, so they lie one level deeper than the single
// value of an AttributeTypeAndValue.
inline constexpr twc::Structure twcASNTypeX509Attribute{
    "Attribute",
    twcASNTypeSEQUENCE,
    {
        {"type", twcASNTypeX509AttributeType},
        {"values", twcASNTypeSET_OF, twcASNTypeX509AttributeValue},
    }};
inline constexpr twc::Structure twcASNTypeX509AttributeTypeAndValue{
    "AttributeTypeAndValue",
    twcASNTypeSEQUENCE,
    {
        {"type", twcASNTypeX509AttributeType},
        {"value", twcASNTypeX509AttributeValue},
    }};
// Usually a SET of one. Several attributes in it form one step of the name together and have no
// order of meaning.
inline constexpr twc::Type twcASNTypeX509RelativeDistinguishedName{
    "RelativeDistinguishedName", twcASNTypeSET_OF, twcASNTypeX509AttributeTypeAndValue};
// The order of the steps is part of the name. An attribute is reached through the sequence, then a
// set, then the pair; 30 00 is a name without any steps.
inline constexpr twc::Type twcASNTypeX509RDNSequence{"RDNSequence", twcASNTypeSEQUENCE_OF,
                                                     twcASNTypeX509RelativeDistinguishedName};
inline constexpr twc::Type twcASNTypeX509DistinguishedName{"DistinguishedName",
                                                           twcASNTypeX509RDNSequence};
// A CHOICE adds no octets, so an encoded Name starts directly with the 30 of its sequence.
inline constexpr twc::Structure twcASNTypeX509Name{
    "Name", twcASNTypeCHOICE, {{"rdnSequence", twcASNTypeX509RDNSequence}}};

// ---- algorithms and keys

inline constexpr twc::Structure twcASNTypeX509AlgorithmIdentifier{
    "AlgorithmIdentifier",
    twcASNTypeSEQUENCE,
    {
        {"algorithm", twcASNTypeOBJECT_IDENTIFIER},
        {"parameters", twcASNTypeANY_DEFBY_OID, TWC_ASN_OPTIONAL},
    }};
// The algorithm comes first because it tells how to read the key. The bits of a GOST key are
// themselves an encoded OCTET STRING, which has to be opened once more to get at the key.
inline constexpr twc::Structure twcASNTypeX509SubjectPublicKeyInfo{
    "SubjectPublicKeyInfo",
    twcASNTypeSEQUENCE,
    {
        {"algorithm", twcASNTypeX509AlgorithmIdentifier},
        {"subjectPublicKey", twcASNTypeBIT_STRING},
    }};

// The identifiers all have tag 06 and are told apart by position alone. Only the last may be
// missing here, so no gap can shift the others.
inline constexpr twc::Structure twcASNTypeX509GostR3410_94_PublicKeyParameters{
    "GostR3410-94-PublicKeyParameters",
    twcASNTypeSEQUENCE,
    {
        {"publicKeyParamSet", twcASNTypeOBJECT_IDENTIFIER},
        {"digestParamSet", twcASNTypeOBJECT_IDENTIFIER},
        {"encryptionParamSet", twcASNTypeOBJECT_IDENTIFIER, TWC_ASN_OPTIONAL},
    }};
// Same members in the same order; only the name differs.
inline constexpr twc::Type twcASNTypeX509GostR3410_2001_PublicKeyParameters{
    "GostR3410-2001-PublicKeyParameters", twcASNTypeX509GostR3410_94_PublicKeyParameters};
/// The last member is older than RFC 9215, which leaves out the hash where the key's length tells
/// it.
inline constexpr twc::Structure twcASNTypeX509GostR3410_2012_PublicKeyParameters{
    "GostR3410-2012-PublicKeyParameters",
    twcASNTypeSEQUENCE,
    {
        {"publicKeyParamSet", twcASNTypeOBJECT_IDENTIFIER},
        {"digestParamSet", twcASNTypeOBJECT_IDENTIFIER, TWC_ASN_OPTIONAL},
        {"encryptionParamSet", twcASNTypeOBJECT_IDENTIFIER, TWC_ASN_OPTIONAL},
    }};
// A key of 1024 bits, so 128 octets: 04 81 80 stands before them within the BIT STRING.
inline constexpr twc::Type twcASNTypeX509GostR3410_94_PublicKey{"GostR3410-94-PublicKey",
                                                                twcASNTypeOCTET_STRING};
// Two coordinates of 32 octets each, which makes the header 04 40.
inline constexpr twc::Type twcASNTypeX509GostR3410_2001_PublicKey{"GostR3410-2001-PublicKey",
                                                                  twcASNTypeOCTET_STRING};
// Two coordinates again, of 32 or 64 octets according to the size of the key: the header is 04 40
// or 04 81 80.
inline constexpr twc::Type twcASNTypeX509GostR3410_2012_PublicKey{"GostR3410-2012-PublicKey",
                                                                  twcASNTypeOCTET_STRING};

// ---- certificates

inline constexpr twc::Structure twcASNTypeX509Extension{
    "Extension",
    twcASNTypeSEQUENCE,
    {
        {"extnID", twcASNTypeOBJECT_IDENTIFIER},
        {"critical", twcASNTypeBOOLEAN, TWC_ASN_OPTIONAL},
        {"extnValue", twcASNTypeOCTET_STRING, twcASNTypeANY_DEFBY_OID},
    }};
// The second member of each entry is either the BOOLEAN, 01, or already the OCTET STRING, 04,
// because `critical` is left out when false. A reader has to look at the tag before moving on.
// Entries are found by identifier, as their order is free.
inline constexpr twc::Type twcASNTypeX509Extensions{"Extensions", twcASNTypeSEQUENCE_OF,
                                                    twcASNTypeX509Extension};

// Counts from zero: version 3 is the number 2, in a certificate A0 03 02 01 02.
inline constexpr twc::Type twcASNTypeX509Version{"Version", twcASNTypeINTEGER};
// May be as long as 20 octets and so does not fit a machine integer. It is best kept and compared
// as octets; a leading 00 only keeps the number positive.
inline constexpr twc::Type twcASNTypeX509CertificateSerialNumber{"CertificateSerialNumber",
                                                                 twcASNTypeINTEGER};
inline constexpr twc::Type twcASNTypeX509UniqueIdentifier{"UniqueIdentifier", twcASNTypeBIT_STRING};
// Certificates use UTCTime through 2049 and GeneralizedTime from 2050, which agrees with the turn
// of the century in asnp_time2tm. That function accepts either alternative.
inline constexpr twc::Structure twcASNTypeX509Time{"Time",
                                                   twcASNTypeCHOICE,
                                                   {
                                                       {"utcTime", twcASNTypeUTCTime},
                                                       {"generalTime", twcASNTypeGeneralizedTime},
                                                   }};
// The two ends may differ in form: from 2045 to 2055 is a UTCTime followed by a GeneralizedTime.
// They can be compared only once converted, not as text. Both moments belong to the period.
inline constexpr twc::Structure twcASNTypeX509Validity{"Validity",
                                                       twcASNTypeSEQUENCE,
                                                       {
                                                           {"notBefore", twcASNTypeX509Time},
                                                           {"notAfter", twcASNTypeX509Time},
                                                       }};
// The first member is A0 or, in a certificate of version 1, directly the 02 of the serial number.
// Version and extensions lie one level deeper than their neighbours, inside their explicit tags.
// `signature` is only the algorithm here, and issuer and subject have one type, so their position
// tells them apart.
inline constexpr twc::Structure twcASNTypeX509TBSCertificate{
    "TBSCertificate",
    twcASNTypeSEQUENCE,
    {
        {"version", twcASNTagexplicit0, twcASNTypeX509Version, TWC_ASN_OPTIONAL},
        {"serialNumber", twcASNTypeX509CertificateSerialNumber},
        {"signature", twcASNTypeX509AlgorithmIdentifier},
        {"issuer", twcASNTypeX509Name},
        {"validity", twcASNTypeX509Validity},
        {"subject", twcASNTypeX509Name},
        {"subjectPublicKeyInfo", twcASNTypeX509SubjectPublicKeyInfo},
        {"issuerUniqueID", twcASNTagimplicit1, twcASNTypeX509UniqueIdentifier, TWC_ASN_OPTIONAL},
        {"subjectUniqueID", twcASNTagimplicit2, twcASNTypeX509UniqueIdentifier, TWC_ASN_OPTIONAL},
        {"extensions", twcASNTagexplicit3, twcASNTypeX509Extensions, TWC_ASN_OPTIONAL},
    }};
// The signature covers the first member exactly as it was received, header included, which is what
// Members::encoding() returns. Encoding it anew could change octets and break the signature. The
// algorithm stands both here and inside the signed part, and the two have to agree.
inline constexpr twc::Structure twcASNTypeX509Certificate{
    "Certificate",
    twcASNTypeSEQUENCE,
    {
        {"tbsCertificate", twcASNTypeX509TBSCertificate},
        {"signatureAlgorithm", twcASNTypeX509AlgorithmIdentifier},
        {"signature", twcASNTypeBIT_STRING},
    }};

// ---- values of extensions

inline constexpr twc::Structure twcASNTypeX509AnotherName{
    "AnotherName",
    twcASNTypeSEQUENCE,
    {
        {"type-id", twcASNTypeOBJECT_IDENTIFIER},
        {"value", twcASNTagexplicit0, twcASNTypeANY_DEFBY_OID},
    }};
// Only the tag number tells the alternatives apart: 81, 82 and 86 are all IA5Strings. In ASN.1 a
// tag on a CHOICE is explicit even among implicit ones, so a directoryName is A4 around a complete
// 30 element. An address has 4 or 16 octets in an alternative name.
inline constexpr twc::Structure twcASNTypeX509GeneralName{
    "GeneralName",
    twcASNTypeCHOICE,
    {
        {"otherName", twcASNTagimplicit0, twcASNTypeX509AnotherName},
        {"rfc822Name", twcASNTagimplicit1, twcASNTypeIA5String},
        {"dNSName", twcASNTagimplicit2, twcASNTypeIA5String},
        {"x400Address", twcASNTagimplicit3, twcASNTypeANY},
        {"directoryName", twcASNTagimplicit4, twcASNTypeX509Name},
        {"ediPartyName", twcASNTagimplicit5, twcASNTypeANY},
        {"uniformResourceIdentifier", twcASNTagimplicit6, twcASNTypeIA5String},
        {"iPAddress", twcASNTagimplicit7, twcASNTypeOCTET_STRING},
        {"registeredID", twcASNTagimplicit8, twcASNTypeOBJECT_IDENTIFIER},
    }};
// Where a member gives this list an implicit tag, its 30 disappears: an authorityCertIssuer starts
// with A1, followed by the length and the first name.
inline constexpr twc::Type twcASNTypeX509GeneralNames{"GeneralNames", twcASNTypeSEQUENCE_OF,
                                                      twcASNTypeX509GeneralName};
inline constexpr twc::Type twcASNTypeX509SubjectAltName{"SubjectAltName",
                                                        twcASNTypeX509GeneralNames};

inline constexpr twc::Type twcASNTypeX509KeyIdentifier{"KeyIdentifier", twcASNTypeOCTET_STRING};
// In the extension this is an OCTET STRING within an OCTET STRING: an identifier of 20 octets is
// 04 16 04 14 and then the octets.
inline constexpr twc::Type twcASNTypeX509SubjectKeyIdentifier{"SubjectKeyIdentifier",
                                                              twcASNTypeX509KeyIdentifier};
// The key identifier has tag 80 here but 04 in the issuer's own extension, so the two match by
// content and not by complete encoding. Issuer and serial number belong together and name one
// certificate. As everything is optional, 30 00 fits too.
inline constexpr twc::Structure twcASNTypeX509AuthorityKeyIdentifier{
    "AuthorityKeyIdentifier",
    twcASNTypeSEQUENCE,
    {
        {"keyIdentifier", twcASNTagimplicit0, twcASNTypeX509KeyIdentifier, TWC_ASN_OPTIONAL},
        {"authorityCertIssuer", twcASNTagimplicit1, twcASNTypeX509GeneralNames, TWC_ASN_OPTIONAL},
        {"authorityCertSerialNumber", twcASNTagimplicit2, twcASNTypeX509CertificateSerialNumber,
         TWC_ASN_OPTIONAL},
    }};

// Bit 0 is the highest bit of the first octet. 03 02 01 06 has one unused bit and sets bits 5 and
// 6, for signing certificates and revocation lists. Zero bits at the end are dropped, so a reader
// must take a missing octet as zero; bit 8 is in the second one.
inline constexpr twc::Type twcASNTypeX509KeyUsage{"KeyUsage", twcASNTypeBIT_STRING};
// The tags 80 and 81 replace the 18 of a GeneralizedTime. That these are times is then known from
// the descriptor alone, which is why asnp_time2tm goes by the type and not by the tag.
inline constexpr twc::Structure twcASNTypeX509PrivateKeyUsagePeriod{
    "PrivateKeyUsagePeriod",
    twcASNTypeSEQUENCE,
    {
        {"notBefore", twcASNTagimplicit0, twcASNTypeGeneralizedTime, TWC_ASN_OPTIONAL},
        {"notAfter", twcASNTagimplicit1, twcASNTypeGeneralizedTime, TWC_ASN_OPTIONAL},
    }};
inline constexpr twc::Type twcASNTypeX509KeyPurposeId{"KeyPurposeId", twcASNTypeOBJECT_IDENTIFIER};
// A purpose may stand anywhere in the list, so a search has to go through to the end before it can
// say no.
inline constexpr twc::Type twcASNTypeX509ExtKeyUsageSyntax{
    "ExtKeyUsageSyntax", twcASNTypeSEQUENCE_OF, twcASNTypeX509KeyPurposeId};
// 30 00 is a complete value and means no CA. A missing pathLenConstraint sets no limit, while 0
// allows no further CA below, so a reader must not turn the one into the other.
inline constexpr twc::Structure twcASNTypeX509BasicConstraints{
    "BasicConstraints",
    twcASNTypeSEQUENCE,
    {
        {"cA", twcASNTypeBOOLEAN, TWC_ASN_OPTIONAL},
        {"pathLenConstraint", twcASNTypeINTEGER, TWC_ASN_OPTIONAL},
    }};

// Bits count from the highest, as in KeyUsage: bit 1, a compromised key, is 40 in the first octet.
inline constexpr twc::Type twcASNTypeX509ReasonFlags{"ReasonFlags", twcASNTypeBIT_STRING};
// The second alternative is a single step that completes the name of the list's issuer, and no
// full name by itself.
inline constexpr twc::Structure twcASNTypeX509DistributionPointName{
    "DistributionPointName",
    twcASNTypeCHOICE,
    {
        {"fullName", twcASNTagimplicit0, twcASNTypeX509GeneralNames},
        {"nameRelativeToCRLIssuer", twcASNTagimplicit1, twcASNTypeX509RelativeDistinguishedName},
    }};
// The first member wraps a CHOICE, so its tag stays as a level of its own: a location is A0 around
// the A0 of fullName around 86. The descriptor would accept `reasons` alone, although RFC 5280
// asks for a point or an issuer with it.
inline constexpr twc::Structure twcASNTypeX509DistributionPoint{
    "DistributionPoint",
    twcASNTypeSEQUENCE,
    {
        {"distributionPoint", twcASNTagimplicit0, twcASNTypeX509DistributionPointName,
         TWC_ASN_OPTIONAL},
        {"reasons", twcASNTagimplicit1, twcASNTypeX509ReasonFlags, TWC_ASN_OPTIONAL},
        {"cRLIssuer", twcASNTagimplicit2, twcASNTypeX509GeneralNames, TWC_ASN_OPTIONAL},
    }};
inline constexpr twc::Type twcASNTypeX509CRLDistributionPoints{
    "CRLDistributionPoints", twcASNTypeSEQUENCE_OF, twcASNTypeX509DistributionPoint};

// The location is the bare CHOICE, so its own tag follows the identifier directly: 86 for a URI.
// The method says what is found there, such as a responder or the issuer's certificate.
inline constexpr twc::Structure twcASNTypeX509AccessDescription{
    "AccessDescription",
    twcASNTypeSEQUENCE,
    {
        {"accessMethod", twcASNTypeOBJECT_IDENTIFIER},
        {"accessLocation", twcASNTypeX509GeneralName},
    }};
// One method may occur several times with different locations, so the first match need not be the
// only one.
inline constexpr twc::Type twcASNTypeX509AuthorityInfoAccessSyntax{
    "AuthorityInfoAccessSyntax", twcASNTypeSEQUENCE_OF, twcASNTypeX509AccessDescription};

inline constexpr twc::Type twcASNTypeX509PolicyQualifierId{"PolicyQualifierId",
                                                           twcASNTypeOBJECT_IDENTIFIER};
// The identifier decides the form of the qualifier: a pointer to a practice statement is an
// IA5String, a user notice a SEQUENCE.
inline constexpr twc::Structure twcASNTypeX509PolicyQualifierInfo{
    "PolicyQualifierInfo",
    twcASNTypeSEQUENCE,
    {
        {"policyQualifierId", twcASNTypeX509PolicyQualifierId},
        {"qualifier", twcASNTypeANY_DEFBY_OID},
    }};
inline constexpr twc::Type twcASNTypeX509CertPolicyId{"CertPolicyId", twcASNTypeOBJECT_IDENTIFIER};
// Without qualifiers the SEQUENCE ends after the identifier, so a reader has to test for a second
// member before entering it.
inline constexpr twc::Structure twcASNTypeX509PolicyInformation{
    "PolicyInformation",
    twcASNTypeSEQUENCE,
    {
        {"policyIdentifier", twcASNTypeX509CertPolicyId},
        {"policyQualifiers", twcASNTypeSEQUENCE_OF, twcASNTypeX509PolicyQualifierInfo,
         TWC_ASN_OPTIONAL},
    }};
inline constexpr twc::Type twcASNTypeX509CertificatePolicies{
    "CertificatePolicies", twcASNTypeSEQUENCE_OF, twcASNTypeX509PolicyInformation};
