// Small helpers with no better home.
#pragma once

#include <cstddef>
#include <cstdint>
#include <ctime>

#include "gostcrypt/include/twcrypt/base.h"

namespace twc {

/// Current calendar time in whole seconds.
inline std::uint64_t time_in_seconds() {
    return static_cast<std::uint64_t>(std::time(nullptr));
}

/// Shifts a byte string left by one bit, the first byte being the most significant.
inline void bit_shift_left(std::uint8_t* bytes, std::size_t length) {
    for (std::size_t i = 0; i + 1 < length; ++i)
        bytes[i] = static_cast<std::uint8_t>(bytes[i] << 1 | bytes[i + 1] >> 7);
    bytes[length - 1] = static_cast<std::uint8_t>(bytes[length - 1] << 1);
}

/// TWC_STATUS_STACK_DEPTH when the stack has grown by more than `limit` bytes since `reference` was
/// taken.
[[gnu::noinline]] inline twcStatus_t stack_depth_check(const void* reference, std::uint64_t limit) {
    const auto here = reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0));
    const auto there = reinterpret_cast<std::uintptr_t>(reference);
    const std::uintptr_t distance = here > there ? here - there : there - here;
    return distance > (limit ? limit : 4096) ? TWC_STATUS_STACK_DEPTH : TWC_STATUS_OK;
}

/// Compares secrets in a time that does not depend on where they differ.
inline bool equalSecret(const void* a, const void* b, std::size_t length) {
    const auto *x = static_cast<const std::uint8_t*>(a), *y = static_cast<const std::uint8_t*>(b);
    unsigned difference = 0;
    for (std::size_t i = 0; i < length; ++i) difference |= x[i] ^ y[i];
    return difference == 0;
}

}  // namespace twc
