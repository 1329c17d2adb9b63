// The library's start, its random bytes, and the numbers that stand for parameters.
#pragma once

#include "containers/values.h"
#include "twcrypt/sign.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// The library starts by itself when it is first asked for random bytes. Once stopped, it waits for
// TWC_to_QUEL_init. Both answer a status of twcrypt/base.h.
uint8_t TWC_to_QUEL_init(void);
int TWC_to_QUEL_cleanup(void);
void TWCrypt_init_test(void);  // the start by itself

// An S-box of GOST 28147-89. 1: GostR3411-94 CryptoPro, 4 to 6: CryptoPro B to D, 7: tc26 Z, any
// other: CryptoPro A.
uint32_t TWCrypt_sbox(uint8_t index);
// A curve of 256 bits (2: CryptoPro B, 3: CryptoPro C, any other: CryptoPro A) and one of 512 bits
// (2: tc26 B, any other: tc26 A).
const gost3410_param_t* TWCrypt_par_2001(uint8_t index);
const gost3410_param_t* TWCrypt_par_2012(uint8_t index);

// Random bytes come from the generator that the whole process shares. Before there are any, it
// needs a seed of 40 bytes, which may have served before: nothing repeats. Answers 0, or 3 when the
// seed is refused.
int PRNG_init(const uint8_t* seed);
// A seed to store for the next start: 40 bytes that stay until the next call. Null when the
// generator is not ready. Callers in several threads take turns.
uint8_t* PRNG_get_RAND_ptr(void);
int PRNG_get(type_u256* out);  // 0; 1: the generator is not ready; 2: null

void quel_memcpy(void* destination, const void* source, int32_t count);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
