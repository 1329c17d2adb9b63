#include "k3proto/services.h"

#include <memory>

#include "k3crypto/interfaces.h"
#include "k3crypto/log.h"

namespace K3Proto {
namespace {

std::unique_ptr<Utils> utils() {
    return std::unique_ptr<Utils>(CryptoFactory::instance()->createUtils());
}

}  // namespace

std::string getX509CertDescription(const char* cert, std::size_t length, bool placeholder) {
    return placeholder ? "SUBJECT=123 ISSUER=456" : utils()->getX509CertDescription(cert, length);
}

std::vector<std::string> getPkcs7ChainDescription(const char* bundle, std::size_t length,
                                                  bool placeholder) {
    if (placeholder) return {"SUBJECT=aaa ISSUER=bb", "SUBJECT=ccc ISSUER=dd"};
    return utils()->getPkcs7ChainDescription(bundle, length);
}

bool getX509CertDescription(const unsigned char* cert, std::size_t length, std::string& commonName,
                            std::string& country, std::string& locality, std::string& state,
                            std::string& organization, std::string& unit, std::string& description,
                            std::string& email, unsigned int* notAfter, unsigned int* notBefore,
                            ProtoVersion* version) {
    return utils()->getX509CertDescription(cert, length, commonName, country, locality, state,
                                           organization, unit, description, email, notAfter,
                                           notBefore, version);
}

VerifyCertResult verifyServerChain(const std::string& serverChain,
                                   const std::vector<std::string>& localRoots,
                                   const std::string& crl) {
    return utils()->verifyServerChain(serverChain, localRoots, crl);
}

VerifyCertResult verifyBinaryChain(const std::string& caBundle,
                                   const std::vector<std::string>& certs) {
    return utils()->verifyBinaryChain(caBundle, certs);
}

VerifyCertResult verifyPkcs7CaCert(const std::string& caBundle, const std::string& crl) {
    return utils()->verifyPkcs7CaCert(caBundle, crl);
}

VerifyCertResult verifyUserCertOnRootCert(const std::string& userCert,
                                          const std::vector<std::string>& roots) {
    return utils()->verifyUserCertOnRootCert(userCert, roots);
}

bool getCrlInfo(const std::string& crl, CrlInfo* info) {
    return utils()->getCrlInfo(crl, info);
}

std::string getPublicKeyFromReq(const std::string& request) {
    return utils()->getPublicKeyFromReq(request);
}

std::string getPublicKeyFromCert(const std::string& cert) {
    return utils()->getPublicKeyFromCert(cert);
}

bool checkSignature(const std::vector<char>& data, const std::string& signatureHex) {
    return utils()->checkSignature(data, signatureHex);
}

void generateCertRequest(CertRequest::Observer& observer, const CertRequest::Info& info) {
    const std::unique_ptr<CertRequest::Generator> generator(
        CryptoFactory::instance()->createCertRequestGenerator());
    generator->generate(observer, info);
}

void convertKeyContainer(KeyContainer::Observer& observer, const KeyContainer::Info& info) {
    utils()->convertKeyConteiner(observer, info);
}

bool Tessil::decrypKey(const std::string& dataHex, const std::string& keyHex, std::string& out) {
    return utils()->decryptTessilKey(dataHex, keyHex, out);
}

namespace Random {
namespace {

const RandomImpl& random() {
    static const std::unique_ptr<const RandomImpl> generator(
        CryptoFactory::instance()->createRandom());
    return *generator;
}

}  // namespace

bool isReady() {
    return random().isReady();
}

bool setCustomSeed(const char* seed, std::string* nextSeed) {
    return random().setCustomSeed(seed, nextSeed);
}

bool generate(char* out, std::size_t length, std::string* newSeed) {
    return random().generate(out, length, newSeed);
}

void revokeLastEntropy() {
    random().revokeLastEntropy();
}

void revokeAllEntropy() {
    random().revokeAllEntropy();
}

int getReadyPercent() {
    return random().getReadyPercent();
}

int addEntropy(const std::vector<Entropy>& items, std::string* seed) {
    return random().addEntropy(items, seed);
}

int getSeedSize() {
    return random().getSeedSize();
}

}  // namespace Random

void setLogCallback(void (*callback)(const char*)) {
    Log::setCallback(callback);
}

}  // namespace K3Proto
