/*
 * Starts and stops the underlying library once for the whole process and draws random bytes from
 * its generator. The random functions here first call TWCrypt_init_test, which starts the library
 * on first use but leaves it alone once a caller has stopped it. The lock keeps starts and stops
 * in order, and the atomic state lets that test read it without the lock. The rest turns small
 * index numbers into S-boxes and curves.
 */
#include "quelcrypt/library.h"

#include <atomic>
#include <cstring>
#include <mutex>

#include "common/wipe.h"
#include "gostcontexts/seed.h"
#include "twcrypt/cipher.h"
#include "twcrypt/random.h"

namespace {

enum class State {
    Unused,
    Started,
    Stopped,  // by the caller, who also starts it again
};

constinit std::mutex changing;
constinit std::atomic<State> state = State::Unused;

constinit random_seed_t seed{};

}  // namespace

uint8_t TWC_to_QUEL_init() {
    const std::scoped_lock lock(changing);
    if (state == State::Started) return TWC_STATUS_OK;
    const twcStatus_t status = twcAcquire();
    // A failed start leaves the state as it was, so the next call tries again.
    if (status == TWC_STATUS_OK) state = State::Started;
    return static_cast<uint8_t>(status);
}

int TWC_to_QUEL_cleanup() {
    const std::scoped_lock lock(changing);
    if (state == State::Started) {
        twcRelease();
        state = State::Stopped;
    }
    return TWC_STATUS_OK;
}

void TWCrypt_init_test() {
    if (state == State::Unused) TWC_to_QUEL_init();
}

// Indexes without a case of their own, such as 0, 2 and 3, give CryptoPro A; no index is refused.
uint32_t TWCrypt_sbox(uint8_t index) {
    switch (index) {
        case 1:
            return TWC_SBOX_GOSTR3411_94_CRYPTOPRO;
        case 4:
            return TWC_SBOX_CRYPTOPRO_B;
        case 5:
            return TWC_SBOX_CRYPTOPRO_C;
        case 6:
            return TWC_SBOX_CRYPTOPRO_D;
        case 7:
            return TWC_SBOX_TC26_Z;
        default:
            return TWC_SBOX_CRYPTOPRO_A;
    }
}

const gost3410_param_t* TWCrypt_par_2001(uint8_t index) {
    return index == 2   ? &gost3410_param_GostR3410_2001_CryptoPro_B_ParamSet
           : index == 3 ? &gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet
                        : &gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet;
}

const gost3410_param_t* TWCrypt_par_2012(uint8_t index) {
    return index == 2 ? &gost3410_param_tc26_gost_3410_12_512_paramSetB
                      : &gost3410_param_tc26_gost_3410_12_512_paramSetA;
}

int PRNG_init(const uint8_t* start) {
    constexpr int refused = 3;
    if (!start) return refused;
    // A later start would take the seed away again.
    TWCrypt_init_test();
    return kvr::gost::startFromSeed(nullptr, start, &seed) ? 0 : refused;
}

// The pointer leads to the one static seed, which the next call here or of PRNG_init overwrites,
// so callers copy the bytes out first.
uint8_t* PRNG_get_RAND_ptr() {
    TWCrypt_init_test();
    // A generator that happens to reseed itself leaves a seed here too. Either serves.
    return random_generate(nullptr, &seed, sizeof seed, nullptr, &seed)
               ? nullptr
               : reinterpret_cast<uint8_t*>(&seed);
}

int PRNG_get(type_u256* out) {
    if (!out) return 2;
    TWCrypt_init_test();
    // A generator that is due for reseeding stays so until somebody takes the next seed.
    kvr::Wiped<random_seed_t> next_seed;
    return random_generate(nullptr, out, sizeof *out, nullptr, &next_seed) ? 1 : 0;
}

void quel_memcpy(void* destination, const void* source, int32_t count) {
    std::memcpy(destination, source, count);
}
