#include "k3crypto/random/random.h"

#include <twcrypt.h>

#include <algorithm>
#include <functional>

#include "common/require.h"
#include "common/wipe.h"

namespace K3CRYPTO::Random {
namespace {

constexpr std::size_t seedSize = sizeof(random_seed_t);
using PlainSeed = kvr::Wiped<random_seed_t>;

unsigned char* bytes(PlainSeed& seed) {
    return reinterpret_cast<unsigned char*>(&seed);
}

void hand(PlainSeed& seed, bool there, Seed* out) {
    if (!out) return;
    if (there)
        out->assign(bytes(seed), seedSize);
    else
        out->clear();
}

}  // namespace

bool isReady() {
    return random_get_ready_percent(nullptr) == 100;
}

bool generate(std::size_t length, SecContainer* out, Seed* newSeed) {
    SecContainer fresh;
    fresh.init(length);
    PlainSeed next;
    int reseeded = 0;
    // When nobody takes the seed, the generator keeps it for the next caller who does.
    const auto sink = newSeed ? &next : nullptr;
    if (random_generate(nullptr, fresh.data(), length, &reseeded, sink)) return false;
    hand(next, reseeded, newSeed);
    *out = std::move(fresh);
    return true;
}

bool generate(unsigned char* out, std::size_t length, Seed* newSeed) {
    SecContainer fresh;
    if (!generate(length, &fresh, newSeed)) return false;
    std::copy_n(fresh.data(), length, out);
    return true;
}

bool setCustomSeed(const Seed& seed, Seed* nextSeed) {
    KVR_REQUIRE(seed.size() == seedSize, "invalid seed size");
    SecContainer plain;
    seed.body(plain);
    PlainSeed current, next;
    std::copy_n(plain.data(), seedSize, bytes(current));
    if (random_set_custom_seed(nullptr, &current, &next)) return false;
    hand(next, true, nextSeed);
    return true;
}

int addEntropy(const std::vector<K3Proto::Random::Entropy>& items, Seed* seed) {
    std::vector<random_entropy_item_t> samples;
    for (const auto& item : items) {
        KVR_REQUIRE(item.kind == 0 || item.kind == 1, "unknown kind of entropy");
        samples.push_back({1 - item.kind, item.data, item.bitCount});
    }
    PlainSeed next;
    const auto status = random_add_entropy(nullptr, samples.data(), samples.size(), &next);
    if (status) return status == TWC_STATUS_FAILED ? 1 : 2;
    // isReady() could tell of a seeding by another thread, which left nothing here.
    hand(next, std::any_of(bytes(next), bytes(next) + seedSize, std::identity()), seed);
    return 0;
}

}  // namespace K3CRYPTO::Random

namespace {

/// Across the engine's interface a seed is plain bytes, and no seed an empty text.
void hand(const K3CRYPTO::Random::Seed& seed, std::string* out) {
    if (!out) return;
    SecContainer plain;
    seed.body(plain);
    out->assign(plain.data(), plain.data() + plain.size());
}

}  // namespace

bool RandomTW::isReady() const {
    return K3CRYPTO::Random::isReady();
}

bool RandomTW::setCustomSeed(const char* seed, std::string* nextSeed) const {
    K3CRYPTO::Random::Seed current, next;
    current.assign(reinterpret_cast<const unsigned char*>(seed), current.size());
    if (!K3CRYPTO::Random::setCustomSeed(current, &next)) return false;
    hand(next, nextSeed);
    return true;
}

bool RandomTW::generate(char* out, unsigned long length, std::string* newSeed) const {
    K3CRYPTO::Random::Seed next;
    if (!K3CRYPTO::Random::generate(reinterpret_cast<unsigned char*>(out), length,
                                    newSeed ? &next : nullptr))
        return false;
    hand(next, newSeed);
    return true;
}

void RandomTW::revokeLastEntropy() const {
    random_revoke_last_entropy(nullptr);
}

void RandomTW::revokeAllEntropy() const {
    random_revoke_all_entropy(nullptr);
}

int RandomTW::getReadyPercent() const {
    return random_get_ready_percent(nullptr);
}

int RandomTW::addEntropy(const std::vector<K3Proto::Random::Entropy>& items,
                         std::string* seed) const {
    K3CRYPTO::Random::Seed next;
    next.clear();
    const int result = K3CRYPTO::Random::addEntropy(items, &next);
    hand(next, seed);
    return result;
}

int RandomTW::getSeedSize() const {
    return sizeof(random_seed_t);
}
