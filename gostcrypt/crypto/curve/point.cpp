#include "gostcrypt/crypto/curve/point.h"

namespace twc::curve {

template <std::size_t Words>
Curve<Words>::Curve(const Value& p, const Value& a) : field_(p), a_(field_.enter(a)) {
    const Value& one = field_.one();
    a_is_minus_3_ = field_.negate(a_) == field_.add(one, field_.add(one, one));
}

template <std::size_t Words>
auto Curve<Words>::tangent(const Point& p) const -> Value {
    const auto& f = field_;
    const Value zz = f.square(p.z);
    if (a_is_minus_3_) {
        const Value third = f.multiply(f.subtract(p.x, zz), f.add(p.x, zz));
        return f.add(third, f.add(third, third));
    }
    const Value xx = f.square(p.x);
    return f.add(f.multiply(a_, f.square(zz)), f.add(xx, f.add(xx, xx)));
}

template <std::size_t Words>
void Curve<Words>::twice(Point& p) const {
    const auto& f = field_;
    const Value slope = tangent(p);
    const Value yy = f.square(p.y), yy2 = f.add(yy, yy), yyyy4 = f.square(yy2);
    const Value xyy2 = f.multiply(p.x, yy2), xyy4 = f.add(xyy2, xyy2);
    p.z = f.multiply(f.add(p.y, p.y), p.z);
    p.x = f.subtract(f.square(slope), f.add(xyy4, xyy4));
    p.y = f.subtract(f.multiply(slope, f.subtract(xyy4, p.x)), f.add(yyyy4, yyyy4));
}

template <std::size_t Words>
void Curve<Words>::add(Point& sum, const Point& term) const {
    const auto& f = field_;
    const Value pzz = f.square(sum.z), qzz = f.square(term.z);
    const Value px = f.multiply(sum.x, qzz), qx = f.multiply(term.x, pzz);
    const Value py = f.multiply(sum.y, f.multiply(qzz, term.z));
    const Value qy = f.multiply(term.y, f.multiply(pzz, sum.z));
    const Value dx = f.subtract(qx, px), dy = f.subtract(qy, py);
    const Value dxx = f.square(dx), dxxx = f.multiply(dxx, dx), v = f.multiply(px, dxx);
    sum.z = f.multiply(f.multiply(sum.z, term.z), dx);
    sum.x = f.subtract(f.subtract(f.square(dy), dxxx), f.add(v, v));
    sum.y = f.subtract(f.multiply(dy, f.subtract(v, sum.x)), f.multiply(py, dxxx));
}

template <std::size_t Words>
void Curve<Words>::add(Point& sum, const Affine<Words>& term) const {
    const auto& f = field_;
    const Value zz = f.square(sum.z);
    const Value qx = f.multiply(term.x, zz), qy = f.multiply(term.y, f.multiply(zz, sum.z));
    const Value dx = f.subtract(qx, sum.x), dy = f.subtract(qy, sum.y);
    const Value dxx = f.square(dx), dxxx = f.multiply(dxx, dx), v = f.multiply(sum.x, dxx);
    const Value ydxxx = f.multiply(sum.y, dxxx);
    sum.z = f.multiply(sum.z, dx);
    sum.x = f.subtract(f.subtract(f.square(dy), dxxx), f.add(v, v));
    sum.y = f.subtract(f.multiply(dy, f.subtract(v, sum.x)), ydxxx);
}

template <std::size_t Words>
void Curve<Words>::addAny(Point& sum, const Point& term) const {
    Point twice_sum = sum;
    twice(twice_sum);
    add(sum, term);
    const Mask equal = undefined(sum);
    sum = {select(equal, twice_sum.x, sum.x), select(equal, twice_sum.y, sum.y),
           select(equal, twice_sum.z, sum.z)};
}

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

template class Curve<4>;
template class Curve<8>;

}  // namespace twc::curve
