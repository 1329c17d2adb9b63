/*
 * Checks the random generator: its stream for a known seed, when it replaces its own seed, how it
 * fails, and the statistical tests it applies. Generator wraps the library's structure and keeps
 * the seed last handed out and the flag that tells of a reseeding. Several tests write straight
 * into its state to reach limits that would otherwise take much output. The rest try the tests for
 * blocks and for larger samples just inside and just outside each limit.
 */
#include "gostcrypt/random/random.h"

#include <gtest/gtest.h>

#include <numeric>

#include "testbed/vectors.h"

using vectors::Bytes;
using vectors::hex;

namespace {

// Shorter input fills the start of the key and leaves the rest zero; it must not be longer than
// the 40 bytes of a seed.
random_seed_t seedOf(const Bytes& bytes) {
    random_seed_t seed{};
    std::copy(bytes.begin(), bytes.end(), seed.key);
    return seed;
}

/// A generator, the seed that it handed out last, and whether that came with the last output.
struct Generator : random_t {
    Generator() { random_init(this); }
    ~Generator() { random_cleanup(this); }

    // The seed to be used next comes back at once, before any output is drawn.
    twcStatus_t seed(const random_seed_t& seed) {
        return random_set_custom_seed(this, &seed, &next);
    }
    Bytes generate(std::size_t length) {
        Bytes out(length);
        EXPECT_EQ(random_generate(this, out.data(), length, &reseeded, &next), TWC_STATUS_OK);
        return out;
    }

