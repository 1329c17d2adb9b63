// Start and stop of the library, and where its random bytes come from.
#pragma once

#include <cstddef>

#include "common/api.h"
#include "k3crypto/auth/seccontainer.h"
#include "k3crypto/sharedkeys.h"

namespace K3Proto::System {

/// Before initialize(), and not again while the library is in use.
KVR_API void setSharedKeys(const SharedKeys& keys);

/// Starts the log and libtwcrypt. Each call, even a failed one, is undone by one deinitialize().
KVR_API bool initialize();
KVR_API void deinitialize();

/// The keys that were set. There is no default: without them the process ends.
const SharedKeys& sharedKeys();

}  // namespace K3Proto::System

/// Random bytes of the operating system. Needs no start.
KVR_API void system_random(unsigned char* out, std::size_t length);

namespace Crypto {

// Weak: the operating system's bytes, for masks and nonces. Strong: libtwcrypt's generator, for
// keys and signatures; it must be ready, or the process ends.
KVR_API void fill_random_weak(void* out, std::size_t length);
KVR_API void fill_mask_weak(void* out, std::size_t length);
KVR_API void fill_mask_strong(void* out, std::size_t length);
/// `seed` receives the generator's next seed for storing, or nothing when there is none.
KVR_API void fill_random_strong(void* out, std::size_t length, SecContainer* seed);

}  // namespace Crypto
