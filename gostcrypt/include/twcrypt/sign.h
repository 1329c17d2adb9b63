// GOST R 34.10 signatures and the VKO key agreement, on curves of 256 and 512 bits.
//
// L is 32 or 64 by the curve. Private keys, coordinates and digests are little-endian numbers of L
// bytes; public keys and agreed points are x, then y. Signatures are s, then r.
#pragma once

#include "twcrypt/key.h"

#ifdef __cplusplus
extern "C" {
#endif

// y^2 = x^3 + a x + b modulo p. All numbers little-endian, zero above L bytes.
typedef struct gost3410_param_t {
    uint32_t bits;  // 256 or 512
    uint8_t p[64];
    uint8_t a[64];
    uint8_t m[64];  // order of the group of points
    uint8_t q[64];  // order of the base point; divides m
    uint8_t x[64];  // base point
    uint8_t y[64];
} gost3410_param_t;

// The sets that the functions below work with.
extern TWC_API const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_TestParamSet;
extern TWC_API const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet;
extern TWC_API const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_B_ParamSet;
extern TWC_API const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet;
extern TWC_API const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet;
extern TWC_API const gost3410_param_t gost3410_param_GostR3410_2001_CryptoPro_XchB_ParamSet;
extern TWC_API const gost3410_param_t gost3410_param_tc26_gost_3410_12_256_paramSetA;
extern TWC_API const gost3410_param_t gost3410_param_tc26_gost_3410_12_256_paramSetB;
extern TWC_API const gost3410_param_t gost3410_param_tc26_gost_3410_12_256_paramSetC;
extern TWC_API const gost3410_param_t gost3410_param_tc26_gost_3410_12_256_paramSetD;
extern TWC_API const gost3410_param_t gost3410_param_tc26_gost_3410_12_512_paramSetTest;
extern TWC_API const gost3410_param_t gost3410_param_tc26_gost_3410_12_512_paramSetA;
extern TWC_API const gost3410_param_t gost3410_param_tc26_gost_3410_12_512_paramSetB;
extern TWC_API const gost3410_param_t gost3410_param_tc26_gost_3410_12_512_paramSetC;

enum { TWC_SIGN_BIG_ENDIAN = 1 };  // each half of a signature big-endian, as in certificates

typedef struct sign2012_ctx_t {
    const gost3410_param_t* params;
    genkey_pair_t* keys;
    // To sign: L random bytes. Whoever can guess them, or sees two signatures made with the same,
    // has the private key. To agree on a key: the UKM, a little-endian number of up to L bytes;
    // empty stands for 1.
    binstr_t k;
    int32_t flags;
} sign2012_ctx_t;

// A context can be allocated, with room for L, 2 L and the bytes of k, or put together by the
// caller. In both cases __sign2012_ctx_init binds it to a curve, and leaves keys and k alone.
TWC_API twcStatus_t sign2012_ctx_alloc(sign2012_ctx_t** out, uint64_t secret_length,
                                       uint32_t mask_mode, uint64_t public_length,
                                       uint64_t k_length);
TWC_API void sign2012_ctx_free(sign2012_ctx_t* context);
TWC_API twcStatus_t __sign2012_ctx_init(sign2012_ctx_t* context, const gost3410_param_t* params);
// Copies what is given into the memory of keys and k. The private key stands unmasked afterwards:
// genkey_mask comes next.
TWC_API twcStatus_t sign2012_info_load(sign2012_ctx_t* context, const binstr_t* secret,
                                       const binstr_t* mask, const binstr_t* public_key,
                                       const binstr_t* k);

// Makes the private key of L random bytes, and the public key. TWC_STATUS_FAILED: draw others.
TWC_API twcStatus_t sign2012_generate_pair(sign2012_ctx_t* context, const uint8_t* random);
// Makes the public key of the private one.
TWC_API twcStatus_t sign2012_create_pub_key(sign2012_ctx_t* context);
// TWC_STATUS_SIGN_FAILED: this k yields no signature, draw another.
TWC_API twcStatus_t sign2012_sign(sign2012_ctx_t* context, uint8_t* signature,
                                  const uint8_t* digest);
// TWC_STATUS_FAILED: the signature or the public key is wrong.
TWC_API twcStatus_t sign2012_verify(sign2012_ctx_t* context, const uint8_t* signature,
                                    const uint8_t* digest);
// The point that both sides agree on, which the caller hashes. TWC_STATUS_FAILED: the peer's public
// key is not a point of the curve, or one that would give the private key away.
TWC_API twcStatus_t sign2012_generate_VKO(sign2012_ctx_t* context, uint8_t* point,
                                          const uint8_t* peer);

#ifdef __cplusplus
}
#endif
