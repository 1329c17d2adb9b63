/*
 * Recognises moduli of a special form, picks the matching routines, and then uses the chosen
 * addition to compute the constants that lead into the domain.
 */
#include "gostcrypt/crypto/curve/modulus.h"

namespace twc::curve {

template <std::size_t Words>
Modulus<Words>::Modulus(const Value& modulus, bool portable) : constants_{0, modulus} {
    constexpr Word largest = Word{1} << 30;
    const Word low = modulus.word[0];
    Value power{}, half{};
    curve::subtract(power, power, {-low});
    half.word[0] = low;
    half.word[Words - 1] = Word{1} << 63;

    inverse_ = 1;
    // If low * x is -1 + e, the next x gives -1 + e^2, so the correct bits double. As low is odd,
    // 1 starts with one of them, and six rounds reach 64.
    for (int correct_bits = 1; correct_bits < 64; correct_bits *= 2) inverse_ *= 2 + low * inverse_;

    auto kind = Kind::general;
    constants_.factor = inverse_;
    if (modulus == power && -low < largest) {
        kind = Kind::below_power;
        constants_.factor = -low;
    } else if (modulus == half && low < largest) {
        kind = Kind::above_half;
        constants_.factor = low;
    }
    auto operations = x86Operations<Words>();
    if (portable || !operations.add) operations = portableOperations<Words>();
    add_ = operations.add;
    subtract_ = operations.subtract;
    multiply_ = operations.multiply[static_cast<int>(kind)];

    one_ = square_ = {1};
    if (kind != Kind::general) return;
    // Doubling 1 once per bit gives R modulo the modulus, and as many doublings again give R
    // squared. This goes through add_, which must be set by now.
    for (std::size_t bit = 0; bit < 64 * Words; ++bit) one_ = add(one_, one_);
    square_ = one_;
    for (std::size_t bit = 0; bit < 64 * Words; ++bit) square_ = add(square_, square_);
}

template class Modulus<4>;
template class Modulus<8>;

}  // namespace twc::curve
