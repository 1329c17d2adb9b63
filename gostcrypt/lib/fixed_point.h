// Signed numbers with 20 fraction bits. The entropy estimates are bit-exact only with exactly these
// steps.
#pragma once

#include <cstdint>

namespace twc {

using fixed_t = std::int64_t;

constexpr fixed_t fixed_point_create(std::int64_t n) {
    return n * (fixed_t{1} << 20);
}
/// The nearest integer, halves rounded up.
constexpr std::int64_t fixed_point_get(fixed_t x) {
    return (x >> 20) + (x >> 19 & 1);
}

constexpr fixed_t fixed_point_add(fixed_t a, fixed_t b) {
    return a + b;
}
constexpr fixed_t fixed_point_sub(fixed_t a, fixed_t b) {
    return a - b;
}
constexpr fixed_t fixed_point_neg(fixed_t a) {
    return -a;
}
constexpr fixed_t fixed_point_mul(fixed_t a, fixed_t b) {
    return a * b >> 20;
}
constexpr fixed_t fixed_point_div(fixed_t a, fixed_t b) {
    return a * (fixed_t{1} << 20) / b;
}

constexpr bool fixed_point_less(fixed_t a, fixed_t b) {
    return a < b;
}
constexpr bool fixed_point_less_num(fixed_t a, std::int64_t n) {
    return a < fixed_point_create(n);
}
constexpr bool fixed_point_equals_num(fixed_t a, std::int64_t n) {
    return a == fixed_point_create(n);
}

/// The largest value whose truncated square does not exceed x, for x >= 0.
fixed_t fixed_point_sqrt(fixed_t x);
/// For x > 0. Falls up to some fifty units short of the true value.
fixed_t fixed_point_log2(fixed_t x);

}  // namespace twc
