/*
 * Estimates the entropy of gathered samples and tests whether bits look random. Both estimates
 * count the ones at each position of the period, take the position that varies least, lower its
 * share by an error margin and credit all bits with the Shannon entropy of that share. The
 * statistical test is separate: it compares counts over the whole pool with bounds for fair bits.
 * Nothing here keeps state.
 */
#include <algorithm>

#include "gostcrypt/lib/fixed_point.h"
#include "gostcrypt/random/entropy.h"

namespace twc {
namespace {

/// Fewest and most ones that any position of the period has in the first `count` bits.
struct Extremes {
    int fewest, most;
};

Extremes onesByPosition(const random_pool_t& pool, int count, int period) {
    // No position can hold more than count / period ones, so the minimum starts there.
    Extremes result{count / period, 0};
    for (int position = 0; position < period; ++position) {
        int ones = 0;
        for (int i = position; i < count; i += period) ones += bitAt(pool.bits, i);
        result = {std::min(result.fewest, ones), std::max(result.most, ones)};
    }
    return result;
}

/// Shannon entropy of `count` bits that hold the rarer value with frequency `share - error`.
int shannon(fixed_t share, fixed_t error, int count) {
    const fixed_t rare = fixed_point_sub(share, error);
    // The margin swallows the whole share, and the logarithm below needs a positive argument.
    if (rare <= 0) return -1;
    const fixed_t common = fixed_point_sub(fixed_point_create(1), rare);
    const fixed_t sum = fixed_point_add(fixed_point_mul(fixed_point_log2(rare), rare),
                                        fixed_point_mul(fixed_point_log2(common), common));
    return static_cast<int>(
        fixed_point_get(fixed_point_mul(fixed_point_neg(sum), fixed_point_create(count))));
}

constexpr fixed_t ratio(int a, int b) {
    return fixed_point_div(fixed_point_create(a), fixed_point_create(b));
}

/// Bounds, themselves excluded, that 99.9 % of the counts in `trials` fair trials keep.
struct Bounds {
    std::int64_t lower, upper;
    bool admit(int count) const { return lower < count && count < upper; }
};

// Half the trials, plus or minus 3.29053 standard deviations of sqrt(trials) / 2: 400 trials give
// 200 and a width of about 32.9. `bits` must not be less than `distance`, or the root gets a
// negative argument.
Bounds stat_count_bounds(int bits, int distance) {
    const fixed_t trials = fixed_point_create(bits - distance), two = fixed_point_create(2);
    const fixed_t width =
        fixed_point_mul(fixed_point_div(fixed_point_sqrt(trials), two), ratio(329053, 100000));
    const fixed_t middle = fixed_point_div(trials, two);
    return {fixed_point_get(middle - width), fixed_point_get(middle + width)};
}

}  // namespace

int calc_bit_array_randomness(const random_pool_t& pool, int period) {
    const int bits = pool.bit_count, samples = bits / period;
    // Too few samples count as no entropy yet, not as biased ones: period 8 needs 176 bits.
    if (bits < 22 * period) return 0;
    const auto ones = onesByPosition(pool, samples * period, period);
    const int rarest = std::min(ones.fewest, samples - ones.most);
    // This is 0.98 / sqrt(bits). For 176 bits of period 8 it is about 0.074, so a rarer value seen
    // once in 22 samples (0.045) gives -1, and one seen 8 times (0.364) about 153 bits.
    const fixed_t error = fixed_point_div(ratio(49, 100), fixed_point_sqrt(ratio(bits, 4)));
    return shannon(ratio(rarest, samples), error, bits);
}

// The batch must hold exactly ten samples of `period` bits, where `period` counts only the
// positions that keepBalanced left. With 8 positions and a rarest count of 3, the share 0.3 loses
// about 0.11, which leaves some 56 of 80 bits.
int calculate_entropy_portion(const random_pool_t& batch, int period) {
    constexpr int samples = 10;
    const auto ones = onesByPosition(batch, batch.bit_count, period);
    const int rarest = std::min(ones.fewest, samples - ones.most);
    const fixed_t error =
        fixed_point_div(ratio(98, 100), fixed_point_sqrt(fixed_point_create(samples * period)));
    return shannon(ratio(rarest, samples), error, batch.bit_count);
}

bool statistics_are_sound(const random_pool_t& bits) {
    const int end = (bits.bit_count + 7) / 8 * 8;
    // Distance 0 counts the ones themselves; the others count unequal pairs, which expose patterns
    // that balanced ones hide, such as 0101.
    for (const int distance : {0, 1, 4, 8}) {
        int count = 0;
        for (int i = distance; i < end; ++i)
            count += distance ? bitAt(bits.bits, i) != bitAt(bits.bits, i - distance)
                              : bitAt(bits.bits, i);
        if (!stat_count_bounds(bits.bit_count, distance).admit(count)) return false;
    }
    return true;
}

}  // namespace twc
