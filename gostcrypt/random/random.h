// The random generator from within. Everything that takes a state is called with its mutex held.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "gostcrypt/include/twcrypt/random.h"

namespace twc {

using RandomBlock = std::array<std::uint8_t, 32>;

inline constexpr random_t unseeded_generator = [] {
    random_t generator{PTHREAD_MUTEX_INITIALIZER, {}};
    generator.state.byte_limit = 10 << 20;
    generator.state.age_limit = 24 * 60 * 60;
    return generator;
}();

template <typename T>
std::span<std::uint8_t> bytesOf(T& object) {
    return {reinterpret_cast<std::uint8_t*>(&object), sizeof(T)};
}

/// The generator that the whole process shares.
extern random_t twcpRandomInstance;

/// The state of the generator that a public call names, locked for a scope.
class LockedRandom {
public:
    explicit LockedRandom(random_t* generator)
        : generator_(generator ? *generator : twcpRandomInstance) {
        pthread_mutex_lock(&generator_.mutex);
    }
    LockedRandom(const LockedRandom&) = delete;
    ~LockedRandom() { pthread_mutex_unlock(&generator_.mutex); }

    random_state_t& operator*() const { return generator_.state; }
    random_state_t* operator->() const { return &generator_.state; }

private:
    random_t& generator_;
};

/// Fills `out` with output and never reseeds; false when five blocks in a row fail their test.
bool random_draw(random_state_t& state, std::span<std::uint8_t> out);
/// Goes on from another key and tests what comes of it. `next_seed` may be null.
twcStatus_t random_start(random_state_t& state, const random_seed_t& seed,
                         random_seed_t* next_seed);
/// The same from a caller's seed, whose output depends on nothing before.
twcStatus_t random_set_custom_seed_unlocked(random_state_t& state, const random_seed_t& seed,
                                            random_seed_t* next_seed);
/// One block of output, reseeding the generator when that is due.
twcStatus_t random_generate_chunk(random_state_t& state, RandomBlock& out, int* new_seed,
                                  random_seed_t* next_seed);

/// Forgets the gathered entropy and the next seed. The key stays.
void clear_gathered(random_state_t& state);

/// Seeds the generator that twc_memreset_s takes its noise from, even while others wipe.
twcStatus_t twcpMemResetRandomInit();

/// The test of every output block: TWC_STATUS_OK or TWC_STATUS_RNG_TEST_FAILED.
twcStatus_t random_dynamic_test(std::span<const std::uint8_t, 32> block);
/// The test of 4096 bytes after each seeding: TWC_STATUS_OK or TWC_STATUS_FAILED.
twcStatus_t random_reglament_test(std::span<const std::uint8_t, 4096> data);

}  // namespace twc
