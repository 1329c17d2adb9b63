// The arithmetic under the signatures, against OpenSSL's big numbers and curves.
#include <openssl/ec.h>

#include <random>

#include "gostcrypt/crypto/curve/group.h"
#include "gostcrypt/crypto/curve/steps.h"
#include "gostcrypt/tests/curves.h"

using namespace twc;
using namespace vectors;

namespace {

// Scratch space that the OpenSSL calls below share. A BN_CTX must not be used by two threads at
// once, so these tests have to run in one thread.
const std::unique_ptr<BN_CTX, decltype([](BN_CTX* context) { BN_CTX_free(context); })> memory(
    BN_CTX_new());

template <std::size_t Words>
Bytes bytesOf(const curve::Number<Words>& number) {
    // The octets come out lowest first, the same order that littleEndian gives, so the two can be
    // compared directly.
    Bytes out(sizeof number);
    store(out.data(), number);
    return out;
}

/// Numbers below the limit, many of them with words of zeros and ones and close to the ends.
Bytes anyBelow(const BIGNUM* limit, std::size_t size) {
    // A fixed seed, so a failure comes back with the same numbers when the same tests run again.
    static std::mt19937_64 random(1);
    Bytes out(size);
    for (std::size_t i = 0; i < size; i += 8) {
        // Picks one of four: two random words, a word of zeros and a word of ones, so about half
        // the words are extreme and carries run far. The size must be a multiple of 8, or the last
        // copy would run past the end.
        const std::uint64_t word =
            std::array{random(), random(), std::uint64_t{0}, ~std::uint64_t{0}}[random() % 4];
        std::memcpy(out.data() + i, &word, 8);
    }
    auto value = number(out);
    // About one number in four becomes the limit less 1, 2 or 3.
    if (random() % 4 == 0) {
        BN_copy(value.get(), limit);
        BN_sub_word(value.get(), 1 + random() % 3);
    }
    BN_nnmod(value.get(), value.get(), limit, memory.get());
    return littleEndian(value.get(), size);
}

template <std::size_t Words>
void compareModulus(const std::uint8_t* value, bool portable) {
    const curve::Modulus<Words> modulus(curve::load<Words>(value), portable);
    const auto m = number({value, 8 * Words});
    const auto any = BigNumber(BN_new()), result = BigNumber(BN_new());
    // Sets any to 2^(64 * Words), one above the largest number that fits, so reduce is also given
    // numbers beyond the modulus.
    BN_set_bit(any.get(), 64 * Words);
    // Results of the arithmetic are in the form that enter made and must go through leave before
    // they can be compared.
    const auto plain = [&](const auto& a) { return bytesOf(modulus.leave(a)); };
    const auto expected = [&] { return littleEndian(result.get(), 8 * Words); };
    for (int i = 0; i < 200; ++i) {
        const Bytes x = anyBelow(m.get(), 8 * Words), y = anyBelow(m.get(), 8 * Words);
        const auto a = modulus.enter(curve::load<Words>(x.data())),
                   b = modulus.enter(curve::load<Words>(y.data()));
        const auto bn_x = number(x), bn_y = number(y);
        BN_mod_add(result.get(), bn_x.get(), bn_y.get(), m.get(), memory.get());
        ASSERT_EQ(plain(modulus.add(a, b)), expected()) << hex(x) << " + " << hex(y);
        BN_mod_sub(result.get(), bn_x.get(), bn_y.get(), m.get(), memory.get());
        ASSERT_EQ(plain(modulus.subtract(a, b)), expected()) << hex(x) << " - " << hex(y);
        BN_mod_mul(result.get(), bn_x.get(), bn_y.get(), m.get(), memory.get());
        ASSERT_EQ(plain(modulus.multiply(a, b)), expected()) << hex(x) << " * " << hex(y);
        // Zero has no inverse and BN_mod_inverse would fail on it; invert is expected to give zero
        // there.
        if (BN_is_zero(bn_x.get()))
            BN_zero(result.get());
        else
            BN_mod_inverse(result.get(), bn_x.get(), m.get(), memory.get());
        ASSERT_EQ(plain(modulus.invert(a)), expected()) << "1 / " << hex(x);

        const Bytes large = anyBelow(any.get(), 8 * Words);
        BN_nnmod(result.get(), number(large).get(), m.get(), memory.get());
        // reduce works on plain numbers, so neither enter nor leave is needed here.
        ASSERT_EQ(bytesOf(modulus.reduce(curve::load<Words>(large.data()))), expected())
            << hex(large);
    }
}

TEST(Modulus, ComputesLikeOpenSslForEveryKindOfModulus) {
    for (const auto& entry : curves()) {
        const auto& set = parameterSet(entry["name"]);
        SCOPED_TRACE(entry["name"]);
        // p is the modulus for coordinates and q the one for scalars. Each is tried with both
        // settings of portable, which must not change a result.
        for (const auto* value : {set.p, set.q})
            for (const bool portable : {false, true})
                set.bits == 256 ? compareModulus<4>(value, portable)
                                : compareModulus<8>(value, portable);
    }
}

/// A parameter set on both sides.
class Reference {
public:
    explicit Reference(const Vector& entry) : set(parameterSet(entry["name"])), size(set.bits / 8) {
        // b comes from the vector entry, while p, a and the rest come from the library's own
        // parameter set.
        const auto p = part(set.p), a = part(set.a), b = number(field(entry, "b"));
        group_.reset(EC_GROUP_new_curve_GFp(p.get(), a.get(), b.get(), memory.get()));
        Point base = point();
        EC_POINT_set_affine_coordinates(group_.get(), base.get(), part(set.x).get(),
                                        part(set.y).get(), memory.get());
        q = part(set.q);
        const auto cofactor = BigNumber(BN_new());
        BN_div(cofactor.get(), nullptr, number(set.m).get(), q.get(), memory.get());
        // EC_GROUP_check tests the curve and the generator's order, so a mistyped parameter stops
        // the test here, not in a puzzling comparison later.
        if (!EC_GROUP_set_generator(group_.get(), base.get(), q.get(), cofactor.get()) ||
            !EC_GROUP_check(group_.get(), memory.get()))
            throw std::runtime_error("OpenSSL finds fault with " +
                                     entry["name"].get<std::string>());
    }

