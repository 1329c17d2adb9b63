// The library itself: status codes, start and stop, wiping of secrets, byte strings.
#pragma once

#include <stddef.h>
#include <stdint.h>

#define TWC_API __attribute__((visibility("default")))

#ifdef __cplusplus
extern "C" {
#endif

typedef int twcStatus_t;

enum {
    TWC_STATUS_OK = 0,
    TWC_STATUS_FAILED = 1,            // signature, MAC or self test is wrong; generator not ready
    TWC_STATUS_SHORT_INPUT = 2,       // ends inside an item, or is no whole number of units
    TWC_STATUS_BAD_ARGUMENT = 3,      // null, out of range, or a context that is not set up
    TWC_STATUS_NOT_IMPLEMENTED = 4,   // answered by nothing yet
    TWC_STATUS_BAD_FORMAT = 5,        // malformed or unsupported data, or the wrong mode for it
    TWC_STATUS_NOT_INITIALISED = 6,   // library not started; data for a finished hash
    TWC_STATUS_NO_MEMORY = 7,         // allocation failed, or the output buffer is too small
    TWC_STATUS_STACK_DEPTH = 8,       // ASN.1 nested too deeply
    TWC_STATUS_END = 9,               // nothing more to read
    TWC_STATUS_OVERFLOW = 10,         // beyond a limit
    TWC_STATUS_SIGN_FAILED = 11,      // this k yields no signature: draw another
    TWC_STATUS_LENGTH_MISMATCH = 12,  // a length does not fit
    TWC_STATUS_RNG_TEST_FAILED = 13,  // five blocks of the generator in a row failed their test
};

// Start and stop. twcInit starts the library once for the process and twcCleanup stops it, however
// often it was started. Libraries that live beside others in one process use twcAcquire and
// twcRelease instead: only the last release stops what the first acquire started.
TWC_API twcStatus_t twcInit(void);
TWC_API void twcCleanup(void);
TWC_API twcStatus_t twcAcquire(void);
TWC_API void twcRelease(void);
// TWC_STATUS_OK while the library is started, else TWC_STATUS_NOT_INITIALISED.
TWC_API twcStatus_t twcStatus(void);

// All self tests: of the started library, or as a condition for starting it.
TWC_API twcStatus_t twcTest(void);
TWC_API twcStatus_t twcInitRunTests(void);

// Major, minor and patch number, one byte each.
TWC_API uint32_t twcGetVersion(void);
TWC_API const char* twcGetVersionStr(void);

// Overwrites a secret with noise. Works before the start and after the stop as well, and overwrites
// even when it reports a failure. -1: null buffer, or a length with the top bit set.
TWC_API int twc_memreset_s(void* buffer, size_t length);
// Writes `value` into the first `count` bytes; -1 and nothing written when they exceed the buffer.
TWC_API int twc_memset_s(void* buffer, size_t length, int value, size_t count);

// CRC-32 of zlib and IEEE 802.3.
TWC_API uint32_t twcCRC32(const void* data, size_t length);

// A byte string. It owns its bytes only when binstr_alloc, binstr_realloc or binstr_dup made them;
// then binstr_free releases them. Nothing here wipes.
typedef struct binstr_t {
    uint64_t length;
    uint8_t* data;
} binstr_t;

// Points to the bytes and copies nothing.
TWC_API void __binstr_init(binstr_t* string, const void* data, uint64_t length);
TWC_API twcStatus_t binstr_alloc(binstr_t* string, uint64_t length);
TWC_API twcStatus_t binstr_realloc(binstr_t* string, uint64_t length);
TWC_API void binstr_free(binstr_t* string);
TWC_API twcStatus_t binstr_dup(binstr_t* target, const binstr_t* source);
// 1 when the string has `count` bytes from `offset` on.
TWC_API int binstr_available(const binstr_t* string, uint64_t offset, uint64_t count);
// 1 when the bytes are equal. Not for secrets: the time tells where they differ.
TWC_API int binstr_equals(const binstr_t* a, const binstr_t* b);
// 0 when the memory of `inner` lies within that of `outer`, else 1.
TWC_API int binstr_contains(const binstr_t* outer, const binstr_t* inner);
// Overwrites the string's bytes with as many others.
TWC_API twcStatus_t binstr_copy(binstr_t* string, const void* source, uint64_t length);

// A growable array of equal elements, as the parsed records below hold them.
typedef struct twcpVector_t {
    void* data;             // null until the first element
    uint64_t count;         // elements in use
    uint64_t capacity;      // elements there is room for
    uint64_t element_size;  // bytes
} twcpVector_t;

// The element, or null at and beyond the capacity. Callers keep to `count`.
TWC_API void* twcpVectorValue(const twcpVector_t* vector, uint64_t index);

#ifdef __cplusplus
}
#endif
