// The object identifiers that the library knows, with the type of what each of them defines.
#include <array>
#include <cstring>

#include "gostcrypt/libasn/engine.h"
#include "gostcrypt/libasn/types/types.h"

namespace {

// Turns object identifiers written as lists of numbers into DER at compile time, and finds a known
// identifier from the bytes met in a message. oid() ties a name and an optional type to the
// encoding that Der builds, and the result becomes one named constant. The array known collects
// the addresses of these constants, and twcpASNOidTableLookup walks that array. A new identifier
// therefore takes two steps, a constant and an entry in known; without the second the constant
// exists but a lookup does not find it.
constexpr size_t arcSize(uint32_t arc) {
    // Counts the groups of seven bits in the number. 643 is not below 128, so it counts 1 and goes
    // on with 643 >> 7 = 5, which counts 1 more: two bytes. Zero still takes one byte, which the
    // identifiers ending in 0 depend on.
    return arc < 0x80 ? 1 : 1 + arcSize(arc >> 7);
}

/// The complete DER encoding of an identifier, made by the compiler.
template <uint32_t First, uint32_t Second, uint32_t... Arcs>
struct Der {
    static constexpr size_t size = 3 + (arcSize(Arcs) + ...);
    // The array has static storage, which lets string below point into it for the whole run of the
    // program.
    static constexpr std::array<uint8_t, size> bytes = [] {
        // 6 is the tag of OBJECT IDENTIFIER, and the length leaves out the tag and itself. Length
        // and joined number are written as single bytes, which is right for values below 128. The
        // largest ones in the table are 11 for the length, in id-ct-contentInfo, and 2 * 40 + 5 =
        // 85 for the joined number.
        std::array<uint8_t, size> out{6, size - 2, First * 40 + Second};
        // The first three bytes are already set, so the remaining numbers start here.
        size_t at = 3;
        // Writes the groups of seven bits from the highest to the lowest, with the top bit set on
        // all but the last byte of a number. 643 has two groups: left is first 1, giving 5 | 0x80
        // = 85, then 0, giving 03. The test comes before the decrement takes effect in the body,
        // so left runs from the size less one down to 0.
        for (const uint32_t arc : {Arcs...})
            for (size_t left = arcSize(arc); left-- > 0;)
                out[at++] = static_cast<uint8_t>((arc >> 7 * left & 0x7F) | (left ? 0x80 : 0));
        // Here at equals size, because the loop and the size both rely on arcSize. An index past
        // the end would not be a constant expression, so a mismatch of that kind stops the build.
        return out;
    }();
    // The length comes first, then the data. The cast is there because binstr_t takes a pointer to
    // bytes that are not const; the bytes themselves are constant, and writing through this
    // pointer is undefined behaviour.
    static constexpr binstr_t string{size, const_cast<uint8_t*>(bytes.data())};
};

// Takes the numbers as template arguments, because the size of the array in Der depends on them.
// The type is optional, and the pointer to it is null when it is left out.
template <uint32_t... Arcs>
constexpr twcASNOid_t oid(const char* name, const twcASNType_t* defines = nullptr) {
    // The order is type, name, encoding. string is a static member, so its address stays valid
    // after the return, and equal lists of numbers share one encoding.
    return {defines, name, &Der<Arcs...>::string};
}

}  // namespace

// Encoded as 06 08 2A 85 03 07 01 01 01 01: 1 * 40 + 2 = 42 gives 2A, and 643 gives 85 03.
constexpr twcASNOid_t twcASNOidid_tc26_gost3410_12_256 = oid<1, 2, 643, 7, 1, 1, 1, 1>(
    "id-tc26-gost3410-12-256", &twcASNTypeX509GostR3410_2012_PublicKeyParameters);
// Shares its parameter type with the 256-bit algorithm, so the size of the key has to be told from
// the identifier and not from the type.
constexpr twcASNOid_t twcASNOidid_tc26_gost3410_12_512 = oid<1, 2, 643, 7, 1, 1, 1, 2>(
    "id-tc26-gost3410-12-512", &twcASNTypeX509GostR3410_2012_PublicKeyParameters);
// No type is given, so the pointer to it is null. Code that follows this pointer from a found
// identifier has to allow for that.
constexpr twcASNOid_t twcASNOidid_tc26_gost3411_12_256 =
    oid<1, 2, 643, 7, 1, 1, 2, 2>("id-tc26-gost3411-12-256");
