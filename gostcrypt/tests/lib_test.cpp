/*
 * Checks the small building blocks of the library: byte strings, a growing vector, arithmetic on
 * 256 and 512 bits, fixed-point numbers, a checksum and a bit shift. The tests are independent of
 * each other and work on local buffers. They concentrate on limits, such as carries, overflowing
 * sizes and calls that must leave their target unchanged.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "common/hex.h"
#include "gostcrypt/lib/fixed_point.h"
#include "gostcrypt/lib/util.h"
#include "gostcrypt/lib/vector.h"
#include "gostcrypt/lib/wide.h"

using namespace kvr::literals;
using namespace twc;

namespace {

TEST(Binstr, BoundsAndCopies) {
    std::uint8_t bytes[10] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 0};
    // string covers bytes 1 to 8. inner ends exactly where string ends, before starts one byte too
    // early, and beyond runs one byte past the end.
    binstr_t string{8, bytes + 1}, inner{4, bytes + 5}, before{4, bytes}, beyond{5, bytes + 5};
    EXPECT_EQ(binstr_available(&string, 4, 4), 1);
    EXPECT_EQ(binstr_available(&string, 4, 5), 0);
    // Offset plus count wraps around 64 bits to 0x10, so a check can't rely on the sum alone.
    EXPECT_EQ(binstr_available(&string, 0xFFFFFFFFFFFFFFF0, 0x20), 0);
    // Here 0 means contained and 1 means not, the reverse of binstr_available.
    EXPECT_EQ(binstr_contains(&string, &string), 0);
    EXPECT_EQ(binstr_contains(&string, &inner), 0);
    EXPECT_EQ(binstr_contains(&string, &before), 1);
    EXPECT_EQ(binstr_contains(&string, &beyond), 1);

    binstr_t copy;
    ASSERT_EQ(binstr_dup(&copy, &string), TWC_STATUS_OK);
    EXPECT_TRUE(binstr_equals(&copy, &string));
    // Nine bytes don't fit into eight; the copy is refused rather than cut off, and the old
    // content stays.
    EXPECT_EQ(binstr_copy(&copy, "abcdefghi", 9), TWC_STATUS_LENGTH_MISMATCH);
    EXPECT_TRUE(binstr_equals(&copy, &string));
    EXPECT_EQ(binstr_copy(&copy, "abcdefgh", 8), TWC_STATUS_OK);
    EXPECT_FALSE(binstr_equals(&copy, &string));
    binstr_free(&copy);
    binstr_free(&copy);
    EXPECT_EQ(copy.length, 0u);
}

TEST(Vector, GrowsByDoublingAndAnswersWithinItsCapacity) {
    twcpVector_t vector;
    // 2^62 elements of 8 bytes are 2^65 bytes, more than 64 bits can count.
    EXPECT_EQ(twcpVectorInit(&vector, 1ull << 62, 8), TWC_STATUS_BAD_ARGUMENT);
    ASSERT_EQ(twcpVectorInit(&vector, 2, sizeof(int)), TWC_STATUS_OK);
    EXPECT_EQ(twcpVectorValue(&vector, 0), nullptr);
    for (int i = 0; i < 5; ++i) {
        // Expanding ensures room for one more element, but the caller stores it and raises count.
        // The capacity goes from 2 to 4 at the third element and to 8 at the fifth.
        ASSERT_EQ(twcpVectorExpand(&vector), TWC_STATUS_OK);
        static_cast<int*>(vector.data)[vector.count++] = i;
    }
    EXPECT_EQ(vector.capacity, 8u);
    EXPECT_EQ(*static_cast<int*>(twcpVectorValue(&vector, 4)), 4);
    EXPECT_EQ(twcpVectorValueIdx(&vector, twcpVectorValue(&vector, 3)), 3u);
    // The limit is the capacity: with five elements, slot 7 still has an address and slot 8 has
    // none.
    EXPECT_NE(twcpVectorValue(&vector, 7), nullptr);
    EXPECT_EQ(twcpVectorValue(&vector, 8), nullptr);
    // Shrinking can't raise the count from 5 to 6.
    EXPECT_EQ(twcpVectorShrinkTo(&vector, 6), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(twcpVectorShrinkTo(&vector, 1), TWC_STATUS_OK);
    twcpVectorFree(&vector);
    EXPECT_EQ(vector.count, 0u);
}

TEST(Wide, CarriesAndModuli) {
    std::uint8_t ones[32], out[32];
    std::fill_n(ones, 32, 0xFF);
    // Numbers are little-endian, and the carry or borrow is returned. The comparison gives 0 for
    // less, 2 for equal and 4 for greater.
    EXPECT_EQ(wide.add256(out, ones, C256_1.data(), 0), 1);
    EXPECT_EQ(wide.cmp256(out, C256_0.data()), 2);
    EXPECT_EQ(wide.sub256(out, C256_0.data(), C256_1.data(), 0), 1);
    EXPECT_EQ(wide.cmp256(out, ones), 2);
    EXPECT_EQ(wide.cmp256(C256_1.data(), C256_256.data()), 0);
    EXPECT_EQ(wide.cmp256(C256_256.data(), C256_1.data()), 4);

    // modulo 2^256 - 1, so that both sums carry or touch the modulus
    std::uint8_t almost[32];
    std::copy_n(ones, 32, almost);
    almost[0] = 0xFE;
    // Twice 2^256 - 2 overflows and reduces to 2^256 - 3, whose lowest byte is 0xFD. Adding 1
    // instead hits the modulus exactly and gives 0.
    wide.add256_mod(out, almost, almost, ones);
    almost[0] = 0xFD;
    EXPECT_EQ(wide.cmp256(out, almost), 2);
    almost[0] = 0xFE;
    wide.add256_mod(out, almost, C256_1.data(), ones);
    EXPECT_EQ(wide.cmp256(out, C256_0.data()), 2);
    wide.sub256_mod(out, C256_0.data(), C256_1.data(), ones);
    EXPECT_EQ(wide.cmp256(out, almost), 2);

    std::uint8_t shifted[64];
    // The lowest bit falls out as the result, and the carry passed in becomes the top bit.
    // Shifting back in place restores the 1.
    EXPECT_EQ(wide.shr512_1(shifted, C512_1.data(), 1), 1);
    EXPECT_EQ(shifted[63], 0x80);
    EXPECT_EQ(wide.shl512_1(shifted, shifted, 1), 1);
    EXPECT_EQ(wide.cmp512(shifted, C512_1.data()), 2);
}

TEST(FixedPoint, MatchesTheExactResultsOfTheEstimator) {
    constexpr fixed_t one = fixed_point_create(1);
    EXPECT_EQ(fixed_point_get(fixed_point_create(3) + one / 2), 4);
    EXPECT_EQ(fixed_point_get(one / 2 - 1), 0);
    EXPECT_EQ(fixed_point_log2(one), 0);
    // The logarithm is an approximation, and the tests fix its exact error: 9 units below 3 here,
    // 51 above -1 in the next line. A more precise version would fail as well.
    EXPECT_EQ(fixed_point_log2(fixed_point_create(8)), 3 * one - 9);
    EXPECT_EQ(fixed_point_log2(one / 2), 51 - one);
    EXPECT_EQ(fixed_point_sqrt(fixed_point_create(2)), static_cast<fixed_t>(std::sqrt(2.0) * one));
    EXPECT_EQ(fixed_point_div(fixed_point_create(-1), fixed_point_create(3)), -one / 3);
}

TEST(Util, ChecksumAndShift) {
    EXPECT_EQ(twcCRC32("123456789", 9), 0xCBF43926u);
    EXPECT_EQ(twcCRC32(nullptr, 0), 0u);
    auto bytes = "80017f"_hex;
    // The buffer is shifted as one big-endian number: the top bit of 80017f drops out and leaves
    // 0002fe.
    bit_shift_left(bytes.data(), bytes.size());
    EXPECT_EQ(bytes, "0002fe"_hex);
}

}  // namespace
