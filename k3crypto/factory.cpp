#include "k3crypto/interfaces.h"
#include "k3crypto/random/random.h"

namespace {

class K3cryptoFactory final : public K3Proto::CryptoFactory {
public:
    K3Proto::RandomImpl* createRandom() override { return new RandomTW; }
};

}  // namespace

K3Proto::CryptoFactory* K3Proto::CryptoFactory::instance() {
    // Never destroyed: static objects may still ask for it while the process ends.
    static CryptoFactory* const factory = new K3cryptoFactory;
    return factory;
}
