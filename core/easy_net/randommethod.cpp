#include "core/easy_net/randommethod.h"

#define OPENSSL_SUPPRESS_DEPRECATED  // random methods have no other form

#include <openssl/rand.h>

#include <mutex>

namespace easy_net::ssl {
namespace {

constinit std::mutex lock;
constinit int users = 0;                       // of OpenSSL's own method in place of
constinit const RAND_METHOD* saved = nullptr;  // this one

}  // namespace

ReadyRandom::ReadyRandom() {
    const std::scoped_lock guard(lock);
    shares_ = users > 0 || RAND_status() == 0;
    if (!shares_ || users++ > 0) return;
    saved = RAND_get_rand_method();
    RAND_set_rand_method(RAND_OpenSSL());
}

ReadyRandom::~ReadyRandom() {
    const std::scoped_lock guard(lock);
    if (shares_ && --users == 0) RAND_set_rand_method(saved);
}

}  // namespace easy_net::ssl
