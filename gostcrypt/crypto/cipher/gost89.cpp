/*
 * Sets up keys for GOST 28147-89 and Magma and sends runs of blocks to one of three
 * implementations, chosen by the run's length and the processor. Byte order is settled when the
 * key is set and when blocks are loaded and stored, so the rounds are the same for both ciphers. A
 * key has to be set before anything is encrypted or decrypted.
 */
#include "gostcrypt/crypto/cipher/gost89.h"

#include <algorithm>

#include "gostcrypt/crypto/processor.h"

namespace twc {
namespace {

/// Four blocks side by side keep the processor busy without running out of registers.
template <class Cipher>
void run(const Gost89& cipher, const std::uint8_t* in, std::uint8_t* out, std::size_t blocks,
         Cipher&& many) {
    // Four blocks are loaded before any is stored, so `in` and `out` may be the same. Seven blocks
    // take one step of four and three single ones.
    constexpr std::size_t step = 4;
    for (; blocks >= step; blocks -= step, in += 8 * step, out += 8 * step) {
        const auto done = many(std::array{cipher.load(in), cipher.load(in + 8),
                                          cipher.load(in + 16), cipher.load(in + 24)});
        for (std::size_t j = 0; j < step; ++j) cipher.store(out + 8 * j, done[j]);
    }
    for (; blocks; --blocks, in += 8, out += 8)
        cipher.store(out, many(std::array{cipher.load(in)})[0]);
}

/// Vectors take the same time for 1 block as for 16, those of AVX2 as for 32.
auto* choose(std::size_t blocks) {
    // Short runs go to the tables, because vectors would cost as much as for a full group. With
    // AVX2 alone, 8 blocks still use tables and 9 use vectors.
    if (blocks > 4 && processor::hasAvx512()) return gost89::runWithAvx512;
    if (blocks > 8 && processor::hasAvx2()) return gost89::runWithAvx2;
    return gost89::runWithTables;
}

}  // namespace

void Gost89::setKey(const twcGost89Sbox_t& box, const std::uint8_t* key, bool backwards) {
    // Keeps only the address, so the S-box must outlive the cipher.
    sbox = &box;
    reversed = backwards;
    std::memcpy(keys.data(), key, sizeof keys);
    if (!reversed) return;
    // Swapping the bytes of each word and then the order of the words reverses all 32 bytes end to
    // end.
    for (auto& word : keys) word = __builtin_bswap32(word);
    std::ranges::reverse(keys);
}

void Gost89::setMagmaKey(const std::uint8_t* key) {
    setKey(*gost89::preparedSbox(TWC_SBOX_TC26_Z), key, true);
    std::ranges::reverse(keys);  // Magma reverses each word, but not their order
}

void gost89::runWithTables(const Gost89& cipher, bool encrypt, const std::uint8_t* in,
                           std::uint8_t* out, std::size_t blocks) {
    if (encrypt)
        run(cipher, in, out, blocks,
            [&](const auto& b) { return gost89::encrypt(*cipher.sbox, cipher.keys, b); });
    else
        run(cipher, in, out, blocks,
            [&](const auto& b) { return gost89::decrypt(*cipher.sbox, cipher.keys, b); });
}

void Gost89::encrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const {
    choose(blocks)(*this, true, in, out, blocks);
}

void Gost89::decrypt(const std::uint8_t* in, std::uint8_t* out, std::size_t blocks) const {
    choose(blocks)(*this, false, in, out, blocks);
}

}  // namespace twc
