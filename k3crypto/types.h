// What the tunnel engine for the older gateways and its crypto provider tell each other. All byte
// strings are raw bytes; texts are UTF-8.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace K3Proto {

/// The user's kind of key, which decides the hash of the handshake.
enum class ProtoVersion : std::uint32_t {
    OwnGost2001 = 0,  // GOST R 34.10-2001 under the system's own identifier, GOST R 34.11-94
    Gost2012 = 1,     // GOST R 34.10-2012, GOST R 34.11-2012 with 256 bits
    Gost2001 = 2,     // GOST R 34.10-2001 under the standard identifier, GOST R 34.11-94
};

/// Names the client to its credential store.
using ClientId = std::string;

struct Credentials {
    std::string keyContainer;  // 120 bytes: a StoredPrivateKey
    std::string password;
};

/// The user's side of a credential store: what it hands out may be taken back.
template <class Id, class Item>
class Erasable {
public:
    virtual ~Erasable() = default;
    /// False with both parts filled is a failure, with an empty part the user's refusal.
    virtual bool getCredentials(const Id& id, Item& out) = 0;
    virtual void afterCredentials() = 0;
    /// Replaces the key container that was asked for last.
    virtual bool storeKeyContainer(const void* data, std::size_t length) = 0;
    /// Whether the user trusts the gateway's certificate.
    virtual bool acceptServerCert(const std::string& cert, const std::string& digest,
                                  const std::vector<std::string>& chain, bool verified) = 0;
};
using ICredProvider = Erasable<ClientId, Credentials>;

struct CrlInfo {
    std::int32_t lastUpdate = 0;  // seconds since 1970
    std::int32_t nextUpdate = 0;
    std::string issuer;
};

enum class VerifyCertResult : std::uint32_t {
    Verified = 1,
    NoTrust = 2,  // no certificate in the chain, or no root vouches for the user's
    Expired = 3,  // or not valid yet
    Revoked = 4,
    InvalidKeyUsage = 5,
    InvalidChain = 6,
    InvalidCert = 7,
    Undecided = 8,
};

namespace KeyContainer {

/// A key container of the older form to convert.
struct Info {
    std::string container;
    std::string password;  // of the old container and of the new record
    std::string seed;      // 40 bytes for the new record
};

/// Exactly one operation is called for each conversion, before it returns.
class Observer {
public:
    enum class Error {
        WrongContainer = 0,    // too short, or of another kind
        DerivationFailed = 2,  // of the key from the password
        WrongPassword = 3,     // or a damaged container
        RecordFailed = 4,
    };
    virtual ~Observer() = default;
    virtual void onKeyContainerConvertSuccess(const std::string& storedKey) = 0;
    virtual void onKeyContainerConvertError(Error error) = 0;
};

}  // namespace KeyContainer

namespace Random {

/// Samples for the random generator.
struct Entropy {
    int kind;                   // 0 or 1; keyboard timing is 1
    const unsigned char* data;  // not owned
    int bitCount;               // 1 to 1024
};

}  // namespace Random

namespace CertRequest {

struct Info {
    std::string commonName;
    std::string organization;
    std::string organizationalUnit;
    std::string stateOrProvince;
    std::string locality;
    std::string country;
    std::string email;
    std::string description;
    std::string password;    // of the new key container
    int algorithm = 0;       // 0: GOST R 34.10-2001; 1: 2012; 2: 2001 under the own identifier
    std::string privateKey;  // 32 bytes, or empty for a new one
    std::string seed;        // 40 bytes
};

/// What the printed form of a request shows.
struct PrintableFormInfo {
    using Bytes = std::vector<unsigned char>;
    Bytes publicKey;
    Bytes keyAlgorithm;
    Bytes digest;  // of the request's signed part
    Bytes signature;
    Bytes signatureAlgorithm;
    Bytes hashAlgorithm;
};

/// Exactly one operation is called for each request, before generate() returns.
class Observer {
public:
    enum class Error {
        NotReady = 0,  // the random generator or the signature context
        BadInput = 1,  // size of the seed or of the private key
        PublicKeyFailed = 2,
        KeyContainerFailed = 3,
        RequestFailed = 4,
    };
    virtual ~Observer() = default;
    virtual void onCertReqGenError(Error error) = 0;
    virtual void onCertReqGenSuccess(const std::string& request, const std::string& keyContainer,
                                     const PrintableFormInfo& form) = 0;
};

}  // namespace CertRequest
}  // namespace K3Proto

namespace EAP {

/// One record of a handshake message.
struct Record {
    std::uint32_t type = 0;
    std::vector<char> data;
};

}  // namespace EAP
