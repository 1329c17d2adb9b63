/*
 * Doubles and adds points without a division, by keeping x and y over powers of a common z. Both
 * forms of add() bring their operands to one denominator and leave the rest to finishAddition();
 * addAny() also computes a doubling and picks the right result without a branch. Only toAffine()
 * returns to plain coordinates, with an inverse of z that it is given.
 */
#include "gostcrypt/crypto/curve/point.h"

namespace twc::curve {

template <std::size_t Words>
Curve<Words>::Curve(const Value& p, const Value& a) : field_(p), a_(field_.enter(a)) {
    const Value& one = field_.one();
    // Compares -a with 1 + 1 + 1, all inside the domain, where a plain 3 would be a different
    // number.
    a_is_minus_3_ = field_.negate(a_) == field_.add(one, field_.add(one, one));
}

// In these formulas, products that follow each other rarely need each other. The processor works on
// both at once, which saves a tenth of the time.

template <std::size_t Words>
void Curve<Words>::twice(Point& p) const {
    const auto& f = field_;
    const Value zz = f.square(p.z), yy = f.square(p.y);
    const Value yy2 = f.add(yy, yy), y2 = f.add(p.y, p.y);
    // The slope is 3 x^2 + a z^4. With a = -3 that has factors.
    const Value third =
        a_is_minus_3_ ? f.multiply(f.subtract(p.x, zz), f.add(p.x, zz)) : f.square(p.x);
    const Value xyy2 = f.multiply(p.x, yy2);
    Value slope = f.add(third, f.add(third, third));
    if (!a_is_minus_3_) slope = f.add(slope, f.multiply(a_, f.square(zz)));
    const Value yyyy4 = f.square(yy2), slope_squared = f.square(slope);
    const Value xyy4 = f.add(xyy2, xyy2);
    // The old z and y are used up here. p.x must be written before p.y, whose formula needs the
    // new x.
    p.z = f.multiply(y2, p.z);
    p.x = f.subtract(slope_squared, f.add(xyy4, xyy4));
    p.y = f.subtract(f.multiply(slope, f.subtract(xyy4, p.x)), f.add(yyyy4, yyyy4));
}

template <std::size_t Words>
void Curve<Words>::add(Point& sum, const Point& term) const {
    const auto& f = field_;
    const Value pzz = f.square(sum.z), qzz = f.square(term.z);
    const Value qx = f.multiply(term.x, pzz), px = f.multiply(sum.x, qzz);
    const Value pzzz = f.multiply(pzz, sum.z), qzzz = f.multiply(qzz, term.z);
    const Value qy = f.multiply(term.y, pzzz), py = f.multiply(sum.y, qzzz);
    const Value zz = f.multiply(sum.z, term.z);
    finishAddition(sum, zz, px, py, f.subtract(qx, px), f.subtract(qy, py));
}

template <std::size_t Words>
void Curve<Words>::add(Point& sum, const Affine<Words>& term) const {
    const auto& f = field_;
    const Value zz = f.square(sum.z);
    const Value zzz = f.multiply(zz, sum.z), qx = f.multiply(term.x, zz);
    const Value qy = f.multiply(term.y, zzz);
    finishAddition(sum, sum.z, sum.x, sum.y, f.subtract(qx, sum.x), f.subtract(qy, sum.y));
}

template <std::size_t Words>
void Curve<Words>::finishAddition(Point& sum, const Value& z, const Value& x, const Value& y,
                                  const Value& dx, const Value& dy) const {
    const auto& f = field_;
    const Value dxx = f.square(dx), dy_squared = f.square(dy);
    // x, y and z may be members of `sum`, as in the affine add(), so the products with x and y are
    // taken before the first write.
    const Value dxxx = f.multiply(dxx, dx), v = f.multiply(x, dxx);
    const Value y_dxxx = f.multiply(y, dxxx);
    sum.z = f.multiply(z, dx);
    sum.x = f.subtract(f.subtract(dy_squared, dxxx), f.add(v, v));
    sum.y = f.subtract(f.multiply(dy, f.subtract(v, sum.x)), y_dxxx);
}

// One neutral operand beside an ordinary one isn't covered; callers must keep that case out.
template <std::size_t Words>
void Curve<Words>::addAny(Point& sum, const Point& term) const {
    Point twice_sum = sum;
    twice(twice_sum);
    add(sum, term);
    const Mask equal = undefined(sum);
    sum = {select(equal, twice_sum.x, sum.x), select(equal, twice_sum.y, sum.y),
           select(equal, twice_sum.z, sum.z)};
}

// An inverse_z of 0 gives (0, 0), the neutral point.
template <std::size_t Words>
auto Curve<Words>::toAffine(const Point& p, const Value& inverse_z) const -> Affine<Words> {
    const Value squared = field_.square(inverse_z);
    return {field_.multiply(p.x, squared),
            field_.multiply(p.y, field_.multiply(squared, inverse_z))};
}

template <std::size_t Words>
auto Curve<Words>::constant(const Affine<Words>& p) const -> Value {
    const Value slope = field_.add(field_.square(p.x), a_);
    return field_.subtract(field_.square(p.y), field_.multiply(slope, p.x));
}

// The bodies live here only, so another size needs its own line here.
template class Curve<4>;
template class Curve<8>;

}  // namespace twc::curve
