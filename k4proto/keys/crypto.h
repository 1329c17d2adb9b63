// Start and stop of the library's cryptography. Loading the library does both.
#pragma once

#include <twcrypt.h>

#include "common/api.h"

namespace crypto {

/// Starts the GOST library, which must succeed, and OpenSSL.
KVR_API void init();
/// Gives the GOST library up. OpenSSL and the random generators stay as they are.
KVR_API void deinit();

/// Points at the text, without a copy.
KVR_API void binstr_cstr(binstr_t* target, const char* text);

}  // namespace crypto
