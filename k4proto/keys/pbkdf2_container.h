// The key container for the K3 gateways: a legacyK3proto::StoredPrivateKey.
#pragma once

#include "k4proto/keys/pkey_container.h"

namespace crypto {

class KVR_API pbkdf2Container : public pkeyContainer {
public:
    bool load(const std::vector<char>& bytes) override;
    const std::vector<char>& getBinary() const override { return stored_; }

    /// For getBinary only: the object opens what it has loaded.
    bool generate(const K4MaskedSecContainer<32>& pkey, const K4MaskedSecContainer<40>& seed,
                  const K4SecContainer& password, const K4SecContainer& salt,
                  unsigned long long time) override;
    /// The salt stays.
    cryptoError updateSeed(const K4MaskedSecContainer<40>& seed,
                           const K4SecContainer& password) override;
    cryptoError extractPkey(K4MaskedSecContainer<32>& pkey,
                            const K4SecContainer& password) const override;
    cryptoError extractSeed(K4MaskedSecContainer<40>& seed,
                            const K4SecContainer& password) const override;

    // These have no place in the record and answer InvalidData.
    cryptoError changePassword(const K4SecContainer& password,
                               const K4SecContainer& newPassword) override;
    cryptoError upgrage(const std::vector<char>& oldContainer, const K4SecContainer& password,
                        const K4SecContainer& salt) override;
    cryptoError passwordSetTime(const K4SecContainer& password, long& time) const override;

private:
    cryptoError open(K4MaskedSecContainer<32>& pkey, K4MaskedSecContainer<40>& seed,
                     const K4SecContainer& password) const;

    std::vector<char> stored_;
    bool loaded_ = false;
};

}  // namespace crypto
