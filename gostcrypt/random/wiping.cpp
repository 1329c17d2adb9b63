#include <unistd.h>

#include <cstring>

#include "common/wipe.h"
#include "gostcrypt/random/random.h"

namespace twc {
namespace {

constinit random_t memResetRNG = unseeded_generator;

twcStatus_t overwrite(void* buffer, std::size_t length) {
    random_seed_t unused;  // without it, the generator would reseed itself for every block
    return random_generate(&memResetRNG, buffer, length, nullptr, &unused);
}

}  // namespace

twcStatus_t twcpMemResetRandomInit() {
    twcStatus_t status = TWC_STATUS_FAILED;
    // The generator's own tests refuse about one good seed in 110,000.
    for (int attempt = 0; attempt < 5 && status != TWC_STATUS_OK; ++attempt) {
        kvr::Wiped<random_seed_t> seed;
        if (getentropy(&seed, sizeof seed)) return TWC_STATUS_FAILED;
        const LockedRandom state(&memResetRNG);
        *state = unseeded_generator.state;
        status = random_set_custom_seed_unlocked(*state, seed, nullptr);
    }
    return status;
}

}  // namespace twc

int twc_memreset_s(void* buffer, size_t length) {
    if (!buffer || static_cast<ptrdiff_t>(length) < 0) return -1;
    if (length == 0) return 0;
    auto status = twc::overwrite(buffer, length);
    // Not seeded before the start, and broken when a reseeding failed its tests.
    if (status != TWC_STATUS_OK && twc::twcpMemResetRandomInit() == TWC_STATUS_OK)
        status = twc::overwrite(buffer, length);
    if (status != TWC_STATUS_OK) kvr::wipe(buffer, length);
    return status;
}

int twc_memset_s(void* buffer, size_t length, int value, size_t count) {
    if (!buffer || static_cast<ptrdiff_t>(length) < 0 || count > length) return -1;
    std::memset(buffer, value, count);
    return 0;
}
