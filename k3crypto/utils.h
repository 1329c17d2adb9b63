// Many small questions of the tunnel engine, answered elsewhere.
#pragma once

#include "k3crypto/auth/verification.h"
#include "k3crypto/interfaces.h"

class Utils : public K3Proto::Utils {
public:
    K3Proto::VerifyCertResult verifyServerChain(const std::string& serverChain,
                                                const std::vector<std::string>& localRoots,
                                                const std::string& crl) override {
        return K3CRYPTO::verifyServerChain(serverChain, localRoots, crl);
    }
    K3Proto::VerifyCertResult verifyPkcs7CaCert(const std::string& caBundle,
                                                const std::string& crl) override {
        return K3CRYPTO::verifyPkcs7CaCert(caBundle, crl);
    }
    K3Proto::VerifyCertResult verifyBinaryChain(const std::string& caBundle,
                                                const std::vector<std::string>& certs) override {
        return K3CRYPTO::verifyBinaryChain(caBundle, certs);
    }
    K3Proto::VerifyCertResult verifyUserCertOnRootCert(
        const std::string& userCert, const std::vector<std::string>& roots) override {
        return K3CRYPTO::verifyUserCertOnRootCert(userCert, roots);
    }
    std::string getPublicKeyFromReq(const std::string& request) override {
        return K3CRYPTO::getPublicKeyFromReq(request);
    }
    std::string getPublicKeyFromCert(const std::string& cert) override {
        return K3CRYPTO::getPublicKeyFromCert(cert);
    }
};
