// The random generator: Magma in counter mode from a 40-byte seed, tested block by block.
//
// A generator is ready after random_set_custom_seed, or once random_add_entropy has gathered
// enough. Whoever seeds it stores the new seed that comes back in place of the old one, so that no
// seed serves twice. A null generator means the one that the whole process shares.
#pragma once

#include <pthread.h>

#include "twcrypt/base.h"

#ifdef __cplusplus
extern "C" {
#endif

enum { RANDOM_KINDS = 6, RANDOM_POOL_BITS = 1024, RANDOM_HISTORY = 16 };

typedef struct random_seed_t {
    uint8_t key[32];
    uint8_t iv[8];
} random_seed_t;

// Sample bits, least significant bit of each byte first.
typedef struct random_entropy_item_t {
    int32_t kind;  // source, 0 to 5
    const uint8_t* data;
    int32_t bit_count;  // 0 to 1024
} random_entropy_item_t;

typedef struct random_pool_t {
    int32_t bit_count;
    uint8_t bits[RANDOM_POOL_BITS / 8];
} random_pool_t;

typedef struct random_batch_t {
    int32_t bits[RANDOM_KINDS];  // added to each pool
} random_batch_t;

typedef struct random_state_t {
    int32_t ready;   // percent; 100: seeded and usable
    int32_t seeded;  // holds a key, which outlives the loss of all entropy
    int32_t broken;  // for good, until random_init
    // the generator
    uint8_t key[32];
    uint64_t counter;
    uint8_t keystream[512];   // made in advance
    uint32_t keystream_left;  // bytes at its end that are not used yet
    uint8_t block[32];        // the running output block
    uint64_t output_count;    // bytes since the last seeding
    uint64_t byte_limit;
    uint64_t age_limit;       // seconds
    uint64_t seeding_time;    // calendar seconds, 0: there is no next seed
    random_seed_t next_seed;  // of the next automatic reseeding
    int32_t owes_seed;        // the last reseeding had nobody to take the seed to store
    // what was gathered to seed it
    random_pool_t pools[RANDOM_KINDS];
    random_batch_t history[RANDOM_HISTORY];  // newest last
    int32_t history_count;
    uint32_t entropy_total;  // estimated bits
    int32_t estimate_failures;
    int32_t statistics_failures;
    int32_t kind1_disabled;
} random_state_t;

typedef struct random_t {
    pthread_mutex_t mutex;  // guards the state
    random_state_t state;
} random_t;

TWC_API twcStatus_t random_init(random_t* generator);
TWC_API void random_cleanup(random_t* generator);
TWC_API int random_get_ready_percent(random_t* generator);
TWC_API twcStatus_t random_set_custom_seed(random_t* generator, const random_seed_t* seed,
                                           random_seed_t* next_seed);
TWC_API void random_set_seed_custom_expiration(random_t* generator, uint64_t byte_limit,
                                               uint64_t age_limit);
// Sets *new_seed to 1 when the generator reseeded itself and wrote the seed to store into
// next_seed. Answers TWC_STATUS_FAILED and writes nothing when the generator was never seeded or is
// broken.
TWC_API twcStatus_t random_generate(random_t* generator, void* out, uint64_t length, int* new_seed,
                                    random_seed_t* next_seed);
// `seed` receives the seed to store when this batch made the generator ready.
TWC_API twcStatus_t random_add_entropy(random_t* generator, const random_entropy_item_t* items,
                                       uint64_t count, random_seed_t* seed);
TWC_API twcStatus_t random_revoke_last_entropy(random_t* generator);
TWC_API void random_revoke_all_entropy(random_t* generator);
// Estimated bits of entropy in up to 128 bytes; -1: biased, or empty.
TWC_API int random_calc_randomness(const void* data, uint64_t length, int period);

#ifdef __cplusplus
}
#endif
