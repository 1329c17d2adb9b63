// Small helpers with no better home.
#pragma once

#include <array>
#include <bit>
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

/// The number's bytes, the most significant first.
inline std::array<std::uint8_t, 8> bigEndian(std::uint64_t number) {
    return std::bit_cast<std::array<std::uint8_t, 8>>(__builtin_bswap64(number));
}

/// Compares secrets in a time that does not depend on where they differ.
inline bool equalSecret(const void* a, const void* b, std::size_t length) {
    const auto *x = static_cast<const std::uint8_t*>(a), *y = static_cast<const std::uint8_t*>(b);
    unsigned difference = 0;
    for (std::size_t i = 0; i < length; ++i) difference |= x[i] ^ y[i];
    return difference == 0;
}

}  // namespace twc
