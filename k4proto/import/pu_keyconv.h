// Private keys as the generation before handed them out.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/api.h"
#include "k4proto/keys/scontainer.h"

namespace k4proto::profile {

#pragma pack(push, 1)
/// A private key under a key that comes from the user's password and a built-in one.
struct pu_key_container {
    std::uint64_t start;   // the derivation begins with it
    std::uint8_t key[32];  // encrypted
    std::uint8_t mac[8];   // of the plain key
};
/// A file with nothing but a key. All but the signature is encrypted in the file.
struct topsecretkey_struct {
    std::uint8_t signature[64];
    pu_key_container key;
    std::uint8_t unread1[64];
    std::int64_t passwordSetTime;  // in 100 ns since 1601
    std::uint8_t unread2[128];
};
#pragma pack(pop)
static_assert(sizeof(pu_key_container) == 48 && sizeof(topsecretkey_struct) == 312);

/// The key record inside connection profiles: a name, a pu_key_container and a time.
inline constexpr std::size_t cspRecordLength = 445;

/// 0; 3 when the key file lacks the built-in key; 4 for a wrong password or a damaged record.
KVR_API int decryptPrivateKey(const pu_key_container* record, const K4SecContainer& password,
                              K4MaskedSecContainer<32>& key);
/// 1 for a record of another length, else as above. `time` is when the password was set, in
/// seconds since 1970.
KVR_API int CSPDecryptPrivateKeyImpl(const std::string& content, const K4SecContainer& password,
                                     K4MaskedSecContainer<32>& key, unsigned long long& time);
/// 1 for a record of another length. The name is appended.
KVR_API int CSPGetPrivateKeyName(const std::string& content, std::wstring& name);

/// From 100 ns since 1601 to seconds since 1970.
KVR_API std::int64_t windowsTickToUnixSeconds(long long ticks);

/// Whether `data` is a key file, of which `record`, if any, receives the decrypted part.
KVR_API bool validateTopSecretKeyImpl(const std::vector<unsigned char>& data,
                                      topsecretkey_struct* record);

}  // namespace k4proto::profile
