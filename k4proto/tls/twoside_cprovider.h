// Credentials with which both sides prove who they are: the user's key comes from a container,
// which also keeps the seed of the random generator.
#pragma once

#include <mutex>

#include "k4proto/keys/pkey_container.h"
#include "k4proto/tls/cred_provider.h"

namespace crypto {

class twosideCprovider final : public credProvider {
public:
    twosideCprovider(const std::vector<char>& container, const std::vector<char>& userCert,
                     const std::vector<char>& caBundle, const std::vector<char>& crl, bool needCrl);

    cryptoError extract(std::shared_ptr<k4proto::CryptoBundle_t> bundle) override;

private:
    bool load(const std::vector<char>& userCert, const std::vector<char>& caBundle,
              const std::vector<char>& crl);
    /// Opens the container; its key must be the certificate's.
    cryptoError open(const K4SecContainer& password, K4MaskedSecContainer<40>& seed);
    cryptoError doInitRandUpdateSeed(const K4MaskedSecContainer<40>& seed);
    /// Seals the container with another seed and has it stored.
    cryptoError generateAndUpdatePkeyStorage(const K4SecContainer& nextSeed);
    void onNewSeed(const K4SecContainer& seed) override;

    std::shared_ptr<pkeyContainer> container_;  // null when the bytes are none
    K4SecContainer password_;                   // once extract has proved it
    std::mutex mutex_;  // the caller gets the containers in the order of their making
};

}  // namespace crypto
