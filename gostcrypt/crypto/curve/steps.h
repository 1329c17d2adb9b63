// The arithmetic under the signatures step by step: numbers of 32 bytes (sign2001_) or 64 bytes
// (sign2012_), least significant byte first, and affine points whose neutral one is (0, 0). Moduli
// are odd, and operands of modular steps below them.
#pragma once

#include "gostcrypt/lib/wide.h"

namespace twc {
namespace curve {

template <std::size_t Words>
void reduceNumber(std::uint8_t* a, const std::uint8_t* p);  // any a
template <std::size_t Words>
void multiplyNumbers(std::uint8_t* r, const std::uint8_t* a, const std::uint8_t* b,
                     const std::uint8_t* p);
/// a = b / a, where a null b stands for 1. The inverse of 0 is 0.
template <std::size_t Words>
void divideNumbers(std::uint8_t* a, const std::uint8_t* b, const std::uint8_t* p);
template <std::size_t Words>
void doublePoint(std::uint8_t* x, std::uint8_t* y, const std::uint8_t* a, const std::uint8_t* p);
/// (x1, y1) += (x2, y2)
template <std::size_t Words>
void addPoints(std::uint8_t* x1, const std::uint8_t* x2, std::uint8_t* y1, const std::uint8_t* y2,
               const std::uint8_t* a, const std::uint8_t* p);
/// (rx, ry) = k * (x, y), for a point of odd order. A null result is left out.
template <std::size_t Words>
void multiplyPoint(const std::uint8_t* k, const std::uint8_t* x, const std::uint8_t* y,
                   std::uint8_t* rx, std::uint8_t* ry, const std::uint8_t* a,
                   const std::uint8_t* p);

}  // namespace curve

// These steps are the wide-integer routines with a fixed argument. Comparisons answer 0 for less, 2
// for equal, 4 for greater.
namespace detail {
template <auto* routine>
constexpr auto no_carry = [](auto* r, auto* a, auto* b) { return routine(r, a, b, 0); };
template <auto* shift>
constexpr auto in_place = [](auto* x) { return shift(x, x, 0); };
template <auto* compare, auto& constant>
constexpr auto compare_with = [](auto* a) { return compare(a, constant.data()); };
}  // namespace detail

inline constexpr auto& sign2001_add_256_bit = detail::no_carry<wide.add256>;
inline constexpr auto& sign2012_add_512_bit = detail::no_carry<wide.add512>;
inline constexpr auto& sign2001_sub_256_bit = detail::no_carry<wide.sub256>;
inline constexpr auto& sign2012_sub_512_bit = detail::no_carry<wide.sub512>;
inline constexpr auto& sign2001_shr_256_bit = detail::in_place<wide.shr256_1>;
inline constexpr auto& sign2012_shr_512_bit = detail::in_place<wide.shr512_1>;
inline constexpr auto& sign2012_shl_512_bit = detail::in_place<wide.shl512_1>;
inline constexpr auto& sign2001_comparison_256_bit = *wide.cmp256;
inline constexpr auto& sign2012_comparison_512_bit = *wide.cmp512;
inline constexpr auto& sign2001_comparison_256_bit_zero = detail::compare_with<wide.cmp256, C256_0>;
inline constexpr auto& sign2012_comparison_512_bit_zero = detail::compare_with<wide.cmp512, C512_0>;
inline constexpr auto& sign2001_comparison_256_bit_one = detail::compare_with<wide.cmp256, C256_1>;
inline constexpr auto& sign2012_comparison_512_bit_one = detail::compare_with<wide.cmp512, C512_1>;
inline constexpr auto& sign2001_add_mod_p_256_bit = *wide.add256_mod;
inline constexpr auto& sign2012_add_mod_p_512_bit = *wide.add512_mod;
inline constexpr auto& sign2001_sub_mod_p_256_bit = *wide.sub256_mod;
inline constexpr auto& sign2012_sub_mod_p_512_bit = *wide.sub512_mod;

inline constexpr auto& sign2001_mod_p_256_bit = curve::reduceNumber<4>;
inline constexpr auto& sign2012_mod_p_512_bit = curve::reduceNumber<8>;
inline constexpr auto& sign2001_mul_mod_p_256_bit = curve::multiplyNumbers<4>;
inline constexpr auto& sign2012_mul_mod_p_512_bit = curve::multiplyNumbers<8>;
inline constexpr auto& sign2001_div_mod_p_256_bit = curve::divideNumbers<4>;
inline constexpr auto& sign2012_div_mod_p_512_bit = curve::divideNumbers<8>;
inline constexpr auto& sign2001_mul_2_EP = curve::doublePoint<4>;
inline constexpr auto& sign2012_mul_2_EP = curve::doublePoint<8>;
inline constexpr auto& sign2001_add_EP = curve::addPoints<4>;
inline constexpr auto& sign2012_add_EP = curve::addPoints<8>;
inline constexpr auto& sign2001_mul_k_EP = curve::multiplyPoint<4>;
inline constexpr auto& sign2012_mul_k_EP = curve::multiplyPoint<8>;

/// r = a / b where b divides a, with answer 0; otherwise 1, and r is left alone.
int sign2012_div_complete_512_bit(std::uint8_t* r, const std::uint8_t* a, const std::uint8_t* b);

}  // namespace twc
