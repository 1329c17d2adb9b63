#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "gostcrypt/include/twcrypt/base.h"

int twc_memreset_s(void* buffer, size_t length) {
    if (!buffer || static_cast<ptrdiff_t>(length) < 0) return -1;
    auto* bytes = static_cast<uint8_t*>(buffer);
    for (size_t done = 0; done < length; done += 256)
        if (getentropy(bytes + done, std::min<size_t>(length - done, 256))) {
            explicit_bzero(buffer, length);
            return TWC_STATUS_FAILED;
        }
    return TWC_STATUS_OK;
}

int twc_memset_s(void* buffer, size_t length, int value, size_t count) {
    if (!buffer || static_cast<ptrdiff_t>(length) < 0 || count > length) return -1;
    std::memset(buffer, value, count);
    return 0;
}
