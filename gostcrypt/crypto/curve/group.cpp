/*
 * Multiplies points of elliptic curves by numbers, with tables that a Group prepares for its base
 * point. multiply and multiplyBase go through signed odd digits in base 32 and read the whole
 * table whatever the digit; makeOdd before and finish after them make even numbers work too.
 * sumHasX branches on its digits instead, so it is for public values. findGroup builds a group
 * when it is first asked for, and gives null for an unknown set.
 */
#include "gostcrypt/crypto/curve/group.h"

#include <cstdlib>

#include "gostcrypt/crypto/curve/scalar.h"

namespace twc::curve {
namespace {

/// table[index], read in the same way for every index.
template <class Point>
Point pick(const Point (&table)[16], Word index) {
    using Pair [[gnu::vector_size(2 * sizeof(Word))]] = Word;
    constexpr std::size_t pairs = sizeof(Point) / sizeof(Pair);
    Pair out[pairs]{};
    for (Word i = 0; i < 16; ++i) {
        // The mask is all ones for one entry and zero for the others, so the OR leaves just that
        // entry.
        const Mask match = isZero(Number<1>{index ^ i});
        Pair entry[pairs];
        std::memcpy(entry, &table[i], sizeof entry);
#pragma GCC unroll 12
        for (std::size_t pair = 0; pair < pairs; ++pair) out[pair] |= entry[pair] & match;
    }
    Point point;
    std::memcpy(&point, out, sizeof point);
    return point;
}

template <std::size_t Words, class Point>
Point pick(const Curve<Words>& curve, const Point (&table)[16], const Digit& digit) {
    // A digit stands for an odd number from -31 to 31: half = 3 with the sign set is -7, the
    // fourth entry negated. The negation is computed for every digit and then selected or not.
    Point point = pick(table, digit.half);
    point.y = select(digit.negative, curve.field().negate(point.y), point.y);
    return point;
}

/// multiples[i] = (2i + 1) * multiples[0]
template <std::size_t Words, std::size_t count>
void fillOdd(const Curve<Words>& curve, Jacobian<Words> (&multiples)[count]) {
    auto two = multiples[0];
    curve.twice(two);
    for (std::size_t i = 1; i < count; ++i) curve.addPublic(multiples[i] = multiples[i - 1], two);
}

}  // namespace

template <std::size_t Words>
Jacobian<Words> multiply(const Curve<Words>& curve, const Number<Words>& k,
                         const Jacobian<Words>& point) {
    Jacobian<Words> table[16] = {point};
    fillOdd(curve, table);
    // All digits are odd, so k must be odd too, which makeOdd sees to. Two digits d1 and d0 come
    // out as 32 * d1 + d0 times the point.
    std::size_t i = digit_count<Words> - 1;
    auto sum = pick(curve, table, digitAt(k, i));
    while (i-- > 0) {
        for (int bit = 0; bit < 5; ++bit) curve.twice(sum);
        const auto term = pick(curve, table, digitAt(k, i));
        // The sum is now a multiple of 32, and larger than the digit. They can only be equal modulo
        // the order, and not before the sum has grown past it: in the last addition.
        i ? curve.add(sum, term) : curve.addAny(sum, term);
    }
    return sum;
}

template <std::size_t Words>
Group<Words>::Group(const gost3410_param_t& set)
    : curve_(load<Words>(set.p), load<Words>(set.a)), scalars_(load<Words>(set.q)) {
    const auto points = load<8>(set.m);
    // Counts the doublings from the order of the subgroup to that of the whole curve: a cofactor
    // of 4 gives 2. The loop relies on the cofactor being a power of two.
    for (auto order = load<8>(set.q); !(order == points); add(order, order, order))
        ++cofactor_doublings_;

    const auto& f = curve_.field();
    const Point base = enter({load<Words>(set.x), load<Words>(set.y)});
    b_ = curve_.constant(base);

    Jacobian<Words> row[16] = {curve_.toJacobian(base)};
    for (auto& multiples : multiples_) {
        fillOdd(curve_, row);
        // One inversion serves the row: that of the product of all z.
        Value before[16] = {f.one()};
        for (int i = 1; i < 16; ++i) before[i] = f.multiply(before[i - 1], row[i - 1].z);
        Value inverse = f.invert(f.multiply(before[15], row[15].z));
        // Going down, `inverse` belongs to the product of z0 to zi. Times before[i], the product
        // of z0 to z(i-1), it leaves 1 / zi; times zi it is ready for the next lower i. A single z
        // of zero would spoil the whole row.
        for (int i = 15; i >= 0; --i) {
            multiples[i] = curve_.toAffine(row[i], f.multiply(inverse, before[i]));
            inverse = f.multiply(inverse, row[i].z);
        }
        // Ten doublings are a factor of 1024 = 32^2, so row r serves the digits 2r and 2r + 1.
        for (int bit = 0; bit < 10; ++bit) curve_.twice(row[0]);
    }
}

template <std::size_t Words>
bool Group<Words>::contains(const Point& point) const {
    const auto& f = curve_.field();
    Value unused;
    // subtract reports a borrow, so coordinates that are not below p are refused.
    if (!subtract(unused, point.x, f.value()) || !subtract(unused, point.y, f.value()))
        return false;
    return curve_.constant(enter(point)) == b_;
}

template <std::size_t Words>
auto Group<Words>::makeOdd(const Value& k) const -> Odd {
    // The order is odd, so order - k is odd for an even k, and finish negates the result: with
    // order 13, k = 6 becomes 7, and -7 is 6 modulo 13. k must not exceed the order.
    const Mask even = maskOf(~k.word[0] & 1);
    Value negative;
    subtract(negative, scalars_.value(), k);
    return {select(even, negative, k), even};
}

template <std::size_t Words>
auto Group<Words>::finish(const Jacobian<Words>& sum, Mask negated) const -> Point {
    const auto& f = curve_.field();
    const Point point = curve_.toAffine(sum);
    return {f.leave(point.x), f.leave(select(negated, f.negate(point.y), point.y))};
}

template <std::size_t Words>
auto Group<Words>::multiplyBase(const Value& k) const -> Point {
    const auto odd = makeOdd(k);
    const auto term = [&](int i) {
        return pick(curve_, multiples_[i / 2], digitAt(odd.scalar, i));
    };
    // First the digits with odd numbers, then the others: five doublings serve all rows. Until the
    // last addition the sum and the term are divisible by different powers of two, and thus never
    // equal.
    constexpr int last = digit_count<Words> - 1;
    // With last = 5 the digits come as 5, 3, 1, five doublings, 4, 2, 0; with last = 4 as 3, 1,
    // five doublings, 4, 2, 0.
    int i = last % 2 ? last : last - 1;
    auto sum = curve_.toJacobian(term(i));
    while ((i -= 2) > 0) curve_.add(sum, term(i));
    for (int bit = 0; bit < 5; ++bit) curve_.twice(sum);
    for (i = last - last % 2; i > 0; i -= 2) curve_.add(sum, term(i));
    curve_.addAny(sum, curve_.toJacobian(term(0)));
    return finish(sum, odd.negated);
}

template <std::size_t Words>
auto Group<Words>::agree(const Value& k, const Point& point) const -> Point {
    auto start = curve_.toJacobian(enter(point));
    // Multiplying by the cofactor takes any point of the curve into the subgroup. That the point
    // is on the curve must be known already, from contains.
    for (int i = 0; i < cofactor_doublings_; ++i) curve_.twice(start);
    const auto odd = makeOdd(k);
    return finish(multiply(curve_, odd.scalar, start), odd.negated);
}

template <std::size_t Words>
bool Group<Words>::sumHasX(const Value& r, const Value& u, const Value& v,
                           const Point& point) const {
    const auto& f = curve_.field();
    Jacobian<Words> multiples[8] = {curve_.toJacobian(enter(point))};
    fillOdd(curve_, multiples);

    // Each width fits its table: odd digits up to 31 for the 16 entries of the base point, up to
    // 15 for the 8 made here. Digit -7 takes entry 3, which is 7 times the point, and negates it.
    const auto base_digits = sparseDigits(u, 6), point_digits = sparseDigits(v, 5);
    Jacobian<Words> sum{};
    for (std::size_t i = base_digits.size(); i-- > 0;) {
        curve_.twice(sum);
        if (const int digit = base_digits[i]) {
            auto term = multiples_[0][std::abs(digit) / 2];
            if (digit < 0) term.y = f.negate(term.y);
            curve_.addPublic(sum, term);
        }
        if (const int digit = point_digits[i]) {
            auto term = multiples[std::abs(digit) / 2];
            if (digit < 0) term.y = f.negate(term.y);
            curve_.addPublic(sum, term);
        }
    }
    if (neutral(sum)) return false;

    // x / z^2 may be r, or r plus a multiple of the order. Comparing products saves the division.
    const Value zz = f.square(sum.z);
    // With p = 23, order 19 and r = 2, the loop tries 2 and 21; 40 is not below p and ends it, as
    // a carry out of the addition would.
    Value candidate = r, unused;
    do {
        if (f.multiply(f.enter(candidate), zz) == sum.x) return true;
    } while (!add(candidate, candidate, scalars_.value()) &&
             subtract(unused, candidate, f.value()));
    return false;
}

namespace {

template <const gost3410_param_t& set, std::size_t Words>
const Group<Words>& prepared() {
    // The first call builds the tables, just once even with several threads, so a curve that is
    // not asked for costs nothing.
    static const Group<Words> group(set);
    return group;
}

template <std::size_t Words>
struct Entry {
    const gost3410_param_t& set;
    const Group<Words>& (*group)();
};
template <const gost3410_param_t& set, std::size_t Words>
constexpr Entry<Words> entry{set, prepared<set, Words>};

// Sets with the same curve under another name are found by their content.
constexpr Entry<4> groups256[] = {
    entry<gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet, 4>,
    entry<gost3410_param_GostR3410_2001_CryptoPro_B_ParamSet, 4>,
    entry<gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet, 4>,
    entry<gost3410_param_tc26_gost_3410_12_256_paramSetA, 4>,
    entry<gost3410_param_GostR3410_2001_CryptoPro_TestParamSet, 4>,
};
constexpr Entry<8> groups512[] = {
    entry<gost3410_param_tc26_gost_3410_12_512_paramSetA, 8>,
    entry<gost3410_param_tc26_gost_3410_12_512_paramSetB, 8>,
    entry<gost3410_param_tc26_gost_3410_12_512_paramSetC, 8>,
    entry<gost3410_param_tc26_gost_3410_12_512_paramSetTest, 8>,
};

template <std::size_t Words, std::size_t count>
const Group<Words>* find(const Entry<Words> (&entries)[count], const gost3410_param_t& set) {
    for (const auto& entry : entries)
        if (std::memcmp(&entry.set, &set, sizeof set) == 0) return &entry.group();
    return nullptr;
}

}  // namespace

template <>
const Group<4>* findGroup(const gost3410_param_t& set) {
    return find(groups256, set);
}
template <>
const Group<8>* findGroup(const gost3410_param_t& set) {
    return find(groups512, set);
}

// The bodies of these templates are here, so a size that is not instantiated would not link.
template class Group<4>;
template class Group<8>;
template Jacobian<4> multiply(const Curve<4>&, const Number<4>&, const Jacobian<4>&);
template Jacobian<8> multiply(const Curve<8>&, const Number<8>&, const Jacobian<8>&);

}  // namespace twc::curve
