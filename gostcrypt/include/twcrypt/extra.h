// Authenticated encryption (MGM), pseudo-random functions, key derivation, key export.
#pragma once

#include "twcrypt/hash.h"
#include "twcrypt/sign.h"

#ifdef __cplusplus
extern "C" {
#endif

// ---- MGM over Kuznyechik or Magma

typedef struct twcAEADCtx_t twcAEADCtx_t;
enum { TWC_AEAD_ASSOCIATED = 1, TWC_AEAD_TEXT = 2 };

// A context serves one message after another, each of which begins with twcAEADCtxInit and a nonce
// that its key has never seen. There is one lane.
TWC_API twcStatus_t twcAEADCtxAlloc(twcAEADCtx_t** out, uint32_t lanes, uint32_t block_length);
TWC_API twcStatus_t twcAEADCtxInit(twcAEADCtx_t* context, uint32_t lanes);
TWC_API twcStatus_t twcAEADCtxAllocInitialized(twcAEADCtx_t** out, uint32_t lanes,
                                               uint32_t block_length);
TWC_API void twcAEADCtxFree(twcAEADCtx_t* context);
// The nonce is as long as a block. Its first bit is ignored.
TWC_API twcStatus_t twcAEADSetNonce(twcAEADCtx_t* context, const uint8_t* nonce);

TWC_API twcStatus_t twcAEADEncryptSimple(twcAEADCtx_t* context, const genkey_t* key,
                                         const void* plaintext, void* ciphertext, uint64_t length,
                                         const void* associated, uint64_t associated_length);
// Needs the expected tag first; writes nothing when it does not match.
TWC_API twcStatus_t twcAEADDecryptSimple(twcAEADCtx_t* context, const genkey_t* key,
                                         const void* ciphertext, void* plaintext, uint64_t length,
                                         const void* associated, uint64_t associated_length);
// The tag of the message that was encrypted, and the one expected of a message to decrypt. They may
// be shorter than a block.
TWC_API twcStatus_t twcAEADImitGetValue(twcAEADCtx_t* context, void* tag, uint64_t length);
TWC_API twcStatus_t twcAEADImitSetValue(twcAEADCtx_t* context, const void* tag, uint64_t length);

// In pieces: associated data first, then text. Plaintext comes out only with the last call. A null
// `out` asks for the size of the output; otherwise `out_length` is the room there is.
TWC_API twcStatus_t twcAEADEncryptUpdate(twcAEADCtx_t* context, const genkey_t* key,
                                         const void* data, uint64_t length, uint32_t type,
                                         void* out, uint64_t* out_length);
TWC_API twcStatus_t twcAEADEncryptFinal(twcAEADCtx_t* context, const genkey_t* key, void* out,
                                        uint64_t* out_length, void* tag, uint64_t tag_length);
TWC_API twcStatus_t twcAEADDecryptUpdate(twcAEADCtx_t* context, const genkey_t* key,
                                         const void* data, uint64_t length, uint32_t type);
TWC_API twcStatus_t twcAEADDecryptFinal(twcAEADCtx_t* context, const genkey_t* key, void* out,
                                        uint64_t* out_length);
// The state of a message in pieces, without its key, to go on in another context.
TWC_API twcStatus_t twcAEADSaveState(twcAEADCtx_t* context, void* out, uint64_t* size);
TWC_API twcStatus_t twcAEADRestoreState(twcAEADCtx_t* context, const void* state, uint64_t size);

// ---- pseudo-random functions over HMAC-GOST R 34.11-2012 (TWC_HMAC_2012_256 or _512)

TWC_API twcStatus_t twcPRFTLS(const genkey_t* secret, const void* label, uint64_t label_length,
                              const void* seed, uint64_t seed_length, uint32_t hmac,
                              uint64_t out_length, void* out);
TWC_API twcStatus_t twcPRFIPsecKeyMat(const genkey_t* key, const binstr_t* s, uint32_t hmac,
                                      uint64_t out_length, void* out);
TWC_API twcStatus_t twcPRFIPsecPrfPlus(const genkey_t* key, const binstr_t* s, uint32_t hmac,
                                       uint64_t out_length, void* out);

// ---- key derivation and export. Keys have 32 bytes unless it says otherwise.

// `counter_length` is R, 1 to 4 bytes; `bits` the length of the output.
TWC_API twcStatus_t twcKDFTree256(const genkey_t* key, const void* label, uint64_t label_length,
                                  const void* seed, uint64_t seed_length, uint32_t counter_length,
                                  uint64_t bits, void* out);
TWC_API twcStatus_t twcKDF256(const genkey_t* key, const void* label, uint64_t label_length,
                              const void* seed, uint64_t seed_length, void* out);
// 64 bytes from the key agreement of both sides, each with its own private and the other's public
// key. `h` has 32 bytes.
TWC_API twcStatus_t twcKEG(const uint8_t* secret, const uint8_t* peer, const uint8_t* h,
                           const gost3410_param_t* params, uint8_t* out);
// A key of any length, encrypted together with its MAC: a block more than the key. The IV is half a
// block. A null `out`, or a key object without memory, asks for the length.
TWC_API twcStatus_t twcKExp15(const genkey_t* key, const genkey_t* encryption_key,
                              const genkey_t* mac_key, const void* iv, uint64_t iv_length,
                              uint32_t block_length, void* out, binstr_t* out_length);
TWC_API twcStatus_t twcKImp15(const void* in, uint64_t length, const genkey_t* encryption_key,
                              const genkey_t* mac_key, const void* iv, uint64_t iv_length,
                              uint32_t block_length, genkey_t* key);
// `ukm` has 8 to 16 bytes, the result 36 more. Both key objects of the wrapped key need a mask.
// When unwrapping answers TWC_STATUS_FAILED, the object holds a wrong key.
TWC_API twcStatus_t twcKeyWrapTC26(const void* ukm, uint64_t ukm_length, const genkey_t* kek,
                                   const genkey_t* key, void* out, uint64_t* out_length);
TWC_API twcStatus_t twcKeyUnwrapTC26(const genkey_t* kek, const void* wrapped, uint64_t length,
                                     genkey_t* key);

#ifdef __cplusplus
}
#endif
