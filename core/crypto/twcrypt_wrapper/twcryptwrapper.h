// Encrypts the secrets that are kept in files: Magma in CFB mode under the shared stored key.
#pragma once

#include "core/secrets/kvr_mask_scontainer.h"

struct genkey_t;

namespace TWCryptWrapper {

/// 0, or a negative error code of the message catalogue. The output is as long as the input.
int gost15_encrypt_cfb_simple(const KvrSecContainer& in, KvrSecContainer& out);
int gost15_decrypt_cfb_simple(const KvrSecContainer& in, KvrSecContainer& out);

/// Any mode of Magma (block length 8) or Kuznyechik (16). 0, or the cipher library's status.
int gost15_encrypt(const unsigned char* in, std::size_t length, genkey_t* key,
                   const unsigned char* iv, std::size_t ivLength, unsigned int mode,
                   unsigned int blockLength, unsigned char* out);
int gost15_decrypt(const unsigned char* in, std::size_t length, genkey_t* key,
                   const unsigned char* iv, std::size_t ivLength, unsigned int mode,
                   unsigned int blockLength, unsigned char* out);

/// Starts the cipher library when it is not up. 1: it did, and the caller stops it; 0: it was up;
/// result::cryptoNotReady.
int check_and_init_twcrypt();

}  // namespace TWCryptWrapper
