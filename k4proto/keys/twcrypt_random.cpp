/*
 * Wraps a generator of libtwcrypt and hands on the seeds it issues. Every form of generate ends in
 * draw, which refuses until the generator is fully ready and fills its seed container only when
 * there is a new seed, so an empty container tells the callers that nothing needs storing. Seeding
 * and entropy go to the library directly and give back a seed as well. The two functions at the
 * end share generators across the process.
 */
#include "k4proto/keys/twcrypt_random.h"

#include <algorithm>
#include <mutex>

#include "common/require.h"
#include "common/wipe.h"
#include "gostcontexts/seed.h"
#include "k4proto/keys/platform.h"
#include "k4proto/log.h"

namespace crypto {
namespace {

// asSeed and draw treat raw bytes and random_seed_t as the same 40 bytes, so a struct of another
// size must not compile.
static_assert(sizeof(random_seed_t) == gost_seed_len);

// Size the container to gost_seed_len first: the library writes a whole seed through this pointer.
random_seed_t* asSeed(K4SecContainer& bytes) {
    return reinterpret_cast<random_seed_t*>(bytes.data());
}

/// `next` is written only when there is a new seed.
twcStatus_t draw(random_t& generator, void* out, std::size_t size, K4SecContainer& next) {
    // Even 99 percent is refused, before `out` or `next` is touched.
    if (random_get_ready_percent(&generator) != 100) {
        k4proto::log::error("twcryptRandom::generateImpl not ready");
        return TWC_STATUS_FAILED;
    }
    // On the stack: TLS draws for every record.
    kvr::Wiped<random_seed_t> seed;
    int updated;
    // Any status but zero leaves here, before `updated` and `seed` are read.
    if (const auto status = random_generate(&generator, out, size, &updated, &seed)) {
        k4proto::log::error("twcryptRandom::generateImpl random_generate err code: {}", status);
        return status;
    }
    if (updated) {
        next.assign(&seed, gost_seed_len);
        k4proto::log::info("twcryptRandom::generate seed updated!");
    }
    return TWC_STATUS_OK;
}

}  // namespace

twcryptRandom::twcryptRandom() {
    KVR_REQUIRE(random_init(&generator_) == TWC_STATUS_OK);
}
twcryptRandom::~twcryptRandom() {
    random_cleanup(&generator_);
}

bool twcryptRandom::isReady() const {
    return getReadyPercent() == 100;
}
int twcryptRandom::getReadyPercent() const {
    return random_get_ready_percent(&generator_);
}

bool twcryptRandom::setCustomSeed(const K4SecContainer& seed, K4SecContainer& next) const {
    // The library writes into a container of its own, so that `next` keeps its old content if the
    // start fails.
    K4SecContainer fresh(gost_seed_len);
    // The length is tested first, so startFromSeed never sees a seed that is too short.
    if (seed.size() != gost_seed_len ||
        !kvr::gost::startFromSeed(&generator_, seed.data(), asSeed(fresh))) {
        k4proto::log::error("twcryptRandom::generate set custom seed failed");
        return false;
    }
    next = std::move(fresh);
    return true;
}

bool twcryptRandom::setCustomSeed(const K4MaskedSecContainer<40>& seed,
                                  K4MaskedSecContainer<40>& next) const {
    K4SecContainer plain;
    if (!setCustomSeed(seed.body(), plain)) return false;
    k4proto::log::debug("twcryptRandom::generate new seed installed, next seed obtained");
    next.assign(plain);
    return true;
}

bool twcryptRandom::generate(K4SecContainer& out, std::size_t size, K4SecContainer& next) const {
    // The resizing comes before the draw, so after a failure `out` has the new size but no random
    // content to rely on.
    out.init(size);
    return draw(generator_, out.data(), size, next) == TWC_STATUS_OK;
}

bool twcryptRandom::generate(K4MaskedSecContainer<32>& out, K4MaskedSecContainer<40>& next,
                             int* updated) const {
    K4SecContainer plain, seed;
    if (!generate(plain, out.size(), seed)) return false;
    out.assign(plain);
    if (!seed.empty()) {
        next.assign(seed);
        // Nothing here sets it to 0; a caller who wants to test it must do so beforehand.
        if (updated) *updated = 1;
    }
    return true;
}

int twcryptRandom::generate(K4SecContainer& out, std::size_t size, const NewSeed& store) const {
    out.init(size);
    return generate(out.data(), size, store);
}

int twcryptRandom::generate(unsigned char* out, std::size_t size, const NewSeed& store) const {
    K4SecContainer seed;
    const auto status = draw(generator_, out, size, seed);
    if (status) return status == TWC_STATUS_RNG_TEST_FAILED ? 1 : 2;
    // `store` runs on the drawing thread, after `out` is filled and only if there is a new seed.
    if (!seed.empty() && store) store(std::make_shared<K4SecContainer>(std::move(seed)));
    return 0;
}

int twcryptRandom::addEntropy(const std::vector<Entropy>& samples,
                              K4MaskedSecContainer<40>& next) const {
    std::vector<random_entropy_item_t> items;
    for (const auto& [kind, data, bits] : samples) {
        KVR_REQUIRE(kind <= 1);
        // The library counts the kinds the other way round: 0 becomes 1 and 1 becomes 0. Items
        // only point to the samples' data, which must live until the call below returns.
        items.push_back({kind == 0 ? 1 : 0, static_cast<const std::uint8_t*>(data),
                         static_cast<std::int32_t>(bits)});
    }
    // Noise, unless the generator has a seed to store.
    K4SecContainer seed;
    seed.init(gost_seed_len);
    seed.wipe();
    if (const auto status =
            random_add_entropy(&generator_, items.data(), items.size(), asSeed(seed))) {
        k4proto::log::error("twcryptRandom::addEntropy random add entropy failed");
        return status == TWC_STATUS_FAILED ? 1 : 2;
    }
    k4proto::log::debug("twcryptRandom::addEntropy added entropy portion of\tpart(s) {}",
                        samples.size());
    // Written on every success, so the content counts as a seed only once isReady() holds.
    next.assign(seed);
    if (isReady()) k4proto::log::debug("twcryptRandom::addEntropy (seed updated!)");
    return 0;
}

int twcryptRandom::revokeLastEntropy() const {
    return random_revoke_last_entropy(&generator_);
}
int twcryptRandom::revokeAllEntropy() const {
    random_revoke_all_entropy(&generator_);
    return 0;
}

// Neither generator is ever destroyed: other threads may draw until the process is gone.

std::shared_ptr<randomInterface> getGostRandom(bool recreate) {
    static std::mutex mutex;
    static auto& generator = *new std::shared_ptr<randomInterface>;
    // Covers the test and the replacement together, so threads that arrive first at the same time
    // get the same generator.
    const std::lock_guard lock(mutex);
    if (recreate || !generator) generator = std::make_shared<twcryptRandom>();
    return generator;
}

std::shared_ptr<randomInterface> getConnectionRandom() {
    // Needs no mutex: C++ initialises a local static once, even with several threads, and this
    // pointer never changes afterwards.
    static const auto& generator =
        *new std::shared_ptr<randomInterface>(std::make_shared<twcryptRandom>());
    return generator;
}

}  // namespace crypto
