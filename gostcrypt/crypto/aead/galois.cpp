/*
 * Adds products of blocks to a running sum, bit by bit, in a word as wide as the block. The block
 * length picks the word and its reduction, and the template does the rest.
 */
#include "gostcrypt/crypto/aead/galois.h"

namespace twc::galois {
namespace {

template <class Word>
Word load(const std::uint8_t* bytes) {
    Word word = 0;
    for (std::size_t i = 0; i < sizeof(Word); ++i) word = word << 8 | bytes[i];
    return word;
}

template <class Word>
void add(std::uint8_t* sum, const std::uint8_t* a, const std::uint8_t* b, std::size_t blocks,
         Word reduction) {
    constexpr int top = 8 * sizeof(Word) - 1;
    Word total = load<Word>(sum);
    for (; blocks; --blocks, a += sizeof(Word), b += sizeof(Word)) {
        const Word factor = load<Word>(b);
        Word bits = load<Word>(a), product = 0;
        for (int i = 0; i <= top; ++i, bits <<= 1) {
            // The bits of `a` come from the highest power down, so the product is doubled before
            // each one. The minus turns the top bit into a mask of ones or zeros: doubling
            // 0x8000000000000000 gives 0 ^ 0x1B.
            product = product << 1 ^ (-(product >> top) & reduction);
            product ^= -(bits >> top) & factor;
        }
        total ^= product;
    }
    for (std::size_t i = sizeof(Word); i-- > 0; total >>= 8)
        sum[i] = static_cast<std::uint8_t>(total);
}

}  // namespace

void addProductsBitByBit(std::size_t blockLength, std::uint8_t* sum, const std::uint8_t* a,
                         const std::uint8_t* b, std::size_t blocks) {
    if (blockLength == 16)
        add<unsigned __int128>(sum, a, b, blocks, 0x87);
    else
        add<std::uint64_t>(sum, a, b, blocks, 0x1B);
}

}  // namespace twc::galois
