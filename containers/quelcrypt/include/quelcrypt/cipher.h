// GOST 28147-89. Data is changed in place; TWCrypt_sbox explains `sbox`.
#pragma once

#include "containers/values.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Z encrypts and R decrypts, except in CBC, where it is the other way round. ECB and CBC leave data
// alone that is no number of whole blocks of 8 bytes.
void GOST_28147_89_Z_ECB(void* data, uint32_t length, const type_u256* key, uint8_t sbox);
void GOST_28147_89_R_ECB(void* data, uint32_t length, const type_u256* key, uint8_t sbox);
void GOST_28147_89_Z_CFB(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         uint8_t sbox);
void GOST_28147_89_R_CFB(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         uint8_t sbox);
void GOST_28147_89_Z_CBC(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         uint8_t sbox);
void GOST_28147_89_R_CBC(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         uint8_t sbox);
// The counter mode works both ways.
void GOST_28147_89_ZR_CTR(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                          uint8_t sbox);

// The same for data in pieces of any length.
typedef struct stream_GOST_CTR_t {
    type_u256 key;
    type_u64 counter;
    uint8_t position;  // in the block that has begun; 255: not started
    type_u64 block;    // its gamma
    uint8_t sbox;
} stream_GOST_CTR_t;
void GOST_28147_89_ZR_CTR_init(const type_u256* key, const type_u64* iv, uint8_t sbox,
                               stream_GOST_CTR_t* stream);  // `iv` null: zeros
void GOST_28147_89_ZR_CTR_step(void* data, uint32_t length, stream_GOST_CTR_t* stream);

// The MAC's 4 bytes, as they lie in memory. `iv` is the first state; null stands for zeros.
uint32_t GOST_28147_89_MAC(const void* data, uint32_t length, const type_u256* key,
                           const type_u64* iv, uint8_t sbox);
// The same for data in pieces. Each step answers the MAC of all data so far.
typedef struct stream_MAC_t {
    type_u256 key;
    type_u64 block;  // data that waits for the rest of its block
    type_u64 chain;  // the state behind the last whole block
    uint8_t sbox;
    uint8_t pending;  // bytes in the block
} stream_MAC_t;
void GOST_28147_89_MAC_init(const type_u256* key, uint8_t sbox, stream_MAC_t* stream);
uint32_t GOST_28147_89_MAC_step(const void* data, uint32_t length, stream_MAC_t* stream);

// Fills 1 to 7 bytes up to a block: with their missing number when `numbers` is set, else with
// zeros. Does nothing for other counts.
void GOST_28147_89_padding(const uint8_t* source, uint8_t count, uint8_t* block, uint8_t numbers);

// The next key, and the next vector unless that is null, of CryptoPro's key meshing (RFC 4357).
void GOST_28147_89_key_mesh(type_u256* key, type_u64* iv, uint8_t sbox);

// Seals the key `cek` under the key `kek` (RFC 4357, section 6.1), with a MAC of 4 bytes.
// Unwrapping answers 0, or 1 for a wrong MAC, and writes the key in both cases.
void GOST_28147_89_Key_Wrap(type_u256* out, uint8_t* mac, const type_u64* ukm, const type_u256* kek,
                            const type_u256* cek, uint8_t sbox);
int GOST_28147_89_Key_Unwrap(type_u256* out, const type_u64* ukm, const type_u256* kek,
                             const type_u256* wrapped, const uint8_t* mac, uint8_t sbox);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
