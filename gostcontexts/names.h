// The names that the libraries for the older gateways give to the GOST algorithms. Each takes them
// into a namespace of its own. The functions never return null.
#pragma once

#include <memory>

#include "common/require.h"
#include "gostcontexts/hash.h"
#include "gostcontexts/key.h"

namespace kvr::gost::names {

using StandartSbox = Sbox;
using HashFunctionType = HashType;
using Key = gost::Key;
using ECB_Context = EcbContext;
using CFB_Context = ChainedContext;
using CBC_Context = ChainedContext;
using Imit_Context = MacContext;
using Hash_Context = Hash;
using HMAC_Context = Hmac;

/// Every key needs its substitution table (set_sbox) before a context takes it.
inline std::shared_ptr<Key> load_key(const void* key) {
    return std::make_shared<Key>(key);
}
/// A key given as its masked value and the mask; `masking` is TWC_MASK_XOR or TWC_MASK_ADD.
inline std::shared_ptr<Key> load_key(const void* key, const void* mask, int masking) {
    KVR_REQUIRE(mask && masking, "Wrong Crypto::load_key params");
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
    return std::make_shared<Hash94>(sbox);
}
/// GOST R 34.11-2012 with 512 bits, or with 256 for any other number.
inline std::shared_ptr<Hash_Context> create_hash_12_context(unsigned long bits) {
    return std::make_shared<Hash2012>(bits);
}
inline std::shared_ptr<HMAC_Context> create_hmac_context(const void* key, std::size_t length,
                                                         StandartSbox sbox, HashFunctionType type) {
    return std::make_shared<HMAC_Context>(key, length, sbox, type);
}

}  // namespace kvr::gost::names
