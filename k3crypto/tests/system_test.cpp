/*
 * Checks how the library starts and stops, and how its random generator is seeded, drained and
 * emptied. The Unstarted tests use no fixture and do their own starting, while the System tests
 * get a started library and a seeded generator from Started. Both the Crypto functions and the
 * engine's random object act on one shared generator, so each test first sets the state that it
 * relies on.
 */
#include "k3crypto/system.h"

#include <memory>

#include "k3crypto/random/random.h"
#include "k3crypto/tests/started.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace {

using System = Started;

// Made during static initialization, before main() and so before the tests call initialize(), to
// show that an object from that time works later.
const std::unique_ptr<K3Proto::RandomImpl> atLoad(
    K3Proto::CryptoFactory::instance()->createRandom());

// The last check needs a state in which no shared keys are set.
TEST(Unstarted, OnlyTheSystemsRandomBytesAreThere) {
    unsigned char bytes[16] = {};
    system_random(bytes, sizeof bytes);
    // Sixteen zeros by chance have odds of 1 in 2^128, so they would mean that nothing was
    // written.
    EXPECT_NE(std::count(bytes, std::end(bytes), 0), 16);
    EXPECT_FALSE(atLoad->isReady());
    EXPECT_EQ(atLoad->getSeedSize(), 40);
    EXPECT_DEATH(K3Proto::System::sharedKeys(), "shared keys were not set");
}

// Two starts are followed by three stops. The surplus stop must not use up the twcAcquire() made
// outside System, so libtwcrypt ends only with twcRelease().
TEST(Unstarted, StopsLibtwcryptOnlyWithTheLastStart) {
    EXPECT_EQ(twcAcquire(), TWC_STATUS_OK);  // another library of the process
    EXPECT_TRUE(K3Proto::System::initialize());
    EXPECT_TRUE(K3Proto::System::initialize());
    for (int i = 0; i < 3; ++i) K3Proto::System::deinitialize();
    EXPECT_EQ(twcStatus(), TWC_STATUS_OK);
    twcRelease();
    EXPECT_NE(twcStatus(), TWC_STATUS_OK);
}

TEST_F(System, StrongBytesComeWithTheSeedToStore) {
    unsigned char bytes[32];
    SecContainer seed(std::string_view("old"));
    Crypto::fill_random_strong(bytes, sizeof bytes, &seed);
    // No new seed is due yet, and the old content is cleared, so an empty container means there is
    // nothing to store.
    EXPECT_THAT(seed, IsEmpty());
    random_set_seed_custom_expiration(nullptr, 32, 1000);
    Crypto::fill_random_strong(bytes, sizeof bytes, &seed);
    EXPECT_THAT(seed, SizeIs(40));
    // Zero bytes into a null buffer must be accepted.
    Crypto::fill_random_strong(nullptr, 0, nullptr);

    random_revoke_all_entropy(nullptr);
    EXPECT_DEATH(Crypto::fill_mask_strong(bytes, sizeof bytes), "Random not ready");
}

TEST_F(System, TheEngineSeesTheSameGenerator) {
    const auto& random = *atLoad;
    std::string next, same;
    EXPECT_TRUE(random.setCustomSeed(std::string(40, 's').data(), &next));
    EXPECT_TRUE(random.isReady());
    EXPECT_THAT(next, SizeIs(40));
    EXPECT_NE(next, std::string(40, 's'));

    char first[32], second[32] = {};
    EXPECT_TRUE(random.generate(first, sizeof first, &next));
    EXPECT_THAT(next, IsEmpty());
    // The same seed starts the same stream again, which is why both outputs can be compared.
    EXPECT_TRUE(random.setCustomSeed(std::string(40, 's').data(), nullptr));
    EXPECT_TRUE(random.generate(second, sizeof second, nullptr));
    EXPECT_EQ(std::string(first, 32), std::string(second, 32));
    next = "kept";
    // A request for zero bytes fails and leaves the seed string alone, whereas the successful call
    // above emptied it.
    EXPECT_FALSE(random.generate(first, 0, &next));
    EXPECT_EQ(next, "kept");

    // A seed that nobody takes waits for the next caller who does.
    random_set_seed_custom_expiration(nullptr, 10000, 1000);  // it tests itself with 4096
    // These 6000 bytes alone stay below the limit of 10000; with the 4096 of the self-test they
    // come to 10096.
    char many[6000];
    EXPECT_TRUE(random.generate(many, sizeof many, nullptr));
    EXPECT_TRUE(random.generate(first, sizeof first, &next));
    EXPECT_THAT(next, SizeIs(40));

    MaskedSecContainer<32> key, other;
    EXPECT_TRUE(K3CRYPTO::Random::generate(&key, nullptr));
    SecContainer plain;
    key.body(plain);
    EXPECT_THAT(plain, SizeIs(32));

    random.revokeAllEntropy();
    EXPECT_FALSE(random.isReady());
}

TEST_F(System, EntropyMakesTheGeneratorReady) {
    const auto& random = *atLoad;
    random.revokeAllEntropy();
    std::string seed;
    int batches = 0;
    // The cap ends the loop if the generator never becomes ready. Until then no seed may be handed
    // out.
    while (!random.isReady() && batches < 200) {
        EXPECT_THAT(seed, IsEmpty());
        unsigned char samples[16];
        system_random(samples, sizeof samples);
        // 16 bytes are 128 bits, since the count is in bits.
        EXPECT_EQ(random.addEntropy({{1, samples, 128}}, &seed), 0);
        ++batches;
    }
    EXPECT_EQ(random.getReadyPercent(), 100) << batches;
    EXPECT_THAT(seed, SizeIs(40));
    EXPECT_DEATH(random.addEntropy({{2, nullptr, 0}}, nullptr), "kind");
}

}  // namespace
