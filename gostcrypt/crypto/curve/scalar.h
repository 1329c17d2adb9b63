// Scalars cut into signed digits, so that few additions of points make a multiple.
#pragma once

#include <array>

#include "gostcrypt/crypto/curve/number.h"

namespace twc::curve {

/// `count` bits from `position` on, below 64 of them; zero beyond the number.
template <std::size_t Words>
Word bitsAt(const Number<Words>& number, std::size_t position, unsigned count) {
    const std::size_t word = position / 64, shift = position % 64;
    Word bits = word < Words ? number.word[word] >> shift : 0;
    if (shift + count > 64 && word + 1 < Words) bits |= number.word[word + 1] << (64 - shift);
    return bits & ((Word{1} << count) - 1);
}

/// A secret odd scalar as the sum of digit * 32^i. All digits are odd, from -31 to 31, so that none
/// needs a treatment of its own.
template <std::size_t Words>
constexpr std::size_t digit_count = 64 * Words / 5 + 1;

struct Digit {
    Mask negative;
    Word half;  // the digit is 2 half + 1, or its negative
};

template <std::size_t Words>
Digit digitAt(const Number<Words>& odd, std::size_t i) {
    // What is left of the scalar above a digit is made odd again by the choice of that digit.
    Word digit = bitsAt(odd, 5 * i, 6) | 1;
    if (i + 1 < digit_count<Words>) digit -= 32;
    const Mask negative = maskOf(digit >> 63);
    return {negative, ((digit ^ negative) - negative) >> 1};
}

/// A public scalar as the sum of digit * 2^i: odd digits below 2^(width-1) in size, at least width
/// - 1 zeros between them.
template <std::size_t Words>
std::array<std::int8_t, 64 * Words + 1> sparseDigits(const Number<Words>& scalar, unsigned width) {
    std::array<std::int8_t, 64 * Words + 1> digits{};
    Word carry = 0;
    for (std::size_t i = 0; i < digits.size();) {
        if (bitsAt(scalar, i, 1) == carry) {
            ++i;
            continue;
        }
        const Word window = bitsAt(scalar, i, width) + carry;
        carry = window >> (width - 1);
        digits[i] = static_cast<std::int8_t>(window - (carry << width));
        i += width;
    }
    return digits;
}

}  // namespace twc::curve
