#include "core/cryptoloader.h"

#include <mutex>

#include "core/log/log.h"
#include "k3proto/library.h"

namespace {

constinit std::mutex lock;
constinit int users = 0;
constinit bool started = false;

bool start() {
    started = K3Proto::initialize();
    if (!started)
        kvr::log::error("CryptoLoader::init: the cryptography of the older gateways is not there");
    return started;
}

void stop() {
    if (started) K3Proto::deinitialize();
    started = false;
}

}  // namespace

void CryptoLoader::init() {
    const std::scoped_lock guard(lock);
    if (users++ == 0) start();
}

void CryptoLoader::destroy() {
    const std::scoped_lock guard(lock);
    if (users > 0 && --users == 0) stop();
}

bool CryptoLoader::reinit() {
    const std::scoped_lock guard(lock);
    stop();
    return start();
}