constexpr twcASNOid_t twcASNOidid_tc26_gost3411_12_512 =
    oid<1, 2, 643, 7, 1, 1, 2, 3>("id-tc26-gost3411-12-512");
// The three signature identifiers under 1.2.643.7.1.1.3 carry no type either.
constexpr twcASNOid_t twcASNOidid_tc26_signwithdigest_gost3410_12_94 =
    oid<1, 2, 643, 7, 1, 1, 3, 1>("id-tc26-signwithdigest-gost3410-12-94");
constexpr twcASNOid_t twcASNOidid_tc26_signwithdigest_gost3410_12_256 =
    oid<1, 2, 643, 7, 1, 1, 3, 2>("id-tc26-signwithdigest-gost3410-12-256");
constexpr twcASNOid_t twcASNOidid_tc26_signwithdigest_gost3410_12_512 =
    oid<1, 2, 643, 7, 1, 1, 3, 3>("id-tc26-signwithdigest-gost3410-12-512");
// One of the sets for 256-bit keys, which share the prefix 1.2.643.7.1.2.1.1; those for 512-bit
// keys have 1.2.643.7.1.2.1.2. The number before the last is thus all that separates paramSetA of
// one size from paramSetA of the other.
constexpr twcASNOid_t twcASNOidid_tc26_gost_3410_12_256_paramSetA =
    oid<1, 2, 643, 7, 1, 2, 1, 1, 1>("id-tc26-gost-3410-12-256-paramSetA");
constexpr twcASNOid_t twcASNOidid_tc26_gost_3410_12_256_paramSetB =
    oid<1, 2, 643, 7, 1, 2, 1, 1, 2>("id-tc26-gost-3410-12-256-paramSetB");
constexpr twcASNOid_t twcASNOidid_tc26_gost_3410_12_256_paramSetC =
    oid<1, 2, 643, 7, 1, 2, 1, 1, 3>("id-tc26-gost-3410-12-256-paramSetC");
constexpr twcASNOid_t twcASNOidid_tc26_gost_3410_12_256_paramSetD =
    oid<1, 2, 643, 7, 1, 2, 1, 1, 4>("id-tc26-gost-3410-12-256-paramSetD");
// The last number is 0 and is written as a byte 00. Dropping it would leave the common prefix of
// the 512-bit sets, a different identifier.
constexpr twcASNOid_t twcASNOidid_tc26_gost_3410_12_512_paramSetTest =
    oid<1, 2, 643, 7, 1, 2, 1, 2, 0>("id-tc26-gost-3410-12-512-paramSetTest");
constexpr twcASNOid_t twcASNOidid_tc26_gost_3410_12_512_paramSetA =
    oid<1, 2, 643, 7, 1, 2, 1, 2, 1>("id-tc26-gost-3410-12-512-paramSetA");
constexpr twcASNOid_t twcASNOidid_tc26_gost_3410_12_512_paramSetB =
    oid<1, 2, 643, 7, 1, 2, 1, 2, 2>("id-tc26-gost-3410-12-512-paramSetB");
// Names a parameter set of the cipher, not of the signature, hence the branch 5 where the sets
// above have 1.
constexpr twcASNOid_t twcASNOidid_tc26_gost_28147_param_Z =
    oid<1, 2, 643, 7, 1, 2, 5, 1, 1>("id-tc26-gost-28147-param-Z");
// The shortest form in the table, shared by the attributes of names: 06 03 55 04 03, where 55 is 2
// * 40 + 5 = 85.
constexpr twcASNOid_t twcASNOidid_at_commonName =
    oid<2, 5, 4, 3>("id-at-commonName", &twcASNTypeX509X520CommonName);
// Uses the general name type, as do name, givenName, initials and generationQualifier below.
constexpr twcASNOid_t twcASNOidid_at_surname =
    oid<2, 5, 4, 4>("id-at-surname", &twcASNTypeX509X520Name);
// An attribute within a name, with a string type of its own. It is unrelated to the serial number
// of a certificate, which is a field of the certificate itself.
constexpr twcASNOid_t twcASNOidid_at_serialNumber =
    oid<2, 5, 4, 5>("id-at-serialNumber", &twcASNTypeX509X520SerialNumber);
constexpr twcASNOid_t twcASNOidid_at_countryName =
    oid<2, 5, 4, 6>("id-at-countryName", &twcASNTypeX509X520CountryName);
constexpr twcASNOid_t twcASNOidid_at_localityName =
    oid<2, 5, 4, 7>("id-at-localityName", &twcASNTypeX509X520LocalityName);
