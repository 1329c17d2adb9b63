// Whole operations in one call, which the parts of crypto/ use of each other.
#pragma once

#include "gostcrypt/include/twcrypt/cipher.h"
#include "gostcrypt/include/twcrypt/sign.h"

namespace twc {

/// GOST R 34.11-2012 of one message; the digest has 32 or 64 bytes.
twcStatus_t hash2012_message(const void* data, uint64_t length, void* digest,
                             uint64_t digest_length);

/// One message through a GOST R 34.13-2015 mode. ECB and CBC write whole blocks.
twcStatus_t gost15_encrypt_message(const void* in, uint64_t length, const genkey_t* key,
                                   const void* iv, uint64_t iv_length, uint32_t mode,
                                   uint32_t block_length, uint64_t section_size, void* out);
twcStatus_t gost15_decrypt_message(const void* in, uint64_t length, const genkey_t* key,
                                   const void* iv, uint64_t iv_length, uint32_t mode,
                                   uint32_t block_length, uint64_t section_size, void* out);
/// MAC of one whole block. The section sizes matter to TWC_MODE_OMAC_ACPKM alone.
twcStatus_t gost15_mac_message(const binstr_t* data, const genkey_t* key, uint32_t mode, void* out,
                               uint32_t block_length, uint64_t section_size,
                               uint64_t master_section_size);

/// Key agreement and GOST R 34.11-2012 of the point, 32 or 64 bytes. `ukm` null with length 0
/// stands for 1.
twcStatus_t sign2012_agree_key(const uint8_t* ukm, uint64_t ukm_length, const uint8_t* secret,
                               const uint8_t* peer, uint64_t kek_length,
                               const gost3410_param_t* params, uint8_t* kek);

}  // namespace twc
