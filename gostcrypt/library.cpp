// Start and stop. All tables and locks are in place once the process is loaded and stay there, so
// that other libraries can go on using them whoever stops.
#include <atomic>
#include <mutex>

#include "gostcrypt/lib/selftest.h"
#include "gostcrypt/random/random.h"

namespace {

constinit std::mutex starting;  // one start, stop or self test at a time
constinit std::atomic<bool> started = false;
constinit bool pinned = false;   // by twcInit, until twcCleanup
constinit unsigned holders = 0;  // between twcAcquire and twcRelease

/// With a check, the library counts as started only after passing it.
twcStatus_t start(twcStatus_t (*check)() = nullptr) {
    if (started) return TWC_STATUS_OK;
    if (const auto status = twc::twcpMemResetRandomInit()) return status;
    random_init(nullptr);
    if (const auto status = check ? check() : TWC_STATUS_OK) return status;
    started = true;
    return TWC_STATUS_OK;
}

void stop() {
    if (started) random_cleanup(nullptr);
    started = false;
}

twcStatus_t startPinned(twcStatus_t (*check)()) {
    const std::scoped_lock lock(starting);
    const auto status = start(check);
    if (status == TWC_STATUS_OK) pinned = true;
    return status;
}

}  // namespace

twcStatus_t twcInit() {
    return startPinned(nullptr);
}

twcStatus_t twcInitRunTests() {
    return startPinned(twc::runSelfTests);
}

void twcCleanup() {
    const std::scoped_lock lock(starting);
    stop();
    pinned = false;
}

twcStatus_t twcAcquire() {
    const std::scoped_lock lock(starting);
    const auto status = start();
    if (status == TWC_STATUS_OK) ++holders;
    return status;
}

void twcRelease() {
    const std::scoped_lock lock(starting);
    if (holders && --holders == 0 && !pinned) stop();
}

twcStatus_t twcStatus() {
    return started ? TWC_STATUS_OK : TWC_STATUS_NOT_INITIALISED;
}

twcStatus_t twcTest() {
    const std::scoped_lock lock(starting);
    return started ? twc::runSelfTests() : TWC_STATUS_NOT_INITIALISED;
}

uint32_t twcGetVersion() {
    return 0x010100;
}

const char* twcGetVersionStr() {
    return "1.1.0";
}
