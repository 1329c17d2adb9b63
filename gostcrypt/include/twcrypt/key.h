// Secret keys, kept combined with a mask so that the key itself is in memory only while it is used.
#pragma once

#include "twcrypt/base.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    TWC_MASK_NONE = 0,
    TWC_MASK_XOR = 1,
    TWC_MASK_ADD = 2,  // modulo 2^32, for each little-endian word
};

// The three areas lie in one allocation. Keys whose length is no multiple of 4 are never masked.
typedef struct genkey_t {
    binstr_t key;
    binstr_t scratch;  // noise between key and mask; only with a mask
    binstr_t mask;     // as long as the key; only with a mask
    uint32_t mode;     // TWC_MASK_*
} genkey_t;

typedef struct genkey_pair_t {
    genkey_t secret;
    binstr_t public_key;  // GOST R 34.10: x, then y
} genkey_pair_t;

TWC_API twcStatus_t genkey_alloc(genkey_t* key, uint64_t length, uint32_t mode);
// Takes the object's own length of bytes from `bytes`, and of mask bytes when `mask` is given. The
// key stands unmasked afterwards: genkey_mask comes next.
TWC_API twcStatus_t genkey_load(genkey_t* key, const binstr_t* bytes, const binstr_t* mask);
TWC_API void genkey_mask(genkey_t* key);
TWC_API void genkey_unmask(genkey_t* key);
// The same into `out`, which has room for the key; the object stays as it is.
TWC_API void genkey_mask_to(const genkey_t* key, binstr_t* out);
TWC_API void genkey_unmask_to(const genkey_t* key, binstr_t* out);
// Changes stored key and mask by as many fresh bytes; the key itself stays the same.
TWC_API void genkey_remask(genkey_t* key, const binstr_t* fresh);
TWC_API void genkey_wipe(genkey_t* key);  // keeps the memory
TWC_API void genkey_free(genkey_t* key);  // wipes and releases; harmless when repeated

TWC_API twcStatus_t genkey_pair_alloc(genkey_pair_t* pair, uint64_t secret_length, uint32_t mode,
                                      uint64_t public_length);
TWC_API twcStatus_t genkey_pair_sec_load(genkey_pair_t* pair, const binstr_t* bytes,
                                         const binstr_t* mask);
TWC_API void genkey_pair_wipe(genkey_pair_t* pair);
TWC_API void genkey_pair_free(genkey_pair_t* pair);

#ifdef __cplusplus
}
#endif
