// Values of a fixed width, passed by address. Both container libraries use them, so one source can
// use both; only quelcrypt/{cipher,hash,pkcs15}.h and xcont/{gost,pkcs15}.h exclude each other, as
// some of their functions have the same names.
#pragma once

#include <stdint.h>

typedef struct type_u64 {
    uint8_t bytes[8];
} type_u64;
// As a number, the least significant byte comes first.
typedef struct type_u256 {
    uint8_t bytes[32];
} type_u256;
typedef struct type_u512 {
    uint8_t bytes[64];
} type_u512;
typedef struct type_u1024 {
    uint8_t bytes[128];
} type_u1024;

// A key or a digest of 32 or 64 bytes. A short one comes first.
typedef struct TSecretKey {
    uint8_t bytes[64];
} TSecretKey;
typedef struct THash {
    uint8_t bytes[64];
} THash;

typedef enum gost_key_type {
    SEC_KEY_256 = 1,
    SEC_KEY_512 = 2,
} gost_key_type;
