// Pools of gathered bits, and how much entropy they carry. The arithmetic is exact, so that every
// platform comes to the same estimate.
#pragma once

#include <cstdint>

#include "gostcrypt/include/twcrypt/random.h"

namespace twc {

inline int bitAt(const std::uint8_t* bits, int i) {
    return bits[i / 8] >> i % 8 & 1;
}

/// Takes bit after bit, all or, when the pool has no room for them, none.
inline bool append(random_pool_t& pool, const std::uint8_t* bits, int count) {
    if (count > RANDOM_POOL_BITS - pool.bit_count) return false;
    for (int i = 0; i < count; ++i, ++pool.bit_count)
        pool.bits[pool.bit_count / 8] |=
            static_cast<std::uint8_t>(bitAt(bits, i) << pool.bit_count % 8);
    return true;
}

/// Estimated entropy in bits of samples of `period` bits; -1 when they hardly vary.
int calc_bit_array_randomness(const random_pool_t& pool, int period);
/// The same for one batch of ten samples.
int calculate_entropy_portion(const random_pool_t& batch, int period);

/// Whether ones, and changes between bits 1, 4 and 8 apart, are as frequent as in random bits.
bool statistics_are_sound(const random_pool_t& bits);

}  // namespace twc
