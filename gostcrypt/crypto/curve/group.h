// The parameter sets with everything that can be computed in advance, and the multiplication of
// points.
#pragma once

#include "gostcrypt/crypto/curve/point.h"
#include "gostcrypt/include/twcrypt/sign.h"

namespace twc::curve {

/// Scalars and coordinates are plain numbers here, and the neutral point is (0, 0).
template <std::size_t Words>
class Group {
public:
    using Value = Number<Words>;
    using Point = Affine<Words>;

    explicit Group(const gost3410_param_t& set);

    /// Modulo the order of the base point.
    const Modulus<Words>& scalars() const { return scalars_; }

    /// Whether the coordinates are below p and lie on the curve. The neutral point does not.
    bool contains(const Point& point) const;

    /// k times the base point, for a secret k below the order.
    Point multiplyBase(const Value& k) const;
    /// k times the cofactor times a point of the curve, for a secret k below the order. The
    /// cofactor comes first, so that no point outside the group of the base point can tell
    /// something about k.
    Point agree(const Value& k, const Point& point) const;
    /// Whether r is the x coordinate of u * base point + v * point, modulo the order. All of it is
    /// public.
    bool sumHasX(const Value& r, const Value& u, const Value& v, const Point& point) const;

private:
    static constexpr int rows = (64 * Words / 5 + 2) / 2;

    Point enter(const Point& point) const {
        return {curve_.field().enter(point.x), curve_.field().enter(point.y)};
    }
    /// The scalar or its negative, which is odd if the scalar is even, as the order is odd.
    struct Odd {
        Value scalar;
        Mask negated;
    };
    Odd makeOdd(const Value& k) const;
    Point finish(const Jacobian<Words>& sum, Mask negated) const;

    Curve<Words> curve_;
    Modulus<Words> scalars_;
    int cofactor_doublings_ = 0;  // the cofactor is 1 or 4
    Value b_;
    // Odd multiples, 1 to 31, of 2^(10 row) * base point.
    Point multiples_[rows][16];
};

/// The prepared form of one of the library's parameter sets; null for any other. It is made when a
/// set is first asked for, in 0.3 ms for 256 bits and up to 5 ms for 512, and then stays. Tables
/// made by the compiler would be half a megabyte in every copy of the library.
template <std::size_t Words>
const Group<Words>* findGroup(const gost3410_param_t& set);

/// k times a point of odd order, for a secret odd k.
template <std::size_t Words>
Jacobian<Words> multiply(const Curve<Words>& curve, const Number<Words>& k,
                         const Jacobian<Words>& point);

}  // namespace twc::curve
