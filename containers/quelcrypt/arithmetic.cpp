#include "quelcrypt/arithmetic.h"

#include <iterator>

#include "common/wipe.h"
#include "gostcrypt/crypto/curve/number.h"

using Number = kvr::Wiped<twc::curve::Number<4>>;

namespace {

constexpr type_u256 zero{}, one{{1}};

Number load(const type_u256* number) {
    return Number(twc::curve::load<4>(number->bytes));
}

void store(type_u256* out, const Number& number) {
    twc::curve::store<4>(out->bytes, number);
}

bool isOdd(const Number& number) {
    return number.word[0] & 1;
}

bool isZero(const Number& number) {
    return twc::curve::isZero<4>(number);
}

/// Halves a number with one more bit above it. Answers the bit that falls out.
std::uint64_t halve(Number& number, std::uint64_t above = 0) {
    for (auto word = std::rbegin(number.word); word != std::rend(number.word); ++word) {
        const std::uint64_t low = *word & 1;
        *word = *word >> 1 | above << 63;
        above = low;
    }
    return above;
}

void halveModulo(Number& number, const Number& p) {
    halve(number, isOdd(number) ? add<4>(number, number, p) : 0);
}

void addModulo(Number& sum, const Number& a, const Number& b, const Number& p) {
    const auto carry = add<4>(sum, a, b);
    Number reduced;
    if (const auto borrow = subtract<4>(reduced, sum, p); carry || !borrow) sum = reduced;
}

void subtractModulo(Number& difference, const Number& a, const Number& b, const Number& p) {
    if (subtract<4>(difference, a, b)) add<4>(difference, difference, p);
}

/// b / a, by the binary form of Euclid's algorithm.
Number quotient(const Number& b, const Number& a, const Number& p) {
    // Always x a = u b and y a = v b.
    Number u = a, x = b, v = p, y;
    while (!isZero(u)) {
        for (; !isOdd(u); halve(u)) halveModulo(x, p);
        for (; !isOdd(v); halve(v)) halveModulo(y, p);
        Number difference;
        if (!subtract<4>(difference, u, v)) {
            u = difference;
            subtractModulo(x, x, y, p);
        } else {
            subtract<4>(v, v, u);
            subtractModulo(y, y, x, p);
        }
    }
    return y;
}

}  // namespace

constinit const type_u256* const zero_256_bit_ptr = &zero;
constinit const type_u256* const one_256_bit_ptr = &one;

uint32_t GOST_34_10_2001_add_256_bit(type_u256* sum, const type_u256* a, const type_u256* b) {
    Number out;
    const auto carry = add<4>(out, load(a), load(b));
    store(sum, out);
    return static_cast<uint32_t>(carry);
}

uint32_t GOST_34_10_2001_sub_256_bit(type_u256* difference, const type_u256* a,
                                     const type_u256* b) {
    Number out;
    const auto borrow = subtract<4>(out, load(a), load(b));
    store(difference, out);
    return static_cast<uint32_t>(borrow);
}

uint32_t GOST_34_10_2001_shr_256_bit(type_u256* number) {
    Number out = load(number);
    const auto bit = halve(out);
    store(number, out);
    return static_cast<uint32_t>(bit);
}

void GOST_34_10_2001_set_256_bit(type_u256* destination, const type_u256* source) {
    *destination = *source;
}

uint8_t GOST_34_10_2001_comparison_256_bit(const type_u256* a, const type_u256* b) {
    Number difference;
    if (subtract<4>(difference, load(a), load(b))) return 0;
    return isZero(difference) ? 1 : 2;
}

uint8_t GOST_34_10_2001_comparison_256_bit_zero(const type_u256* number) {
    return isZero(load(number)) ? 1 : 2;
}

uint8_t GOST_34_10_2001_comparison_256_bit_one(const type_u256* number) {
    return GOST_34_10_2001_comparison_256_bit(number, &one);
}

void GOST_34_10_2001_add_mod_p_256_bit(type_u256* sum, const type_u256* a, const type_u256* b,
                                       const type_u256* p) {
    Number out;
    addModulo(out, load(a), load(b), load(p));
    store(sum, out);
}

void GOST_34_10_2001_sub_mod_p_256_bit(type_u256* difference, const type_u256* a,
                                       const type_u256* b, const type_u256* p) {
    Number out;
    subtractModulo(out, load(a), load(b), load(p));
    store(difference, out);
}

void GOST_34_10_2001_mul_mod_p_256_bit(type_u256* product, const type_u256* a, const type_u256* b,
                                       const type_u256* p) {
    const Number modulus = load(p);
    Number sum, power = load(a);
    for (Number bits = load(b); !isZero(bits); addModulo(power, power, power, modulus))
        if (halve(bits)) addModulo(sum, sum, power, modulus);
    store(product, sum);
}

void GOST_34_10_2001_div_mod_p_256_bit(type_u256* a, const type_u256* b, const type_u256* p) {
    store(a, quotient(load(b ? b : &one), load(a), load(p)));
}
