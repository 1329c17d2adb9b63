#include "k3crypto/certrequestgenerator.h"
#include "k3crypto/interfaces.h"
#include "k3crypto/random/random.h"
#include "k3crypto/session.h"
#include "k3crypto/utils.h"

namespace {

class K3cryptoFactory final : public K3Proto::CryptoFactory {
public:
    K3Proto::Auth* createAuth() override { return new CryptoAuth; }
    K3Proto::Session* createSession(K3Proto::Auth& auth) override {
        return new Session(static_cast<CryptoAuth&>(auth));
    }
    K3Proto::Utils* createUtils() override { return new Utils; }
    K3Proto::CertRequest::Generator* createCertRequestGenerator() override {
        return new CertRequestGenerator;
    }
    K3Proto::RandomImpl* createRandom() override { return new RandomTW; }
};

}  // namespace

K3Proto::CryptoFactory* K3Proto::CryptoFactory::instance() {
    // Never destroyed: static objects may still ask for it while the process ends.
    static CryptoFactory* const factory = new K3cryptoFactory;
    return factory;
}
