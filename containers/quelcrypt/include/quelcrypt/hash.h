// GOST R 34.11-94 and 34.11-2012, in one call or in pieces, with HMAC and PBKDF2 over them.
#pragma once

#include "containers/values.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Hashes of data that comes in pieces. A copy goes on from the same place.
typedef struct stream_hash_t {
    type_u256 values[4];
    uint8_t pending;  // bytes in the last value that wait for the rest of their block
} stream_hash_t;
typedef struct stream_hash_2012_t {
    type_u512 values[4];
    uint8_t pending;
} stream_hash_2012_t;

// These answer a status of twcrypt/base.h.
//
// A null `start` stands for zeros. Others mean different things: the checksum's first value in one
// call, the digest's in pieces.
int GOST_34_11_94_hash(const void* data, uint32_t length, const type_u256* start,
                       type_u256* digest);
void GOST_34_11_94_hash_init(const type_u256* start, stream_hash_t* stream);
void GOST_34_11_94_hash_write(const void* data, uint32_t length, stream_hash_t* stream);
int GOST_34_11_94_hash_end(type_u256* digest, const stream_hash_t* stream);

int GOST_34_11_2012_hash_256_bit(const void* data, uint32_t length, type_u256* digest);
int GOST_34_11_2012_hash_512_bit(const void* data, uint32_t length, type_u512* digest);
// A stream ends with the size that it began with.
void GOST_34_11_2012_hash_256_init(stream_hash_2012_t* stream);
void GOST_34_11_2012_hash_512_init(stream_hash_2012_t* stream);
void GOST_34_11_2012_hash_write(const void* data, uint32_t length, stream_hash_2012_t* stream);
int GOST_34_11_2012_hash_256_end(type_u256* digest, const stream_hash_2012_t* stream);
int GOST_34_11_2012_hash_512_end(type_u512* digest, const stream_hash_2012_t* stream);

void GOST_34_11_94_HMAC(const void* data, uint32_t length, const void* key, uint8_t key_length,
                        type_u256* mac);
void GOST_34_11_2012_HMAC_256_bit(const void* data, uint32_t length, const void* key,
                                  uint8_t key_length, type_u256* mac);
void GOST_34_11_2012_HMAC_512_bit(const void* data, uint32_t length, const void* key,
                                  uint8_t key_length, type_u512* mac);

// PBKDF2 with HMAC of GOST R 34.11-94 or 34.11-2012 (512). 0 iterations stand for 65536. That of
// 2012 uses no more than the first 4 bytes of salt.
void pkcs5_PBKDF2(const void* password, uint8_t password_length, const type_u256* salt,
                  uint16_t iterations, type_u256* key);
void pkcs5_PBKDF2_2012(const void* password, uint8_t password_length, const void* salt,
                       uint16_t iterations, type_u256* key);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
