// A private key and the random generator's next seed under the user's password.
#pragma once

#include <array>

#include "common/api.h"
#include "common/storedkey.h"
#include "k3crypto/auth/seccontainer.h"

/// 96 bytes; nothing in the system writes them any more.
struct StoredPrivateKeyLegacy {
    std::array<unsigned char, 8> start;  // of the derivation
    std::array<unsigned char, 32 + 8> key;
    std::array<unsigned char, 40 + 8> seed;
};

/// What fails says so in the log and changes nothing of the caller's. A wrong password and a
/// damaged record look the same.
namespace KeyFactory {

using PrivateKey = MaskedSecContainer<32>;
using Seed = MaskedSecContainer<40>;

/// A new record each time. False when the random generator is not ready.
KVR_API bool encryptKey(const PrivateKey& key, const Seed& seed, StoredPrivateKey* record,
                        const SecContainer& password);
KVR_API bool decryptKey(const StoredPrivateKey& record, PrivateKey* key, Seed* seed,
                        const SecContainer& password);
/// Both secrets must be sound here too.
KVR_API bool decryptKeyOnly(const StoredPrivateKey& record, PrivateKey* key,
                            const SecContainer& password);
KVR_API bool decryptSeedOnly(const StoredPrivateKey& record, Seed* seed,
                             const SecContainer& password);
/// The same key and password with another seed.
KVR_API bool updateSeed(StoredPrivateKey& record, const SecContainer& password,
                        const Seed& newSeed);

KVR_API bool encryptKeyLegacy(const PrivateKey& key, const Seed& seed,
                              StoredPrivateKeyLegacy* record, const SecContainer& password);
KVR_API bool decryptKeyLegacy(const StoredPrivateKeyLegacy& record, PrivateKey* key, Seed* seed,
                              const SecContainer& password);

/// PBKDF2 with HMAC-GOST R 34.11-2012 of 512 bits.
KVR_API void generatePBKDF2(const SecContainer& password, const unsigned char* salt,
                            std::size_t saltLength, int iterations, int outputLength,
                            SecContainer& out);

}  // namespace KeyFactory
