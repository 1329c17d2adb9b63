/*
 * Makes OpenSSL draw its random numbers from a generator that can be switched at run time, and
 * tells subscribers about new seeds and failures. RANDAdapter::getInstance installs rand_meth,
 * after which each draw passes through guarded into fill and on to the generator chosen last. The
 * mutex covers only that choice: a draw keeps its own shared pointer and runs outside the lock.
 */
#include "k4proto/crypto/rand_adapter.h"

#include <openssl/rand.h>

#include <mutex>

#include "k4proto/connection/log.h"

namespace {

struct Target {
    std::mutex mutex;
    // The connection generator serves until setRandomTarget picks another.
    std::shared_ptr<crypto::randomInterface> generator = crypto::getConnectionRandom();
};

/// Never destroyed, as OpenSSL draws until the process is gone.
Target& target() {
    static auto& instance = *new Target;
    return instance;
}

// Turns the generator's result, where 0 is success, into OpenSSL's, where 1 is. A result of 1 is
// reported as RandomBroken and any other as InternalFatalError. Subscribers run on the thread that
// draws, before OpenSSL gets its answer.
int fill(unsigned char* buffer, int count) {
    const auto adapter = RANDAdapter::getInstance();
    const int result = RANDAdapter::tw_random()->generate(
        buffer, static_cast<std::size_t>(count),
        [&](const auto& seed) { adapter->notifyRandomSeedUpdate(seed); });
    if (result == 0) return 1;
    adapter->notifyRandomFail(result == 1 ? k4proto::Errors::RandomBroken
                                          : k4proto::Errors::InternalFatalError);
    return 0;
}

// OpenSSL is written in C: what the subscribers throw must not reach it.
template <auto function, typename... Args>
int guarded(Args... args) {
    try {
        return function(args...);
    } catch (const std::exception& error) {
        k4proto::log::error("RANDAdapter: {}", error.what());
    } catch (...) {
        k4proto::log::error("RANDAdapter: unknown exception");
    }
    // Zero means failure to OpenSSL in each method wrapped this way, so an exception never passes
    // for random data.
    return 0;
}

/// The generator takes no seeds from OpenSSL, which only learns whether it works.
int seed(const void*, int) {
    const auto generator = RANDAdapter::tw_random();
    K4MaskedSecContainer<40> next;
    // A generator that is ready is left untouched; otherwise it is asked to gather entropy itself,
    // with 0 as success.
    return generator->isReady() || generator->addEntropy({}, next) == 0;
}

int isReady() {
    return RANDAdapter::tw_random()->isReady();
}

// Bytes come from fill alone: `add` accepts its input and ignores it, and `pseudorand` writes
// nothing.
const RAND_METHOD rand_meth{
    .seed = guarded<seed, const void*, int>,
    .bytes = guarded<fill, unsigned char*, int>,
    .cleanup = [] {},
    .add = [](const void*, int, double) { return 1; },
    .pseudorand = [](unsigned char*, int) { return 0; },
    .status = guarded<isReady>,
};

}  // namespace

// The static makes installation happen once, even when several threads come first together.
std::shared_ptr<RANDAdapter> RANDAdapter::getInstance() {
    static const auto& instance = *new std::shared_ptr<RANDAdapter>([] {
        RAND_set_rand_method(&rand_meth);
        return std::make_shared<RANDAdapter>();
    }());
    return instance;
}

void RANDAdapter::setRandomTarget(rand_usage usage) {
    // Fetched before the lock is taken, so that draws need not wait for it. Any usage but
    // `connection` selects the GOST generator.
    auto generator =
        usage == connection ? crypto::getConnectionRandom() : crypto::getGostRandom(false);
    const std::lock_guard lock(target().mutex);
    target().generator = std::move(generator);
}

// Returns a copy, so a draw under way finishes on its generator even if the target is switched
// meanwhile.
std::shared_ptr<crypto::randomInterface> RANDAdapter::tw_random() {
    const std::lock_guard lock(target().mutex);
    return target().generator;
}

RANDAdapter::Connection RANDAdapter::subscribeOnRandomFail(RandomFail function) {
    return randomFail_.connect(std::move(function));
}
RANDAdapter::Connection RANDAdapter::subscribeOnRandomSeedUpdate(SeedUpdate function) {
    return seedUpdate_.connect(std::move(function));
}
void RANDAdapter::notifyRandomFail(k4proto::Errors error) {
    randomFail_(error);
}
void RANDAdapter::notifyRandomSeedUpdate(const std::shared_ptr<K4SecContainer>& seed) {
    seedUpdate_(seed);
}
// Drops the subscriptions of everyone, not just those of the caller.
void RANDAdapter::unsubscribeAll() {
    randomFail_.disconnect_all_slots();
    seedUpdate_.disconnect_all_slots();
}
