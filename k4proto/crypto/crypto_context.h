// What keys, files and gateways of the generation before need: its names for the GOST algorithms,
// and its record of a private key.
#pragma once

#include <cstdint>
#include <memory>

#include "common/api.h"
#include "gostcontexts/hash.h"
#include "gostcontexts/key.h"
#include "k4proto/crypto/mask_scontainer.h"

namespace legacyK3proto {

using StandartSbox = kvr::gost::Sbox;
using HashFunctionType = kvr::gost::HashType;
using Key = kvr::gost::Key;
using ECB_Context = kvr::gost::EcbContext;
using CFB_Context = kvr::gost::ChainedContext;
using CBC_Context = kvr::gost::ChainedContext;
using Imit_Context = kvr::gost::MacContext;
using Hash_Context = kvr::gost::Hash;
using HMAC_Context = kvr::gost::Hmac;

/// Keys need their substitution table (set_sbox) before a context takes them.
inline std::shared_ptr<Key> load_key(const void* key) {
    return std::make_shared<Key>(key);
}
/// `masking` is TWC_MASK_XOR or TWC_MASK_ADD.
inline std::shared_ptr<Key> load_key(const void* key, const void* mask, int masking) {
    return std::make_shared<Key>(key, mask, masking);
}
inline std::shared_ptr<ECB_Context> create_ecb_context(const std::shared_ptr<Key>& key) {
    return std::make_shared<ECB_Context>(key);
}
/// `iv` has 8 bytes.
inline std::shared_ptr<CFB_Context> create_cfb_context(const std::shared_ptr<Key>& key,
                                                       const void* iv) {
    return std::make_shared<CFB_Context>(key, TWC_MODE_CFB, iv);
}
inline std::shared_ptr<CBC_Context> create_cbc_context(const std::shared_ptr<Key>& key,
                                                       const void* iv) {
    return std::make_shared<CBC_Context>(key, TWC_MODE_CBC, iv);
}
inline std::shared_ptr<Imit_Context> create_imit_context(const std::shared_ptr<Key>& key) {
    return std::make_shared<Imit_Context>(key);
}
/// GOST R 34.11-94.
inline std::shared_ptr<Hash_Context> create_hash_context(StandartSbox sbox) {
    return std::make_shared<kvr::gost::Hash94>(sbox);
}
/// GOST R 34.11-2012 with 512 bits, or with 256 for any other number.
inline std::shared_ptr<Hash_Context> create_hash_12_context(unsigned long bits) {
    return std::make_shared<kvr::gost::Hash2012>(bits);
}
inline std::shared_ptr<HMAC_Context> create_hmac_context(const void* key, std::size_t length,
                                                         StandartSbox sbox, HashFunctionType type) {
    return std::make_shared<HMAC_Context>(key, length, sbox, type);
}

/// PBKDF2 with HMAC-GOST R 34.11-2012 of 512 bits. False for a length outside 1 to 64.
KVR_API bool generatePBKDF2(const K4SecContainer& password, const unsigned char* salt,
                            unsigned long saltLength, int iterations, int keyLength,
                            K4SecContainer& derived);

/// GOST 28147-89 in place: the MAC of the plain data, then CFB, both under one key of 32 bytes. The
/// length is a multiple of 8.
KVR_API bool encryptData(const unsigned char* key, const unsigned char* iv, unsigned char* mac,
                         void* data, unsigned long length);
/// The reverse. False when the MAC does not fit; the data is decrypted all the same.
KVR_API bool decryptData(const unsigned char* key, const unsigned char* iv,
                         const unsigned char* mac, void* data, unsigned long length);

/// A private key and a seed of the random generator under a password.
struct StoredPrivateKey {
    std::uint8_t salt[32];
    std::uint8_t key[32];     // encrypted
    std::uint8_t keyMac[8];   // of the plain key
    std::uint8_t seed[40];    // encrypted
    std::uint8_t seedMac[8];  // of the plain seed
};
static_assert(sizeof(StoredPrivateKey) == 120);

/// The salt has 32 bytes. `record` is written on success only, as are the outputs of the reverse.
KVR_API bool encryptRas3Key(const K4MaskedSecContainer<32>& key,
                            const K4MaskedSecContainer<40>& seed, StoredPrivateKey* record,
                            const K4SecContainer& password, const K4SecContainer& salt);
KVR_API bool decryptRas3Key(const StoredPrivateKey& record, K4MaskedSecContainer<32>* key,
                            K4MaskedSecContainer<40>* seed, const K4SecContainer& password);

}  // namespace legacyK3proto
