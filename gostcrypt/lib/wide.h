// 256- and 512-bit numbers: little-endian byte strings of 32 and 64 bytes. The result may be an
// operand.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace twc {

namespace detail {

template <std::size_t Words>
std::array<std::uint64_t, Words> load(const std::uint8_t* bytes) {
    std::array<std::uint64_t, Words> words;
    std::memcpy(words.data(), bytes, sizeof words);
    return words;
}

template <std::size_t Words>
void store(std::uint8_t* bytes, const std::array<std::uint64_t, Words>& words) {
    std::memcpy(bytes, words.data(), sizeof words);
}

/// sum = a + b + carry; the carry out is returned.
template <std::size_t Words>
int add(std::uint8_t* sum, const std::uint8_t* a, const std::uint8_t* b, int carry) {
    auto x = load<Words>(a);
    const auto y = load<Words>(b);
    unsigned long long c = carry != 0;
    for (std::size_t i = 0; i < Words; ++i) {
        const unsigned __int128 total = static_cast<unsigned __int128>(x[i]) + y[i] + c;
        x[i] = static_cast<std::uint64_t>(total);
        c = static_cast<unsigned long long>(total >> 64);
    }
    store(sum, x);
    return static_cast<int>(c);
}

/// difference = a - b - borrow; the borrow out is returned.
template <std::size_t Words>
int sub(std::uint8_t* difference, const std::uint8_t* a, const std::uint8_t* b, int borrow) {
    auto x = load<Words>(a);
    const auto y = load<Words>(b);
    unsigned long long c = borrow != 0;
    for (std::size_t i = 0; i < Words; ++i) {
        const unsigned __int128 total = static_cast<unsigned __int128>(x[i]) - y[i] - c;
        x[i] = static_cast<std::uint64_t>(total);
        c = static_cast<unsigned long long>(total >> 64) & 1;
    }
    store(difference, x);
    return static_cast<int>(c);
}

/// Shifts left by one bit; `bit` enters at the bottom, the top bit is returned.
template <std::size_t Words>
int shl(std::uint8_t* target, const std::uint8_t* source, int bit) {
    auto x = load<Words>(source);
    std::uint64_t in = bit != 0;
    for (auto& word : x) {
        const std::uint64_t out = word >> 63;
        word = word << 1 | in;
        in = out;
    }
    store(target, x);
    return static_cast<int>(in);
}

/// Shifts right by one bit; `bit` enters at the top, the bottom bit is returned.
template <std::size_t Words>
int shr(std::uint8_t* target, const std::uint8_t* source, int bit) {
    auto x = load<Words>(source);
    std::uint64_t in = bit != 0;
    for (std::size_t i = Words; i-- > 0;) {
        const std::uint64_t out = x[i] & 1;
        x[i] = x[i] >> 1 | in << 63;
        in = out;
    }
    store(target, x);
    return static_cast<int>(in);
}

/// 0: a < b, 2: equal, 4: a > b.
template <std::size_t Words>
int cmp(const std::uint8_t* a, const std::uint8_t* b) {
    const auto x = load<Words>(a), y = load<Words>(b);
    for (std::size_t i = Words; i-- > 0;)
        if (x[i] != y[i]) return x[i] < y[i] ? 0 : 4;
    return 2;
}

template <std::size_t Words>
void exclusiveOr(std::uint8_t* target, const std::uint8_t* a, const std::uint8_t* b) {
    auto x = load<Words>(a);
    const auto y = load<Words>(b);
    for (std::size_t i = 0; i < Words; ++i) x[i] ^= y[i];
    store(target, x);
}

/// (a + b) mod m for a, b < m.
template <std::size_t Words>
void addMod(std::uint8_t* sum, const std::uint8_t* a, const std::uint8_t* b,
            const std::uint8_t* m) {
    if (add<Words>(sum, a, b, 0) || cmp<Words>(sum, m) != 0) sub<Words>(sum, sum, m, 0);
}

/// (a - b) mod m for a, b < m.
template <std::size_t Words>
void subMod(std::uint8_t* difference, const std::uint8_t* a, const std::uint8_t* b,
            const std::uint8_t* m) {
    if (sub<Words>(difference, a, b, 0)) add<Words>(difference, difference, m, 0);
}

}  // namespace detail

/// The routines of both widths by name. Calls through this constant are inlined.
struct WideRoutines {
    using Compare = int(const std::uint8_t* a, const std::uint8_t* b);
    using Add = int(std::uint8_t* out, const std::uint8_t* a, const std::uint8_t* b, int carry);
    using Shift = int(std::uint8_t* out, const std::uint8_t* in, int bit);
    using Xor = void(std::uint8_t* out, const std::uint8_t* a, const std::uint8_t* b);
    using Modular = void(std::uint8_t* out, const std::uint8_t* a, const std::uint8_t* b,
                         const std::uint8_t* m);

    Compare *cmp256, *cmp512;
    Add *add256, *add512, *sub256, *sub512;
    Shift *shl256_1, *shl512_1, *shr256_1, *shr512_1;
    Xor *xor256, *xor512;
    Modular *add256_mod, *add512_mod, *sub256_mod, *sub512_mod;
};

inline constexpr WideRoutines wide{
    .cmp256 = detail::cmp<4>,
    .cmp512 = detail::cmp<8>,
    .add256 = detail::add<4>,
    .add512 = detail::add<8>,
    .sub256 = detail::sub<4>,
    .sub512 = detail::sub<8>,
    .shl256_1 = detail::shl<4>,
    .shl512_1 = detail::shl<8>,
    .shr256_1 = detail::shr<4>,
    .shr512_1 = detail::shr<8>,
    .xor256 = detail::exclusiveOr<4>,
    .xor512 = detail::exclusiveOr<8>,
    .add256_mod = detail::addMod<4>,
    .add512_mod = detail::addMod<8>,
    .sub256_mod = detail::subMod<4>,
    .sub512_mod = detail::subMod<8>,
};

inline constexpr std::array<std::uint8_t, 32> C256_0{}, C256_1{1}, C256_256{0, 1};
inline constexpr std::array<std::uint8_t, 64> C512_0{}, C512_1{1}, C512_512{0, 2};

}  // namespace twc
