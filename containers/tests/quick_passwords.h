// For tests that open containers by the thousand: one round of PBKDF2 instead of many. The
// libraries find these functions before the real ones.
#pragma once

#include <dlfcn.h>

#include "twcrypt/pkcs5.h"

inline twcStatus_t deriveQuickly(const char* name, twcPKCS5Request_t* request) {
    request->iterations = 1;
    return reinterpret_cast<decltype(&twcpPKCS5GostDeriveKey94NoCheck)>(dlsym(RTLD_NEXT, name))(
        request);
}

extern "C" {
twcStatus_t twcpPKCS5GostDeriveKey94NoCheck(twcPKCS5Request_t* request) {
    return deriveQuickly("twcpPKCS5GostDeriveKey94NoCheck", request);
}
twcStatus_t twcpPKCS5GostDeriveKey2012NoCheck(twcPKCS5Request_t* request) {
    return deriveQuickly("twcpPKCS5GostDeriveKey2012NoCheck", request);
}
}
