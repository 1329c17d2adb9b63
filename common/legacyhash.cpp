#include "common/legacyhash.h"

#include <bit>
#include <cmath>
#include <cstring>

#include "common/wipe.h"

namespace kvr {
namespace {

using State = std::array<std::uint32_t, 4>;
using Block = std::array<std::uint32_t, 16>;

/// The state moves on by one word; `b` is its new second part.
void turn(State& s, std::uint32_t b) {
    s = {s[3], b, s[1], s[2]};
}

std::uint32_t choose(std::uint32_t x, std::uint32_t y, std::uint32_t z) {
    return (x & y) | (~x & z);
}

void addMd4(State& state, const Block& x) {
    constexpr int shifts[3][4] = {{3, 7, 11, 19}, {3, 5, 9, 13}, {3, 9, 11, 15}};
    constexpr int order[16] = {0, 8, 4, 12, 2, 10, 6, 14, 1, 9, 5, 13, 3, 11, 7, 15};
    State s = state;
    const auto step = [&](int round, int i, std::uint32_t sum) {
        turn(s, std::rotl(s[0] + sum, shifts[round][i % 4]));
    };
    for (int i = 0; i < 16; ++i) step(0, i, choose(s[1], s[2], s[3]) + x[i]);
    for (int i = 0; i < 16; ++i) {
        const std::uint32_t majority = (s[1] & s[2]) | (s[1] & s[3]) | (s[2] & s[3]);
        step(1, i, majority + x[i % 4 * 4 + i / 4] + 0x5a827999);
    }
    for (int i = 0; i < 16; ++i) step(2, i, (s[1] ^ s[2] ^ s[3]) + x[order[i]] + 0x6ed9eba1);
    for (int i = 0; i < 4; ++i) state[i] += s[i];
}

constexpr std::array<std::uint32_t, 64> sines = [] {
    std::array<std::uint32_t, 64> table{};
    for (int i = 0; i < 64; ++i)
        table[i] = static_cast<std::uint32_t>(std::fabs(std::sin(i + 1.0)) * 4294967296.0);
    return table;
}();

void addMd5(State& state, const Block& x) {
    constexpr int shifts[4][4] = {
        {7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
    State s = state;
    const auto step = [&](int i, std::uint32_t mixed, int word) {
        const std::uint32_t sum = s[0] + mixed + x[word % 16] + sines[i];
        turn(s, s[1] + std::rotl(sum, shifts[i / 16][i % 4]));
    };
    for (int i = 0; i < 16; ++i) step(i, choose(s[1], s[2], s[3]), i);
    for (int i = 16; i < 32; ++i) step(i, choose(s[3], s[1], s[2]), 5 * i + 1);
    for (int i = 32; i < 48; ++i) step(i, s[1] ^ s[2] ^ s[3], 3 * i + 5);
    for (int i = 48; i < 64; ++i) step(i, s[2] ^ (s[1] | ~s[3]), 7 * i);
    for (int i = 0; i < 4; ++i) state[i] += s[i];
}

LegacyDigest digest(std::span<const std::uint8_t> message, void (*add)(State&, const Block&)) {
    State state{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
    Wiped<Block> block;
    const std::uint64_t bits = 8 * message.size();
    for (; message.size() >= sizeof(Block); message = message.subspan(sizeof(Block))) {
        std::memcpy(block.data(), message.data(), sizeof(Block));
        add(state, block);
    }

    // The rest, a one bit, zeros, and the length at the end of a block.
    auto* const bytes = reinterpret_cast<std::uint8_t*>(block.data());
    block.fill(0);
    std::copy(message.begin(), message.end(), bytes);
    bytes[message.size()] = 0x80;
    if (message.size() + 1 + sizeof bits > sizeof(Block)) {
        add(state, block);
        block.fill(0);
    }
    std::memcpy(bytes + sizeof(Block) - sizeof bits, &bits, sizeof bits);
    add(state, block);
    return std::bit_cast<LegacyDigest>(state);
}

}  // namespace

LegacyDigest md4(std::span<const std::uint8_t> message) {
    return digest(message, addMd4);
}

LegacyDigest md5(std::span<const std::uint8_t> message) {
    return digest(message, addMd5);
}

}  // namespace kvr
