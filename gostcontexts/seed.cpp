/*
 * Restarts a random generator from a stored seed mixed with bytes from the system. Each attempt
 * hashes both into a new seed and offers it to the generator; after a refusal the generator is
 * unlocked before the next attempt, or before giving up.
 */
#include "gostcontexts/seed.h"

#include <unistd.h>

#include <algorithm>
#include <array>

#include "gostcontexts/calls.h"

namespace kvr::gost {
namespace {

bool unique(const std::uint8_t* stored, random_seed_t& out) {
    // The stored half comes first, the system's half behind it; the front of the digest becomes
    // the key and the bytes after it the start value.
    Wiped<std::array<std::uint8_t, 2 * sizeof(random_seed_t)>> material;
    std::copy_n(stored, sizeof(random_seed_t), material.begin());
    if (getentropy(material.data() + sizeof(random_seed_t), sizeof(random_seed_t))) return false;
    Wiped<std::array<std::uint8_t, 64>> digest;
    hash2012(material, 512, digest.data());
    std::copy_n(digest.begin(), sizeof out.key, out.key);
    std::copy_n(digest.begin() + sizeof out.key, sizeof out.iv, out.iv);
    return true;
}

/// A refused start locks the generator. Others may be waiting for it.
void unlock(random_t* generator) {
    if (!generator) {
        random_init(nullptr);
        return;
    }
    random_t fresh;
    random_init(&fresh);
    pthread_mutex_lock(&generator->mutex);
    // Takes over only the state: the mutex stays the same object, since other threads may be
    // blocked on it.
    generator->state = fresh.state;
    pthread_mutex_unlock(&generator->mutex);
    random_cleanup(&fresh);
}

}  // namespace

bool startFromSeed(random_t* generator, const std::uint8_t* stored, random_seed_t* next) {
    for (int attempt = 0; attempt < 5; ++attempt) {
        Wiped<random_seed_t> start;
        if (!unique(stored, start)) return false;
        // Good seeds are refused now and then: the tests are statistical.
        if (random_set_custom_seed(generator, &start, next) == TWC_STATUS_OK) return true;
        unlock(generator);
    }
    return false;
}

}  // namespace kvr::gost
