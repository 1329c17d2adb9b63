// GOST R 34.11-2012, GOST R 34.11-94, and HMAC over them.
#pragma once

#include "twcrypt/cipher.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    TWC_HASH_2012_256 = 0x2010002,  // 256 means the same
    TWC_HASH_2012_512 = 0x2010003,  // 512 means the same
    TWC_HMAC_94 = 0x2010101,
    TWC_HMAC_2012_256 = 0x2010102,
    TWC_HMAC_2012_512 = 0x2010103,
};

typedef struct twcGostHash2012Ctx_t {
    uint8_t h[64];        // chaining value
    uint8_t n[64];        // message bits so far
    uint8_t sigma[64];    // sum of the message blocks
    uint8_t buffer[64];   // message bytes that wait for a whole block
    int64_t buffered;     // 0 to 63; -1 once finished
    int64_t digest_size;  // bits
} twcGostHash2012Ctx_t;

TWC_API twcStatus_t twcGostHash2012Init(twcGostHash2012Ctx_t* context, uint32_t size);
TWC_API twcStatus_t twcGostHash2012Update(twcGostHash2012Ctx_t* context, const void* data,
                                          uint64_t length);
TWC_API twcStatus_t twcGostHash2012Finalize(twcGostHash2012Ctx_t* context, void* digest);
// The running state, 259 bytes. A null `out` asks for the size.
TWC_API twcStatus_t twcGostHash2012SaveState(const twcGostHash2012Ctx_t* context, void* out,
                                             uint64_t* size);
TWC_API twcStatus_t twcGostHash2012RestoreState(twcGostHash2012Ctx_t* context, const void* state,
                                                uint64_t size);

typedef struct twcGostHash94Ctx_t {
    uint8_t h[32];
    uint8_t l[32];  // message bits so far
    uint8_t sigma[32];
    uint8_t buffer[32];
    int64_t buffered;  // 0 to 31; -1 once finished
    const twcGost89Sbox_t* sbox;
} twcGostHash94Ctx_t;

// S-box 0 means TWC_SBOX_GOSTR3411_94_CRYPTOPRO; `start` is the sum's 32-byte start value, null for
// zero.
TWC_API twcStatus_t twcGostHash94Init(twcGostHash94Ctx_t* context, twcSbox_t sbox,
                                      const uint8_t* start);
TWC_API twcStatus_t twcGostHash94Update(twcGostHash94Ctx_t* context, const void* data,
                                        uint64_t length);
TWC_API twcStatus_t twcGostHash94Finalize(twcGostHash94Ctx_t* context, void* digest);
// 131 bytes; only with the two S-boxes of GOST R 34.11-94.
TWC_API twcStatus_t twcGostHash94SaveState(const twcGostHash94Ctx_t* context, void* out,
                                           uint64_t* size);
TWC_API twcStatus_t twcGostHash94RestoreState(twcGostHash94Ctx_t* context, const void* state,
                                              uint64_t size);

// An HMAC: the hash of the message so far, and the hash states behind the two padded keys. They are
// as secret as the key.
typedef union twcHMACState_t {
    twcGostHash2012Ctx_t hash2012;
    twcGostHash94Ctx_t hash94;
} twcHMACState_t;

typedef struct twcHMACCtx_t {
    twcHMACState_t running, inner, outer;
    const struct twcHMACOps_t* ops;  // the hash
} twcHMACCtx_t;

// `hmac` is one of TWC_HMAC_*.
TWC_API twcStatus_t twcHMACInit(twcHMACCtx_t* context, const binstr_t* key, uint32_t hmac);
TWC_API twcStatus_t twcHMACUpdate(twcHMACCtx_t* context, const binstr_t* data);
// Wipes the context as well, so the next message needs the key again.
TWC_API twcStatus_t twcHMACFinalize(twcHMACCtx_t* context, void* out);
// In one call. They write 32, 32 and 64 bytes.
TWC_API twcStatus_t twcGostHmac94(void* out, const binstr_t* key, const binstr_t* message);
TWC_API twcStatus_t twcGostHmac2012_256(void* out, const binstr_t* key, const binstr_t* message);
TWC_API twcStatus_t twcGostHmac2012_512(void* out, const binstr_t* key, const binstr_t* message);

#ifdef __cplusplus
}
#endif
