/*
 * Follows a key through loading, masking, remasking, unmasking, wiping and freeing in the three
 * masking modes, and then tries lengths that don't fit and a pair of keys. The tests compare the
 * raw stored bytes, read by stored(), with the clear key that genkey_unmask_to gives. They share
 * the constants secret, mask and fresh, whose words are chosen so that addition overflows.
 */
#include "gostcrypt/include/twcrypt/key.h"

#include <gtest/gtest.h>

#include "testbed/vectors.h"

using vectors::bytes;
using vectors::view;

namespace {

// Copies the bytes as they lie in memory, masked or not.
vectors::Bytes stored(const binstr_t& string) {
    return {string.data, string.data + string.length};
}

// Addition works on little-endian words of 32 bits. The first word overflows, ffffffff + 1 = 0,
// without a carry into the second, and the last is 0x80 + 0x80 = 0x100, stored as 00010000.
const auto secret = bytes("ffffffff000000000102030480000000");
const auto mask = bytes("01000000ffffffff0100000080000000");
const auto fresh = bytes("112233445566778899aabbccddeeff00");

struct Masking {
    uint32_t mode;
    const char* masked;
};

class MaskedKey : public testing::TestWithParam<Masking> {};

TEST_P(MaskedKey, KeepsTheKeyBehindItsMask) {
    genkey_t key;
    ASSERT_EQ(genkey_alloc(&key, secret.size(), GetParam().mode), TWC_STATUS_OK);
    const binstr_t source = view(secret), mask_source = view(mask), fresh_source = view(fresh);
    ASSERT_EQ(genkey_load(&key, &source, &mask_source), TWC_STATUS_OK);
    const auto reveal = [&key] {
        vectors::Bytes out(secret.size());
        binstr_t target = view(out);
        genkey_unmask_to(&key, &target);
        return out;
    };

    // Writes a masked copy elsewhere; the key itself has to stay in the clear until genkey_mask.
    vectors::Bytes combined(secret.size());
    binstr_t target = view(combined);
    genkey_mask_to(&key, &target);
    EXPECT_EQ(combined, bytes(GetParam().masked));
    EXPECT_EQ(stored(key.key), secret);

    genkey_mask(&key);
    EXPECT_EQ(stored(key.key), bytes(GetParam().masked));
    EXPECT_EQ(reveal(), secret);

    genkey_remask(&key, &fresh_source);
    // A new mask must change the stored bytes, except in the mode without a mask, where they have
    // to stay the same.
    EXPECT_EQ(stored(key.key) == bytes(GetParam().masked), GetParam().mode == TWC_MASK_NONE);
    EXPECT_EQ(reveal(), secret);
    genkey_unmask(&key);
    EXPECT_EQ(stored(key.key), secret);

    genkey_wipe(&key);
    EXPECT_NE(stored(key.key), secret);
    // Freeing twice has to be harmless, and a freed key must refuse to load.
    genkey_free(&key);
    genkey_free(&key);
    EXPECT_EQ(genkey_load(&key, &source, nullptr), TWC_STATUS_BAD_ARGUMENT);
}

INSTANTIATE_TEST_SUITE_P(Modes, MaskedKey,
                         testing::Values(Masking{TWC_MASK_NONE, "ffffffff000000000102030480000000"},
                                         Masking{TWC_MASK_XOR, "feffffffffffffff0002030400000000"},
                                         Masking{TWC_MASK_ADD,
                                                 "00000000ffffffff0202030400010000"}));

// The key is shorter than its 16-byte sources, so loading takes their first 14 bytes. As 14 bytes
// aren't whole 32-bit words, genkey_mask is expected to leave them unchanged.
TEST(Key, LengthsThatDoNotFit) {
    genkey_t key;
    ASSERT_EQ(genkey_alloc(&key, 14, TWC_MASK_XOR), TWC_STATUS_OK);
    const binstr_t source = view(secret), mask_source = view(mask);
    ASSERT_EQ(genkey_load(&key, &source, &mask_source), TWC_STATUS_OK);
    genkey_mask(&key);
    EXPECT_EQ(stored(key.key), vectors::Bytes(secret.begin(), secret.begin() + 14));

    const binstr_t too_short{13, source.data};
    EXPECT_EQ(genkey_load(&key, &too_short, nullptr), TWC_STATUS_LENGTH_MISMATCH);
    EXPECT_EQ(genkey_load(&key, &source, &too_short), TWC_STATUS_LENGTH_MISMATCH);
    genkey_free(&key);

    EXPECT_EQ(genkey_alloc(nullptr, 32, TWC_MASK_NONE), TWC_STATUS_BAD_ARGUMENT);
    // An allocation that can't succeed has to leave a null pointer behind, not the one from the
    // key freed above.
    EXPECT_EQ(genkey_alloc(&key, UINT64_MAX / 2, TWC_MASK_XOR), TWC_STATUS_NO_MEMORY);
    EXPECT_EQ(key.key.data, nullptr);
}

TEST(KeyPair, HoldsBothParts) {
    genkey_pair_t pair;
    ASSERT_EQ(genkey_pair_alloc(&pair, 16, TWC_MASK_ADD, 32), TWC_STATUS_OK);
    const binstr_t source = view(secret);
    EXPECT_EQ(genkey_pair_sec_load(&pair, &source, nullptr), TWC_STATUS_OK);
    EXPECT_EQ(stored(pair.secret.key), secret);
    // A known pattern in the public part makes its wiping visible.
    std::fill_n(pair.public_key.data, 32, 0x11);
    genkey_pair_wipe(&pair);
    EXPECT_NE(stored(pair.public_key), vectors::Bytes(32, 0x11));
    EXPECT_NE(stored(pair.secret.key), secret);
    genkey_pair_free(&pair);
}

}  // namespace