constexpr twcASNOid_t twcASNOidid_at_stateOrProvinceName =
    oid<2, 5, 4, 8>("id-at-stateOrProvinceName", &twcASNTypeX509X520StateOrProvinceName);
constexpr twcASNOid_t twcASNOidid_at_streetAddress =
    oid<2, 5, 4, 9>("id-at-streetAddress", &twcASNTypeX509X520StreetAddress);
constexpr twcASNOid_t twcASNOidid_at_organizationName =
    oid<2, 5, 4, 10>("id-at-organizationName", &twcASNTypeX509X520OrganizationName);
constexpr twcASNOid_t twcASNOidid_at_organizationalUnitName =
    oid<2, 5, 4, 11>("id-at-organizationalUnitName", &twcASNTypeX509X520OrganizationalUnitName);
constexpr twcASNOid_t twcASNOidid_at_title =
    oid<2, 5, 4, 12>("id-at-title", &twcASNTypeX509X520Title);
constexpr twcASNOid_t twcASNOidid_at_description =
    oid<2, 5, 4, 13>("id-at-description", &twcASNTypeX520Description);
constexpr twcASNOid_t twcASNOidid_at_name = oid<2, 5, 4, 41>("id-at-name", &twcASNTypeX509X520Name);
constexpr twcASNOid_t twcASNOidid_at_givenName =
    oid<2, 5, 4, 42>("id-at-givenName", &twcASNTypeX509X520Name);
constexpr twcASNOid_t twcASNOidid_at_initials =
    oid<2, 5, 4, 43>("id-at-initials", &twcASNTypeX509X520Name);
constexpr twcASNOid_t twcASNOidid_at_generationQualifier =
    oid<2, 5, 4, 44>("id-at-generationQualifier", &twcASNTypeX509X520Name);
// The numbers under 2.5.4 have gaps, here from 44 to 46, so the position in the table cannot be
// worked out from the last number.
constexpr twcASNOid_t twcASNOidid_at_dnQualifier =
    oid<2, 5, 4, 46>("id-at-dnQualifier", &twcASNTypeX509X520DNQualifier);
constexpr twcASNOid_t twcASNOidid_at_pseudonym =
    oid<2, 5, 4, 65>("id-at-pseudonym", &twcASNTypeX509X520Pseudonym);
// 100 is below 128 and takes one byte, so the content is 2A 85 03 64 01.
constexpr twcASNOid_t twcASNOidOGRN = oid<1, 2, 643, 100, 1>("OGRN", &twcASNTypeX509OGRN);
constexpr twcASNOid_t twcASNOidSNILS = oid<1, 2, 643, 100, 3>("SNILS", &twcASNTypeX509SNILS);
// Lies under another branch than OGRN, SNILS and OGRNIP. Its 131 needs two bytes, 81 03, and the
// content is 2A 85 03 03 81 03 01 01.
constexpr twcASNOid_t twcASNOidINN = oid<1, 2, 643, 3, 131, 1, 1>("INN", &twcASNTypeX509INN);
constexpr twcASNOid_t twcASNOidOGRNIP = oid<1, 2, 643, 100, 5>("OGRNIP", &twcASNTypeX509OGRNIP);
// Ends in 1, while the authority key identifier of RFC 5280 ends in 35 and is the constant with a
// 2 at the end of its name. Both lead to the same type, so code that looks for the extension by
// constant has to choose the right one.
constexpr twcASNOid_t twcASNOidid_ce_authorityKeyIdentifier =
    oid<2, 5, 29, 1>("id-ce-authorityKeyIdentifier", &twcASNTypeX509AuthorityKeyIdentifier);
constexpr twcASNOid_t twcASNOidid_ce_subjectKeyIdentifier =
    oid<2, 5, 29, 14>("id-ce-subjectKeyIdentifier", &twcASNTypeX509SubjectKeyIdentifier);
constexpr twcASNOid_t twcASNOidid_ce_keyUsage =
    oid<2, 5, 29, 15>("id-ce-keyUsage", &twcASNTypeX509KeyUsage);
constexpr twcASNOid_t twcASNOidid_ce_privateKeyUsagePeriod =
    oid<2, 5, 29, 16>("id-ce-privateKeyUsagePeriod", &twcASNTypeX509PrivateKeyUsagePeriod);
constexpr twcASNOid_t twcASNOidid_ce_subjectAltName =
    oid<2, 5, 29, 17>("id-ce-subjectAltName", &twcASNTypeX509SubjectAltName);
