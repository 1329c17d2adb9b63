// Random bytes from libtwcrypt's generator, which the whole process shares.
//
// Whenever the generator takes a new seed it hands back the one to store for its next start. The
// operations pass it on, and clear the container when there is none: a stored seed is never used
// twice.
#pragma once

#include <cstddef>
#include <vector>

#include "k3crypto/auth/seccontainer.h"
#include "k3crypto/interfaces.h"

namespace K3CRYPTO::Random {

using Seed = MaskedSecContainer<40>;

bool isReady();

// The output changes only on success. `newSeed` may be null.
bool generate(unsigned char* out, std::size_t length, Seed* newSeed);
bool generate(std::size_t length, SecContainer* out, Seed* newSeed);
/// Fills a fixed or masked container.
template <class Container>
bool generate(Container* target, Seed* newSeed) {
    SecContainer fresh;
    if (!generate(target->size(), &fresh, newSeed)) return false;
    target->assign(fresh);
    return true;
}

/// The generator is ready afterwards. `nextSeed`, which may be null, replaces the stored seed.
bool setCustomSeed(const Seed& seed, Seed* nextSeed);
/// 0: taken; 1: the generator is broken; 2: refused.
int addEntropy(const std::vector<K3Proto::Random::Entropy>& items, Seed* seed);

}  // namespace K3CRYPTO::Random

/// The generator as the tunnel engine sees it.
class RandomTW final : public K3Proto::RandomImpl {
public:
    bool isReady() const override;
    bool setCustomSeed(const char* seed, std::string* nextSeed) const override;
    bool generate(char* out, unsigned long length, std::string* newSeed) const override;
    void revokeLastEntropy() const override;
    void revokeAllEntropy() const override;
    int getReadyPercent() const override;
    int addEntropy(const std::vector<K3Proto::Random::Entropy>& items,
                   std::string* seed) const override;
    int getSeedSize() const override;
};
