#include "k3crypto/frame_avx2.h"

#include <algorithm>

#include "gostcrypt/crypto/cipher/gost89_avx2.h"

#define AVX2 [[gnu::target("avx2")]]

namespace CRYPTO {
namespace {

using namespace twc::gost89;

constexpr std::size_t counterLength = 8, macLength = 8;
static_assert(counterLength + macLength == frameOverhead);

/// A block of each frame.
using Blocks = std::array<std::uint64_t, sideBySide>;

/// What is left of a frame: payload and counter, which the MAC is of, then room for the MAC.
struct Rest {
    std::uint8_t* at = nullptr;
    std::size_t length = 0;  // without that room

    /// Filled up with zeros.
    std::uint64_t nextBlock() const {
        if (length == 0) return 0;
        std::uint64_t block;
        std::memcpy(&block, at, sizeof block);
        return length < sizeof block ? block & ((std::uint64_t{1} << 8 * length) - 1) : block;
    }
    /// True when it was the last one.
    bool skipBlock() {
        if (length == 0) return false;
        const std::size_t done = std::min(length, sizeof(std::uint64_t));
        at += done;
        length -= done;
        return length == 0;
    }
    void finishBlock(std::uint64_t encrypted, std::uint64_t mac) {
        if (length >= sizeof encrypted + counterLength)
            std::memcpy(at, &encrypted, sizeof encrypted);
        else if (length > counterLength)
            std::memcpy(at, &encrypted, length - counterLength);
        if (skipBlock()) std::memcpy(at, &mac, sizeof mac);
    }
};

using Rests = std::array<Rest, sideBySide>;

Rests wholeFrames(std::span<const std::span<std::uint8_t>> frames) {
    Rests rests;
    std::ranges::transform(frames, rests.begin(), [](auto frame) {
        return Rest{frame.data(), frame.size() - macLength};
    });
    return rests;
}

/// The same blocks in both halves of the registers.
AVX2 inline Planes load(const Blocks& blocks) {
    Planes planes;
    const auto* from = reinterpret_cast<const __m128i*>(blocks.data());
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i)
        planes.byte[i] = _mm256_broadcastsi128_si256(_mm_loadu_si128(from + i));
    toPlanes(planes);
    return planes;
}

AVX2 inline void store(Planes planes, Blocks& lower, Blocks& upper) {
    toBlocks(planes);
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i) {
        _mm_storeu_si128(reinterpret_cast<__m128i*>(lower.data()) + i,
                         _mm256_castsi256_si128(planes.byte[i]));
        _mm_storeu_si128(reinterpret_cast<__m128i*>(upper.data()) + i,
                         _mm256_extracti128_si256(planes.byte[i], 1));
    }
}

AVX2 void spread(std::span<const RoundKeys> keys, KeyPlanes& planes) {
    for (int i = 0; i < 8; i += 2) {
        kvr::Wiped<Blocks> pairs;
        for (std::size_t j = 0; j < keys.size(); ++j)
            std::memcpy(&pairs[j], &keys[j][i], sizeof pairs[j]);
        const Planes pair = load(pairs);
        for (int j = 0; j < 8; ++j)
            planes.word[i + j / 4][j % 4] =
                _mm256_add_epi8(pair.byte[j], _mm256_set1_epi8(static_cast<char>(0x80)));
    }
}

}  // namespace

AVX2 void encryptSideBySide(const enc_info& info, std::span<const std::span<std::uint8_t>> frames,
                            const RoundKeys* keys) {
    Rests rests = wholeFrames(frames);
    const std::size_t longest = std::ranges::max(rests, {}, &Rest::length).length;
    const Substitution s = substitution(info.sbox);
    kvr::Wiped<KeyPlanes> roundKeys;
    spread({keys, frames.size()}, roundKeys);

    // The lower halves of the registers have the state of CFB, the upper ones the MACs.
    kvr::Wiped<Blocks> plain, encrypted, macs;
    plain.fill(std::bit_cast<std::uint64_t>(info.iv));
    const __m256i upper = _mm256_set_epi64x(-1, -1, 0, 0);
    Planes state = load(plain);
    for (__m256i& byte : state.byte) byte = _mm256_andnot_si256(upper, byte);

    for (std::size_t at = 0; at < longest; at += sizeof(std::uint64_t)) {
        std::ranges::transform(rests, plain.begin(), &Rest::nextBlock);
        const Planes next = load(plain);
#pragma GCC unroll 8
        for (int i = 0; i < 8; ++i) state.byte[i] ^= next.byte[i] & upper;
        sixteenRounds(s, roundKeys, 0, 3, state);
        const Planes half = state;  // of the cipher's rounds, and all of the MAC's
        sixteenRounds(s, roundKeys, 16, 3, state);
        swapHalves(state);
#pragma GCC unroll 8
        for (int i = 0; i < 8; ++i)
            state.byte[i] = _mm256_blend_epi32(state.byte[i] ^ next.byte[i], half.byte[i], 0xF0);
        store(state, encrypted, macs);
        for (std::size_t i = 0; i < frames.size(); ++i) rests[i].finishBlock(encrypted[i], macs[i]);
    }
}

AVX2 std::bitset<sideBySide> checkSideBySide(const enc_info& info,
                                             std::span<const std::span<std::uint8_t>> frames,
                                             const RoundKeys* keys) {
    Rests rests = wholeFrames(frames);
    const std::size_t longest = std::ranges::max(rests, {}, &Rest::length).length;
    const Substitution s = substitution(info.sbox);
    kvr::Wiped<KeyPlanes> roundKeys;
    spread({keys, frames.size()}, roundKeys);

    kvr::Wiped<Blocks> plain, macs;
    Planes state{};
    std::bitset<sideBySide> right;
    for (std::size_t at = 0; at < longest; at += sizeof(std::uint64_t)) {
        std::ranges::transform(rests, plain.begin(), &Rest::nextBlock);
        const Planes next = load(plain);
#pragma GCC unroll 8
        for (int i = 0; i < 8; ++i) state.byte[i] ^= next.byte[i];
        sixteenRounds(s, roundKeys, 0, 3, state);
        store(state, macs, macs);
        for (std::size_t i = 0; i < frames.size(); ++i)
            if (rests[i].skipBlock()) right[i] = std::memcmp(rests[i].at, &macs[i], macLength) == 0;
    }
    return right;
}

}  // namespace CRYPTO
