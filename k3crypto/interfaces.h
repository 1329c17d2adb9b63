// All of its cryptography comes to the tunnel engine for the older gateways through these classes.
//
// The caller owns what the factory creates, and an object belongs to one thread at a time. Creating
// needs no start of the library; most operations do.
#pragma once

#include "common/api.h"
#include "k3crypto/types.h"

namespace K3Proto {

/// The client's side of the handshake of one connection.
///
/// The engine carries it in three requests of the gateway and their replies, each a packed
/// EAP::Message. It hands every one of them to calcHash(), in the order on the wire, but for the
/// last reply: a request before it is looked at (the third only after checkValidationValue()), a
/// reply once it is packed.
///
///     init
///     1st request                       reply: generateClientRandom, getClientVersion
///     2nd: setServerRandom, setServerCertChain, verifyServerCertChain, the user's consent
///                                       reply: createDH, getClientCert
///     3rd: checkValidationValue, decodeECB
///                                       reply: createValidationValue
///     CryptoFactory::createSession
///
/// When the gateway sends something wrong or leaves it out, the answer is false, and the log says
/// why. Calling anything before init() has given Ready ends the process.
class KVR_API Auth {
public:
    enum InitResult {
        Failed = 0,  // the store failed, or the password or the certificate is not the key's
        Ready = 1,
        NoCredentials = 2,   // the user refused
        BadAuthorities = 3,  // the CRL or the bundle of authorities cannot be read
        SeedNotStored = 4,   // the store did not take the key container back
    };

