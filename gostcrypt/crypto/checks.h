// How self tests stop at the first thing that goes wrong.
#pragma once

#include <algorithm>
#include <cstdint>
#include <new>
#include <span>

#include "gostcrypt/include/twcrypt/key.h"

namespace twc {

using Bytes = std::span<const std::uint8_t>;

// Test data as the library's functions take it. They must not change it.
inline binstr_t asString(Bytes bytes) {
    return {bytes.size(), const_cast<std::uint8_t*>(bytes.data())};
}
inline genkey_t asKey(Bytes bytes) {
    return {asString(bytes), {}, {}, TWC_MASK_NONE};
}

struct CheckFailed {
    twcStatus_t status;
};

inline void must(twcStatus_t status) {
    if (status) throw CheckFailed{status};
}

inline void mustEqual(Bytes actual, Bytes expected) {
    must(std::ranges::equal(actual, expected) ? TWC_STATUS_OK : TWC_STATUS_FAILED);
}

/// The status of the first failure in `checks`.
template <class Checks>
twcStatus_t firstFailure(Checks&& checks) {
    try {
        checks();
        return TWC_STATUS_OK;
    } catch (const CheckFailed& failure) {
        return failure.status;
    } catch (const std::bad_alloc&) {
        return TWC_STATUS_NO_MEMORY;
    }
}

}  // namespace twc
