#include "gostcrypt/crypto/curve/operations.h"

// The compiler unrolls the loops only when told to, which saves a third of the time.
namespace twc::curve {
namespace {

/// a += b * factor + addend; the word above is returned.
template <std::size_t Words>
Word addMultiple(Word* a, const Number<Words>& b, Word factor, Word addend = 0) {
    Word carry = addend;
#pragma GCC unroll 8
    for (std::size_t i = 0; i < Words; ++i) {
        const DoubleWord total = DoubleWord{b.word[i]} * factor + a[i] + carry;
        a[i] = static_cast<Word>(total);
        carry = static_cast<Word>(total >> 64);
    }
    return carry;
}

template <std::size_t Words>
struct Product {
    Number<Words> low, high;

    Product(const Number<Words>& a, const Number<Words>& b) {
        Word words[2 * Words]{};
#pragma GCC unroll 8
        for (std::size_t i = 0; i < Words; ++i)
            words[i + Words] = addMultiple(words + i, b, a.word[i]);
        std::memcpy(&low, words, sizeof low);
        std::memcpy(&high, words + Words, sizeof high);
    }
};

/// The sum, which may have carried, with the modulus taken off if that leaves something.
template <std::size_t Words>
Number<Words> reduceOnce(const Number<Words>& sum, Word carry, const Number<Words>& modulus) {
    Number<Words> reduced;
    const Word borrow = subtract(reduced, sum, modulus);
    return select(maskOf(borrow & ~carry), sum, reduced);
}

template <std::size_t Words>
void addModulo(Number<Words>& out, const Number<Words>& a, const Constants<Words>& m,
               const Number<Words>& b) {
    Number<Words> sum;
    const Word carry = add(sum, a, b);
    out = reduceOnce(sum, carry, m.modulus);
}

template <std::size_t Words>
void subtractModulo(Number<Words>& out, const Number<Words>& a, const Constants<Words>& m,
                    const Number<Words>& b) {
    const Mask negative = maskOf(subtract(out, a, b));
    add(out, out, select(negative, m.modulus, {}));
}

template <std::size_t Words>
void multiplyGeneral(Number<Words>& out, const Number<Words>& a, const Constants<Words>& m,
                     const Number<Words>& b) {
    Product<Words> product(a, b);
    // Adds the multiples of the modulus that clear the lower half, word by word.
    auto& low = product.low;
#pragma GCC unroll 8
    for (std::size_t i = 0; i < Words; ++i) {
        const Word above = addMultiple(low.word, m.modulus, low.word[0] * m.factor);
        for (std::size_t j = 1; j < Words; ++j) low.word[j - 1] = low.word[j];
        low.word[Words - 1] = above;
    }
    const Word carry = add(low, low, product.high);
    out = reduceOnce(low, carry, m.modulus);
}

template <std::size_t Words>
void multiplyBelowPower(Number<Words>& out, const Number<Words>& a, const Constants<Words>& m,
                        const Number<Words>& b) {
    Product<Words> product(a, b);
    const Word above = addMultiple(product.low.word, product.high, m.factor);
    // One d too many makes the addition carry exactly when the sum is not below the modulus.
    const Word carry = add(out, product.low, {(above + 1) * m.factor});
    subtract(out, out, {m.factor & maskOf(carry ^ 1)});
}

template <std::size_t Words>
void multiplyAboveHalf(Number<Words>& out, const Number<Words>& a, const Constants<Words>& m,
                       const Number<Words>& b) {
    Product<Words> product(a, b);
    // The complement avoids the sign: with f = 2d, -f * high = f * (R-1 - high) + f - f * R, and
    // the last term is f * f.
    for (auto& word : product.high.word) word = ~word;
    const Word factor = 2 * m.factor;
    const Word above =
        addMultiple(product.low.word, product.high, factor, factor + factor * factor);
    // What exceeds R/2 counts -d times.
    Word& top = product.low.word[Words - 1];
    const Word halves = above << 1 | top >> 63;
    top &= ~Word{0} >> 1;
    const Mask negative = maskOf(subtract(out, product.low, {halves * m.factor}));
    add(out, out, select(negative, m.modulus, {}));
}

}  // namespace

template <std::size_t Words>
Operations<Words> portableOperations() {
    return {addModulo<Words>,
            subtractModulo<Words>,
            {multiplyGeneral<Words>, multiplyBelowPower<Words>, multiplyAboveHalf<Words>}};
}

template Operations<4> portableOperations();
template Operations<8> portableOperations();

}  // namespace twc::curve