    /// k times the base point: x, then y; zeros for the neutral point.
    Bytes multiple(const BIGNUM* k) const {
        Point product = point();
        EC_POINT_mul(group_.get(), product.get(), k, nullptr, nullptr, memory.get());
        // The neutral point has no affine coordinates to ask for, so it must be caught before the
        // call below.
        if (EC_POINT_is_at_infinity(group_.get(), product.get())) return Bytes(2 * size);
        const auto x = BigNumber(BN_new()), y = BigNumber(BN_new());
        EC_POINT_get_affine_coordinates(group_.get(), product.get(), x.get(), y.get(),
                                        memory.get());
        Bytes out = littleEndian(x.get(), size);
        const Bytes second = littleEndian(y.get(), size);
        out.insert(out.end(), second.begin(), second.end());
        return out;
    }

    const gost3410_param_t& set;
    const std::size_t size;
    BigNumber q;

private:
    using Group =
        std::unique_ptr<EC_GROUP, decltype([](EC_GROUP* group) { EC_GROUP_free(group); })>;
    using Point =
        std::unique_ptr<EC_POINT, decltype([](EC_POINT* point) { EC_POINT_free(point); })>;
    BigNumber part(const std::uint8_t* bytes) const { return number({bytes, size}); }
    Point point() const { return Point(EC_POINT_new(group_.get())); }
    Group group_;
};

template <std::size_t Words>
Bytes bytesOf(const curve::Affine<Words>& point) {
    Bytes out = bytesOf(point.x);
    const Bytes y = bytesOf(point.y);
    out.insert(out.end(), y.begin(), y.end());
    return out;
}

template <std::size_t Words>
void compareMultiples(const Reference& reference) {
    const auto& group = *curve::findGroup<Words>(reference.set);
    const auto& set = reference.set;
    const curve::Affine<Words> base{curve::load<Words>(set.x), curve::load<Words>(set.y)};
    // Checks one scalar three ways: the group's multiple of the base point, the same product from
    // the function for this width, and the key agreement, which brings in the cofactor.
    const auto check = [&](const BIGNUM* k) {
        const Bytes scalar = littleEndian(k, reference.size), expected = reference.multiple(k);
        SCOPED_TRACE("k = " + hex(scalar));
        EXPECT_EQ(bytesOf(group.multiplyBase(curve::load<Words>(scalar.data()))), expected);
        Bytes point(2 * reference.size);
        (Words == 4 ? sign2001_mul_k_EP : sign2012_mul_k_EP)(
            scalar.data(), set.x, set.y, point.data(), point.data() + reference.size, set.a, set.p);
        EXPECT_EQ(point, expected);
        // Points of the whole group lose their part outside the base point's by the cofactor.
        const auto with_cofactor = BigNumber(BN_new());
        BN_div(with_cofactor.get(), nullptr, number(set.m).get(), reference.q.get(), memory.get());
        // The base point has order q, so reducing the product mod q does not change the multiple.
        // With a cofactor of 4 and k = 3, agree must give 12 times the base point.
        BN_mod_mul(with_cofactor.get(), with_cofactor.get(), k, reference.q.get(), memory.get());
        EXPECT_EQ(bytesOf(group.agree(curve::load<Words>(scalar.data()), base)),
                  reference.multiple(with_cofactor.get()));
    };
    // Among the small ones are those that meet equal points on the way.
    const auto k = BigNumber(BN_new());
    for (int small = 0; small < 64; ++small) {
        BN_set_word(k.get(), small);
        check(k.get());
    }
    BN_copy(k.get(), reference.q.get());
    // q - 1 is the largest scalar below the order and gives the negative of the base point.
    BN_sub_word(k.get(), 1);
    check(k.get());
    for (int i = 0; i < 20; ++i) check(number(anyBelow(reference.q.get(), reference.size)).get());
}

TEST(Group, MultipliesLikeOpenSsl) {
    for (const auto& entry : curves()) {
        SCOPED_TRACE(entry["name"]);
        const Reference reference(entry);
        reference.size == 32 ? compareMultiples<4>(reference) : compareMultiples<8>(reference);
    }
}

TEST(Group, SetsWithTwoNamesAreTheSame) {
    // Compares the objects octet by octet, so the sets must agree in each field, not just in the
    // curve.
    const auto same = [](const auto& a, const auto& b) {
        return std::memcmp(&a, &b, sizeof a) == 0;
    };
    EXPECT_TRUE(same(gost3410_param_GostR3410_2001_CryptoPro_XchA_ParamSet,
                     gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet));
    EXPECT_TRUE(same(gost3410_param_tc26_gost_3410_12_256_paramSetB,
                     gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet));
    EXPECT_TRUE(same(gost3410_param_tc26_gost_3410_12_256_paramSetC,
                     gost3410_param_GostR3410_2001_CryptoPro_B_ParamSet));
    EXPECT_TRUE(same(gost3410_param_GostR3410_2001_CryptoPro_XchB_ParamSet,
                     gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet));
    EXPECT_TRUE(same(gost3410_param_tc26_gost_3410_12_256_paramSetD,
                     gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet));
}

/// The steps of both widths under one name.
struct Steps {
    std::size_t size;
    const gost3410_param_t& set;
    // The types are taken from the 256-bit functions; the 512-bit ones fit only as long as they
    // have the same parameters.
    decltype(&sign2001_sub_mod_p_256_bit) subtract;
    decltype(&sign2001_mod_p_256_bit) reduce;
    decltype(&sign2001_mul_mod_p_256_bit) multiply;
    decltype(&sign2001_div_mod_p_256_bit) divide;
    decltype(&sign2001_mul_2_EP) twice;
    decltype(&sign2001_add_EP) add;
};

const Steps widths[] = {
    {32, gost3410_param_GostR3410_2001_CryptoPro_C_ParamSet, sign2001_sub_mod_p_256_bit,
     sign2001_mod_p_256_bit, sign2001_mul_mod_p_256_bit, sign2001_div_mod_p_256_bit,
     sign2001_mul_2_EP, sign2001_add_EP},
    {64, gost3410_param_tc26_gost_3410_12_512_paramSetB, sign2012_sub_mod_p_512_bit,
     sign2012_mod_p_512_bit, sign2012_mul_mod_p_512_bit, sign2012_div_mod_p_512_bit,
     sign2012_mul_2_EP, sign2012_add_EP},
};

class CurveSteps : public testing::TestWithParam<Steps> {
protected:
    const Steps& f = GetParam();
    const gost3410_param_t& set = f.set;

