// Numbers of a fixed width. Everything here takes a time that depends on the width alone.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace twc::curve {

using Word = std::uint64_t;
using DoubleWord = unsigned __int128;

/// Least significant word first, so that in memory it is the little-endian byte string of the
/// interfaces.
template <std::size_t Words>
struct Number {
    Word word[Words];
    friend bool operator==(const Number&, const Number&) = default;  // for public values
};

template <std::size_t Words>
Number<Words> load(const std::uint8_t* bytes) {
    Number<Words> number;
    std::memcpy(&number, bytes, sizeof number);
    return number;
}

template <std::size_t Words>
void store(std::uint8_t* bytes, const Number<Words>& number) {
    std::memcpy(bytes, &number, sizeof number);
}

/// All ones for 1, zero for 0: the answer to a question about secrets, and what select() takes.
using Mask = Word;
inline Mask maskOf(Word bit) {
    Mask mask = 0 - bit;
    asm("" : "+r"(mask));  // a compiler that knew the two values could make a branch of them
    return mask;
}

template <std::size_t Words>
Number<Words> select(Mask mask, const Number<Words>& yes, const Number<Words>& no) {
    Number<Words> out;
    for (std::size_t i = 0; i < Words; ++i)
        out.word[i] = no.word[i] ^ ((no.word[i] ^ yes.word[i]) & mask);
    return out;
}

template <std::size_t Words>
Mask isZero(const Number<Words>& a) {
    Word bits = 0;
    for (const Word word : a.word) bits |= word;
    return maskOf(((bits | (0 - bits)) >> 63) ^ 1);
}

/// sum = a + b; the carry is returned.
template <std::size_t Words>
Word add(Number<Words>& sum, const Number<Words>& a, const Number<Words>& b) {
    DoubleWord carry = 0;
    for (std::size_t i = 0; i < Words; ++i) {
        carry += DoubleWord{a.word[i]} + b.word[i];
        sum.word[i] = static_cast<Word>(carry);
        carry >>= 64;
    }
    return static_cast<Word>(carry);
}

/// difference = a - b; the borrow is returned.
template <std::size_t Words>
Word subtract(Number<Words>& difference, const Number<Words>& a, const Number<Words>& b) {
    Word borrow = 0;
    for (std::size_t i = 0; i < Words; ++i) {
        const DoubleWord total = DoubleWord{a.word[i]} - b.word[i] - borrow;
        difference.word[i] = static_cast<Word>(total);
        borrow = static_cast<Word>(total >> 64) & 1;
    }
    return borrow;
}

}  // namespace twc::curve
