/*
 * Compares the 256-bit arithmetic with OpenSSL's big numbers and checks the table of points by
 * doubling. The first test runs every pair of samples through the plain operations, then through
 * the modular ones for the curve's p and q where the operands are in range. The last test builds
 * on the modular functions, so a fault in those shows up there too. Numbers are 32 bytes long,
 * lowest byte first.
 */
#include "quelcrypt/arithmetic.h"

#include <gtest/gtest.h>
#include <openssl/bn.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "quelcrypt/library.h"

// Stays outside the unnamed namespace: GoogleTest finds it through the namespace of type_u256, and
// that lookup would not see it in there.
static bool operator==(const type_u256& a, const type_u256& b) {
    return std::ranges::equal(a.bytes, b.bytes);
}

namespace {

/// A number of OpenSSL's, to compare with.
class Number {
public:
    // Starts as zero. Copies share one BIGNUM, so changing a copy changes the original.
    Number() = default;
    Number(const type_u256& from) : Number() { BN_lebin2bn(from.bytes, 32, value_.get()); }
    operator BIGNUM*() const { return value_.get(); }
    type_u256 bytes() const {
        type_u256 out;
        // Fails the test if the value needs more than 32 bytes, so sums must be reduced first.
        EXPECT_EQ(BN_bn2lebinpad(value_.get(), out.bytes, 32), 32);
        return out;
    }

private:
    std::shared_ptr<BIGNUM> value_{BN_new(), BN_free};
};

// Serves for any 32-byte value of the curve, coordinates included.
type_u256 prime(const std::uint8_t* from) {
    type_u256 out;
    std::copy_n(from, 32, out.bytes);
    return out;
}

const auto& curve = gost3410_param_GostR3410_2001_CryptoPro_A_ParamSet;

/// Small numbers, large ones and some between.
std::vector<type_u256> samples() {
    std::vector<type_u256> out{*zero_256_bit_ptr, *one_256_bit_ptr, {{2}}};
    out.push_back(prime(curve.x));
    out.push_back(prime(curve.y));
    for (const auto* p : {curve.p, curve.q}) {
        type_u256 below = prime(p);
        // No borrow is needed: p and q are odd, so their lowest byte is not zero.
        --below.bytes[0];
        out.push_back(below);
    }
    type_u256 all_ones;
    std::ranges::fill(all_ones.bytes, 0xFF);
    // Has to stay last, because SingleNumbers takes it with back().
    out.push_back(all_ones);
    return out;
}

TEST(Arithmetic, AgreesWithOpenSsl) {
    const std::unique_ptr<BN_CTX, decltype(&BN_CTX_free)> context(BN_CTX_new(), BN_CTX_free);
    Number limit;
    // 2^256, the modulus at which plain subtraction wraps.
    BN_set_bit(limit, 256);
    for (const type_u256& a : samples())
        for (const type_u256& b : samples()) {
            Number expected;
            type_u256 out;
            BN_add(expected, Number(a), Number(b));
            // Bit 256 of the exact sum is the carry. It is read before the mask below removes it.
            EXPECT_EQ(GOST_34_10_2001_add_256_bit(&out, &a, &b), BN_is_bit_set(expected, 256));
            BN_mask_bits(expected, 256);
            EXPECT_EQ(out, expected.bytes());
            const int order = BN_cmp(Number(a), Number(b));
            // For 1 - 2 the borrow is 1 and the result 2^256 - 1. The comparison then answers 0,
            // as its scale is 0 for less, 1 for equal and 2 for greater.
            EXPECT_EQ(GOST_34_10_2001_sub_256_bit(&out, &a, &b), order < 0);
            BN_mod_sub(expected, Number(a), Number(b), limit, context.get());
            EXPECT_EQ(out, expected.bytes());
            EXPECT_EQ(GOST_34_10_2001_comparison_256_bit(&a, &b), order + 1);

            for (const auto* modulus : {curve.p, curve.q}) {
                const type_u256 p = prime(modulus);
                // Multiplication is tested with `a` below the modulus and any `b`; the operations
                // after it need both below.
                if (BN_cmp(Number(a), Number(p)) >= 0) continue;
                GOST_34_10_2001_mul_mod_p_256_bit(&out, &a, &b, &p);
                BN_mod_mul(expected, Number(a), Number(b), Number(p), context.get());
                EXPECT_EQ(out, expected.bytes());
                if (BN_cmp(Number(b), Number(p)) >= 0) continue;
                GOST_34_10_2001_add_mod_p_256_bit(&out, &a, &b, &p);
                BN_mod_add(expected, Number(a), Number(b), Number(p), context.get());
                EXPECT_EQ(out, expected.bytes());
                GOST_34_10_2001_sub_mod_p_256_bit(&out, &a, &b, &p);
                BN_mod_sub(expected, Number(a), Number(b), Number(p), context.get());
                EXPECT_EQ(out, expected.bytes());
                // Division takes the divisor in `out` and replaces it with the quotient, here b /
                // a. With a = 2 and b = 1 that is (p + 1) / 2.
                out = a;
                GOST_34_10_2001_div_mod_p_256_bit(&out, &b, &p);
                // Zero has no inverse for OpenSSL to compare with; the expected quotient is zero.
                if (BN_is_zero(Number(a))) {
                    EXPECT_EQ(out, *zero_256_bit_ptr);
                    continue;
                }
                BN_mod_inverse(expected, Number(a), Number(p), context.get());
                BN_mod_mul(expected, expected, Number(b), Number(p), context.get());
                EXPECT_EQ(out, expected.bytes());
            }
        }
}

TEST(Arithmetic, SingleNumbers) {
    const type_u256 two{{2}};
    const struct {
        const type_u256* number;
        int with_zero, with_one;
    } cases[] = {{zero_256_bit_ptr, 1, 0}, {one_256_bit_ptr, 2, 1}, {&two, 2, 2}};
    for (const auto& [number, with_zero, with_one] : cases) {
        EXPECT_EQ(GOST_34_10_2001_comparison_256_bit_zero(number), with_zero);
        EXPECT_EQ(GOST_34_10_2001_comparison_256_bit_one(number), with_one);
    }
    type_u256 number = samples().back();
    // Returns the bit that was shifted out. The top byte FF becomes 7F, while byte 30 gets the
    // lowest bit of byte 31 and stays FF.
    EXPECT_EQ(GOST_34_10_2001_shr_256_bit(&number), 1u);
    EXPECT_EQ(number.bytes[31], 0x7F);
    EXPECT_EQ(number.bytes[30], 0xFF);
}

// Doubles every point of the table by the textbook.
TEST(Arithmetic, TableOfPoints) {
    const type_u256 p = prime(curve.p), a = prime(curve.a);
    const auto calculate = [&](auto operation, const type_u256& left, const type_u256& right) {
        type_u256 out;
        operation(&out, &left, &right, &p);
        return out;
    };
    const auto add = [&](auto l, auto r) {
        return calculate(GOST_34_10_2001_add_mod_p_256_bit, l, r);
    };
    const auto subtract = [&](auto l, auto r) {
        return calculate(GOST_34_10_2001_sub_mod_p_256_bit, l, r);
    };
    const auto multiply = [&](auto l, auto r) {
        return calculate(GOST_34_10_2001_mul_mod_p_256_bit, l, r);
    };
    // Entry i must be the base point times 2^i, so the walk starts at the base point and doubles
    // once per entry. The curve number that the table is made with has to mean this same curve.
    type_u256 x = prime(curve.x), y = prime(curve.y);
    for (const type_u512& point : p_table) {
        ASSERT_EQ(prime(point.bytes), x);
        ASSERT_EQ(prime(point.bytes + 32), y);
        const type_u256 square = multiply(x, x),
                        slope_above = add(add(add(square, square), square), a);
        // The slope is (3x² + a) / 2y; this is the divisor, which the division then overwrites.
        type_u256 slope = add(y, y);
        GOST_34_10_2001_div_mod_p_256_bit(&slope, &slope_above, &p);
        const type_u256 next = subtract(multiply(slope, slope), add(x, x));
        // Needs the old x, so x is replaced only afterwards.
        y = subtract(multiply(slope, subtract(x, next)), y);
        x = next;
    }
}

}  // namespace
