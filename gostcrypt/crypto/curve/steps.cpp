/*
 * Loads numbers and points from byte arrays, works on them modulo p or on the curve given by a and
 * p, and stores the results as plain bytes. The modulus or curve is built afresh in each call, so
 * nothing is kept between calls. Inputs are loaded before results are stored, so an output may be
 * the same array as an input. The 512-bit division at the end is the exception without a modulus:
 * it works on whole integers bit by bit.
 */
#include "gostcrypt/crypto/curve/steps.h"

#include "gostcrypt/crypto/curve/group.h"

namespace twc {
namespace curve {
namespace {

// The curve with the conversions between byte arrays and its points. Here `field` refers into
// `curve`, so `curve` has to be declared, and thus built, first.
template <std::size_t Words>
struct Steps {
    Curve<Words> curve;
    const Modulus<Words>& field = curve.field();

    Steps(const std::uint8_t* a, const std::uint8_t* p) : curve(load<Words>(p), load<Words>(a)) {}

    Jacobian<Words> read(const std::uint8_t* x, const std::uint8_t* y) const {
        // Coordinates go into the field's inner form here, and `write` takes them out again.
        const Affine<Words> point{field.enter(load<Words>(x)), field.enter(load<Words>(y))};
        // The pair (0, 0) stands for the neutral point and is no ordinary pair of coordinates, so
        // it becomes the empty Jacobian point instead of being converted.
        return neutral(point) ? Jacobian<Words>{} : curve.toJacobian(point);
    }
    void write(const Jacobian<Words>& point, std::uint8_t* x, std::uint8_t* y) const {
        const auto affine = curve.toAffine(point);
        // A null pointer skips that coordinate, which lets a caller ask for x or y alone.
        if (x) store(x, field.leave(affine.x));
        if (y) store(y, field.leave(affine.y));
    }
};

}  // namespace

template <std::size_t Words>
void reduceNumber(std::uint8_t* a, const std::uint8_t* p) {
    store(a, Modulus<Words>(load<Words>(p)).reduce(load<Words>(a)));
}

template <std::size_t Words>
void multiplyNumbers(std::uint8_t* r, const std::uint8_t* a, const std::uint8_t* b,
                     const std::uint8_t* p) {
    const Modulus<Words> modulus(load<Words>(p));
    // Only `a` enters the inner form. The factor it gains there is the one `multiply` takes off,
    // so the product with the plain `b` comes out plain and needs no `leave`.
    store(r, modulus.multiply(modulus.enter(load<Words>(a)), load<Words>(b)));
}

template <std::size_t Words>
void divideNumbers(std::uint8_t* a, const std::uint8_t* b, const std::uint8_t* p) {
    const Modulus<Words> modulus(load<Words>(p));
    // The inverse is still in the inner form. Multiplying it by a plain number gives a plain
    // quotient, and with a null `b` the multiplication by 1 just takes it out of that form.
    const auto inverse = modulus.invert(modulus.enter(load<Words>(a)));
    store(a, modulus.multiply(inverse, b ? load<Words>(b) : Number<Words>{1}));
}

template <std::size_t Words>
void doublePoint(std::uint8_t* x, std::uint8_t* y, const std::uint8_t* a, const std::uint8_t* p) {
    const Steps<Words> steps(a, p);
    auto point = steps.read(x, y);
    steps.curve.twice(point);
    steps.write(point, x, y);
}

template <std::size_t Words>
void addPoints(std::uint8_t* x1, const std::uint8_t* x2, std::uint8_t* y1, const std::uint8_t* y2,
               const std::uint8_t* a, const std::uint8_t* p) {
    const Steps<Words> steps(a, p);
    auto sum = steps.read(x1, y1);
    // The second point goes through `read` too, so either operand may be (0, 0).
    steps.curve.addPublic(sum, steps.read(x2, y2));
    steps.write(sum, x1, y1);
}

template <std::size_t Words>
void multiplyPoint(const std::uint8_t* k, const std::uint8_t* x, const std::uint8_t* y,
                   std::uint8_t* rx, std::uint8_t* ry, const std::uint8_t* a,
                   const std::uint8_t* p) {
    const Steps<Words> steps(a, p);
    auto point = steps.read(x, y);
    auto scalar = load<Words>(k);
    // The product is computed with an odd scalar. An even k becomes k + 1 by setting its lowest
    // bit, and the surplus point is taken off afterwards: for k = 6 this is 7P - P, for k = 0 it
    // is P - P.
    const bool even = !(scalar.word[0] & 1);
    scalar.word[0] |= 1;
    auto product = multiply(steps.curve, scalar, point);
    if (even) {
        // Changing the sign of y gives -P, so the addition subtracts the point once.
        point.y = steps.field.negate(point.y);
        steps.curve.addPublic(product, point);
    }
    steps.write(product, rx, ry);
}

// The header only declares the templates, so both sizes must be instantiated here for its
// sign2001_ and sign2012_ names to link.
template void reduceNumber<4>(std::uint8_t*, const std::uint8_t*);
template void reduceNumber<8>(std::uint8_t*, const std::uint8_t*);
template void multiplyNumbers<4>(std::uint8_t*, const std::uint8_t*, const std::uint8_t*,
                                 const std::uint8_t*);
template void multiplyNumbers<8>(std::uint8_t*, const std::uint8_t*, const std::uint8_t*,
                                 const std::uint8_t*);
template void divideNumbers<4>(std::uint8_t*, const std::uint8_t*, const std::uint8_t*);
template void divideNumbers<8>(std::uint8_t*, const std::uint8_t*, const std::uint8_t*);
template void doublePoint<4>(std::uint8_t*, std::uint8_t*, const std::uint8_t*,
                             const std::uint8_t*);
template void doublePoint<8>(std::uint8_t*, std::uint8_t*, const std::uint8_t*,
                             const std::uint8_t*);
template void addPoints<4>(std::uint8_t*, const std::uint8_t*, std::uint8_t*, const std::uint8_t*,
                           const std::uint8_t*, const std::uint8_t*);
template void addPoints<8>(std::uint8_t*, const std::uint8_t*, std::uint8_t*, const std::uint8_t*,
                           const std::uint8_t*, const std::uint8_t*);
template void multiplyPoint<4>(const std::uint8_t*, const std::uint8_t*, const std::uint8_t*,
                               std::uint8_t*, std::uint8_t*, const std::uint8_t*,
                               const std::uint8_t*);
template void multiplyPoint<8>(const std::uint8_t*, const std::uint8_t*, const std::uint8_t*,
                               std::uint8_t*, std::uint8_t*, const std::uint8_t*,
                               const std::uint8_t*);

}  // namespace curve

// Long division in binary, from the top bit down. For 6 / 3 the last three rounds bring in 1, 1,
// 0: the rest becomes 1, then 3 - 3 = 0 with a quotient bit, then 0, which leaves quotient 2. For
// 7 / 3 a rest of 1 remains and the answer is 1.
int sign2012_div_complete_512_bit(std::uint8_t* r, const std::uint8_t* a, const std::uint8_t* b) {
    auto dividend = curve::load<8>(a), quotient = decltype(dividend){}, rest = quotient;
    const auto divisor = curve::load<8>(b);
    for (int bit = 0; bit < 512; ++bit) {
        // The top bit has to be read before the doubling pushes it out.
        const bool top = dividend.word[7] >> 63;
        add(dividend, dividend, dividend);
        add(quotient, quotient, quotient);
        const bool above = add(rest, rest, rest);
        rest.word[0] |= top;
        curve::Number<8> next;
        // A carry out of the doubling means the rest is really 2^512 or more and so exceeds the
        // divisor, even if the subtraction borrows. The wrapped difference is then the right one.
        if (!subtract(next, rest, divisor) || above) {
            rest = next;
            quotient.word[0] |= 1;
        }
    }
    if (!isZero(rest)) return 1;
    store(r, quotient);
    return 0;
}

}  // namespace twc
