// Known answers of the entropy intake: the same samples again and again, until the generator is
// ready or gives up.
#include <algorithm>
#include <array>

#include "common/hex.h"
#include "gostcrypt/lib/selftest.h"
#include "gostcrypt/random/random.h"

using namespace kvr::literals;

namespace twc {
namespace {

using Samples = std::array<std::uint8_t, 22>;

constexpr Samples filledWith(std::uint8_t byte) {
    Samples samples;
    samples.fill(byte);
    return samples;
}

constexpr Samples zeros = filledWith(0), ones = filledWith(0xFF), alternating = filledWith(0xAA);
// No value reaches 32, so the top three bits of each byte stay zero and 8-bit samples are found
// biased.
constexpr Samples naturals{0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10,
                           11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21};
constexpr Samples noise = "c3046887ea3a700227b84a485d0400b471d7147cdd79"_hex;

/// Bits of each kind in one batch.
using Layout = std::array<int, RANDOM_KINDS>;
// The first layout has ten samples of each kind and takes the path for one item per kind. The
// others have 22 samples, the fewest that calc_bit_array_randomness estimates: 22 * 8 = 176 and 22
// * 4 = 88.
constexpr Layout every_kind{80, 40, 60, 60, 30, 10}, one_kind{176}, two_kinds{176, 88};

struct Case {
    const Samples& samples;
    const Layout& layout;
    // Tells the two ways of giving up apart: four refusals by the statistics, or three by the
    // estimate, which leave this at 0.
    int statistics_failures;
    std::array<std::uint8_t, sizeof(random_seed_t)> next_seed;  // none: the generator gives up
};

// With zeros in every kind only kind 5 counts, at 10 bits a batch. After 26 batches the total is
// 260, but 260 % 8 = 4 raises the need to 263. Batch 27 reaches the statistics with 270 bits, and
// they refuse them. The fourth refusal, after 108 batches, breaks the generator.
constexpr Case cases[] = {
    {zeros, every_kind, 4, {}},
    {zeros, one_kind, 0, {}},
    {zeros, two_kinds, 0, {}},
    {ones, every_kind, 4, {}},
    {ones, one_kind, 0, {}},
    {ones, two_kinds, 0, {}},
    {alternating, every_kind, 4, {}},
    {alternating, one_kind, 0, {}},
    {alternating, two_kinds, 0, {}},
    {naturals, every_kind, 4, {}},
    {naturals, one_kind, 0, {}},
    {naturals, two_kinds, 0, {}},
    {noise, every_kind, 0,
     "52d1a4b9708216de4d16bad5765bd69cc3bb891a53d802afb3c3fd5d29b356b8dc7a08bc9342563e"_hex},
    {noise, one_kind, 0,
     "e5b95a4487521028f7ca91c5c8b0a9926f17d1223f39c117c3f82bf2809ad1f92a6b44c69720b53e"_hex},
    {noise, two_kinds, 4, {}},
};

bool passes(const Case& test) {
    std::array<random_entropy_item_t, RANDOM_KINDS> items;
    std::uint64_t count = 0;
    for (int kind = 0; kind < RANDOM_KINDS; ++kind)
        if (test.layout[kind]) items[count++] = {kind, test.samples.data(), test.layout[kind]};

    random_t generator;
    random_init(&generator);
    random_seed_t seed;
    twcStatus_t status;
    // A refused batch still returns TWC_STATUS_OK until the limit is reached, so the loop gathers
    // again from nothing.
    do {
        status = random_add_entropy(&generator, items.data(), count, &seed);
    } while (status == TWC_STATUS_OK && random_get_ready_percent(&generator) < 100);

    const bool seeded = std::ranges::any_of(test.next_seed, [](auto byte) { return byte != 0; });
    // Has to be read before the cleanup, which wipes the state. Giving up clears the stored next
    // seed, so it then equals the empty expectation.
    const bool passed = status == (seeded ? TWC_STATUS_OK : TWC_STATUS_FAILED) &&
                        generator.state.statistics_failures == test.statistics_failures &&
                        std::ranges::equal(bytesOf(generator.state.next_seed), test.next_seed);
    random_cleanup(&generator);
    return passed;
}

}  // namespace

twcStatus_t random_add_entropy_self_test() {
    return std::ranges::all_of(cases, passes) ? TWC_STATUS_OK : TWC_STATUS_FAILED;
}

}  // namespace twc
