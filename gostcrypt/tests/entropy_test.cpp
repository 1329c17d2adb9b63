/*
 * Checks how the random generator gathers entropy: what it accepts, how it estimates it, when it
 * counts as ready and how batches are withdrawn. Each test feeds items of a kind, a pointer and a
 * length in bits through a small wrapper, then reads the readiness in percent or looks straight
 * into the pools of the generator. Constant zeros stand for a broken source and a fixed
 * pseudorandom sequence for a good one, so the results are the same on each run.
 */
#include "gostcrypt/random/entropy.h"

#include <gtest/gtest.h>

#include <random>

#include "gostcrypt/lib/selftest.h"
#include "gostcrypt/random/random.h"
#include "testbed/vectors.h"

using vectors::Bytes;

namespace {

// Deriving from the C structure lets a test pass the object to the library and read its state
// directly, while construction and destruction pair random_init with random_cleanup.
struct Generator : random_t {
    Generator() { random_init(this); }
    ~Generator() { random_cleanup(this); }

    using Items = std::vector<random_entropy_item_t>;
    // Every call hands over the same seed member, so a test that compares two seeds has to copy
    // the first before it adds again.
    twcStatus_t add(const Items& items) {
        return random_add_entropy(this, items.data(), items.size(), &seed);
    }
    int ready() { return random_get_ready_percent(this); }
    Bytes generate(std::size_t length) {
        Bytes out(length);
        // EXPECT and not ASSERT, because ASSERT returns without a value and so works only in
        // functions returning void.
        EXPECT_EQ(random_generate(this, out.data(), length, nullptr, &seed), TWC_STATUS_OK);
        return out;
    }

