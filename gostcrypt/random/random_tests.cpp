// What the generator's own output has to pass.
#include <array>
#include <bit>
#include <cstring>

#include "gostcrypt/random/random.h"

namespace twc {
namespace {

/// A block as one number, whose bit i is bit i % 8 of byte i / 8.
using Bits = std::array<std::uint64_t, 4>;

/// Moves every bit `distance` places down, for 0 < distance < 64.
inline Bits shifted(const Bits& x, int distance) {
    const int rest = 64 - distance;
    return {x[0] >> distance | x[1] << rest, x[1] >> distance | x[2] << rest,
            x[2] >> distance | x[3] << rest, x[3] >> distance};
}

inline Bits operator&(const Bits& a, const Bits& b) {
    return {a[0] & b[0], a[1] & b[1], a[2] & b[2], a[3] & b[3]};
}

/// Of the places where runs begin, those whose runs go on `distance` places further.
inline Bits longer(const Bits& runs, int distance) {
    return runs & shifted(runs, distance);
}

/// Whether the longest run of ones has 5 to 24 bits, and that of zeros as well.
inline bool runsAreSound(const Bits& x) {
    const Bits y = shifted(x, 1);
    const std::uint64_t last = ~(x[3] ^ y[3]) << 1 >> 1;  // the last bit has no neighbour
    const Bits runs2{~(x[0] ^ y[0]), ~(x[1] ^ y[1]), ~(x[2] ^ y[2]), last};
    const Bits runs5 = longer(longer(runs2, 1), 2);
    const Bits runs25 = longer(longer(longer(runs5, 4), 8), 8);
    const Bits none{}, of_ones = runs5 & x;
    return of_ones != none && of_ones != runs5 && runs25 == none;
}

/// Sum of the squared deviations from the expected count.
int deviation(const auto& counts, int expected) {
    int sum = 0;
    for (const int count : counts) sum += (count - expected) * (count - expected);
    return sum;
}

}  // namespace

twcStatus_t random_dynamic_test(std::span<const std::uint8_t, 32> block) {
    std::array<int, 16> nibbles{};
    for (const auto byte : block) ++nibbles[byte & 15], ++nibbles[byte >> 4];

    Bits bits;
    std::memcpy(bits.data(), block.data(), sizeof bits);
    int ones = 0;
    for (const auto word : bits) ones += std::popcount(word);

    const bool sound =
        deviation(nibbles, 4) <= 139 && ones >= 102 && ones <= 154 && runsAreSound(bits);
    return sound ? TWC_STATUS_OK : TWC_STATUS_RNG_TEST_FAILED;
}

twcStatus_t random_reglament_test(std::span<const std::uint8_t, 4096> data) {
    std::array<int, 256> bytes{};
    for (const auto byte : data) ++bytes[byte];

    std::array<int, 16> nibbles{};
    int ones = 0;
    for (unsigned value = 0; value < bytes.size(); ++value) {
        nibbles[value & 15] += bytes[value];
        nibbles[value >> 4] += bytes[value];
        ones += std::popcount(value) * bytes[value];
    }
    const bool sound = ones >= 16151 && ones <= 16617 && 25 * deviation(bytes, 16) <= 124183 &&
                       deviation(nibbles, 512) <= 17919;
    return sound ? TWC_STATUS_OK : TWC_STATUS_FAILED;
}

}  // namespace twc
