/*
 * Makes the keystream and the tag of MGM over whole blocks. Both work alike: a counter from the
 * state fills a batch of blocks, the cipher encrypts them, and the result is XORed with the text
 * or multiplied by the data into the sum. Counters and sum live in the caller's state, so another
 * object with the same key can continue the message. finish() comes last, as it turns the sum into
 * the tag.
 */
#include "gostcrypt/crypto/aead/mgm.h"

#include <algorithm>

#include "gostcrypt/crypto/aead/galois.h"
#include "gostcrypt/crypto/cipher/modes.h"

namespace twc {
namespace {

/// As many blocks as the ciphers like to take at once.
constexpr std::size_t step = 64;
using Blocks = kvr::Wiped<std::array<std::uint8_t, 16 * step>>;

/// Numbers are big-endian.
std::uint64_t swapped(std::uint64_t number) {
    return __builtin_bswap64(number);
}
std::uint32_t swapped(std::uint32_t number) {
    return __builtin_bswap32(number);
}

/// Writes the next counters. Only one half of the block counts, so it never runs into the other.
void count(std::uint8_t* counter, std::size_t blockLength, bool firstHalf, std::uint8_t* out,
           std::size_t blocks) {
    // The argument only carries the type of the half and is overwritten at once. A block gets the
    // counter before it is raised, so the state is left at the next unused value. A half of 00 00
    // 00 ff becomes 00 00 01 00.
    const auto run = [&]<class Half>(Half value) {
        std::uint8_t* half = counter + (firstHalf ? 0 : sizeof value);
        std::memcpy(&value, half, sizeof value);
        for (; blocks; --blocks, out += blockLength) {
            std::memcpy(out, counter, 2 * sizeof value);
            value = swapped(swapped(value) + 1);
            std::memcpy(half, &value, sizeof value);
        }
    };
    if (blockLength == 16)
        run(std::uint64_t{});
    else
        run(std::uint32_t{});
}

}  // namespace

Mgm::Mgm(MgmState& state, std::size_t blockLength, const genkey_t& key) : state(state) {
    PlainKey256 plain;
    unmask(key, plain);
    cipher.setKey(blockLength, plain.data());
}

void Mgm::authenticate(const std::uint8_t* data, std::size_t blocks) {
    const std::size_t n = cipher.blockLength;
    Blocks factors;
    while (blocks) {
        const std::size_t now = std::min(blocks, step);
        count(state.authentication.data(), n, true, factors.data(), now);
        cipher.encrypt(factors.data(), factors.data(), now);
        (galois::hasClmul() ? galois::addProductsWithClmul : galois::addProductsBitByBit)(
            n, state.sum.data(), factors.data(), data, now);
        data += now * n;
        blocks -= now;
    }
}

void Mgm::crypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) {
    const std::size_t n = cipher.blockLength;
    Blocks gamma;
    while (blocks) {
        const std::size_t now = std::min(blocks, step);
        count(state.encryption.data(), n, false, gamma.data(), now);
        cipher.encrypt(gamma.data(), gamma.data(), now);
        modes::exclusiveOr(out, in, gamma.data(), now * n);
        in += now * n;
        out += now * n;
        blocks -= now;
    }
}

void Mgm::finish(std::uint64_t associated, std::uint64_t text) {
    const std::size_t n = cipher.blockLength;
    MgmState::Block lengths;
    const auto write = [&](auto first, auto second) {
        first = swapped(first);
        second = swapped(second);
        std::memcpy(lengths.data(), &first, sizeof first);
        std::memcpy(lengths.data() + sizeof first, &second, sizeof second);
    };
    // The lengths are in bits, one in each half of the block: 41 and 67 bytes give 328 and 536.
    // With blocks of 8 bytes a half has 32 bits, so either length must stay below 2^29 bytes.
    if (n == 16)
        write(8 * associated, 8 * text);
    else
        write(static_cast<std::uint32_t>(8 * associated), static_cast<std::uint32_t>(8 * text));
    authenticate(lengths.data(), 1);
    // This replaces the sum, so no more data can be authenticated afterwards.
    cipher.encrypt(state.sum.data(), state.sum.data(), 1);
}

}  // namespace twc
