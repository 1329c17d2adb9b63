// Public keys of private ones, and what a certificate request says.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "common/api.h"
#include "k4proto/keys/scontainer.h"

namespace crypto {

inline constexpr std::size_t gost_public_key_len = 64;

/// The public key of GOST R 34.10-2012 with 256 bits on the curve CryptoPro-A.
KVR_API bool generateKeyPair(const K4MaskedSecContainer<32>& privateKey,
                             K4FixedSecContainer<64>& publicKey);

/// Names of the key usage bits, as OpenSSL has both.
inline const std::map<int, std::string> keyUsageStrValues{
    {0x01, "encipherOnly"},   {0x02, "cRLSign"},          {0x04, "keyCertSign"},
    {0x08, "keyAgreement"},   {0x10, "dataEncipherment"}, {0x20, "keyEncipherment"},
    {0x40, "nonRepudiation"}, {0x80, "digitalSignature"}, {0x8000, "decipherOnly"},
};
/// Names of the purposes 1.3.6.1.5.5.7.3.n.
inline const std::map<int, std::string> supportedExtendedKeyPurposeOIDs{
    {1, "serverAuth"},      {2, "clientAuth"},   {3, "codeSigning"},
    {4, "emailProtection"}, {8, "timeStamping"}, {9, "OCSPSigning"},
};

/// A certificate request to be made, see request.h.
struct KVR_API pcks10Info {
    K4SecContainer password;                             // of the new key's container
    std::shared_ptr<K4MaskedSecContainer<40>> nextSeed;  // for the random generator
    K4FixedSecContainer<64> publicKey;                   // filled by getPcks10Info
    std::uint32_t version = 1;                           // 1: for the K4 gateways, 0: for K3

    std::string commonName, surname, givenName, title, emailUser, streetAddress, localityName,
        stateOrProvinceName, countryName, organizationName, organizationUnitName, SNILS, OGRN, INN,
        OGRNIP;

    std::uint16_t keyUsage = 0xFFFF;            // bits of keyUsageStrValues
    std::vector<std::string> extendedKeyUsage;  // object identifiers
    std::uint8_t signToolClass = 1;             // the request names this class and all below it
    std::uint8_t usagePeriodYears = 1;          // how long the private key may serve
    std::uint8_t usagePeriodMonths = 3;
    std::uint8_t usagePeriodDays = 0;

    /// The seed has 40 bytes.
    void setNextSeed(const K4SecContainer& seed);
    /// The names of the usages, and the policies of the classes, with "," between them.
    std::string getKeyUsageStr() const;
    std::string getCertificatePoliciesStr() const;
};

/// Reads the public key of a request into `info` and leaves the rest of it alone.
KVR_API bool getPcks10Info(const std::vector<unsigned char>& der, pcks10Info& info);

/// What the printed form of a request shows.
struct pkcs10PrintableFormInfo {
    std::vector<unsigned char> publicKey;
    std::vector<unsigned char> keyAlgorithm;     // a text, as the other algorithms
    std::vector<unsigned char> requestInfoHash;  // GOST R 34.11-2012 of what is signed
    std::vector<unsigned char> signature;        // backwards
    std::vector<unsigned char> signatureAlgorithm;
    std::vector<unsigned char> hashAlgorithm;  // of requestInfoHash
};

/// `out` is filled as a whole or not at all.
KVR_API bool getPkcs10PrintableFormInfo(const std::vector<unsigned char>& der,
                                        pkcs10PrintableFormInfo& out);

/// The password of the seed of anonymous TLS connections: the 32 raw bytes of the text's hash.
KVR_API std::string getAnonimTlsSeedPass(const std::string& text);

}  // namespace crypto
