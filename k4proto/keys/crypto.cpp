/*
 * Starts and stops the cryptographic libraries and wraps C strings for them. The GOST library
 * comes first, and a failure there stops init before OpenSSL is started.
 */
#include "k4proto/keys/crypto.h"

#include <cstdlib>
#include <cstring>
#include <ctime>

#include "common/require.h"
#include "k4proto/keys/osslwrap.h"

namespace crypto {

void init() {
    KVR_REQUIRE(twcAcquire() == TWC_STATUS_OK);
    std::srand(static_cast<unsigned>(std::time(nullptr)));  // for programs that draw from rand()
    osslwrap::initOpenssl();
}

void deinit() {
    twcRelease();
}

void binstr_cstr(binstr_t* target, const char* text) {
    *target = {std::strlen(text), reinterpret_cast<std::uint8_t*>(const_cast<char*>(text))};
}

}  // namespace crypto