    Bytes small(std::uint8_t value) const {
        Bytes out(f.size);
        out[0] = value;
        return out;
    }
    // The steps write their result over the first argument, so the constants of the set are copied
    // first.
    Bytes copy(const std::uint8_t* number) const { return {number, number + f.size}; }
};

TEST_P(CurveSteps, NumbersAtTheEdges) {
    Bytes a = small(1), b = small(5);
    // divide puts b / a into a, so 5 / 1 leaves 5 there. With a null second argument, as below, it
    // gives 1 / a, and 0 for a = 0.
    f.divide(a.data(), b.data(), set.p);
    EXPECT_EQ(a, b);
    a = small(0);
    f.divide(a.data(), nullptr, set.p);
    EXPECT_EQ(a, small(0));
    a = b = copy(set.y);
    f.divide(a.data(), nullptr, set.p);
    f.multiply(a.data(), a.data(), b.data(), set.p);
    EXPECT_EQ(a, small(1));
    f.reduce(b.data(), set.p);
    EXPECT_EQ(b, copy(set.y));
    b = copy(set.p);
    // Makes p + 2, which must reduce to 2. Only the lowest octet is changed, so that octet of p
    // has to be 0xFD or less.
    b[0] += 2;
    f.reduce(b.data(), set.p);
    EXPECT_EQ(b, small(2));
}

TEST_P(CurveSteps, PointsAtTheEdges) {
    const Bytes x = copy(set.x), y = copy(set.y), zero = small(0);
    // x1 and y1 come by value because add writes the sum over them.
    const auto sum = [&](Bytes x1, const Bytes& x2, Bytes y1, const Bytes& y2) {
        f.add(x1.data(), x2.data(), y1.data(), y2.data(), set.a, set.p);
        return std::pair(x1, y1);
    };
    // The pair of zeros stands for the neutral point: adding it on either side changes nothing.
    EXPECT_EQ(sum(x, zero, y, zero), std::pair(x, y));
    EXPECT_EQ(sum(zero, x, zero, y), std::pair(x, y));
    Bytes minus_y(f.size);
    f.subtract(minus_y.data(), zero.data(), y.data(), set.p);
    // A point plus its negative gives the neutral point; the usual slope would divide by x2 - x1 =
    // 0.
    EXPECT_EQ(sum(x, x, y, minus_y), std::pair(zero, zero));
    Bytes x2 = x, y2 = y;
    f.twice(x2.data(), y2.data(), set.a, set.p);
    // Equal points need the doubling formula for the same reason, so add must agree with twice.
    EXPECT_EQ(sum(x, x, y, y), std::pair(x2, y2));
}

INSTANTIATE_TEST_SUITE_P(Widths, CurveSteps, testing::ValuesIn(widths));

TEST(ExactQuotient, ExistsOnlyWithoutRemainder) {
    // Filled with 7 so that the zero quotient must really be written.
    Bytes a(64), b(64), quotient(64, 7);
    b[0] = 2;
    EXPECT_EQ(sign2012_div_complete_512_bit(quotient.data(), a.data(), b.data()), 0);
    EXPECT_EQ(quotient, a);
    // 7 / 2 leaves 1, so the call returns 1 and clears the quotient instead of leaving 3.
    a[0] = 7;
    EXPECT_EQ(sign2012_div_complete_512_bit(quotient.data(), a.data(), b.data()), 1);
    EXPECT_EQ(quotient, Bytes(64));
    const auto& set = gost3410_param_tc26_gost_3410_12_512_paramSetC;
    // For this set m is exactly 4 * q, so the call returns 0 and the quotient is the cofactor 4.
    EXPECT_EQ(sign2012_div_complete_512_bit(quotient.data(), set.m, set.q), 0);
    b[0] = 4;
    EXPECT_EQ(quotient, b);
}

}  // namespace
