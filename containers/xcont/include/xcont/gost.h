// GOST algorithms, each in one call. Lengths are in bytes; keys, vectors and digests are used in
// the order in which they lie in memory.
#pragma once

#include "containers/values.h"
#include "twcrypt/cipher.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// GOST 28147-89 with an S-box that twcGost89SboxInit has prepared. Z encrypts and R decrypts, in
// place. ECB leaves data alone that is no number of whole blocks.
void GOST_28147_89_Z_ECB(void* data, uint32_t length, const type_u256* key,
                         const twcGost89Sbox_t* sbox);
void GOST_28147_89_R_ECB(void* data, uint32_t length, const type_u256* key,
                         const twcGost89Sbox_t* sbox);
void GOST_28147_89_Z_CFB(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         const twcGost89Sbox_t* sbox);
void GOST_28147_89_R_CFB(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         const twcGost89Sbox_t* sbox);
// The four bytes of the MAC, as they lie in memory.
uint32_t GOST_28147_89_MAC(const void* data, uint32_t length, const type_u256* key,
                           const type_u64* start, const twcGost89Sbox_t* sbox);

// What follows answers a status of twcrypt/base.h.
int GOST_34_11_2012_hash_512_bit(const void* data, uint32_t length, type_u512* digest);
int GOST_34_11_2012_hash_256_bit(const void* data, uint32_t length, type_u256* digest);
int GOST_34_11_94_hash(const void* data, uint32_t length, const type_u256* start,
                       type_u256* digest);  // `start` null: zeros
int GOST_34_11_2012_HMAC_512_bit(const void* data, uint32_t length, const void* key,
                                 uint8_t key_length, type_u512* mac);
int GOST_34_11_94_HMAC(const void* data, uint32_t length, const void* key, uint8_t key_length,
                       type_u256* mac);

// PBKDF2 with HMAC of GOST R 34.11-94 or GOST R 34.11-2012 (512). Takes any salt and any number of
// iterations.
int pkcs5_PBKDF2(const void* password, uint8_t password_length, const void* salt,
                 uint8_t salt_length, uint16_t iterations, type_u256* key);
int pkcs5_PBKDF2_2012(const void* password, uint8_t password_length, const void* salt,
                      uint8_t salt_length, uint16_t iterations, type_u256* key);

// Sign a message, on the curves CryptoPro-A, CryptoPro-XchA and tc26 512-A. Answer 0, or 255.
//
// `k` is as long as the private key, and random for every signature. The public key is not needed.
// The signature is s, then r, each with its most significant byte first.
int GOST_34_10_2001(const void* message, int message_length, const void* private_key,
                    int private_key_length, const void* public_key, int public_key_length,
                    const void* k, void* signature);
int GOST_34_10_2012_256(const void* message, int message_length, const void* private_key,
                        int private_key_length, const void* public_key, int public_key_length,
                        const void* k, void* signature);
int GOST_34_10_2012_512(const void* message, int message_length, const void* private_key,
                        int private_key_length, const void* public_key, int public_key_length,
                        const void* k, void* signature);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
