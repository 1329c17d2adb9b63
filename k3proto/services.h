// What the tunnel engine offers to the programs around it: certificates, key containers, requests
// and random bytes of the older gateways' kind, its log, and a profile for phones.
//
// Most of it is what k3crypto/interfaces.h describes under the same names. It needs the library
// started (k3proto/library.h).
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "common/api.h"
#include "k3crypto/types.h"

namespace K3Proto {

/// A `placeholder` in place of the description, for front ends under test.
KVR_API std::string getX509CertDescription(const char* cert, std::size_t length, bool placeholder);
KVR_API std::vector<std::string> getPkcs7ChainDescription(const char* bundle, std::size_t length,
                                                          bool placeholder);
KVR_API bool getX509CertDescription(const unsigned char* cert, std::size_t length,
                                    std::string& commonName, std::string& country,
                                    std::string& locality, std::string& state,
                                    std::string& organization, std::string& unit,
                                    std::string& description, std::string& email,
                                    unsigned int* notAfter, unsigned int* notBefore,
                                    ProtoVersion* version);

KVR_API VerifyCertResult verifyServerChain(const std::string& serverChain,
                                           const std::vector<std::string>& localRoots,
                                           const std::string& crl);
KVR_API VerifyCertResult verifyBinaryChain(const std::string& caBundle,
                                           const std::vector<std::string>& certs);
KVR_API VerifyCertResult verifyPkcs7CaCert(const std::string& caBundle, const std::string& crl);
KVR_API VerifyCertResult verifyUserCertOnRootCert(const std::string& userCert,
                                                  const std::vector<std::string>& roots);

KVR_API bool getCrlInfo(const std::string& crl, CrlInfo* info);
KVR_API std::string getPublicKeyFromReq(const std::string& request);
KVR_API std::string getPublicKeyFromCert(const std::string& cert);
KVR_API bool checkSignature(const std::vector<char>& data, const std::string& signatureHex);

KVR_API void generateCertRequest(CertRequest::Observer& observer, const CertRequest::Info& info);
KVR_API void convertKeyContainer(KeyContainer::Observer& observer, const KeyContainer::Info& info);

namespace Tessil {
KVR_API bool decrypKey(const std::string& dataHex, const std::string& keyHex, std::string& out);
}

/// The random generator of the process, which is ready once it has a seed or enough entropy.
namespace Random {
KVR_API bool isReady();
KVR_API bool setCustomSeed(const char* seed, std::string* nextSeed);
KVR_API bool generate(char* out, std::size_t length, std::string* newSeed);
KVR_API void revokeLastEntropy();
KVR_API void revokeAllEntropy();
KVR_API int getReadyPercent();
KVR_API int addEntropy(const std::vector<Entropy>& items, std::string* seed);
KVR_API int getSeedSize();
}  // namespace Random

/// All lines of the log go to the callback from now on, and nowhere else.
KVR_API void setLogCallback(void (*callback)(const char* line));

/// A configuration profile for a VPN client on phones, with a sample server and samples of keys.
/// The phone connects on every network (`strict`), or when it cannot reach what the tunnel leads
/// to.
KVR_API std::string obtainOvpnIosProfile(bool strict);

}  // namespace K3Proto
