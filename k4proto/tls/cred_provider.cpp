#include "k4proto/tls/cred_provider.h"

#include "k4proto/keys/rand_adapter.h"
#include "k4proto/log.h"
#include "k4proto/tls/crypto_utils.h"

namespace crypto {

credProvider::credProvider(bool needCrl) : needCrl(needCrl), random(RANDAdapter::tw_random()) {}

void credProvider::listen() {
    const auto adapter = RANDAdapter::getInstance();
    randomFail_ = adapter->subscribeOnRandomFail([weak = weak_from_this()](k4proto::Errors error) {
        const auto self = weak.lock();
        if (!self) return;
        k4proto::log::error("credProvider:: OnRandomFail");
        if (self->onRandomFail) self->onRandomFail(error);
    });
    seedUpdate_ = adapter->subscribeOnRandomSeedUpdate([weak = weak_from_this()](const auto& seed) {
        if (const auto self = weak.lock()) self->onNewSeed(*seed);
    });
}

cryptoError credProvider::validateUserP7B() const {
    return checkBundle(caBundle->getCerts(), needCrl ? crl.get() : nullptr,
                       {.empty = "validateCertificate p7b is empty",
                        .noSelfSigned = "validateCertificate, no self signed certificate",
                        .notActive = "validateUserP7B CaCertificateNotActive",
                        .expired = "validateCertificate CaCertificateTimeExpired",
                        .revoked = "validateCertificate RootCertificateRevoke"});
}

cryptoError credProvider::validateCertificate(std::shared_ptr<x509Cert> cert) const {
    return checkCertificate(cert, caBundle->getCerts(), needCrl ? crl.get() : nullptr,
                            {.notActive = "validateCertificate UserCertificateNotActive",
                             .expired = "validateCertificate UserCertificateTimeExpired",
                             .empty = "validateCertificate p7b is empty",
                             .noRoot = "validateCertificate NoRootCert",
                             .revoked = "validateCertificate UserCertificateRevoke"});
}

}  // namespace crypto
