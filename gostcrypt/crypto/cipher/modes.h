// The modes of GOST R 34.13-2015 over whole blocks. `in` and `out` may be the same.
#pragma once

#include <algorithm>
#include <span>

#include "gostcrypt/crypto/cipher/block_cipher.h"

namespace twc::modes {

/// The IV, which every call moves on. CBC, CFB and OFB show its first block to the cipher, drop it,
/// and append what is fed back; so it may be several blocks long. In CTR it is the counter, one
/// block.
using Register = std::span<std::uint8_t>;

void ctr(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
         std::size_t blocks);
void ofb(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
         std::size_t blocks);
void cfbEncrypt(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
                std::size_t blocks);
void cfbDecrypt(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
                std::size_t blocks);
void cbcEncrypt(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
                std::size_t blocks);
/// Needs a cipher made for decryption.
void cbcDecrypt(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
                std::size_t blocks);

/// mac = E(mac ^ block), block by block.
void cbcMac(const BlockCipher& cipher, std::uint8_t* mac, const std::uint8_t* data,
            std::size_t blocks);

/// Multiplies a block by x in the field of its length, which gives the values that close a MAC.
void twice(std::uint8_t* block, std::size_t length);

inline void exclusiveOr(std::uint8_t* out, const std::uint8_t* a, const std::uint8_t* b,
                        std::size_t length) {
    for (; length >= 8; length -= 8, a += 8, b += 8, out += 8) {
        std::uint64_t x, y;
        std::memcpy(&x, a, 8);
        std::memcpy(&y, b, 8);
        x ^= y;
        std::memcpy(out, &x, 8);
    }
    for (; length; --length) *out++ = *a++ ^ *b++;
}

/// Calls `take`(data, blocks) for all whole blocks, but never for the last 1 to n bytes: the end of
/// a message is treated differently, so they wait in `held` for what follows.
template <class Length, class Take>
void holdBack(std::uint8_t* held, Length& heldLength, std::size_t n,
              std::span<const std::uint8_t> data, Take&& take) {
    const std::size_t missing = std::min<std::size_t>(n - heldLength, data.size());
    std::copy_n(data.data(), missing, held + heldLength);
    heldLength += missing;
    data = data.subspan(missing);
    if (data.empty()) return;

    take(held, 1);
    const std::size_t blocks = (data.size() - 1) / n;
    if (blocks) take(data.data(), blocks);
    data = data.subspan(blocks * n);
    std::copy_n(data.data(), data.size(), held);
    heldLength = data.size();
}

}  // namespace twc::modes
