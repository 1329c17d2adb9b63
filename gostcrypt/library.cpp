// Start and stop. All tables and locks are in place once the process is loaded and stay there, so
// that other libraries can go on using them whoever stops.
#include <atomic>
#include <mutex>

#include "gostcrypt/random.h"

namespace {

constinit std::mutex starting;  // one start, stop or self test at a time
constinit std::atomic<bool> started = false;
constinit bool pinned = false;   // by twcInit, until twcCleanup
constinit unsigned holders = 0;  // between twcAcquire and twcRelease

twcStatus_t start() {
    if (started) return TWC_STATUS_OK;
    if (const auto status = twc::twcpMemResetRandomInit()) return status;
    random_init(nullptr);
    started = true;
    return TWC_STATUS_OK;
}

void stop() {
    if (started) random_cleanup(nullptr);
    started = false;
}

}  // namespace

twcStatus_t twcInit() {
    const std::scoped_lock lock(starting);
    const auto status = start();
    if (status == TWC_STATUS_OK) pinned = true;
    return status;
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

uint32_t twcGetVersion() {
    return 0x010100;
}

const char* twcGetVersionStr() {
    return "1.1.0";
}
