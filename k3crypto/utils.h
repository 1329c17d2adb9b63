// Many small questions of the tunnel engine.
#pragma once

#include "k3crypto/interfaces.h"

// Answers each question from its arguments alone: the class has no fields, so calls leave nothing
// behind for one another. Failures come back as false, an empty result or a VerifyCertResult, many
// of them with a line in the log.
class Utils final : public K3Proto::Utils {
public:
    // What certificates say (utils_text.cpp)
    bool getCrlInfo(const std::string& crl, K3Proto::CrlInfo* info) override;
    // Gives "Subject: name/country/organization, issuer:  name/country/organization", or an empty
    // string for a certificate that is not valid.
    std::string getX509CertDescription(const char* cert, std::size_t length) override;
    std::vector<std::string> getPkcs7ChainDescription(const char* bundle,
                                                      std::size_t length) override;
    // Appends to `otherCerts`. `rootCert` and `rootHash` keep their old values if the bundle has
    // no root.
    void splitServerChain(const char* bundle, std::size_t length, std::string& rootCert,
                          std::string& rootHash, std::vector<std::string>& otherCerts) override;
    // `version` may be null, but the two times may not. False can also mean that just the kind of
    // key is unknown; the other outputs are filled then.
    bool getX509CertDescription(const unsigned char* cert, std::size_t length,
                                std::string& commonName, std::string& country,
                                std::string& locality, std::string& state,
                                std::string& organization, std::string& unit,
                                std::string& description, std::string& email,
                                unsigned int* notAfter, unsigned int* notBefore,
                                K3Proto::ProtoVersion* version) override;

    // What proxies are told (utils_text.cpp)
    std::string base64_encode(const unsigned char* data, std::size_t length) override;
    std::string base64_decode(const std::string& text) override;
    // Appends to both responses, so the caller can put a header in front.
    void getNTLM2SessionResponse(const std::string& password, const unsigned char* serverChallenge,
                                 std::size_t challengeLength, std::string& lmResponse,
                                 std::string& ntResponse) override;
    // Takes no lengths: `key` must have 21 bytes, `data` 8, and `out` room for 24.
    void calc_resp(unsigned char* key, unsigned char* data, unsigned char* out) override;

    // Keys (utils_keys.cpp)
    void convertKeyConteiner(K3Proto::KeyContainer::Observer& observer,
                             const K3Proto::KeyContainer::Info& info) override;
    bool checkSignature(const std::vector<char>& data, const std::string& signatureHex) override;
    // `keyHex` needs at least 64 characters that yield a whole key. `out` changes only on success.
    bool decryptTessilKey(const std::string& dataHex, const std::string& keyHex,
                          std::string& out) override;

    // Trust (utils_trust.cpp)
    K3Proto::VerifyCertResult verifyServerChain(const std::string& serverChain,
                                                const std::vector<std::string>& localRoots,
                                                const std::string& crl) override;
    // An empty `crl` means that revocation is not checked.
    K3Proto::VerifyCertResult verifyPkcs7CaCert(const std::string& caBundle,
                                                const std::string& crl) override;
    K3Proto::VerifyCertResult verifyBinaryChain(const std::string& caBundle,
                                                const std::vector<std::string>& certs) override;
    // Each entry of `roots` must hold exactly one certificate.
    K3Proto::VerifyCertResult verifyUserCertOnRootCert(
        const std::string& userCert, const std::vector<std::string>& roots) override;
    // Raw key bytes, or an empty string if the request cannot be parsed.
    std::string getPublicKeyFromReq(const std::string& request) override;
    std::string getPublicKeyFromCert(const std::string& cert) override;
};
