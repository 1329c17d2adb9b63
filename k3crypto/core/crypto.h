// The face of the GOST algorithms inside this library: keys, ciphers, hashes.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/api.h"
#include "common/hex.h"
#include "gostcontexts/names.h"

namespace Crypto {

inline constexpr std::size_t keysize = 32;
inline constexpr std::size_t private_key_size = 32;
inline constexpr std::size_t public_key_size = 64;

using namespace kvr::gost::names;

/// See compathash.h.
KVR_API std::shared_ptr<Hash_Context> create_compat_hash_context();

/// An order of keys that does not show them: 1 when b comes after a, -1 before, 0 for equal keys.
KVR_API int compare_keys(const std::shared_ptr<Key>& a, const std::shared_ptr<Key>& b);

/// A key for the counter, under `key` and an 8-byte IV; null when no usable table comes up. The
/// clone starts its cipher anew for each try, as the gateways' kernel module does.
KVR_API std::shared_ptr<Key> make_derived_key(const std::shared_ptr<Key>& key, const void* iv,
                                              unsigned long long counter);
KVR_API std::shared_ptr<Key> make_derived_key_kernel_clone(const std::shared_ptr<Key>& key,
                                                           const void* iv,
                                                           unsigned long long counter);

namespace Random {

/// The table StandartSbox::Hash94 as frames carry theirs.
inline constexpr std::array<std::uint8_t, 64> sbox_verba = [] {
    using namespace kvr::literals;
    return "5a47771df4af663e457c24a406ce4b912809d957d1f49cb0b321f24597800afa"
           "1de3a1837c1b186c6e6550783052beefc9d68fd6e2baed02ab98c3298f3d35cb"_hex;
}();

}  // namespace Random
}  // namespace Crypto

/// The MAC of a wrapped 32-byte key (RFC 4357, 6.1) with 8 bytes of UKM.
std::uint32_t calculate_mac(const void* data, const void* ukm, std::shared_ptr<Crypto::Key> kek);

namespace K3CRYPTO {

/// "0A FF ": every byte is followed by a space.
KVR_API std::string bytesToHexString(const unsigned char* bytes, std::size_t length);
/// Appends the low 8 bits of each number, up to the first item that is none.
void bytesFromHexString(const std::string& text, std::vector<unsigned char>& out);

}  // namespace K3CRYPTO
