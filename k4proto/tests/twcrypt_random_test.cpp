#include "k4proto/keys/twcrypt_random.h"
#include "k4proto/keys/platform.h"

#include <gtest/gtest.h>

namespace {

using crypto::twcryptRandom;

const K4SecContainer seed(std::string_view("0123456789012345678901234567890123456789"));

K4SecContainer draw(const crypto::randomInterface& random) {
    K4SecContainer out, next;
    EXPECT_TRUE(random.generate(out, 32, next));
    return out;
}

TEST(GostRandom, PutsNothingOutBeforeItHasASeed) {
    twcryptRandom random;
    K4SecContainer out, next;
    K4MaskedSecContainer<32> key;
    K4MaskedSecContainer<40> masked;
    int updated = 0;
    EXPECT_FALSE(random.isReady());
    EXPECT_FALSE(random.generate(out, 32, next));
    EXPECT_FALSE(random.generate(key, masked, &updated));
    EXPECT_EQ(random.generate(out, 32, nullptr), 2);

    ASSERT_TRUE(random.setCustomSeed(seed, next));
    EXPECT_EQ(random.getReadyPercent(), 100);
    EXPECT_TRUE(random.generate(key, masked, &updated));
    EXPECT_FALSE(updated);
    EXPECT_FALSE(random.generate(out, 0, next));
    next = {};
    for (const auto stored : {"", "123456789012345678901234567890123456789",
                              "12345678901234567890123456789012345678901"})
        EXPECT_FALSE(random.setCustomSeed(K4SecContainer(stored), next));
    EXPECT_TRUE(next.empty());
    EXPECT_EQ(random.revokeAllEntropy(), 0);
    EXPECT_FALSE(random.generate(out, 32, next));
}

TEST(GostRandom, OneSeedNeverGivesTheSameBytesTwice) {
    twcryptRandom random;
    K4SecContainer next, other;
    ASSERT_TRUE(random.setCustomSeed(seed, next));
    const auto first = draw(random);
    ASSERT_TRUE(random.setCustomSeed(seed, other));
    EXPECT_NE(draw(random), first);
    EXPECT_EQ(next.size(), random.getSeedSize());
    EXPECT_NE(next, other);

    const K4MaskedSecContainer<40> masked(std::span<const unsigned char, 40>(seed.data(), 40));
    K4MaskedSecContainer<40> maskedNext;
    const auto before = maskedNext.body();
    EXPECT_TRUE(random.setCustomSeed(masked, maskedNext));
    EXPECT_NE(maskedNext.body(), before);
}

TEST(GostRandom, ANewSeedToStoreComesAfterTenMegabytes) {
    twcryptRandom random;
    K4SecContainer out, next;
    ASSERT_TRUE(random.setCustomSeed(seed, next));
    std::vector<std::shared_ptr<K4SecContainer>> stored;
    const auto store = [&](auto newSeed) { stored.push_back(newSeed); };
    EXPECT_EQ(random.generate(out, 64, store), 0);
    EXPECT_TRUE(stored.empty());
    EXPECT_EQ(random.generate(out, 11 << 20, store), 0);
    ASSERT_EQ(stored.size(), 1u);
    EXPECT_EQ(stored[0]->size(), random.getSeedSize());
    EXPECT_EQ(random.generate(out, 11 << 20, nullptr), 0);

    next = {};
    EXPECT_TRUE(random.generate(out, 11 << 20, next));
    EXPECT_EQ(next.size(), random.getSeedSize());
}

TEST(GostRandom, GathersEntropyUntilItIsReady) {
    twcryptRandom random;
    K4MaskedSecContainer<40> next;
    const auto before = next.body();
    for (int i = 0; i < 1000 && !random.isReady(); ++i) {
        std::vector<unsigned char> samples(10);
        crypto::systemRandom(samples.data(), samples.size());
        std::vector<crypto::Entropy> portions;
        for (const auto& sample : samples) portions.push_back({1, &sample, 8});
        ASSERT_EQ(random.addEntropy(portions, next), 0);
    }
    ASSERT_TRUE(random.isReady());
    EXPECT_NE(next.body(), before);
    EXPECT_NE(draw(random), draw(random));

    const unsigned char sample[200]{};
    EXPECT_EQ(random.addEntropy({{0, sample, 1600}}, next), 2);
}

TEST(GostRandom, TheProcessHasOneGeneratorForKeysAndOneForConnections) {
    const auto fresh = crypto::getGostRandom(true);
    EXPECT_EQ(crypto::getGostRandom(false), fresh);
    EXPECT_NE(crypto::getGostRandom(true), fresh);
    EXPECT_NE(crypto::getGostRandom(false), fresh);
    EXPECT_EQ(crypto::getConnectionRandom(), crypto::getConnectionRandom());
    EXPECT_NE(crypto::getConnectionRandom(), crypto::getGostRandom(false));
}

}  // namespace
