// GOST R 34.10-2001 and 34.10-2012: signatures, key pairs, and the VKO key agreement.
//
// Private keys and digests are numbers, least significant byte first; public keys are x, then y.
// Signatures are s, then r, each with its most significant byte first. TWCrypt_par_2001 and
// TWCrypt_par_2012 explain `curve`.
//
// Signing and making keys needs random bytes (PRNG_init). What can fail answers a status of
// twcrypt/base.h, and then writes nothing.
#pragma once

#include "containers/values.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

uint8_t GOST_34_10_2001_create_DS(const type_u256* digest, const type_u256* private_key,
                                  type_u512* signature, uint8_t curve);
uint8_t GOST_34_10_2012_create_DS_512_bit(const type_u512* digest, const type_u512* private_key,
                                          type_u1024* signature, uint8_t curve);
// 1: valid, 0: not.
uint8_t GOST_34_10_2001_check_DS(const type_u256* digest, const type_u512* public_key,
                                 const type_u512* signature, uint8_t curve);
uint8_t GOST_34_10_2012_check_DS_512_bit(const type_u512* digest, const type_u1024* public_key,
                                         const type_u1024* signature, uint8_t curve);

uint8_t GOST_34_10_2001_gen_key_pair(type_u256* private_key, type_u512* public_key, uint8_t curve);
uint8_t GOST_34_10_2012_512_gen_key_pair(type_u512* private_key, type_u1024* public_key,
                                         uint8_t curve);
// The public key of a private one.
uint8_t GOST_34_10_2001_gen_open_key(const type_u256* private_key, type_u512* public_key,
                                     uint8_t curve);
uint8_t GOST_34_10_2012_512_gen_open_key(const type_u512* private_key, type_u1024* public_key,
                                         uint8_t curve);

// The key that both sides come to: a hash (GOST R 34.11-94; 2012 with 256 and with 512 bits) of the
// point that they agree on. Fails for a public key that is none.
uint8_t GOST_34_10_2001_VKO(type_u256* out, const type_u64* ukm, const type_u256* private_key,
                            const type_u512* peer, uint8_t curve);
uint8_t GOST_34_10_2012_VKO_256(type_u256* out, const type_u64* ukm, const type_u256* private_key,
                                const type_u512* peer, uint8_t curve);
uint8_t GOST_34_10_2012_VKO_512(type_u512* out, const type_u512* ukm, const type_u512* private_key,
                                const type_u1024* peer, uint8_t curve);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