    random_seed_t seed{};
};

const Bytes zeros(128);

// The standard fixes the output of mt19937 for a given start value, so the estimates that the
// tests expect do not vary between platforms. The 128 bytes are 1024 bits, the longest item that
// the tests see accepted for its length.
const Bytes noise = [] {
    std::mt19937 engine(1);
    Bytes bytes(128);
    for (auto& byte : bytes) byte = static_cast<std::uint8_t>(engine() >> 24);
    return bytes;
}();

TEST(Entropy, KnownAnswers) {
    EXPECT_EQ(twc::random_add_entropy_self_test(), TWC_STATUS_OK);
}

TEST(Entropy, SixItemsAreOneBatchOfEveryKind) {
    Generator generator;
    const Generator::Items batch{{0, zeros.data(), 80}, {1, zeros.data(), 40},
                                 {2, zeros.data(), 60}, {3, zeros.data(), 60},
                                 {4, zeros.data(), 30}, {5, zeros.data(), 10}};
    // Only the last kind counts, with ten bits whatever it holds: 260 of the 259 that are needed,
    // but four of them lie in an incomplete byte.
    for (int call = 1; call <= 26; ++call) ASSERT_EQ(generator.add(batch), TWC_STATUS_OK);
    EXPECT_EQ(generator.ready(), 99);
    // Now the zeros are looked at, and the fourth time is one too many.
    for (int failure = 1; failure <= 3; ++failure) {
        // The 27th batch since the last verdict brings the judgement: it is still accepted, but
        // the readiness falls to 0, and 26 more batches are needed before the next one.
        ASSERT_EQ(generator.add(batch), TWC_STATUS_OK);
        EXPECT_EQ(generator.ready(), 0);
        for (int call = 1; call <= 26; ++call) ASSERT_EQ(generator.add(batch), TWC_STATUS_OK);
    }
    EXPECT_EQ(generator.add(batch), TWC_STATUS_FAILED);
    // The failure lasts: a further batch does not start a new count.
    EXPECT_EQ(generator.add(batch), TWC_STATUS_FAILED);
}

TEST(Entropy, BiasedSamplesAreForgivenTwice) {
    Generator generator;
    // Lengths add up over calls: 175 bits and 1 bit make the 176 that are judged, which is the
    // first offence. The next 176 are the second and the last 176 the third, which fails.
    EXPECT_EQ(generator.add({{0, zeros.data(), 175}}), TWC_STATUS_OK);  // too few to judge
    EXPECT_EQ(generator.add({{0, zeros.data(), 1}}), TWC_STATUS_OK);
    EXPECT_EQ(generator.add({{0, zeros.data(), 176}}), TWC_STATUS_OK);
    EXPECT_EQ(generator.ready(), 0);
    EXPECT_EQ(generator.add({{0, zeros.data(), 176}}), TWC_STATUS_FAILED);

    // The second kind is left out from then on, and the others go on.
    Generator other;
    // Each call moves on by 22 bytes, the 176 bits of its item, so the first kind gets 704 fresh
    // bits while the second gets 352 zeros.
    for (int call = 0; call < 4; ++call)
        ASSERT_EQ(other.add({{0, noise.data() + 22 * call, 176}, {1, zeros.data(), 88}}),
                  TWC_STATUS_OK);
    EXPECT_EQ(other.ready(), 100);
    EXPECT_EQ(other.state.pools[1].bit_count, 0);
}

TEST(Entropy, RefusesWhatDoesNotFit) {
    Generator generator;
    ASSERT_EQ(generator.add({{0, noise.data(), 176}}), TWC_STATUS_OK);
    const int ready = generator.ready();
    EXPECT_GT(ready, 0);
    // Each bad item follows a good one of 8 bits. The pool must still hold 176 bits afterwards and
    // not 184, which shows that a refused batch is not taken up in part.
    for (const random_entropy_item_t& item : Generator::Items{{6, noise.data(), 8},
                                                              {-1, noise.data(), 8},
                                                              {0, noise.data(), 1025},
                                                              {0, noise.data(), -1},
                                                              {0, nullptr, 8}})
        EXPECT_EQ(generator.add({{0, noise.data(), 8}, item}), TWC_STATUS_BAD_ARGUMENT);
    EXPECT_EQ(generator.ready(), ready);
    EXPECT_EQ(generator.state.pools[0].bit_count, 176);
    // The length is allowed for one item, but not on top of the 176 bits already there. Unlike a
    // bad argument, this costs the readiness gained so far.
    EXPECT_EQ(generator.add({{0, noise.data(), 1024}}), TWC_STATUS_OVERFLOW);
    EXPECT_EQ(generator.ready(), 0);
}

TEST(Entropy, TheLastBatchesCanBeWithdrawn) {
    Generator generator;
    ASSERT_EQ(generator.add({{0, noise.data(), 176}}), TWC_STATUS_OK);
    const auto before = generator.state;
    // 176 and 77 bits make 253, which ends inside a byte. Withdrawing them therefore has to
    // restore a partly filled byte too, and comparing the pools as raw memory would show leftover
    // bits.
    ASSERT_EQ(generator.add({{0, noise.data() + 22, 77}, {1, noise.data(), 40}}), TWC_STATUS_OK);
    EXPECT_EQ(generator.state.pools[0].bit_count, 253);
    EXPECT_EQ(random_revoke_last_entropy(&generator), TWC_STATUS_OK);
    EXPECT_EQ(std::memcmp(generator.state.pools, before.pools, sizeof before.pools), 0);
    EXPECT_EQ(generator.ready(), before.ready);

    // Sixteen batches are remembered; older ones stay.
    for (int call = 0; call < 16; ++call) generator.add({{2, noise.data() + call, 8}});
    // Four calls more than there are batches to withdraw: they succeed as well and must not touch
    // the 176 bits of the oldest batch.
    for (int call = 0; call < 20; ++call)
        EXPECT_EQ(random_revoke_last_entropy(&generator), TWC_STATUS_OK);
    EXPECT_EQ(generator.state.pools[0].bit_count, 176);
    EXPECT_EQ(generator.state.pools[2].bit_count, 0);
}

TEST(Entropy, WithdrawingNeverMakesAnUnseededGeneratorReady) {
    // The estimate suffices, but not for the bits of the incomplete byte, so that 99 % are left.
    Generator generator;
    // Looks for the first length whose estimate reaches 259 although the generator is not ready.
    // Withdrawing everything before each try keeps the lengths from adding up, and a length above
    // 1024 would end the search through the ASSERT.
    for (int bits = 300; generator.state.entropy_total < 259 || generator.ready() == 100; ++bits) {
        random_revoke_all_entropy(&generator);
        ASSERT_EQ(generator.add({{0, noise.data(), bits}}), TWC_STATUS_OK);
    }
    ASSERT_EQ(generator.ready(), 99);
    ASSERT_EQ(generator.add({{1, noise.data(), 4}}), TWC_STATUS_OK);
    random_revoke_last_entropy(&generator);
    EXPECT_EQ(generator.ready(), 99);
}

// Otherwise the next start would repeat what this generator draws after reseeding itself.
TEST(Entropy, TheSeedToStoreIsNotTheGeneratorsOwn) {
    Generator generator;
    ASSERT_EQ(generator.add({{0, noise.data(), 512}}), TWC_STATUS_OK);
    ASSERT_EQ(generator.ready(), 100);
    EXPECT_NE(vectors::hex(twc::bytesOf(generator.seed)),
              vectors::hex(twc::bytesOf(generator.state.next_seed)));
}

TEST(Entropy, NothingNewLeavesASeededGeneratorAlone) {
    Generator custom;
    EXPECT_EQ(custom.add({}), TWC_STATUS_OK);
    EXPECT_EQ(custom.ready(), 0);
    random_seed_t seed{{1, 2, 3}, {4, 5}};
    // From here on the generator is seeded without any gathered bits, so its readiness cannot come
    // from the pools.
    ASSERT_EQ(random_set_custom_seed(&custom, &seed, &seed), TWC_STATUS_OK);
    EXPECT_EQ(custom.add({}), TWC_STATUS_OK);
    EXPECT_EQ(custom.ready(), 100);
    const auto first = vectors::hex(twc::bytesOf(custom.seed));
    EXPECT_EQ(custom.add({}), TWC_STATUS_OK);
    EXPECT_NE(vectors::hex(twc::bytesOf(custom.seed)), first);

    // The gathered bits alone would bring back the key that was used before.
    Generator gathered;
    ASSERT_EQ(gathered.add({{0, noise.data(), 512}}), TWC_STATUS_OK);
    ASSERT_EQ(gathered.ready(), 100);
    // Noted before any output is drawn. A higher value at the end shows that the item of zero bits
    // did not set the generator back to this point.
    const auto counter = gathered.state.counter;
    gathered.generate(1000);
    EXPECT_EQ(gathered.add({{0, noise.data(), 0}}), TWC_STATUS_OK);
    EXPECT_EQ(gathered.ready(), 100);
    EXPECT_GT(gathered.state.counter, counter);
}

TEST(Entropy, EstimatesForCallers) {
    EXPECT_EQ(random_calc_randomness(noise.data(), 0, 8), -1);
    EXPECT_EQ(random_calc_randomness(noise.data(), 128, 0), -1);
    // 21 bytes are 168 bits, too few for a verdict, which gives 0. One byte more reaches 176, and
    // zeros are then rejected with -1, the same value as for an empty input or a width of 0.
    EXPECT_EQ(random_calc_randomness(noise.data(), 21, 8), 0);
    EXPECT_EQ(random_calc_randomness(zeros.data(), 22, 8), -1);
}

}  // namespace
