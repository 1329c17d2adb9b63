/*
 * Chains a block cipher over whole blocks and leaves the register as the next call needs it, so
 * that a message may come in several runs. Where all inputs of the cipher are known beforehand, in
 * CTR and when CBC or CFB is decrypted, inChunks passes up to 1024 bytes to the cipher at once.
 * The other modes need each result for the next block and go one by one.
 */
#include "gostcrypt/crypto/cipher/modes.h"

#include <algorithm>

#include "gostcrypt/lib/util.h"

namespace twc::modes {
namespace {

/// What the parallel modes take at once.
constexpr std::size_t chunkLength = 1024;
using Chunk = kvr::Wiped<std::array<std::uint8_t, chunkLength>>;

/// Drops `length` bytes from the register's front and appends the last bytes of `data`.
void feedBack(Register iv, const std::uint8_t* data, std::size_t length) {
    // Of data longer than the register only the end would stay. Shorter data moves the rest up: 16
    // bytes into a register of 32 put its bytes 16 to 31 in front and the data behind them.
    if (length >= iv.size()) {
        std::memcpy(iv.data(), data + length - iv.size(), iv.size());
        return;
    }
    std::memmove(iv.data(), iv.data() + length, iv.size() - length);
    std::memcpy(iv.data() + iv.size() - length, data, length);
}

/// One block of 8 or 16 bytes, which mostly is the whole register.
inline void feedBackBlock(Register iv, const std::uint8_t* block, std::size_t length) {
    if (iv.size() != length) return feedBack(iv, block, length);
    std::memcpy(iv.data(), block, 8);
    if (length == 16) std::memcpy(iv.data() + 8, block + 8, 8);
}

/// What the register shows, block after block, while `data` is fed back; it ends up behind `data`.
void runThrough(Register iv, const std::uint8_t* data, std::uint8_t* shown, std::size_t length) {
    // A register of 32 bytes and 1024 bytes of data show the 32, then the first 992 of the data,
    // whose last 32 become the register. If the data is shorter than the register, only the
    // register is shown.
    const std::size_t own = std::min(length, iv.size());
    std::memcpy(shown, iv.data(), own);
    std::memcpy(shown + own, data, length - own);
    feedBack(iv, data, length);
}

/// Calls `step`(in, out, length) for pieces that fit into a chunk.
template <class Step>
void inChunks(const BlockCipher& cipher, const std::uint8_t* in, std::uint8_t* out,
              std::size_t blocks, Step&& step) {
    for (std::size_t left = blocks * cipher.blockLength; left;) {
        // 1024 is a multiple of both block lengths, so each piece holds whole blocks.
        const std::size_t length = std::min(left, chunkLength);
        step(in, out, length);
        in += length;
        out += length;
        left -= length;
    }
}

/// Writes the next counters and moves the counter behind them. Numbers are big-endian.
void count(Register counter, std::uint8_t* counters, std::size_t length) {
    std::uint64_t low, high = 0;
    const std::size_t n = counter.size();
    std::memcpy(&low, counter.data() + n - 8, 8);
    low = __builtin_bswap64(low);
    if (n > 8) {
        std::memcpy(&high, counter.data(), 8);
        high = __builtin_bswap64(high);
    }
    const auto write = [&](std::uint8_t* block) {
        const std::uint64_t last = __builtin_bswap64(low), first = __builtin_bswap64(high);
        if (n > 8) std::memcpy(block, &first, 8);
        std::memcpy(block + n - 8, &last, 8);
    };
    for (std::size_t i = 0; i < length; i += n) {
        write(counters + i);
        // With blocks of 8 bytes, high is never written out, and the counter wraps to zero after
        // 2^64 - 1.
        if (++low == 0) ++high;
    }
    write(counter.data());
}

}  // namespace

void ctr(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
         std::size_t blocks) {
    Chunk gamma;
    inChunks(cipher, in, out, blocks, [&](const auto* from, auto* to, std::size_t length) {
        count(iv.first(cipher.blockLength), gamma.data(), length);
        cipher.encrypt(gamma.data(), gamma.data(), length / cipher.blockLength);
        exclusiveOr(to, from, gamma.data(), length);
    });
}

void cfbDecrypt(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
                std::size_t blocks) {
    Chunk gamma;
    inChunks(cipher, in, out, blocks, [&](const auto* from, auto* to, std::size_t length) {
        // The register must take in the ciphertext before the last step, which overwrites it when
        // in and out are the same.
        runThrough(iv, from, gamma.data(), length);
        cipher.encrypt(gamma.data(), gamma.data(), length / cipher.blockLength);
        exclusiveOr(to, from, gamma.data(), length);
    });
}

void cbcDecrypt(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
                std::size_t blocks) {
    Chunk chained;
    inChunks(cipher, in, out, blocks, [&](const auto* from, auto* to, std::size_t length) {
        // The ciphertext is copied before decrypt may write over it, since the sum below needs
        // each block's predecessor.
        runThrough(iv, from, chained.data(), length);
        cipher.decrypt(from, to, length / cipher.blockLength);
        exclusiveOr(to, to, chained.data(), length);
    });
}

void ofb(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
         std::size_t blocks) {
    const std::size_t n = cipher.blockLength;
    kvr::Wiped<std::array<std::uint8_t, 16>> gamma;
    for (; blocks; --blocks, in += n, out += n) {
        cipher.encrypt(iv.data(), gamma.data(), 1);
        // What is fed back is the cipher's output, not the text, so the same function encrypts and
        // decrypts.
        feedBackBlock(iv, gamma.data(), n);
        exclusiveOr(out, in, gamma.data(), n);
    }
}

void cfbEncrypt(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
                std::size_t blocks) {
    const std::size_t n = cipher.blockLength;
    kvr::Wiped<std::array<std::uint8_t, 16>> gamma;
    for (; blocks; --blocks, in += n, out += n) {
        cipher.encrypt(iv.data(), gamma.data(), 1);
        exclusiveOr(out, in, gamma.data(), n);
        // This has to follow the sum, for only now does out hold the ciphertext.
        feedBackBlock(iv, out, n);
    }
}

void cbcEncrypt(const BlockCipher& cipher, Register iv, const std::uint8_t* in, std::uint8_t* out,
                std::size_t blocks) {
    const std::size_t n = cipher.blockLength;
    for (; blocks; --blocks, in += n, out += n) {
        exclusiveOr(out, in, iv.data(), n);
        cipher.encrypt(out, out, 1);
        feedBackBlock(iv, out, n);
    }
}

void cbcMac(const BlockCipher& cipher, std::uint8_t* mac, const std::uint8_t* data,
            std::size_t blocks) {
    const std::size_t n = cipher.blockLength;
    for (; blocks; --blocks, data += n) {
        exclusiveOr(mac, mac, data, n);
        cipher.encrypt(mac, mac, 1);
    }
}

void twice(std::uint8_t* block, std::size_t length) {
    const std::uint8_t reduction = length == Kuznyechik::blockLength ? 0x87 : 0x1B;
    // The bit that the shift drops stands for x^64 or x^128 and comes back as the reduction: the 8
    // bytes 80 00 .. 00 become 00 .. 00 1B.
    const bool carry = block[0] & 0x80;
    bit_shift_left(block, length);
    if (carry) block[length - 1] ^= reduction;
}

}  // namespace twc::modes
