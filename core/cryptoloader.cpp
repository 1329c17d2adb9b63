#include "core/cryptoloader.h"

#include <mutex>

#include "core/log/log.h"
#include "k3proto/library.h"

namespace {

constinit std::mutex lock;
constinit int users = 0;

}  // namespace

void CryptoLoader::init() {
    const std::scoped_lock guard(lock);
    if (users == 0 && !K3Proto::initialize())
        kvr::log::error("CryptoLoader::init: the cryptography of the older gateways is not there");
    ++users;
}

void CryptoLoader::destroy() {
    const std::scoped_lock guard(lock);
    if (users > 0 && --users == 0) K3Proto::deinitialize();
}

bool CryptoLoader::reinit() {
    const std::scoped_lock guard(lock);
    K3Proto::deinitialize();
    return K3Proto::initialize();
}
