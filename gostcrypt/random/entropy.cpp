// Entropy that the user produces: gathered in pools, estimated, and in the end hashed into a seed.
#include "gostcrypt/random/entropy.h"

#include <algorithm>

#include "common/wipe.h"
#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/random/random.h"

namespace twc {
namespace {

constexpr int entropy_needed = 259;  // bits

constexpr int periods[RANDOM_KINDS] = {8, 4, 6, 6, 3, 1};  // bits in one sample of each kind

/// What comes of a batch.
enum class Verdict {
    Taken,
    Biased,     // an estimate says that the samples hardly vary
    Patterned,  // all bits together do not look random
    Overflow,   // more bits than a pool holds
};

int readiness(int entropy) {
    return std::min(100, 100 * entropy / entropy_needed);
}

bool valid(const random_entropy_item_t& item) {
    return item.kind >= 0 && item.kind < RANDOM_KINDS && item.bit_count >= 0 &&
           item.bit_count <= RANDOM_POOL_BITS && (item.data || item.bit_count == 0);
}

/// A new entry of the history, in which the oldest makes room.
random_batch_t& beginBatch(random_state_t& state) {
    if (state.history_count == RANDOM_HISTORY) {
        std::shift_left(std::begin(state.history), std::end(state.history), 1);
        --state.history_count;
    }
    return state.history[state.history_count++] = {};
}

/// Keeps the positions of the period at which ten samples hold three to seven ones. Returns how
/// many positions these are.
int keepBalanced(random_pool_t& samples, int period) {
    int ones[8] = {};
    for (int i = 0; i < samples.bit_count; ++i) ones[i % period] += bitAt(samples.bits, i);
    const auto balanced = [](int count) { return count >= 3 && count <= 7; };

    kvr::Wiped<random_pool_t> kept;
    for (int i = 0; i < samples.bit_count; ++i) {
        const auto bit = static_cast<std::uint8_t>(bitAt(samples.bits, i));
        if (balanced(ones[i % period])) append(kept, &bit, 1);
    }
    samples = kept;
    return static_cast<int>(std::count_if(ones, ones + period, balanced));
}

/// Ten samples of every kind, whose entropy is estimated by themselves.
Verdict takeSampleOfEachKind(random_state_t& state,
                             std::span<const random_entropy_item_t, RANDOM_KINDS> items,
                             int& pooled_bits) {
    random_batch_t& batch = beginBatch(state);
    for (std::size_t position = 0; position < items.size(); ++position) {
        const random_entropy_item_t& item = items[position];
        kvr::Wiped<random_pool_t> samples;
        append(samples, item.data, item.bit_count);
        int entropy = 10;
        if (item.kind != 5) {
            const int period = keepBalanced(samples, periods[item.kind]);
            if (period <= 1) continue;
            entropy = calculate_entropy_portion(samples, period);
            if (entropy < 0) return Verdict::Biased;
        }
        state.entropy_total += static_cast<std::uint32_t>(entropy);
        if (!append(state.pools[item.kind], samples.bits, samples.bit_count))
            return Verdict::Overflow;
        batch.bits[item.kind] += samples.bit_count;
        pooled_bits += state.pools[position].bit_count;
    }
    return Verdict::Taken;
}

/// Any other batch: the entropy of all pools is estimated anew.
Verdict takeSamples(random_state_t& state, std::span<const random_entropy_item_t> items,
                    int& pooled_bits) {
    random_batch_t& batch = beginBatch(state);
    for (const auto& item : items) {
        if (item.kind == 1 && state.kind1_disabled) continue;
        if (!append(state.pools[item.kind], item.data, item.bit_count)) return Verdict::Overflow;
        batch.bits[item.kind] += item.bit_count;
    }
    int total = 0;
    for (int kind = 0; kind < RANDOM_KINDS; ++kind) {
        random_pool_t& pool = state.pools[kind];
        if (pool.bit_count == 0) continue;
        const int entropy = calc_bit_array_randomness(pool, periods[kind]);
        if (entropy >= 0) {
            total += entropy;
            pooled_bits += pool.bit_count;
        } else if (kind == 1) {
            // Poor timing samples are no reason to refuse the others.
            state.kind1_disabled = 1;
            pool = {};
        } else {
            return Verdict::Biased;
        }
    }
    state.entropy_total = static_cast<std::uint32_t>(total);
    return Verdict::Taken;
}

/// Derives the generator's key from the gathered bits.
Verdict seedFrom(random_state_t& state, const random_pool_t& gathered, random_seed_t* seed) {
    kvr::Wiped<random_seed_t> hashed;
    std::uint8_t iv[32];
    if (hash2012_message(gathered.bits, gathered.bit_count / 8, hashed.key, sizeof hashed.key) ||
        hash2012_message(hashed.key, sizeof hashed.key, iv, sizeof iv))
        return Verdict::Patterned;
    std::copy_n(iv, sizeof hashed.iv, hashed.iv);
    return random_start(state, hashed, seed) == TWC_STATUS_RNG_TEST_FAILED ? Verdict::Patterned
                                                                           : Verdict::Taken;
}

/// Updates the readiness, and seeds the generator once it has reached 100 %.
Verdict seedWhenReady(random_state_t& state, int pooled_bits, random_seed_t* seed) {
    const int total = static_cast<int>(state.entropy_total);
    state.ready = readiness(total);
    if (state.ready < 100) return Verdict::Taken;
    // The bits of an incomplete byte are not hashed.
    if (total < entropy_needed + pooled_bits % 8) {
        state.ready = 99;
        return Verdict::Taken;
    }
    kvr::Wiped<random_pool_t> gathered;
    for (const auto& pool : state.pools)
        if (!append(gathered, pool.bits, pool.bit_count)) return Verdict::Overflow;
    if (gathered.bit_count < 8 || !statistics_are_sound(gathered)) return Verdict::Patterned;
    return seedFrom(state, gathered, seed);
}

/// Discards a batch with everything before it. The generator forgives this `limit` - 1 times.
twcStatus_t refuse(random_state_t& state, int& failures, int limit) {
    clear_gathered(state);
    if (++failures == limit) state.broken = 1;
    return state.broken ? TWC_STATUS_FAILED : TWC_STATUS_OK;
}

}  // namespace

void clear_gathered(random_state_t& state) {
    state.ready = 0;
    state.entropy_total = 0;
    std::ranges::fill(state.pools, random_pool_t{});
    std::ranges::fill(state.history, random_batch_t{});
    state.history_count = 0;
    state.next_seed = {};
    state.seeding_time = 0;
    std::ranges::fill(state.block, 0);
    state.output_count = 0;
}

}  // namespace twc

