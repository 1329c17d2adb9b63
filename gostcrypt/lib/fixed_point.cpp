/*
 * Computes square roots by bisection and binary logarithms by a series, using integer arithmetic
 * alone.
 */
#include "gostcrypt/lib/fixed_point.h"

#include <algorithm>

namespace twc {
namespace {
constexpr fixed_t one = fixed_point_create(1);
constexpr fixed_t ln2 = 726817;  // rounded down
}  // namespace

fixed_t fixed_point_sqrt(fixed_t x) {
    fixed_t low = std::min(x, one), high = std::max(x, one);
    // The root stays between low and high: for x = 4 they start at 1 and 4 and close in on 2.
    while (low + 1 < high) {
        const fixed_t middle = (low + high) / 2;
        const auto square = static_cast<std::uint64_t>(middle) * static_cast<std::uint64_t>(middle);
        (static_cast<fixed_t>(square >> 20) > x ? high : low) = middle;
    }
    return low;
}

fixed_t fixed_point_log2(fixed_t x) {
    fixed_t exponent = 0;
    // Halving or doubling brings x into 1/2 to 2: 8 becomes 2 with exponent 2, and the series adds
    // nearly 1.
    for (; x > 2 * one; x >>= 1) exponent += one;
    for (; x < one / 2; x *= 2) exponent -= one;

    // ln x = -ln(1 - y) = y + y^2/2 + y^3/3 + ... with y = (x - 1) / x
    const fixed_t y = (x * one - one * one) / x;
    fixed_t sum = y, power = y;
    for (fixed_t k = 2;; ++k) {
        const fixed_t product = power * y;
        const fixed_t term = (product & ~(one - 1)) / (k * one);
        if (term == 0) break;
        power = product >> 20;
        sum += term;
    }
    return exponent + sum * one / ln2;
}

}  // namespace twc
