#include "gostcrypt/random/random.h"

#include <algorithm>
#include <cstring>

#include "common/wipe.h"
#include "gostcrypt/crypto/cipher/gost89.h"
#include "gostcrypt/lib/util.h"

namespace twc {

constinit random_t twcpRandomInstance = unseeded_generator;

namespace {

/// Enciphers the next 64 counters: so many blocks at once take hardly more time than one.
void refillKeystream(random_state_t& state) {
    for (std::size_t i = 0; i < sizeof state.keystream; i += 8) {
        const std::uint64_t counter = __builtin_bswap64(state.counter++);
        std::memcpy(state.keystream + i, &counter, 8);
    }
    kvr::Wiped<Gost89> magma;
    magma.setMagmaKey(state.key);
    magma.encrypt(state.keystream, state.keystream, sizeof state.keystream / 8);
    state.keystream_left = sizeof state.keystream;
}

/// Adds the next 32 bytes of Magma's counter-mode keystream to the running block.
void encipherBlock(random_state_t& state) {
    if (state.keystream_left == 0) refillKeystream(state);
    const std::uint8_t* next = std::end(state.keystream) - state.keystream_left;
    for (std::size_t i = 0; i < sizeof state.block; ++i) state.block[i] ^= next[i];
    state.keystream_left -= sizeof state.block;
}

bool nextBlock(random_state_t& state) {
    for (int attempt = 0; attempt < 5; ++attempt) {
        encipherBlock(state);
        if (random_dynamic_test(state.block) == TWC_STATUS_OK) {
            state.output_count += sizeof state.block;
            return true;
        }
    }
    return false;
}

/// At its limits, and when somebody can at last take the seed that nobody took before.
bool reseedIsDue(const random_state_t& state, const random_seed_t* next_seed) {
    return state.seeding_time && (state.output_count > state.byte_limit ||
                                  time_in_seconds() - state.seeding_time >= state.age_limit ||
                                  (state.owes_seed && next_seed));
}

/// Draws and tests the output that decides whether a new seed is any good.
bool outputIsSound(random_state_t& state) {
    std::array<std::uint8_t, 4096> sample;
    for (int attempt = 0; attempt < 3; ++attempt) {
        if (!random_draw(state, sample)) return false;
        if (random_reglament_test(sample) == TWC_STATUS_OK) return true;
    }
    return false;
}

/// Goes on from the stored next seed. The generator is broken when that fails.
twcStatus_t reseed(random_state_t& state, int* new_seed, random_seed_t* next_seed) {
    const kvr::Wiped<random_seed_t> seed(state.next_seed);
    if (const auto status = random_set_custom_seed_unlocked(state, seed, next_seed)) {
        state.broken = 1;
        clear_gathered(state);
        return status;
    }
    state.owes_seed = !next_seed;
    if (new_seed) *new_seed = 1;
    return TWC_STATUS_OK;
}

}  // namespace

bool random_draw(random_state_t& state, std::span<std::uint8_t> out) {
    while (!out.empty()) {
        if (!nextBlock(state)) return false;
        const auto count = std::min(out.size(), sizeof state.block);
        std::copy_n(state.block, count, out.begin());
        out = out.subspan(count);
    }
    return true;
}

twcStatus_t random_start(random_state_t& state, const random_seed_t& seed,
                         random_seed_t* next_seed) {
    std::ranges::copy(seed.key, state.key);
    // The vector's first half is the upper half of the counter, its second half goes unused.
    std::uint32_t start;
    std::memcpy(&start, seed.iv, 4);
    state.counter = std::uint64_t{__builtin_bswap32(start)} << 32;
    state.keystream_left = 0;
    state.output_count = 0;
    state.owes_seed = 0;
    state.seeded = 1;

    // One to go on from here, one for the caller to store: the same would come to serve twice.
    struct Seeds {
        random_seed_t own, callers;
    };
    kvr::Wiped<Seeds> fresh;
    if (!random_draw(state, bytesOf(fresh))) return TWC_STATUS_RNG_TEST_FAILED;
    if (!outputIsSound(state)) {
        state.broken = 1;
        return TWC_STATUS_FAILED;
    }
    state.next_seed = fresh.own;
    state.seeding_time = time_in_seconds();
    if (next_seed) *next_seed = fresh.callers;
    return TWC_STATUS_OK;
}

twcStatus_t random_set_custom_seed_unlocked(random_state_t& state, const random_seed_t& seed,
                                            random_seed_t* next_seed) {
    std::ranges::fill(state.block, 0);
    state.ready = 100;
    return random_start(state, seed, next_seed);
}

twcStatus_t random_generate_chunk(random_state_t& state, RandomBlock& out, int* new_seed,
                                  random_seed_t* next_seed) {
    const bool passed = nextBlock(state);
    if (!passed) {
        // Without a next seed, the caller can only try again.
        if (!state.seeding_time) return TWC_STATUS_RNG_TEST_FAILED;
        if (const auto status = reseed(state, new_seed, next_seed)) return status;
        if (!nextBlock(state)) return TWC_STATUS_RNG_TEST_FAILED;
    }
    std::ranges::copy(state.block, out.begin());
    return passed && reseedIsDue(state, next_seed) ? reseed(state, new_seed, next_seed)
                                                   : TWC_STATUS_OK;
}

}  // namespace twc

using namespace twc;

twcStatus_t random_init(random_t* generator) {
    if (generator)
        *generator = unseeded_generator;
    else
        *LockedRandom(nullptr) = unseeded_generator.state;
    return TWC_STATUS_OK;
}

void random_cleanup(random_t* generator) {
    {
        const LockedRandom state(generator);
        kvr::wipe(&*state, sizeof *state);
        *state = unseeded_generator.state;
    }
    // The shared generator can be asked at any time, even after the library's end.
    if (generator && generator != &twcpRandomInstance) pthread_mutex_destroy(&generator->mutex);
}

int random_get_ready_percent(random_t* generator) {
    return LockedRandom(generator)->ready;
}

twcStatus_t random_set_custom_seed(random_t* generator, const random_seed_t* seed,
                                   random_seed_t* next_seed) {
    const LockedRandom state(generator);
    if (state->broken) return TWC_STATUS_FAILED;
    if (!seed) return TWC_STATUS_BAD_ARGUMENT;
    return random_set_custom_seed_unlocked(*state, *seed, next_seed);
}

void random_set_seed_custom_expiration(random_t* generator, uint64_t byte_limit,
                                       uint64_t age_limit) {
    const LockedRandom state(generator);
    state->byte_limit = byte_limit;
    state->age_limit = age_limit;
}

twcStatus_t random_generate(random_t* generator, void* out, uint64_t length, int* new_seed,
                            random_seed_t* next_seed) {
    const LockedRandom state(generator);
    if (new_seed) *new_seed = 0;
    if (state->broken) return TWC_STATUS_FAILED;
    if (!out || length == 0) return TWC_STATUS_BAD_ARGUMENT;
    if (!state->seeded) return TWC_STATUS_FAILED;

    std::span target(static_cast<std::uint8_t*>(out), length);
    kvr::Wiped<RandomBlock> block;
    while (!target.empty()) {
        if (const auto status = random_generate_chunk(*state, block, new_seed, next_seed))
            return status;
        const auto count = std::min(target.size(), block.size());
        std::copy_n(block.begin(), count, target.begin());
        target = target.subspan(count);
    }
    return TWC_STATUS_OK;
}
