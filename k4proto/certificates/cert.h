// X.509 certificates.
#pragma once

#include <cstdint>
#include <list>
#include <string>
#include <vector>

#include "common/api.h"
#include "k4proto/keys/keypair.h"
#include "k4proto/keys/openssl.h"

namespace crypto {

/// A distinguished name, in UTF-8. Attributes that it lacks are empty.
struct KVR_API Description {
    std::string commonName, country, locality, stateOrProvince, organization, orgUnit, description,
        email, surname, givenName, title, streetAddress, SNILS, OGRN, INN, OGRNIP;

    /// One line for logs and reports.
    std::string toString() const;
};

/// Reads a name; of a repeated attribute, the first counts. The field `description` stays as it is.
KVR_API void describe(const X509_NAME* name, Description& description);

/// Loads once and then answers questions. Those that need a certificate want isValid() first.
class KVR_API x509Cert {
public:
    x509Cert() = default;
    /// Takes the certificate over.
    explicit x509Cert(X509* certificate);
    x509Cert(const x509Cert&) = delete;
    x509Cert& operator=(const x509Cert&) = delete;

    /// DER, or else PEM.
    bool load(const std::vector<char>& bytes);
    bool loadDer(const std::vector<char>& bytes);
    bool loadPem(const std::vector<char>& bytes);
    bool isValid() const { return cert_ != nullptr; }
    /// For OpenSSL's calls.
    X509* record() const { return cert_.get(); }

    /// Leaves the field `description` of both as it was.
    bool info(Description& subject, Description& issuer) const;
    /// The subject's name: that of the issuer of whatever this certificate signs.
    const X509_NAME* getRawIssuerName() const;

    /// A big-endian number.
    const std::vector<char>& getSerial() const;
    /// SHA-1.
    const std::vector<char>& getFingerPrint() const { return fingerprint_; }
    const std::string& getPem() const { return pem_; }
    const std::vector<char>& getDer() const { return der_; }

    /// Seconds since 1970, -1 for a time that OpenSSL does not understand.
    std::int64_t validNotBefore() const;
    std::int64_t validNotAfter() const;
    bool checkValidNotBefore() const;
    bool checkValidNotAfter() const;

    bool isSelfSigned() const;
    /// Whether the issuer signed this certificate.
    bool validateOn(const x509Cert& issuer) const;
    bool isCA() const;

    /// 0: signed as for the older gateways, 1: GOST R 34.10-2012 with 256 bits, 2: anything else.
    int getAlg() const;
    /// 0: signed with GOST R 34.10-2001, 1: with GOST R 34.10-2012, 2: anything else.
    int getKeyAlg() const;
    std::string getSignatureAlgOID() const;
    std::string getPublicKeyAlgOID() const;
    /// DER, empty when there are none.
    std::vector<unsigned char> getPublicKeyParameters() const;
    bool getPublicKey(K4FixedSecContainer<64>& key) const;

    /// All bits are set when the certificate says nothing.
    std::uint32_t getKeyUsage() const;
    std::uint32_t getExtendedKeyUsage() const;
    std::vector<std::string> getExtendedUsageOID() const;
    std::vector<unsigned char> getAuthorityKeyId() const;
    std::vector<unsigned char> getSubjectKeyId() const;
    std::list<std::string> getCRLDistributionPoints() const;

    /// Make certificates with RSA keys. `certificate` and `key` are made when they are null.
    static bool generateCaCert(X509** certificate, EVP_PKEY** key, const std::string& commonName,
                               int bits, int serial, int days);
    static bool generateCert(X509** certificate, EVP_PKEY** key, const std::string& commonName,
                             X509_NAME* issuer, int bits, int serial, int days);
    static bool add_ext(X509* certificate, int nid, const char* value);

private:
    /// `der` are the certificate's bytes as they came.
    bool take(osslwrap::Certificate certificate, std::vector<char> der);

    osslwrap::Certificate cert_;  // with all that follows, or null
    std::string pem_;
    std::vector<char> der_, serial_, fingerprint_;
};

}  // namespace crypto
