// Credentials where only the gateway proves who it is: trust anchors, and the seed that the random
// generator needs all the same.
#pragma once

#include "k4proto/tls/cred_provider.h"

namespace crypto {

class onesideCprovider final : public credProvider {
public:
    onesideCprovider(const std::vector<char>& caBundle, const std::vector<char>& crl, bool needCrl);

    /// Takes the bundle's seed even when the certificates did not load.
    cryptoError extract(std::shared_ptr<k4proto::CryptoBundle_t> bundle) override;

private:
    bool load(const std::vector<char>& caBundle, const std::vector<char>& crl);
    cryptoError doInitRandUpdateSeed(const K4SecContainer& seed);
    bool store(const K4SecContainer& seed) const;
    void onNewSeed(const K4SecContainer& seed) override;
};

}  // namespace crypto
