// Key containers after PKCS #15: a private key and a 40-byte seed of the random generator, sealed
// under a password of up to 255 bytes.
//
// There are two forms. That of 2012 holds a key of 32 or 64 bytes, that of 2001 one of 32 bytes.
// Random bytes come from the process's generator (PRNG_init).
//
// A container is a buffer of the length that its header announces. Whoever has one from outside
// compares ASN1_header_legth + ASN1_get_block_length with what it got, before any call here.
//
// Readers and updates answer
//      0  done
//     30  this is no such container
//     31  the container was altered (only updates look)
//     32  wrong password (only updates look)
//     33  there are no random bytes to be had (updates)
// An update that fails leaves the container as it was. Readers take any password: a wrong one
// yields other bytes.
#pragma once

#include "containers/values.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Creation answers the container's length, 0 when it fails. Without `out` it only answers the
// length; otherwise there is room for that many bytes. `usage` has the bits of X.509 key usage, 0
// standing for all.
uint32_t pkcs15_create_conteiner(uint8_t* out, const type_u256* key, const uint8_t* seed,
                                 const void* password, uint8_t password_length, uint16_t usage);
uint32_t pkcs15_create_conteiner_2012(uint8_t* out, const TSecretKey* key, const uint8_t* seed,
                                      const void* password, uint8_t password_length, uint16_t usage,
                                      uint8_t key_type);

int pkcs15_get_key(const uint8_t* container, type_u256* key, const void* password,
                   uint8_t password_length);
int pkcs15_get_key_2012(const uint8_t* container, TSecretKey* key, const void* password,
                        uint8_t password_length);
int pkcs15_get_key_2012_key_type(const uint8_t* container, TSecretKey* key, const void* password,
                                 uint8_t password_length, gost_key_type* type);
int pkcs15_get_rnd(const uint8_t* container, uint8_t* seed, const void* password,
                   uint8_t password_length);
int pkcs15_get_rnd_2012(const uint8_t* container, uint8_t* seed, const void* password,
                        uint8_t password_length);
int pkcs15_get_version(const uint8_t* container);  // 1: 2001, 2: 2012, 0: no container

// Put a new random seed in the place of the stored one.
int pkcs15_update(uint8_t* container, const void* password, uint8_t password_length);
int pkcs15_update_2012(uint8_t* container, const void* password, uint8_t password_length);

// The steps of creation, for a password's key. All answer a length, 0 when they fail, and only the
// length without `out`. The first two seal `data`: an EnvelopedData without its tag. The others
// enclose the encapsulated content, which may be what `out` begins with, in an AuthenticatedData.
uint32_t pkcs15_content_create(const void* data, uint32_t length, const type_u256* kek,
                               uint32_t unused, uint8_t* out);
uint32_t pkcs15_content_create_2012(const void* data, uint32_t length, const type_u256* kek,
                                    uint32_t unused, uint8_t* out);
uint32_t CMS_AuthenticatedData_pkcs15_create(const uint8_t* content, uint32_t length,
                                             const type_u256* kek, uint32_t unused, uint8_t* out);
uint32_t CMS_AuthenticatedData_pkcs15_create_2012(const uint8_t* content, uint32_t length,
                                                  const type_u256* kek, uint32_t unused,
                                                  uint8_t* out);

// Ways through a container, from element to element. What is not found is null.

// The element that tells how the password's key is made; behind it come the sealed objects.
uint8_t* pkcs15_get_pkcs15content(const uint8_t* container);
typedef struct pkcs15_kek_t {
    uint8_t* salt;
    uint16_t iterations;
} pkcs15_kek_t;
pkcs15_kek_t pkcs15_get_pkcs15_KEK(const uint8_t* element);
// Of a SET that holds a wrapped key.
typedef struct pkcs15_cek_t {
    uint8_t* key_id;  // its content
    uint8_t* ukm;
    uint8_t* key;
    uint8_t* mac;
} pkcs15_cek_t;
pkcs15_cek_t pkcs15_get_pkcs15_CEK(const uint8_t* element);
// Of the SEQUENCE behind that SET.
typedef struct pkcs15_data_t {
    uint8_t* iv;
    uint8_t* ciphertext;
} pkcs15_data_t;
pkcs15_data_t pkcs15_get_pkcs15_data(const uint8_t* element);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