    virtual ~Auth() = default;
    /// Starts a new handshake. The certificate is DER, the trusted authorities are a PKCS#7 bundle,
    /// the CRL is one in DER or empty. When the process's random generator was not ready yet, it is
    /// seeded, and the store gets the key container back with a new seed.
    virtual InitResult init(ClientId clientId, ICredProvider& credentials,
                            const std::string& userCert, const std::string& caBundle,
                            const std::string& crlBundle, ProtoVersion version) = 0;
    virtual bool calcHash(const char* data, std::size_t length) = 0;
    /// 32 bytes.
    virtual bool generateClientRandom(std::string& clientRandom) = 0;
    virtual bool setServerRandom(const std::string& serverRandom) = 0;
    /// A PKCS#7 bundle with the gateway's certificate and its issuers.
    virtual bool setServerCertChain(const std::string& serverChain) = 0;
    /// Whether the chain leads to a trusted authority. The user may go on all the same.
    virtual bool verifyServerCertChain() = 0;
    /// 4 bytes.
    virtual bool getClientVersion(std::string& version) = 0;
    /// A new public key for the gateway (100 bytes), and the user's signature of it (64 bytes).
    virtual bool createDH(std::string& publicKeyBlob, std::string& signature) = 0;
    /// DER.
    virtual bool getClientCert(std::string& cert) = 0;
    /// True: the gateway has the key of its certificate and saw the same messages. There is one
    /// try for each handshake. Without success there is no session, whatever the gateway says
    /// later.
    virtual bool checkValidationValue(const std::string& commonKey, const std::string& transitKey,
                                      const std::string& serverValue) = 0;
    /// 12 bytes.
    virtual bool createValidationValue(std::string& clientValue) = 0;
    /// Decrypts one of the gateway's network lists in place. False, and the bytes stay, when they
    /// are not whole blocks of 8.
    virtual bool decodeECB(char* data, std::size_t length) = 0;
    /// Writes the gateway's error text (CP1251) to the log.
    virtual void handleServerError(const EAP::Record& record) = 0;
    /// What the user consents to: the gateway's own certificate with its digest (GOST R 34.11-2012,
    /// 64 bytes), and the others in the order of the bundle. Empty when the gateway sent none.
    virtual void getServerCerts(std::string& cert, std::string& digest,
                                std::vector<std::string>& others) = 0;
};

/// The frame cipher of one connection. Each direction is used by one thread at a time.
class KVR_API Session {
public:
    virtual ~Session() = default;
    /// Before anything else: frames without keys end the process. False when the handshake did not
    /// succeed, or its keys are of no use.
    virtual bool init() = 0;
    /// In place; the frame becomes 16 bytes longer. Always true.
    virtual bool encryptFrame(std::string& frame) = 0;
    /// In place. False: the frame is refused, and empty.
    virtual bool decryptFrame(std::string& frame) = 0;
};

/// Certificates, encodings and proxy answers. Stateless.
class KVR_API Utils {
public:
    virtual ~Utils() = default;
    virtual bool getCrlInfo(const std::string& crl, CrlInfo* info) = 0;
    virtual std::string getX509CertDescription(const char* cert, std::size_t length) = 0;
    virtual std::vector<std::string> getPkcs7ChainDescription(const char* bundle,
                                                              std::size_t length) = 0;
    virtual void splitServerChain(const char* bundle, std::size_t length, std::string& rootCert,
                                  std::string& rootHash, std::vector<std::string>& otherCerts) = 0;
    virtual std::string base64_encode(const unsigned char* data, std::size_t length) = 0;
    virtual std::string base64_decode(const std::string& text) = 0;
    virtual void getNTLM2SessionResponse(const std::string& password,
                                         const unsigned char* serverChallenge,
                                         std::size_t challengeLength, std::string& lmResponse,
                                         std::string& ntResponse) = 0;
    virtual void convertKeyConteiner(KeyContainer::Observer& observer,
                                     const KeyContainer::Info& info) = 0;
    virtual bool checkSignature(const std::vector<char>& data, const std::string& signatureHex) = 0;
    virtual bool getX509CertDescription(const unsigned char* cert, std::size_t length,
                                        std::string& commonName, std::string& country,
                                        std::string& locality, std::string& state,
                                        std::string& organization, std::string& unit,
                                        std::string& description, std::string& email,
                                        unsigned int* notAfter, unsigned int* notBefore,
                                        ProtoVersion* version) = 0;
    virtual bool decryptTessilKey(const std::string& dataHex, const std::string& keyHex,
                                  std::string& out) = 0;
    /// A gateway's PKCS#7 bundle. Each of the trusted roots stands in a bundle of its own, and the
    /// first that accepts the chain decides. The CRL may be empty.
    virtual VerifyCertResult verifyServerChain(const std::string& serverChain,
                                               const std::vector<std::string>& localRoots,
                                               const std::string& crl) = 0;
    /// Whether a bundle of authorities has a root to trust now. The CRL may be empty.
    virtual VerifyCertResult verifyPkcs7CaCert(const std::string& caBundle,
                                               const std::string& crl) = 0;
    /// A gateway's certificates one by one, and the bundle with the trusted root.
    virtual VerifyCertResult verifyBinaryChain(const std::string& caBundle,
                                               const std::vector<std::string>& certs) = 0;
    /// Each of the roots stands alone in a bundle; others count for nothing.
    virtual VerifyCertResult verifyUserCertOnRootCert(const std::string& userCert,
                                                      const std::vector<std::string>& roots) = 0;
    /// DES of the 8 bytes at `data` under the three parts of a 21-byte key: 24 bytes.
    virtual void calc_resp(unsigned char* key, unsigned char* data, unsigned char* out) = 0;
    // Empty when the bytes do not parse, or a certificate's key has not 64 bytes.
    virtual std::string getPublicKeyFromReq(const std::string& request) = 0;
    virtual std::string getPublicKeyFromCert(const std::string& cert) = 0;
};

/// The random generator of the process. Whenever a new seed comes back, 40 bytes, the caller stores
/// it in place of the old one; an empty text means that there is none.
class KVR_API RandomImpl {
public:
    virtual ~RandomImpl() = default;
    virtual bool isReady() const = 0;
    virtual bool setCustomSeed(const char* seed, std::string* nextSeed) const = 0;
    virtual bool generate(char* out, unsigned long length, std::string* newSeed) const = 0;
    virtual void revokeLastEntropy() const = 0;
    virtual void revokeAllEntropy() const = 0;
    virtual int getReadyPercent() const = 0;
    /// 0: taken; 1: the generator is broken; 2: refused.
    virtual int addEntropy(const std::vector<Random::Entropy>& items, std::string* seed) const = 0;
    virtual int getSeedSize() const = 0;
};

namespace CertRequest {

class KVR_API Generator {
public:
    virtual ~Generator() = default;
    virtual void generate(Observer& observer, const Info& info) = 0;
};

}  // namespace CertRequest

class KVR_API CryptoFactory {
public:
    virtual ~CryptoFactory() = default;
    virtual Auth* createAuth() = 0;
    /// `auth` comes from this factory and outlives the session.
    virtual Session* createSession(Auth& auth) = 0;
    virtual Utils* createUtils() = 0;
    virtual CertRequest::Generator* createCertRequestGenerator() = 0;
    virtual RandomImpl* createRandom() = 0;

    /// Lives as long as the process and works from its load on.
    static CryptoFactory* instance();
};

}  // namespace K3Proto
