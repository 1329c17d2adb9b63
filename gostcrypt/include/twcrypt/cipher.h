// GOST 28147-89 and the ciphers of GOST R 34.12-2015, Kuznyechik and Magma, in their modes.
#pragma once

#include "twcrypt/key.h"

#ifdef __cplusplus
extern "C" {
#endif

// Modes. GOST 28147-89 contexts know MAC, ECB, CTR, CBC and CFB.
enum {
    TWC_MODE_MAC = 0x1000101,
    TWC_MODE_ECB = 0x1000102,
    TWC_MODE_CTR = 0x1000103,
    TWC_MODE_OFB = 0x1000104,
    TWC_MODE_CBC = 0x1000105,
    TWC_MODE_CFB = 0x1000106,
    TWC_MODE_CTR_ACPKM = 0x1000107,
    TWC_MODE_OMAC_ACPKM = 0x1000108,
};

// ---- GOST 28147-89: substitution boxes

// An S-box argument is one of these numbers or the address of a caller's own object.
typedef uintptr_t twcSbox_t;
enum {
    TWC_SBOX_DEFAULT = 0x1010100,  // the same object as TWC_SBOX_TC26_Z
    TWC_SBOX_GOSTR3411_94_TEST = 0x1010101,
    TWC_SBOX_GOSTR3411_94_CRYPTOPRO = 0x1010102,
    TWC_SBOX_GOST28147_TEST = 0x1010103,
    TWC_SBOX_CRYPTOPRO_A = 0x1010104,
    TWC_SBOX_CRYPTOPRO_B = 0x1010105,
    TWC_SBOX_CRYPTOPRO_C = 0x1010106,
    TWC_SBOX_CRYPTOPRO_D = 0x1010107,
    TWC_SBOX_TC26_Z = 0x1010108,
    TWC_SBOX_RDP_A = 0x1010109,
    TWC_SBOX_RDP_003 = 0x101010A,
    TWC_SBOX_RDP_006 = 0x101010B,
};

// `packed` holds 16 rows of 4 bytes; byte j of row x is S(2j+1)(x) | S(2j+2)(x) << 4.
typedef struct twcGost89Sbox_t {
    uint8_t packed[64];
    uint32_t mark;           // "SBOX" once the tables below are filled
    uint32_t table[4][256];  // substitution of byte k of the round value, rotated left by 11 bits
} twcGost89Sbox_t;

// Prepares a zeroed object of the caller's from 64 packed bytes, or from its own when `packed` is
// null. Once prepared, an object never changes.
TWC_API twcStatus_t twcGost89SboxInit(twcSbox_t sbox, const uint8_t* packed);
TWC_API void twcGost89SboxFree(twcSbox_t sbox);  // the memory stays the caller's

// ---- GOST 28147-89: contexts of one stream or of eight independent ones

// Mode flag: key, IV and blocks are read and written end to end reversed.
enum { TWC_GOST89_REVERSED = 1 };

typedef struct twcGost89Ctx_t {
    uint32_t mode;
    uint32_t flags;
    uint32_t streams;     // 1 or 8
    uint32_t iv_pending;  // a bit for each stream whose IV the next data turns into the CTR counter
    const twcGost89Sbox_t* sbox;
    // For each stream; `state`, `block` and `position` are all that a copy needs to go on.
    uint8_t state[8][8];  // chaining value, CTR counter or running MAC, up to the last whole block
    uint8_t block[8][8];  // a block that has only begun: its gamma, or its data for the MAC
    uint8_t position[8];  // bytes of that block already used
    uint8_t mac[8][8];    // MAC of the data so far
} twcGost89Ctx_t;

// One stream of an array call; the library advances length, in and out.
typedef struct twcGost89Vio_t {
    uint64_t length;
    const uint8_t* in;
    uint8_t* out;
    const genkey_t* key;  // 32 bytes
    const uint8_t* iv;    // 8 bytes for twcGost89SetState, which clears the pointer
    uint32_t flags;       // TWC_VIO_*
} twcGost89Vio_t;
enum {
    TWC_VIO_PARTIAL = 1,             // the data so far ends inside a block
    TWC_VIO_FINISHED = 2,            // no data left
    TWC_VIO_FED = 4,                 // took data in this call
    TWC_VIO_SKIP = (int)(1u << 31),  // set by the caller: leave this stream out
};

TWC_API twcStatus_t twcGost89CtxAlloc(twcGost89Ctx_t** out, uint32_t streams);
TWC_API twcStatus_t twcGost89CtxInit(twcGost89Ctx_t* context, uint32_t streams, twcSbox_t sbox);
TWC_API twcStatus_t twcGost89CtxAllocInitialized(twcGost89Ctx_t** out, uint32_t streams,
                                                 twcSbox_t sbox);
TWC_API void twcGost89CtxFree(twcGost89Ctx_t* context);
TWC_API twcStatus_t twcGost89SetMode(twcGost89Ctx_t* context, uint32_t mode, uint32_t flags);
// For contexts that work before the library is started. Later it is refused.
TWC_API twcStatus_t twcGost89SetMemResetWithConst(twcGost89Ctx_t* context);
TWC_API twcStatus_t twcGost89SetState(twcGost89Ctx_t* context, twcGost89Vio_t* streams,
                                      uint32_t count);
TWC_API twcStatus_t twcGost89SetStateSimple(twcGost89Ctx_t* context, const uint8_t* iv);
// Streams of unequal length stop together, behind the shortest: TWC_STATUS_END. The others go on in
// the next call, with TWC_VIO_SKIP set for those that are finished.
TWC_API twcStatus_t twcGost89Encrypt(twcGost89Ctx_t* context, twcGost89Vio_t* streams,
                                     uint32_t count);
TWC_API twcStatus_t twcGost89Decrypt(twcGost89Ctx_t* context, twcGost89Vio_t* streams,
                                     uint32_t count);
TWC_API twcStatus_t twcGost89MAC(twcGost89Ctx_t* context, twcGost89Vio_t* streams, uint32_t count);
// One stream; `in` and `out` may be the same. Data may come in pieces of any length, except in ECB
// and CBC, which take whole blocks.
TWC_API twcStatus_t twcGost89EncryptSimple(twcGost89Ctx_t* context, const genkey_t* key,
                                           const void* in, void* out, uint64_t length);
TWC_API twcStatus_t twcGost89DecryptSimple(twcGost89Ctx_t* context, const genkey_t* key,
                                           const void* in, void* out, uint64_t length);
TWC_API twcStatus_t twcGost89MACSimple(twcGost89Ctx_t* context, const genkey_t* key,
                                       const void* data, uint64_t length);
// 8 bytes for each stream: the MAC of its data so far, filled up with zeros.
TWC_API twcStatus_t twcGost89MACGetValue(twcGost89Ctx_t* context, void* out);

// ---- GOST R 34.12-2015 in the modes of GOST R 34.13-2015

enum { TWC_GOST15 = 1 };                                  // the only "algorithm"
enum { TWC_BLOCK_MAGMA = 8, TWC_BLOCK_KUZNYECHIK = 16 };  // the block length chooses the cipher

// A context in the caller's own memory starts zeroed, with only block_length set, before
// twcGost15CtxInit: that call frees the IV copy of the message before. twcpGost15FreeIVStorage or
// twcGost15CtxFree releases the last one.
typedef struct twcGost15Ctx_t {
    uint32_t mode;
    uint32_t flags;  // whether a message in pieces is open, and in which direction
    uint32_t block_length;
    uint32_t tail_length;
    uint8_t tail[16];  // data that waits for the rest of its block; for a MAC, for whatever follows
    uint8_t mac[16];   // running MAC, up to the tail
    // The IV, which moves on with the message: a counter, or the shift register of OFB, CBC and
    // CFB.
    uint64_t iv_length;    // 0: none was set
    uint8_t short_iv[16];  // up to one block, and all counters
    uint8_t* long_iv;      // else null; owned
    // key meshing
    uint64_t section_size;         // N, bytes
    uint64_t master_section_size;  // T*, bytes
    uint64_t sections_done;        // CTR-ACPKM
    uint64_t section_left;         // bytes
    uint64_t portions_used;        // OMAC-ACPKM: section keys taken so far
    uint64_t portion_blocks_left;  // message blocks until the next one
} twcGost15Ctx_t;

// The library advances length, in and out, and moves the IV on in place. In the CTR modes the IV is
// the counter, a whole block.
typedef struct twcGost15Vio_t {
    uint64_t length;
    const uint8_t* in;
    uint8_t* out;
    const genkey_t* key;  // 32 bytes
    uint8_t* iv;
    uint64_t iv_length;
    uint32_t flags;  // TWC_VIO_*
} twcGost15Vio_t;

TWC_API twcStatus_t twcGost15CtxAlloc(twcGost15Ctx_t** out, uint32_t algorithm,
                                      uint32_t block_length);
TWC_API twcStatus_t twcGost15CtxInit(twcGost15Ctx_t* context, uint32_t algorithm);
TWC_API twcStatus_t twcGost15CtxAllocInitialized(twcGost15Ctx_t** out, uint32_t algorithm,
                                                 uint32_t block_length);
TWC_API void twcGost15CtxFree(twcGost15Ctx_t* context);
TWC_API void twcpGost15FreeIVStorage(twcGost15Ctx_t* context);
// For the context that makes the noise for wiping: no call on it may ask for noise. None does.
TWC_API twcStatus_t twcGost15ForGenerator(twcGost15Ctx_t* context);
TWC_API twcStatus_t twcGost15SetMode(twcGost15Ctx_t* context, uint32_t mode, uint32_t flags);
// After the mode and before the IV: the key changes every `section_size` bytes. CTR-ACPKM takes 0
// as `master_section_size`. Every call derives the keys of all sections before it again, so a long
// message should come in long pieces.
TWC_API twcStatus_t twcGost15SetParametersACPKM(twcGost15Ctx_t* context, uint64_t section_size,
                                                uint64_t master_section_size);
// Starts a message. The CTR modes use the first half block of the IV.
TWC_API twcStatus_t twcGost15SetState(twcGost15Ctx_t* context, twcGost15Vio_t* stream,
                                      uint32_t count);
TWC_API twcStatus_t twcGost15SetStateSimple(twcGost15Ctx_t* context, const void* iv,
                                            uint64_t iv_length);

TWC_API twcStatus_t twcGost15Encrypt(twcGost15Ctx_t* context, twcGost15Vio_t* stream,
                                     uint32_t count);
TWC_API twcStatus_t twcGost15Decrypt(twcGost15Ctx_t* context, twcGost15Vio_t* stream,
                                     uint32_t count);
// A whole message in one call. ECB and CBC fill the last block up with zeros when they encrypt, so
// `out` needs room for the length rounded up to a whole block; they decrypt whole blocks only.
TWC_API twcStatus_t twcGost15EncryptSimple(twcGost15Ctx_t* context, const genkey_t* key,
                                           const void* in, void* out, uint64_t length);
TWC_API twcStatus_t twcGost15DecryptSimple(twcGost15Ctx_t* context, const genkey_t* key,
                                           const void* in, void* out, uint64_t length);
// A message in pieces. Update writes the blocks that are complete by now, Final the rest. A null
// `out` asks for the size of the output; otherwise `out_length` is the room there is. `in` and
// `out` may be the same as long as every piece is a number of whole blocks.
TWC_API twcStatus_t twcGost15EncryptUpdate(twcGost15Ctx_t* context, const genkey_t* key,
                                           const void* in, uint64_t length, void* out,
                                           uint64_t* out_length);
TWC_API twcStatus_t twcGost15DecryptUpdate(twcGost15Ctx_t* context, const genkey_t* key,
                                           const void* in, uint64_t length, void* out,
                                           uint64_t* out_length);
TWC_API twcStatus_t twcGost15EncryptFinal(twcGost15Ctx_t* context, const genkey_t* key, void* out,
                                          uint64_t* out_length);
TWC_API twcStatus_t twcGost15DecryptFinal(twcGost15Ctx_t* context, const genkey_t* key, void* out,
                                          uint64_t* out_length);
// The state of a message, without its key, to go on in another context.
TWC_API twcStatus_t twcGost15SaveState(twcGost15Ctx_t* context, void* out, binstr_t* size);
TWC_API twcStatus_t twcGost15RestoreState(twcGost15Ctx_t* context, const void* state,
                                          uint64_t size);

// Data for a MAC may come in pieces of any length. The value is a whole block; shorter MACs are its
// first bytes. After it the next message may start.
TWC_API twcStatus_t twcGost15MAC(twcGost15Ctx_t* context, twcGost15Vio_t* stream, uint32_t count);
TWC_API twcStatus_t twcGost15MACSimple(twcGost15Ctx_t* context, const genkey_t* key,
                                       const void* data, uint64_t length);
TWC_API twcStatus_t twcGost15MACUpdate(twcGost15Ctx_t* context, const genkey_t* key,
                                       const void* data, uint64_t length);
TWC_API twcStatus_t twcGost15MACGetValue(twcGost15Ctx_t* context, const genkey_t* key, void* out);
TWC_API twcStatus_t twcGost15MACSaveState(twcGost15Ctx_t* context, void* out, uint64_t* size);
TWC_API twcStatus_t twcGost15MACRestoreState(twcGost15Ctx_t* context, const void* state,
                                             uint64_t size);

#ifdef __cplusplus
}
#endif