constexpr twcASNOid_t twcASNOidid_ce_basicConstraints =
    oid<2, 5, 29, 19>("id-ce-basicConstraints", &twcASNTypeX509BasicConstraints);
// This and the next three identifiers lead to the extension types in crl.h. CRLNumber and the
// issuing distribution point belong to the list, the reason and the invalidity date to a single
// entry of it.
constexpr twcASNOid_t twcASNOidid_ce_CRLNumber =
    oid<2, 5, 29, 20>("id-ce-CRLNumber", &twcASNTypeX509CRLNumber);
constexpr twcASNOid_t twcASNOidid_ce_CRLReasons =
    oid<2, 5, 29, 21>("id-ce-CRLReasons", &twcASNTypeX509CRLReason);
constexpr twcASNOid_t twcASNOidid_ce_invalidityDate =
    oid<2, 5, 29, 24>("id-ce-invalidityDate", &twcASNTypeX509InvalidityDate);
constexpr twcASNOid_t twcASNOidid_ce_issuingDistributionPoint =
    oid<2, 5, 29, 28>("id-ce-issuingDistributionPoint", &twcASNTypeX509IssuingDistributionPoint);
constexpr twcASNOid_t twcASNOidid_ce_CRLDistributionPoints =
    oid<2, 5, 29, 31>("id-ce-CRLDistributionPoints", &twcASNTypeX509CRLDistributionPoints);
constexpr twcASNOid_t twcASNOidid_ce_certificatePolicies =
    oid<2, 5, 29, 32>("id-ce-certificatePolicies", &twcASNTypeX509CertificatePolicies);
// The usual form of the extension in certificates of RFC 5280, with the content 55 1D 23.
constexpr twcASNOid_t twcASNOidid_ce_authorityKeyIdentifier2 =
    oid<2, 5, 29, 35>("id-ce-authorityKeyIdentifier2", &twcASNTypeX509AuthorityKeyIdentifier);
constexpr twcASNOid_t twcASNOidid_ce_extKeyUsage =
    oid<2, 5, 29, 37>("id-ce-extKeyUsage", &twcASNTypeX509ExtKeyUsageSyntax);
// Lies outside 2.5.29, where the other certificate extensions of the table are. It starts with
// 1.3, so the first byte is 1 * 40 + 3 = 43, or 2B.
constexpr twcASNOid_t twcASNOidid_pe_authorityInfoAccess = oid<1, 3, 6, 1, 5, 5, 7, 1, 1>(
    "id-pe-authorityInfoAccess", &twcASNTypeX509AuthorityInfoAccessSyntax);
// From here on come the older algorithms under 1.2.643.2.2. A signature identifier like this one
// names the digest and the key algorithm together.
constexpr twcASNOid_t twcASNOidid_GostR3411_94_with_GostR3410_2001 =
    oid<1, 2, 643, 2, 2, 3>("id-GostR3411-94-with-GostR3410-2001");
constexpr twcASNOid_t twcASNOidid_GostR3411_94_with_GostR3410_94 =
    oid<1, 2, 643, 2, 2, 4>("id-GostR3411-94-with-GostR3410-94");
constexpr twcASNOid_t twcASNOidid_GostR3411_94 = oid<1, 2, 643, 2, 2, 9>("id-GostR3411-94");
constexpr twcASNOid_t twcASNOidid_HMACGostR3411_94 =
    oid<1, 2, 643, 2, 2, 10>("id-HMACGostR3411-94");
// Has a parameter type of its own, distinct from the one that both 2012 algorithms use.
constexpr twcASNOid_t twcASNOidid_GostR3410_2001 = oid<1, 2, 643, 2, 2, 19>(
    "id-GostR3410-2001", &twcASNTypeX509GostR3410_2001_PublicKeyParameters);
constexpr twcASNOid_t twcASNOidid_GostR3410_94 =
    oid<1, 2, 643, 2, 2, 20>("id-GostR3410-94", &twcASNTypeX509GostR3410_94_PublicKeyParameters);
