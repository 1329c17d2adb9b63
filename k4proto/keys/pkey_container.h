// A private key and the seed of the random generator under one password.
#pragma once

#include <memory>
#include <vector>

#include "common/api.h"
#include "k4proto/keys/crypto_error.h"
#include "k4proto/keys/scontainer.h"

namespace crypto {

/// Empty until it has loaded or generated a container. Nothing is thrown.
class KVR_API pkeyContainer {
public:
    virtual ~pkeyContainer() = default;

    /// Takes stored bytes without opening them; false for bytes of another kind.
    virtual bool load(const std::vector<char>& bytes) = 0;
    /// The bytes to store.
    virtual const std::vector<char>& getBinary() const = 0;

    /// Seals a key. `time` is when the password was set, 0 if that is happening now.
    virtual bool generate(const K4MaskedSecContainer<32>& pkey,
                          const K4MaskedSecContainer<40>& seed, const K4SecContainer& password,
                          const K4SecContainer& salt, unsigned long long time) = 0;
    virtual cryptoError changePassword(const K4SecContainer& password,
                                       const K4SecContainer& newPassword) = 0;
    virtual cryptoError updateSeed(const K4MaskedSecContainer<40>& seed,
                                   const K4SecContainer& password) = 0;
    virtual cryptoError extractPkey(K4MaskedSecContainer<32>& pkey,
                                    const K4SecContainer& password) const = 0;
    virtual cryptoError extractSeed(K4MaskedSecContainer<40>& seed,
                                    const K4SecContainer& password) const = 0;
    /// Takes over a container of the time before passwords had a date.
    virtual cryptoError upgrage(const std::vector<char>& oldContainer,
                                const K4SecContainer& password, const K4SecContainer& salt) = 0;
    /// In seconds of platform::time.
    virtual cryptoError passwordSetTime(const K4SecContainer& password, long& time) const = 0;
};

/// For the K4 gateways: PKCS #15, 905 bytes. Its salts have 24 bytes.
KVR_API std::shared_ptr<pkeyContainer> createPcks15Container();
/// For the K3 gateways: 120 bytes that keep no time and whose password cannot change. Its salts
/// have 32 bytes.
KVR_API std::shared_ptr<pkeyContainer> createPBKDF2Container();

/// Finds the kind that stored bytes have.
class KVR_API IContainerFactory {
public:
    virtual ~IContainerFactory() = default;
    /// Null when no kind takes the bytes.
    virtual std::shared_ptr<pkeyContainer> create(const std::vector<char>& bytes) = 0;
};
KVR_API std::shared_ptr<IContainerFactory> getCurrenContainerFactory();

}  // namespace crypto
