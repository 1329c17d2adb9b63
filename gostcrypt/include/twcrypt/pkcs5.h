// Keys from passwords (PBKDF2), and encryption and MAC under them (PBES2, PBMAC1), with GOST
// algorithms.
#pragma once

#include "twcrypt/hash.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    TWC_PBKDF2 = 0x4010002,
    TWC_PBES2 = 0x4020002,
    TWC_PBMAC1 = 0x4030001,
    TWC_PBKDF2_SHORT_SALT = 0x4030002,  // variant: with TWC_HMAC_2012_512, only 4 bytes of salt
};

typedef struct twcPKCS5CipherParams_t {
    twcSbox_t sbox;     // 0: the S-box that belongs to the request's prf
    const uint8_t* iv;  // 8 bytes; null: zeros
} twcPKCS5CipherParams_t;

typedef struct twcPKCS5Request_t {
    genkey_t* key;  // null: cipher and MAC calls derive a key of their own, and wipe it
    uint32_t kdf;   // TWC_PBKDF2
    uint32_t prf;   // TWC_HMAC_94 or TWC_HMAC_2012_512
    uint64_t iterations;
    const binstr_t* password;
    const binstr_t* salt;
    uint32_t encryptionScheme;  // TWC_PBES2
    uint32_t encryptionMode;    // TWC_MODE_CFB
    uint32_t macScheme;         // TWC_PBMAC1
    uint32_t macMode;           // TWC_MODE_MAC
    const twcPKCS5CipherParams_t* cipherParams;
    uint32_t variant;
} twcPKCS5Request_t;

// Fills the whole key object and leaves its address in the request. At least 1000 iterations and a
// salt of 8 to 32 bytes; the NoCheck forms take any.
TWC_API twcStatus_t twcPKCS5DeriveKey(twcPKCS5Request_t* request, genkey_t* key);
TWC_API twcStatus_t twcPKCS5DeriveKeyNoCheck(twcPKCS5Request_t* request, genkey_t* key);
// The same for one hash each, into the key that the request names. They read nothing of it but
// password, salt, iterations and variant.
TWC_API twcStatus_t twcpPKCS5GostDeriveKey94NoCheck(twcPKCS5Request_t* request);
TWC_API twcStatus_t twcpPKCS5GostDeriveKey2012NoCheck(twcPKCS5Request_t* request);

TWC_API twcStatus_t twcPKCS5Encrypt(const twcPKCS5Request_t* request, const void* in, void* out,
                                    uint64_t length);
TWC_API twcStatus_t twcPKCS5Decrypt(const twcPKCS5Request_t* request, const void* in, void* out,
                                    uint64_t length);
// At most 8 bytes.
TWC_API twcStatus_t twcPKCS5MAC(const twcPKCS5Request_t* request, const void* data, uint64_t length,
                                void* out, uint64_t out_length);

#ifdef __cplusplus
}
#endif
