/*
 * Puts the library's own generator behind OpenSSL's RAND functions by means of a table of
 * callbacks. The first getInstance installs the table; fill then serves requests from the current
 * target, or from OpenSSL's own method as long as no target has been found ready. New seeds and
 * failures go out to subscribers as signals. The callbacks that do real work run inside guarded,
 * which turns an exception into OpenSSL's failure value, 0.
 */
#include "k4proto/keys/rand_adapter.h"

#include <openssl/rand.h>

#include <atomic>
#include <mutex>

#include "k4proto/log.h"

namespace {

// The generator in use, shared by all threads. The mutex guards the pointer, not the generator's
// own work.
struct Target {
    std::mutex mutex;
    std::shared_ptr<crypto::randomInterface> generator = crypto::getConnectionRandom();
};

/// Never destroyed, as OpenSSL draws until the process is gone.
Target& target() {
    static auto& instance = *new Target;
    return instance;
}

/// Whether no generator of ours has ever had a seed. Once one had, OpenSSL never goes back.
bool isUnseeded() {
    static constinit std::atomic<bool> seeded = false;
    // Testing the flag first also spares later calls the mutex in tw_random.
    if (!seeded && RANDAdapter::tw_random()->isReady()) seeded = true;
    return !seeded;
}

int fill(unsigned char* buffer, int count) {
    if (isUnseeded()) return RAND_OpenSSL()->bytes(buffer, count);
    const auto adapter = RANDAdapter::getInstance();
    // tw_random returns a shared pointer, so a setRandomTarget on another thread cannot destroy
    // the generator during this call.
    const int result = RANDAdapter::tw_random()->generate(
        buffer, static_cast<std::size_t>(count),
        [&](const auto& seed) { adapter->notifyRandomSeedUpdate(seed); });
    // The generator reports success as 0, where OpenSSL expects 1. A result of 1 is announced as
    // RandomBroken, others as InternalFatalError.
    if (result == 0) return 1;
    adapter->notifyRandomFail(result == 1 ? k4proto::Errors::RandomBroken
                                          : k4proto::Errors::InternalFatalError);
    return 0;
}

/// What subscribers throw must reach neither OpenSSL, which is written in C, nor the others.
template <typename Call>
int guarded(Call call) {
    try {
        return call();
    } catch (const std::exception& error) {
        k4proto::log::error("RANDAdapter: {}", error.what());
    } catch (...) {
        k4proto::log::error("RANDAdapter: unknown exception");
    }
    return 0;
}

template <typename Argument>
std::function<void(Argument)> guarded(std::function<void(Argument)> function) {
    return [function = std::move(function)](Argument argument) {
        // Each subscriber is wrapped by itself, so one that throws does not stop the signal from
        // reaching the next. The function returns nothing, so the comma supplies the int that
        // guarded needs.
        guarded([&] { return function(std::move(argument)), 1; });
    };
}

/// Our generator takes no seeds from OpenSSL, which only learns whether it works.
int seed() {
    if (isUnseeded()) return 1;
    const auto generator = RANDAdapter::tw_random();
    K4MaskedSecContainer<40> next;
    // A generator that is not ready gets one attempt to gather entropy, for which 0 means success.
    return generator->isReady() || generator->addEntropy({}, next) == 0;
}

int status() {
    return isUnseeded() ? RAND_OpenSSL()->status() : RANDAdapter::tw_random()->isReady();
}

const RAND_METHOD rand_meth{
    .seed = [](const void*, int) { return guarded(seed); },
    .bytes = [](unsigned char* buffer,
                int count) { return guarded([&] { return fill(buffer, count); }); },
    .cleanup = [] {},
    .add = [](const void*, int, double) { return 1; },
    .pseudorand = [](unsigned char*, int) { return 0; },
    .status = [] { return guarded(status); },
};

}  // namespace

std::shared_ptr<RANDAdapter> RANDAdapter::getInstance() {
    // The static is initialised once even when threads race, so the table is installed once. The
    // adapter is never destroyed, because fill may need it until the process ends.
    static const auto& instance = *new std::shared_ptr<RANDAdapter>([] {
        RAND_set_rand_method(&rand_meth);
        return std::make_shared<RANDAdapter>();
    }());
    return instance;
}

void RANDAdapter::setRandomTarget(rand_usage usage) {
    auto generator =
        usage == connection ? crypto::getConnectionRandom() : crypto::getGostRandom(false);
    // The generator is fetched before locking, so the mutex is held only for the change of the
    // pointer.
    const std::lock_guard lock(target().mutex);
    target().generator = std::move(generator);
}

std::shared_ptr<crypto::randomInterface> RANDAdapter::tw_random() {
    const std::lock_guard lock(target().mutex);
    return target().generator;
}

RANDAdapter::Connection RANDAdapter::subscribeOnRandomFail(RandomFail function) {
    return randomFail_.connect(guarded(std::move(function)));
}
RANDAdapter::Connection RANDAdapter::subscribeOnRandomSeedUpdate(SeedUpdate function) {
    return seedUpdate_.connect(guarded(std::move(function)));
}
void RANDAdapter::notifyRandomFail(k4proto::Errors error) {
    randomFail_(error);
}
void RANDAdapter::notifyRandomSeedUpdate(const std::shared_ptr<K4SecContainer>& seed) {
    seedUpdate_(seed);
}
void RANDAdapter::unsubscribeAll() {
    randomFail_.disconnect_all_slots();
    seedUpdate_.disconnect_all_slots();
}
