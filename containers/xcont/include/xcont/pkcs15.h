// Key containers after PKCS #15: a private key and a 40-byte seed of the random generator, sealed
// under a password of up to 255 bytes.
//
// There are two forms. That of 2012 holds a key of 32 or 64 bytes, that of 2001 one of 32 bytes.
//
// A container is a buffer of the length that its header announces. Whoever has one from outside
// compares ASN1_header_legth + ASN1_get_block_length with what it got, before any call here.
//
// Readers and updates answer
//      0  done
//     30  this is no such container
//     31  the container was altered (only updates look)
//     32  wrong password
//     33  there are no random bytes to be had (updates)
// A reader that fails leaves zeros, and an update that fails leaves the container as it was.
//
// Readers take any password for the form of 2012: a wrong one yields other bytes. An update of a
// copy tells.
#pragma once

#include "twcrypt/random.h"
#include "xcont/gost.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Creation answers the container's length, 0 when it fails. Without `out` it only answers the
// length; otherwise there is room for that many bytes. `usage` has the bits of X.509 key usage, 0
// standing for all. `seed` is what the container keeps; its own keys come from fresh random bytes.
uint32_t pkcs15_create_conteiner_2012(uint8_t* out, const TSecretKey* key, const uint8_t* seed,
                                      unsigned short usage, const void* password,
                                      unsigned char password_length, unsigned char key_type);
uint32_t pkcs15_create_conteiner_new(uint8_t* out, const type_u256* key, const uint8_t* seed,
                                     const void* password, unsigned char password_length,
                                     unsigned short usage);
uint32_t pkcs15_create_conteiner(uint8_t* out, const type_u256* key, const uint8_t* seed,
                                 const void* password, unsigned char password_length);

int pkcs15_get_key_2012_key_type(const uint8_t* container, TSecretKey* key, const void* password,
                                 unsigned char password_length, gost_key_type* type);
int pkcs15_get_rnd_2012(const uint8_t* container, uint8_t* seed, const void* password,
                        unsigned char password_length);
// Without an output, these two only check the password.
int pkcs15_get_key(const uint8_t* container, type_u256* key, const void* password,
                   unsigned char password_length);
int pkcs15_get_rnd(const uint8_t* container, uint8_t* seed, const void* password,
                   unsigned char password_length);
int pkcs15_get_version(const uint8_t* container);  // 1: 2001, 2: 2012, 0: no container

// Put a new random seed in the place of the stored one. `seed` is 40 bytes that help to make it.
int pkcs15_update_2012(uint8_t* container, const void* password, unsigned char password_length,
                       const uint8_t* seed);
int pkcs15_update(uint8_t* container, const void* password, unsigned char password_length,
                  const uint8_t* seed);

// The steps of creation, for a password's key and a generator of the caller's. All answer a length,
// 0 when the generator fails, and only the length without `out`. `next_seed` is where a generator
// that reseeds itself puts the seed to store.
//
// The first two seal `data`: an EnvelopedData without its tag. The others enclose the encapsulated
// content that `out` begins with, `content` being the same address, in an AuthenticatedData.
uint32_t pkcs15_content_create_2012(const void* data, uint32_t length, const type_u256* kek,
                                    uint32_t unused, uint8_t* out, random_t* generator,
                                    random_seed_t* next_seed);
uint32_t pkcs15_content_create(const void* data, uint32_t length, const type_u256* kek,
                               uint32_t unused, uint8_t* out, random_t* generator,
                               random_seed_t* next_seed);
uint32_t CMS_AuthenticatedData_pkcs15_create_2012(const uint8_t* content, uint32_t length,
                                                  const type_u256* kek, uint32_t unused,
                                                  uint8_t* out, random_t* generator,
                                                  random_seed_t* next_seed);
uint32_t CMS_AuthenticatedData_pkcs15_create(const uint8_t* content, uint32_t length,
                                             const type_u256* kek, uint32_t unused, uint8_t* out,
                                             random_t* generator, random_seed_t* next_seed);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
