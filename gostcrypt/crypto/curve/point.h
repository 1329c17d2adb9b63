// Points of a curve y^2 = x^3 + a x + b, with coordinates in the domain of its field.
#pragma once

#include "gostcrypt/crypto/curve/modulus.h"

namespace twc::curve {

/// The neutral point is (0, 0), which lies on none of the curves.
template <std::size_t Words>
struct Affine {
    Number<Words> x, y;
};

/// (x / z^2, y / z^3); the neutral point has z = 0.
template <std::size_t Words>
struct Jacobian {
    Number<Words> x, y, z;
};

template <std::size_t Words>
Mask neutral(const Affine<Words>& p) {
    return isZero(p.x) & isZero(p.y);
}
template <std::size_t Words>
Mask neutral(const Jacobian<Words>& p) {
    return isZero(p.z);
}

/// All operations but addPublic() take the same time for all points.
template <std::size_t Words>
class Curve {
public:
    using Value = Number<Words>;
    using Point = Jacobian<Words>;

    Curve(const Value& p, const Value& a);

    const Modulus<Words>& field() const { return field_; }

    void twice(Point& p) const;
    /// For points that are neither neutral nor equal. Opposite ones give the neutral point, equal
    /// ones (0, 0, 0), and two neutral ones too.
    void add(Point& sum, const Point& term) const;
    void add(Point& sum, const Affine<Words>& term) const;
    static Mask undefined(const Point& sum) { return isZero(sum.x) & isZero(sum.z); }
    /// For equal points as well, at the price of a doubling.
    void addAny(Point& sum, const Point& term) const;

    /// For all points. They must be public, because the time depends on them.
    template <class Term>
    void addPublic(Point& sum, const Term& term) const {
        if (neutral(term)) return;
        const Point before = sum;
        add(sum, term);
        if (neutral(before)) sum = toJacobian(term);
        if (undefined(sum)) twice(sum = before);
    }

    Point toJacobian(const Affine<Words>& p) const { return {p.x, p.y, field_.one()}; }
    Point toJacobian(const Point& p) const { return p; }
    Affine<Words> toAffine(const Point& p) const { return toAffine(p, field_.invert(p.z)); }
    Affine<Words> toAffine(const Point& p, const Value& inverse_z) const;

    /// The curve's b as this point would have it: the same for all points of one curve.
    Value constant(const Affine<Words>& p) const;

private:
    /// From x and y of the first operand over the common denominator z, and the differences to the
    /// second. They may be parts of `sum`.
    void finishAddition(Point& sum, const Value& z, const Value& x, const Value& y, const Value& dx,
                        const Value& dy) const;

    Modulus<Words> field_;
    Value a_;
    bool a_is_minus_3_;
};

extern template class Curve<4>;
extern template class Curve<8>;

}  // namespace twc::curve
