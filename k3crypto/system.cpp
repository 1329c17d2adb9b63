#include "k3crypto/system.h"

#include <twcrypt.h>

#include <atomic>
#include <cstdlib>
#include <ctime>
#include <optional>

#include "common/require.h"
#include "k3crypto/log.h"
#include "k3crypto/random/random.h"

namespace {

constinit std::optional<K3Proto::SharedKeys> shared_keys;
constinit std::atomic<int> acquired = 0;  // starts of libtwcrypt that were ours

void fillStrong(void* out, std::size_t length, MaskedSecContainer<40>* seed) {
    KVR_REQUIRE(K3CRYPTO::Random::isReady(), "Random not ready");
    if (!length) return;
    const bool generated =
        K3CRYPTO::Random::generate(static_cast<unsigned char*>(out), length, seed);
    KVR_REQUIRE(generated, "random generator is ready but broken");
}

}  // namespace

void K3Proto::System::setSharedKeys(const SharedKeys& keys) {
    shared_keys = keys;
}

const K3Proto::SharedKeys& K3Proto::System::sharedKeys() {
    KVR_REQUIRE(shared_keys.has_value(), "the shared keys were not set");
    return *shared_keys;
}

bool K3Proto::System::initialize() {
    std::srand(static_cast<unsigned>(std::time(nullptr)));  // for programs that draw from rand()
    if (twcAcquire() != TWC_STATUS_OK) return false;
    ++acquired;
    return true;
}

void K3Proto::System::deinitialize() {
    if (acquired > 0) {
        --acquired;
        twcRelease();
    }
}

void system_random(unsigned char* out, std::size_t length) {
    arc4random_buf(out, length);
}

void Crypto::fill_random_weak(void* out, std::size_t length) {
    arc4random_buf(out, length);
}

void Crypto::fill_mask_weak(void* out, std::size_t length) {
    arc4random_buf(out, length);
}

void Crypto::fill_mask_strong(void* out, std::size_t length) {
    fillStrong(out, length, nullptr);
}

void Crypto::fill_random_strong(void* out, std::size_t length, SecContainer* seed) {
    MaskedSecContainer<40> next;
    next.clear();
    fillStrong(out, length, seed ? &next : nullptr);
    if (seed) next.body(*seed);
}