using namespace twc;

twcStatus_t random_add_entropy(random_t* generator, const random_entropy_item_t* items,
                               uint64_t count, random_seed_t* seed) {
    const LockedRandom state(generator);
    if (state->broken) return TWC_STATUS_FAILED;
    if (count && !items) return TWC_STATUS_BAD_ARGUMENT;
    const std::span batch(items, count);
    if (!std::ranges::all_of(batch, valid)) return TWC_STATUS_BAD_ARGUMENT;
    const auto adds_nothing = [&state](const random_entropy_item_t& item) {
        return item.bit_count == 0 || (item.kind == 1 && state->kind1_disabled);
    };
    if (std::ranges::all_of(batch, adds_nothing)) {
        // The same pools would bring back the same key, and empty ones switch a seeded generator
        // off. It stays as it is; only the seed that its caller expects is drawn.
        if (!batch.empty()) beginBatch(*state);
        const bool drawn = state->ready < 100 || !seed || random_draw(*state, bytesOf(*seed));
        return drawn ? TWC_STATUS_OK : TWC_STATUS_RNG_TEST_FAILED;
    }

    int pooled_bits = 0;
    Verdict verdict = count == RANDOM_KINDS
                          ? takeSampleOfEachKind(*state, batch.first<RANDOM_KINDS>(), pooled_bits)
                          : takeSamples(*state, batch, pooled_bits);
    if (verdict == Verdict::Taken) verdict = seedWhenReady(*state, pooled_bits, seed);
    switch (verdict) {
        case Verdict::Biased:
            return refuse(*state, state->estimate_failures, 3);
        case Verdict::Patterned:
            return refuse(*state, state->statistics_failures, 4);
        case Verdict::Overflow:
            clear_gathered(*state);
            return TWC_STATUS_OVERFLOW;
        case Verdict::Taken:
            break;
    }
    return state->broken ? TWC_STATUS_FAILED : TWC_STATUS_OK;
}

twcStatus_t random_revoke_last_entropy(random_t* generator) {
    const LockedRandom state(generator);
    if (state->broken) return TWC_STATUS_FAILED;
    if (state->history_count == 0) return TWC_STATUS_OK;
    const random_batch_t last = state->history[--state->history_count];
    int total = 0;
    for (int kind = 0; kind < RANDOM_KINDS; ++kind) {
        const kvr::Wiped<random_pool_t> before(state->pools[kind]);
        random_pool_t& pool = state->pools[kind] = {};
        append(pool, before.bits, std::max(0, before.bit_count - last.bits[kind]));
        if (pool.bit_count == 0) continue;
        const int entropy = calc_bit_array_randomness(pool, periods[kind]);
        if (entropy < 0) {
            clear_gathered(*state);
            return TWC_STATUS_OK;
        }
        total += entropy;
    }
    // Only a seeding makes a generator ready.
    state->ready = std::min(readiness(total), state->seeding_time ? 100 : 99);
    return TWC_STATUS_OK;
}

void random_revoke_all_entropy(random_t* generator) {
    clear_gathered(*LockedRandom(generator));
}

int random_calc_randomness(const void* data, uint64_t length, int period) {
    if (!data || length == 0 || period < 1) return -1;
    kvr::Wiped<random_pool_t> pool;
    const int bits = static_cast<int>(8 * std::min<uint64_t>(length, RANDOM_POOL_BITS / 8));
    append(pool, static_cast<const uint8_t*>(data), bits);
    return calc_bit_array_randomness(pool, period);
}
