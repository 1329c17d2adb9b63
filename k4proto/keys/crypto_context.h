// What keys, files and gateways of the generation before need: its names for the GOST algorithms,
// and its record of a private key.
#pragma once

#include <cstdint>

#include "common/api.h"
#include "common/storedkey.h"
#include "gostcontexts/names.h"
#include "k4proto/keys/scontainer.h"

namespace legacyK3proto {

using namespace kvr::gost::names;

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
using ::StoredPrivateKey;
/// The salt has 32 bytes. `record` is written on success only, as are the outputs of the reverse.
KVR_API bool encryptRas3Key(const K4MaskedSecContainer<32>& key,
                            const K4MaskedSecContainer<40>& seed, StoredPrivateKey* record,
                            const K4SecContainer& password, const K4SecContainer& salt);
KVR_API bool decryptRas3Key(const StoredPrivateKey& record, K4MaskedSecContainer<32>* key,
                            K4MaskedSecContainer<40>* seed, const K4SecContainer& password);

}  // namespace legacyK3proto