    random_seed_t next{};
    int reseeded = 0;
};

Bytes counting(std::size_t length) {
    Bytes bytes(length);
    std::iota(bytes.begin(), bytes.end(), 0);
    return bytes;
}

// Expected values are from a separate model that takes its keystream from OpenSSL's GOST engine.
TEST(Random, StreamIsMagmaInCounterMode) {
    Generator generator;
    ASSERT_EQ(generator.seed(seedOf(counting(40))), TWC_STATUS_OK);
    EXPECT_EQ(random_get_ready_percent(&generator), 100);
    EXPECT_EQ(hex(twc::bytesOf(generator.next)),
              "d5f952463738a20b0300010ae722dc7b9737e3bea9a19cf6ad0ad0d99fc7698f4d2caa92a370ca58");
    const Bytes out = generator.generate(65536);
    EXPECT_EQ(hex({out.data(), 40}),
              "2960a71825dd057ba1c0208b247097f91c066a47360803a9c78449535ba36f7fc7cb379d02e3458d");
    // The checksum covers all 65536 bytes, of which only the first 40 are compared directly.
    EXPECT_EQ(twcCRC32(out.data(), out.size()), 0x600dd8fcu);
    EXPECT_FALSE(generator.reseeded);

    // Every call starts a new block, and only the first half of the vector counts.
    Bytes same_start = counting(40);
    // Byte 36 lies in the second half of the last 8 bytes, so changing it must not change the
    // stream.
    same_start[36] = 0xFF;
    ASSERT_EQ(generator.seed(seedOf(same_start)), TWC_STATUS_OK);
    EXPECT_EQ(generator.generate(1), Bytes(out.begin(), out.begin() + 1));
    // The single byte used up a whole block of 32; its other 31 bytes are dropped and the next
    // call starts at offset 32.
    EXPECT_EQ(generator.generate(32), Bytes(out.begin() + 32, out.begin() + 64));
}

TEST(Random, ReseedsItselfAndHandsOutTheSeedToStore) {
    Generator generator;
    ASSERT_EQ(generator.seed(seedOf(counting(40))), TWC_STATUS_OK);
    random_set_seed_custom_expiration(&generator, 64, 1000);
    // The first 32 bytes match the stream above, but byte 33 is ad where that has c7: the second
    // block already comes from the new key, in the middle of the call.
    EXPECT_EQ(hex(generator.generate(33)),
              "2960a71825dd057ba1c0208b247097f91c066a47360803a9c78449535ba36f7fad");
    EXPECT_TRUE(generator.reseeded);
    EXPECT_EQ(hex(twc::bytesOf(generator.next)),
              "0cefb0b8183906ed40556afd8b5c95d6e8b251168af0bb8c0cf31ad7012a027e83bf781d49535268");

    // The flag tells of any block of the call.
    random_set_seed_custom_expiration(&generator, 4192 + 64, 1000);
    generator.generate(32);
    // A call for 1000 bytes makes 32 blocks. The flag must be set whichever of them brought the
    // reseeding.
    generator.generate(1000);
    EXPECT_TRUE(generator.reseeded);

    // With nobody to take the seed, it reseeds once and again for the first who does.
    std::uint8_t byte;
    const auto seedAfterByte = [&] {
        EXPECT_EQ(random_generate(&generator, &byte, 1, nullptr, nullptr), TWC_STATUS_OK);
        return hex(twc::bytesOf(generator.state.next_seed));
    };
    random_set_seed_custom_expiration(&generator, 1 << 20, 1000);
    // Putting the count at the limit makes the seed expire without drawing a mebibyte first.
    generator.state.output_count = 1 << 20;
    const auto before = hex(twc::bytesOf(generator.state.next_seed));
    const auto reseeded = seedAfterByte();
    EXPECT_NE(reseeded, before);
    // The new seed has not been handed to anyone yet, so a second call without a taker must not
    // replace it again.
    EXPECT_EQ(seedAfterByte(), reseeded);
    // This call passes somewhere to put the seed, so it reseeds once more and reports it. After
    // that the seed counts as delivered and the next call leaves it alone.
    generator.generate(1);
    EXPECT_TRUE(generator.reseeded);
    generator.generate(1);
    EXPECT_FALSE(generator.reseeded);

    // An age limit of 0 has passed at once, while the limit on output is far off.
    random_set_seed_custom_expiration(&generator, 1 << 20, 0);
    generator.generate(1);
    EXPECT_TRUE(generator.reseeded) << "by age";
}

TEST(Random, WithoutAKeyThereIsNoOutput) {
    Generator generator;
    Bytes out(40, 0xEE);
    const auto generate = [&] {
        return random_generate(&generator, out.data(), out.size(), &generator.reseeded,
                               &generator.next);
    };
    EXPECT_EQ(generate(), TWC_STATUS_FAILED);
    EXPECT_EQ(out, Bytes(40, 0xEE));

    ASSERT_EQ(generator.seed(seedOf(counting(40))), TWC_STATUS_OK);
    // A null buffer or a length of 0 is refused even with a key in place.
    EXPECT_EQ(random_generate(&generator, nullptr, 1, nullptr, nullptr), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(random_generate(&generator, out.data(), 0, nullptr, nullptr),
              TWC_STATUS_BAD_ARGUMENT);

    // What is revoked takes the next seed with it: the old key goes on, and no known one follows.
    random_revoke_all_entropy(&generator);
    EXPECT_EQ(random_get_ready_percent(&generator), 0);
    // Both limits have passed, which would bring a reseeding if there were still a next seed to
    // use.
    random_set_seed_custom_expiration(&generator, 0, 0);
    EXPECT_EQ(generate(), TWC_STATUS_OK);
    EXPECT_FALSE(generator.reseeded);
}

TEST(Random, FiveBadBlocksLeadToAReseeding) {
    Generator generator;
    ASSERT_EQ(generator.seed(seedOf(counting(40))), TWC_STATUS_OK);
    // Rules out a reseeding because of the amount of output, so that only the bad blocks can cause
    // it.
    random_set_seed_custom_expiration(&generator, UINT64_MAX, 1000);
    // The first such place in this generator's stream.
    generator.state.counter = 0x2021222301dd6c1c;
    // Drops keystream made before the counter was moved, so the next block is computed from the
    // new place.
    generator.state.keystream_left = 0;
    std::ranges::copy(
        vectors::bytes("479ca0d88c3113a31757532dd1e7e935c9596160991351a36de07cd81894e10b"),
        generator.state.block);
    // Made before any output is drawn, since the reseeding will replace next_seed. A generator
    // started from that seed shows what must follow.
    Generator expected;
    ASSERT_EQ(expected.seed(generator.state.next_seed), TWC_STATUS_OK);

    // All 100 bytes agree from the first on, so none of the bad blocks was given out.
    EXPECT_EQ(generator.generate(100), expected.generate(100));
    EXPECT_TRUE(generator.reseeded);
    EXPECT_EQ(hex(twc::bytesOf(generator.next)), hex(twc::bytesOf(expected.next)));
}

TEST(Random, SeedsWhoseOutputFailsTheTests) {
    Generator generator;
    // This failure is not final: the generator takes the next seed. The one two lines below is.
    EXPECT_EQ(generator.seed(seedOf(vectors::bytes("7feb5d"))), TWC_STATUS_RNG_TEST_FAILED);
    EXPECT_EQ(generator.seed(seedOf(counting(40))), TWC_STATUS_OK);
    EXPECT_EQ(generator.seed(seedOf(vectors::bytes("9fad01"))), TWC_STATUS_FAILED);

    // Broken for good.
    std::uint8_t byte;
    EXPECT_EQ(random_generate(&generator, &byte, 1, nullptr, nullptr), TWC_STATUS_FAILED);
    EXPECT_EQ(generator.seed(seedOf(counting(40))), TWC_STATUS_FAILED);
    EXPECT_EQ(random_revoke_last_entropy(&generator), TWC_STATUS_FAILED);
    // Only a new initialisation brings it back.
    random_init(&generator);
    EXPECT_EQ(generator.seed(seedOf(counting(40))), TWC_STATUS_OK);
}

TEST(Random, CleanupForgetsTheSecrets) {
    // A plain structure rather than a Generator, because its state has to be looked at after the
    // cleanup.
    random_t generator;
    random_init(&generator);
    const auto seed = seedOf(counting(40));
    ASSERT_EQ(random_set_custom_seed(&generator, &seed, nullptr), TWC_STATUS_OK);
    random_cleanup(&generator);
    const auto& fresh = twc::unseeded_generator.state;
    // The state must equal that of a generator without a seed, byte for byte, so no key or output
    // remains.
    EXPECT_EQ(std::memcmp(&generator.state, &fresh, sizeof fresh), 0);
}

// Each pair lies on both sides of one limit and well within the others.
TEST(Random, BlockTestKeepsItsLimits) {
    const struct {
        const char *limit, *passes, *fails;
    } cases[] = {
        {"nibble balance, 138 and 140",
         "6dd6f09f5077ca1c127f2fda7cdac66022a1095ca4c96d70cdfa2105772dc70f",
         "1dec9f6d9a516cf0333c6ef54646fdf534f9e49ad6d9a6fc6c1c5cfa5439e565"},
        {"102 and 101 ones", "c6ec6c42c380347344d8a4ca8919a9a84608828628943f0305e1520929b516a6",
         "54604d339dd390c424c059800f901921ea8894068c360434f687066e5c0294ce"},
        {"154 and 155 ones", "43c03306eabe6a97f39bfd3d6bbffa0a733dfaf105b5daf3d773b748d56afbeb",
         "11ffc1bbd21f9fabd6bf7b55bcf9ea26257683ff9db5ee5d2b6c4d5df9889f0f"},
        {"24 and 25 ones in a row",
         "d69caf156c981cf7ffff4faec0a738cb40a8e19b70f28eb82d35d96155fc8af8",
         "2ce75e59f8724a6b71ccc1751d9eb15f5147fc8fb00ec832f5ffff5fda2caefd"},
        {"24 and 25 zeros in a row",
         "b062821c65010000fe83576c8ffecb2e63a51ceeeeccd0dbeb84b0ffe03647f7",
         "bd967f94ebb6c20c8f22d6570d83f87bd38973ec5a000000bda7039982261b9c"},
        {"at most 5 and 4 ones in a row",
         "305733f725b792127cca85d575d386ecb0c30a201e254b93f7311675e8910b0f",
         "67e85ce33cd56d4148dcba97ed76e70d18203c5b0fc1063b9a591ead090dafc2"},
        {"at most 5 and 4 zeros in a row",
         "4e24bfdd160aaab0abda41a982c6bb2038c27cb9f0a682e313cc7110a66d8db4",
         "6beac4a8bf6a537aaba76b6f31a650f210213a2cd4a1dd43d4ae9cc896104ba5"},
    };
    const auto test = [](const char* block) {
        // The span has a fixed length, so each block must have exactly 64 hexadecimal digits. The
        // temporary vector lives until the call is over.
        return twc::random_dynamic_test(std::span<const std::uint8_t, 32>(vectors::bytes(block)));
    };
    for (const auto& [limit, passes, fails] : cases) {
        EXPECT_EQ(test(passes), TWC_STATUS_OK) << limit;
        EXPECT_EQ(test(fails), TWC_STATUS_RNG_TEST_FAILED) << limit;
    }
}

/// 4096 bytes, 16 of each value before some are replaced by others.
class Sample {
public:
    // The total stays at 4096. No value may lose more than the 16 it starts with.
    void replace(int from, int to, int count = 1) { counts_[from] -= count, counts_[to] += count; }
    twcStatus_t test() const {
        Bytes data;
        // The bytes come out sorted by value, so only their counts differ from one sample to
        // another.
        for (int value = 0; value < 256; ++value) data.insert(data.end(), counts_[value], value);
        return twc::random_reglament_test(std::span<const std::uint8_t, 4096>(data));
    }

private:
    std::array<int, 256> counts_ = [] {
        std::array<int, 256> counts;
        counts.fill(16);
        return counts;
    }();
};

TEST(Random, ReglamentTestKeepsItsLimits) {
    // Even counts give 4096 * 4 = 16384 ones, and each replacement changes that by one. So 233
    // replacements, leaving 16151 or 16617 ones, must pass, and 234 must fail on either side.
    for (const int less : {1, 0}) {  // ones, spread over all odd bytes
        Sample few, many;
        for (int i = 0; i < 234 - less; ++i) {
            const int odd = 2 * (i % 128) + 1;
            few.replace(odd, odd - 1);
            many.replace(odd - 1, odd);
        }
        EXPECT_EQ(few.test(), less ? TWC_STATUS_OK : TWC_STATUS_FAILED);
        EXPECT_EQ(many.test(), less ? TWC_STATUS_OK : TWC_STATUS_FAILED);
    }
    const auto bytes = [](std::array<int, 8> counts) {  // the same nibbles in other bytes
        Sample sample;
        for (int i = 0; i < 8; ++i) {
            // Turns ab into aa and ba into bb equally often. For i = 0, 01 becomes 00 and 10
            // becomes 11: the number of ones and of each nibble stays, and only the counts of
            // whole bytes move.
            const int a = 2 * i, b = 2 * i + 1;
            sample.replace(a << 4 | b, a << 4 | a, counts[i]);
            sample.replace(b << 4 | a, b << 4 | b, counts[i]);
        }
        return sample.test();
    };
    // The two rows lie close together: the squares of their counts add up to 1241 here and to 1242
    // in the row that fails.
    EXPECT_EQ(bytes({16, 16, 16, 16, 14, 4, 2, 1}), TWC_STATUS_OK);
    EXPECT_EQ(bytes({16, 16, 16, 16, 14, 3, 3, 2}), TWC_STATUS_FAILED);

    const auto nibbles = [](int count) {  // 2 for 1, which has as many ones
        Sample sample;
        // The high nibble goes through all 16 values, so the change is spread out and no byte
        // value loses more than 6.
        for (int i = 0; i < count; ++i) sample.replace(i % 16 << 4 | 1, i % 16 << 4 | 2);
        return sample.test();
    };
    // Each nibble starts at 8192 / 16 = 512. With 94 replacements there are 418 ones and 606 twos
    // among them, which still passes; one more does not.
    EXPECT_EQ(nibbles(94), TWC_STATUS_OK);
    EXPECT_EQ(nibbles(95), TWC_STATUS_FAILED);
}

}  // namespace
