// Import of what administrators hand out: connection profiles and files with a private key.
//
// Every reader answers with an Error; only a success changes the record. Readers that take a key
// reseed the generator of the process once all else went well: one import at a time.
#pragma once

#include <string>
#include <vector>

#include "common/api.h"
#include "k4proto/keys/scontainer.h"

namespace k4proto::profile {

enum Error {
    success = 0,
    wrongFormat = 1,
    noMiddleKey = 3,           // the built-in key that opens private keys is missing
    wrongKeyPassword = 4,      // or a damaged key
    notSealed = 5,             // no seed, no salt or no container for the key
    wrongProfilePassword = 6,  // or a damaged file
};

/// What an import yields. T is char for version 4 and for key files, unsigned char for version 3.
template <typename T>
struct ProfileAdaptParams {
    std::vector<T> keyContainer;  // the user's key, sealed anew
    std::vector<T> userCert;      // DER
    std::vector<T> rootCerts;     // a PKCS #7 bundle
    std::string profileJson;      // the whole document
    std::wstring keyName;         // from the readers without a key

    bool operator==(const ProfileAdaptParams&) const = default;
};

using Bytes = std::vector<unsigned char>;

// Which kind a file is. Nothing is decrypted.
KVR_API bool validateConfig40(const Bytes& file);      // an encrypted profile of version 4
KVR_API bool validateMKConfig(const Bytes& file);      // a plain one
KVR_API bool validatePUConfig(const Bytes& file);      // a profile of version 3
KVR_API bool validateTopSecretKey(const Bytes& file);  // a private key

// Profiles of version 4. The key password opens the key; the new one, or the same when that is
// empty, protects the new container.
KVR_API int decryptRasProfileV4(const Bytes& file, const K4SecContainer& profilePassword,
                                const K4SecContainer& keyPassword,
                                const K4SecContainer& newPassword,
                                ProfileAdaptParams<char>& params);
KVR_API int decryptRasProfileV4(const Bytes& document, const K4SecContainer& keyPassword,
                                const K4SecContainer& newPassword,
                                ProfileAdaptParams<char>& params);
KVR_API int decryptRasProfileV4NoKey(const Bytes& file, const K4SecContainer& profilePassword,
                                     ProfileAdaptParams<char>& params);
KVR_API int decryptRasProfileV4NoKey(const Bytes& document, ProfileAdaptParams<char>& params);

// Profiles of version 3. The seed is the caller's: the profile has none.
KVR_API int decryptRasProfileV3(const Bytes& file, const K4SecContainer& profilePassword,
                                const K4SecContainer& keyPassword,
                                const K4SecContainer& newPassword,
                                const K4MaskedSecContainer<40>& seed,
                                ProfileAdaptParams<unsigned char>& params);
KVR_API int decryptRasProfileV3NoKey(const Bytes& file, const K4SecContainer& profilePassword,
                                     ProfileAdaptParams<unsigned char>& params);

// Files with a private key, for the K4 and for the K3 gateways. The password also protects the new
// container.
KVR_API int convertTopSecretKeyPkcs15(const Bytes& file, const K4SecContainer& password,
                                      const K4MaskedSecContainer<40>& seed,
                                      ProfileAdaptParams<char>& params);
KVR_API int convertTopSecretKeyPBKDF2(const Bytes& file, const K4SecContainer& password,
                                      const K4MaskedSecContainer<40>& seed,
                                      ProfileAdaptParams<char>& params);

}  // namespace k4proto::profile
