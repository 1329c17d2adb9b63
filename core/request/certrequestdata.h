// What a certificate request is made from, and which texts its fields accept. All texts are UTF-8.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/api.h"

/// The kinds of field, each with characters of its own.
enum class RequestFieldType : std::int32_t {
    COMMON_NAME,
    SURNAME,
    GIVEN_NAME,
    COUNTRY,
    STATE_OR_PROVINCE,
    LOCALITY,
    STREET_ADDRESS,
    ORGANIZATION,
    ORGANIZATION_UNIT,
    TITLE,
    EMAIL,
    INN,
    SNILS,
    OGRN,
    OGRNIP,
    NON_REQUEST = 16,  // no part of the subject, such as a file name
};

class KVR_API CertRequestData {
public:
    CertRequestData() = default;
    CertRequestData(const CertRequestData&) = default;
    CertRequestData& operator=(const CertRequestData&) = default;
    virtual ~CertRequestData();  // wipes the password and the PIN

    std::string requestFileName;

    // The subject
    std::string commonName;
    std::string surname;
    std::string givenName;
    std::string position;
    std::string email;
    std::string streetAddress;
    std::string localityName;
    std::string stateName;
    std::string countryName;
    std::string organizationName;
    std::string organizationUnitName;
    std::string snils;
    std::string ogrn;
    std::string inn;
    std::string ogrnip;

    // The extensions; empty ones are replaced by usual ones
    std::uint16_t keyUsage = 0;                 // bits of crypto::keyUsageStrValues
    std::vector<std::string> extendedKeyUsage;  // names as "clientAuth", or object identifiers
    std::uint8_t dsAgentClass = 0;              // of the signature tool: 1 (KC1) to 3 (KC3)

    std::string keyPassword;  // of the new key container
    std::string printableFormName;
    std::int32_t rasVersion = 3;  // generation of the gateway, 3 or 4
    std::int32_t provider = 1;
    bool pemForm = false;  // the request file is PEM, not DER
    bool printableForm = false;

    // Where the new key goes
    std::int32_t ksType = 4;  // a StorageType; this one has to be replaced
    std::string ksPath;
    std::string kcName;
    std::string rutokenPin;  // of any kind of token

    std::int32_t subjectType = 1;   // see isSupportedType
    std::int32_t keyAlgorithm = 1;  // GOST R 34.10-2012 with 256 bits; 2: with 512

    /// What keyUsage is replaced with: all that a key of a VPN user is for.
    static constexpr std::uint16_t usualKeyUsage = 0xF8;
    /// Bytes that the name of a key container may have.
    static constexpr std::size_t max_key_length = 230;

    /// Whether the field takes this text; every field takes an empty one. Throws utf8::exception
    /// for a text that is no UTF-8.
    static bool isValidField(const std::string& text, RequestFieldType type);
    /// The same for the characters alone.
    static bool isValidSymbolsInField(const std::string& text, RequestFieldType type);
    static bool isValidUtf8RequestField(const std::string& text);
    static bool isValidNonRequestField(const std::string& text);
    /// Two capital letters.
    static bool CheckCountryCode(const std::string& text);
    static bool IsValidEMailField(const std::string& text);
    static bool spcEmailIsValid(const char* address);

    /// 1: arbitrary, 2: individual, 3: individual with a power of attorney from a legal entity,
    /// 4: individual entrepreneur, 5: legal entity.
    static bool isSupportedType(int subjectType);

    // Classes of characters
    static bool isNumericCodePoint(char32_t c);
    static bool isLatinSymbol(char32_t c);
    static bool isAlphabetCodePoint(char32_t c);
    static bool isTitleCodePoint(char32_t c);
    static bool isOrgUnitCodePoint(char32_t c);
    static bool isLocalityCodePoint(char32_t c);
    static bool isStreetCodePoint(char32_t c);
};