// The number after 1.2.643.2.2 tells what a parameter set is for: 30 for the digest, 31 for the
// cipher, 32 for the 94 signature, 35 for the 2001 signature and 36 for the sets named Xch. Within
// 30, 31, 32 and 35 the number 0 is the test set.
constexpr twcASNOid_t twcASNOidid_GostR3411_94_TestParamSet =
    oid<1, 2, 643, 2, 2, 30, 0>("id-GostR3411-94-TestParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3411_94_CryptoProParamSet =
    oid<1, 2, 643, 2, 2, 30, 1>("id-GostR3411-94-CryptoProParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3411_94_CryptoPro_B_ParamSet =
    oid<1, 2, 643, 2, 2, 30, 2>("id-GostR3411-94-CryptoPro-B-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3411_94_CryptoPro_C_ParamSet =
    oid<1, 2, 643, 2, 2, 30, 3>("id-GostR3411-94-CryptoPro-C-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3411_94_CryptoPro_D_ParamSet =
    oid<1, 2, 643, 2, 2, 30, 4>("id-GostR3411-94-CryptoPro-D-ParamSet");
constexpr twcASNOid_t twcASNOidid_Gost28147_89_TestParamSet =
    oid<1, 2, 643, 2, 2, 31, 0>("id-Gost28147-89-TestParamSet");
constexpr twcASNOid_t twcASNOidid_Gost28147_89_CryptoPro_A_ParamSet =
    oid<1, 2, 643, 2, 2, 31, 1>("id-Gost28147-89-CryptoPro-A-ParamSet");
constexpr twcASNOid_t twcASNOidid_Gost28147_89_CryptoPro_B_ParamSet =
    oid<1, 2, 643, 2, 2, 31, 2>("id-Gost28147-89-CryptoPro-B-ParamSet");
constexpr twcASNOid_t twcASNOidid_Gost28147_89_CryptoPro_C_ParamSet =
    oid<1, 2, 643, 2, 2, 31, 3>("id-Gost28147-89-CryptoPro-C-ParamSet");
constexpr twcASNOid_t twcASNOidid_Gost28147_89_CryptoPro_D_ParamSet =
    oid<1, 2, 643, 2, 2, 31, 4>("id-Gost28147-89-CryptoPro-D-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3410_94_TestParamSet =
    oid<1, 2, 643, 2, 2, 32, 0>("id-GostR3410-94-TestParamSet");
// Set A has the number 2 here and B to D follow with 3 to 5, whereas A of the cipher and of the
// 2001 signature has 1. The letter must not be turned into a number by a common rule.
constexpr twcASNOid_t twcASNOidid_GostR3410_94_CryptoPro_A_ParamSet =
    oid<1, 2, 643, 2, 2, 32, 2>("id-GostR3410-94-CryptoPro-A-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3410_94_CryptoPro_B_ParamSet =
    oid<1, 2, 643, 2, 2, 32, 3>("id-GostR3410-94-CryptoPro-B-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3410_94_CryptoPro_C_ParamSet =
    oid<1, 2, 643, 2, 2, 32, 4>("id-GostR3410-94-CryptoPro-C-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3410_94_CryptoPro_D_ParamSet =
    oid<1, 2, 643, 2, 2, 32, 5>("id-GostR3410-94-CryptoPro-D-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_TestParamSet =
    oid<1, 2, 643, 2, 2, 35, 0>("id-GostR3410-2001-CryptoPro-TestParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_A_ParamSet =
    oid<1, 2, 643, 2, 2, 35, 1>("id-GostR3410-2001-CryptoPro-A-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_B_ParamSet =
    oid<1, 2, 643, 2, 2, 35, 2>("id-GostR3410-2001-CryptoPro-B-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_C_ParamSet =
    oid<1, 2, 643, 2, 2, 35, 3>("id-GostR3410-2001-CryptoPro-C-ParamSet");
// In this branch 0 is an ordinary set, not the test set.
constexpr twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_XchA_ParamSet =
    oid<1, 2, 643, 2, 2, 36, 0>("id-GostR3410-2001-CryptoPro-XchA-ParamSet");
constexpr twcASNOid_t twcASNOidid_GostR3410_2001_CryptoPro_XchB_ParamSet =
    oid<1, 2, 643, 2, 2, 36, 1>("id-GostR3410-2001-CryptoPro-XchB-ParamSet");
// 113549 splits into the groups 6, 119 and 13 and becomes 86 F7 0D; 840 becomes 86 48. The content
// is 2A 86 48 86 F7 0D 01 01 02, nine bytes.
constexpr twcASNOid_t twcASNOidmd2WithRSAEncryption =
    oid<1, 2, 840, 113549, 1, 1, 2>("md2WithRSAEncryption");
constexpr twcASNOid_t twcASNOidmd5WithRSAEncryption =
    oid<1, 2, 840, 113549, 1, 1, 4>("md5WithRSAEncryption");
constexpr twcASNOid_t twcASNOidsha1WithRSAEncryption =
    oid<1, 2, 840, 113549, 1, 1, 5>("sha1WithRSAEncryption");
constexpr twcASNOid_t twcASNOidsha256WithRSAEncryption =
    oid<1, 2, 840, 113549, 1, 1, 11>("sha256WithRSAEncryption");
constexpr twcASNOid_t twcASNOidsha384WithRSAEncryption =
    oid<1, 2, 840, 113549, 1, 1, 12>("sha384WithRSAEncryption");
constexpr twcASNOid_t twcASNOidsha512WithRSAEncryption =
    oid<1, 2, 840, 113549, 1, 1, 13>("sha512WithRSAEncryption");
// Can serve as the prf of PBKDF2, and is the function that RFC 8018 assumes when prf is missing.
constexpr twcASNOid_t twcASNOidid_hmacWithSHA1 = oid<1, 2, 840, 113549, 1, 2, 7>("id-hmacWithSHA1");
// This and the next two lead to the parameter types in pkcs5.h.
constexpr twcASNOid_t twcASNOidid_PBKDF2 =
    oid<1, 2, 840, 113549, 1, 5, 12>("id-PBKDF2", &twcASNTypePKCS5PBKDF2_params);
constexpr twcASNOid_t twcASNOidid_PBES2 =
    oid<1, 2, 840, 113549, 1, 5, 13>("id-PBES2", &twcASNTypePKCS5PBES2_params);
constexpr twcASNOid_t twcASNOidid_PBMAC1 =
    oid<1, 2, 840, 113549, 1, 5, 14>("id-PBMAC1", &twcASNTypePKCS5PBMAC1_params);
// Marks content that is plain bytes, so there is no type to decode it by.
constexpr twcASNOid_t twcASNOidid_data = oid<1, 2, 840, 113549, 1, 7, 1>("id-data");
// Leads from the contentType of a ContentInfo to the description of its content, which is how a
// bundle of certificates is reached.
constexpr twcASNOid_t twcASNOidid_signedData =
    oid<1, 2, 840, 113549, 1, 7, 2>("id-signedData", &twcASNTypePKCS7SignedData);
// Known by name but without a type, in keeping with the note in pkcs7.h on enveloped data.
constexpr twcASNOid_t twcASNOidid_envelopedData =
    oid<1, 2, 840, 113549, 1, 7, 3>("id-envelopedData");
constexpr twcASNOid_t twcASNOidpkcs9_emailAddress =
    oid<1, 2, 840, 113549, 1, 9, 1>("pkcs9-emailAddress", &twcASNTypeX509EmailAddress);
constexpr twcASNOid_t twcASNOidpkcs9_unstructuredName =
    oid<1, 2, 840, 113549, 1, 9, 2>("pkcs9-unstructuredName", &twcASNTypePKCS9PKCS9String);
constexpr twcASNOid_t twcASNOidpkcs9_contentType =
    oid<1, 2, 840, 113549, 1, 9, 3>("pkcs9-contentType");
constexpr twcASNOid_t twcASNOidpkcs9_extendedCertificateAttributes =
    oid<1, 2, 840, 113549, 1, 9, 9>("pkcs9-extendedCertificateAttributes");
constexpr twcASNOid_t twcASNOidpkcs9_challengePassword =
    oid<1, 2, 840, 113549, 1, 9, 7>("pkcs9-challengePassword");
// The attribute of a certification request that holds the wanted extensions. certReqExtensions
// below has the same type under another identifier, so code that reads requests may meet either.
constexpr twcASNOid_t twcASNOidpkcs9_extensionRequest =
    oid<1, 2, 840, 113549, 1, 9, 14>("pkcs9-extensionRequest", &twcASNTypeX509Extensions);
// The longest content in the table, eleven bytes, since 16 and two more numbers follow the
// nine-number family prefix only in part: 2A 86 48 86 F7 0D 01 09 10 01 06.
constexpr twcASNOid_t twcASNOidid_ct_contentInfo =
    oid<1, 2, 840, 113549, 1, 9, 16, 1, 6>("id-ct-contentInfo", &twcASNTypePKCS7ContentInfo);
// 311 becomes 82 37, and the content is 2B 06 01 04 01 82 37 02 01 0E, ten bytes.
constexpr twcASNOid_t twcASNOidcertReqExtensions =
    oid<1, 3, 6, 1, 4, 1, 311, 2, 1, 14>("certReqExtensions", &twcASNTypeX509Extensions);
constexpr twcASNOid_t twcASNOidpkcs15_ct_PKCS15Token =
    oid<1, 2, 840, 113549, 1, 15, 3, 1>("pkcs15-ct-PKCS15Token");
// Its type accepts any element, so the decoder gets no structure from here. The encoding of the
// content is also the beginning of the one for the next constant, eight bytes against nine.
constexpr twcASNOid_t twcASNOidid_twcsp_gost3410_2001_key =
    oid<1, 2, 643, 2, 1, 3, 1, 1>("id-twcsp-gost3410-2001-key", &twcASNTypeANY);
constexpr twcASNOid_t twcASNOidid_twcsp_gost3410_2001 =
    oid<1, 2, 643, 2, 1, 3, 1, 1, 1>("id-twcsp-gost3410-2001");
constexpr twcASNOid_t twcASNOidid_twcsp_gost3410_2012_key =
    oid<1, 2, 643, 2, 1, 3, 1, 2>("id-twcsp-gost3410-2012-key", &twcASNTypeANY);
constexpr twcASNOid_t twcASNOidid_twcsp_gost3410_2012 =
    oid<1, 2, 643, 2, 1, 3, 1, 2, 1>("id-twcsp-gost3410-2012");

namespace {

// The order has no effect on the result, because no two entries have the same numbers. The entries
// are addresses, so what the lookup returns is one of the named constants above and not a copy.
constexpr const twcASNOid_t* known[] = {
    &twcASNOidid_tc26_gost3410_12_256,
    &twcASNOidid_tc26_gost3410_12_512,
    &twcASNOidid_tc26_gost3411_12_256,
    &twcASNOidid_tc26_gost3411_12_512,
    &twcASNOidid_tc26_signwithdigest_gost3410_12_94,
    &twcASNOidid_tc26_signwithdigest_gost3410_12_256,
    &twcASNOidid_tc26_signwithdigest_gost3410_12_512,
    &twcASNOidid_tc26_gost_3410_12_256_paramSetA,
    &twcASNOidid_tc26_gost_3410_12_256_paramSetB,
    &twcASNOidid_tc26_gost_3410_12_256_paramSetC,
    &twcASNOidid_tc26_gost_3410_12_256_paramSetD,
    &twcASNOidid_tc26_gost_3410_12_512_paramSetTest,
    &twcASNOidid_tc26_gost_3410_12_512_paramSetA,
    &twcASNOidid_tc26_gost_3410_12_512_paramSetB,
    &twcASNOidid_tc26_gost_28147_param_Z,
    &twcASNOidid_at_commonName,
    &twcASNOidid_at_surname,
    &twcASNOidid_at_serialNumber,
    &twcASNOidid_at_countryName,
    &twcASNOidid_at_localityName,
    &twcASNOidid_at_stateOrProvinceName,
    &twcASNOidid_at_streetAddress,
    &twcASNOidid_at_organizationName,
    &twcASNOidid_at_organizationalUnitName,
    &twcASNOidid_at_title,
    &twcASNOidid_at_description,
    &twcASNOidid_at_name,
    &twcASNOidid_at_givenName,
    &twcASNOidid_at_initials,
    &twcASNOidid_at_generationQualifier,
    &twcASNOidid_at_dnQualifier,
    &twcASNOidid_at_pseudonym,
    &twcASNOidOGRN,
    &twcASNOidSNILS,
    &twcASNOidINN,
    &twcASNOidOGRNIP,
    &twcASNOidid_ce_authorityKeyIdentifier,
    &twcASNOidid_ce_subjectKeyIdentifier,
    &twcASNOidid_ce_keyUsage,
    &twcASNOidid_ce_privateKeyUsagePeriod,
    &twcASNOidid_ce_subjectAltName,
    &twcASNOidid_ce_basicConstraints,
    &twcASNOidid_ce_CRLNumber,
    &twcASNOidid_ce_CRLReasons,
    &twcASNOidid_ce_invalidityDate,
    &twcASNOidid_ce_issuingDistributionPoint,
    &twcASNOidid_ce_CRLDistributionPoints,
    &twcASNOidid_ce_certificatePolicies,
    &twcASNOidid_ce_authorityKeyIdentifier2,
    &twcASNOidid_ce_extKeyUsage,
    &twcASNOidid_pe_authorityInfoAccess,
    &twcASNOidid_GostR3411_94_with_GostR3410_2001,
    &twcASNOidid_GostR3411_94_with_GostR3410_94,
    &twcASNOidid_GostR3411_94,
    &twcASNOidid_HMACGostR3411_94,
    &twcASNOidid_GostR3410_2001,
    &twcASNOidid_GostR3410_94,
    &twcASNOidid_GostR3411_94_TestParamSet,
    &twcASNOidid_GostR3411_94_CryptoProParamSet,
    &twcASNOidid_GostR3411_94_CryptoPro_B_ParamSet,
    &twcASNOidid_GostR3411_94_CryptoPro_C_ParamSet,
    &twcASNOidid_GostR3411_94_CryptoPro_D_ParamSet,
    &twcASNOidid_Gost28147_89_TestParamSet,
    &twcASNOidid_Gost28147_89_CryptoPro_A_ParamSet,
    &twcASNOidid_Gost28147_89_CryptoPro_B_ParamSet,
    &twcASNOidid_Gost28147_89_CryptoPro_C_ParamSet,
    &twcASNOidid_Gost28147_89_CryptoPro_D_ParamSet,
    &twcASNOidid_GostR3410_94_TestParamSet,
    &twcASNOidid_GostR3410_94_CryptoPro_A_ParamSet,
    &twcASNOidid_GostR3410_94_CryptoPro_B_ParamSet,
    &twcASNOidid_GostR3410_94_CryptoPro_C_ParamSet,
    &twcASNOidid_GostR3410_94_CryptoPro_D_ParamSet,
    &twcASNOidid_GostR3410_2001_CryptoPro_TestParamSet,
    &twcASNOidid_GostR3410_2001_CryptoPro_A_ParamSet,
    &twcASNOidid_GostR3410_2001_CryptoPro_B_ParamSet,
    &twcASNOidid_GostR3410_2001_CryptoPro_C_ParamSet,
    &twcASNOidid_GostR3410_2001_CryptoPro_XchA_ParamSet,
    &twcASNOidid_GostR3410_2001_CryptoPro_XchB_ParamSet,
    &twcASNOidmd2WithRSAEncryption,
    &twcASNOidmd5WithRSAEncryption,
    &twcASNOidsha1WithRSAEncryption,
    &twcASNOidsha256WithRSAEncryption,
    &twcASNOidsha384WithRSAEncryption,
    &twcASNOidsha512WithRSAEncryption,
    &twcASNOidid_hmacWithSHA1,
    &twcASNOidid_PBKDF2,
    &twcASNOidid_PBES2,
    &twcASNOidid_PBMAC1,
    &twcASNOidid_data,
    &twcASNOidid_signedData,
    &twcASNOidid_envelopedData,
    &twcASNOidpkcs9_emailAddress,
    &twcASNOidpkcs9_unstructuredName,
    &twcASNOidpkcs9_contentType,
    &twcASNOidpkcs9_extendedCertificateAttributes,
    &twcASNOidpkcs9_challengePassword,
    &twcASNOidpkcs9_extensionRequest,
    &twcASNOidid_ct_contentInfo,
    &twcASNOidcertReqExtensions,
    &twcASNOidpkcs15_ct_PKCS15Token,
    &twcASNOidid_twcsp_gost3410_2001_key,
    &twcASNOidid_twcsp_gost3410_2001,
    &twcASNOidid_twcsp_gost3410_2012_key,
    &twcASNOidid_twcsp_gost3410_2012,
};

}  // namespace

// Takes the content of an identifier without its tag and length, as in 55 04 03 for a common name.
// The argument must not be null, since it is read at once. The result points to a constant that
// lives as long as the program and must not be freed.
const twcASNOid_t* twcpASNOidTableLookup(const binstr_t* content) {
    // A plain search from the start; an unknown identifier costs a pass over the whole table.
    for (const twcASNOid_t* oid : known) {
        // This is the complete encoding, so the comparison below has to step over its first two
        // bytes.
        const binstr_t& der = *oid->der;
        // The lengths are compared first, which keeps memcmp within both buffers and stops a
        // prefix from matching a longer identifier. For a common name 5 - 2 = 3 equals the three
        // bytes given. Empty content fails here, as an entry has more than two bytes. The fixed 2
        // holds as long as the length takes one byte.
        if (der.length - 2 == content->length &&
            !std::memcmp(der.data + 2, content->data, content->length))
            return oid;
    }
    // An unknown identifier is an ordinary outcome, as messages may carry any, so callers must
    // check for null.
    return nullptr;
}
