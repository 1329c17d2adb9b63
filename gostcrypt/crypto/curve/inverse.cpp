// Inversion by the division steps of Bernstein and Yang ("Fast constant-time gcd computation and
// modular inversion", 2019): a gcd whose every step looks only at the lowest bit, so that 62 steps
// can be taken on single words and then applied to the whole numbers as one matrix.
#include "common/wipe.h"
#include "gostcrypt/crypto/curve/modulus.h"

namespace twc::curve {
namespace {

constexpr int steps = 62;
constexpr Word digit_mask = (Word{1} << steps) - 1;

/// A signed number in digits of 62 bits; the last one carries the sign.
template <std::size_t Words>
struct Signed {
    static constexpr std::size_t digits = 64 * Words / steps + 1;
    std::int64_t digit[digits];

    Mask negative() const { return static_cast<Mask>(digit[digits - 1] >> 63); }
    bool zero() const {
        std::int64_t bits = 0;
        for (const auto value : digit) bits |= value;
        return bits == 0;
    }
};

template <std::size_t Words>
Signed<Words> split(const Number<Words>& number) {
    Signed<Words> out;
    for (std::size_t i = 0; i < out.digits; ++i) {
        const std::size_t word = i * steps / 64, shift = i * steps % 64;
        Word digit = number.word[word] >> shift;
        if (shift && word + 1 < Words) digit |= number.word[word + 1] << (64 - shift);
        out.digit[i] = static_cast<std::int64_t>(digit & digit_mask);
    }
    return out;
}

template <std::size_t Words>
Number<Words> join(const Signed<Words>& number) {
    Number<Words> out{};
    for (std::size_t i = 0; i < number.digits; ++i) {
        const std::size_t word = i * steps / 64, shift = i * steps % 64;
        const auto digit = static_cast<Word>(number.digit[i]);
        out.word[word] |= digit << shift;
        if (shift && word + 1 < Words) out.word[word + 1] |= digit >> (64 - shift);
    }
    return out;
}

/// What 62 steps do to (f, g), times 2^62: f becomes uf + vg, and g becomes qf + rg.
struct Matrix {
    std::int64_t u, v, q, r;
};

/// `balance` decides which of the two is reduced next.
Matrix divide(std::int64_t& balance, Word f, Word g) {
    Word u = 1, v = 0, q = 0, r = 1;
    for (int i = 0; i < steps; ++i) {
        const auto swap = static_cast<Mask>(balance >> 63), odd = maskOf(g & 1);
        g += ((f ^ swap) - swap) & odd;
        q += ((u ^ swap) - swap) & odd;
        r += ((v ^ swap) - swap) & odd;
        const Mask both = swap & odd;
        balance = (balance ^ static_cast<std::int64_t>(both)) - 1;
        f += g & both;
        u += q & both;
        v += r & both;
        g >>= 1;
        u <<= 1;
        v <<= 1;
    }
    const auto sign = [](Word value) { return static_cast<std::int64_t>(value); };
    return {sign(u), sign(v), sign(q), sign(r)};
}

/// (a x + b y + c z) / 2^62, which divides without remainder.
template <std::size_t Words>
Signed<Words> combine(std::int64_t a, const Signed<Words>& x, std::int64_t b,
                      const Signed<Words>& y, std::int64_t c, const Signed<Words>& z) {
    Signed<Words> out;
    __int128 sum = 0;
    for (std::size_t i = 0; i < out.digits; ++i) {
        sum += static_cast<__int128>(a) * x.digit[i] + static_cast<__int128>(b) * y.digit[i] +
               static_cast<__int128>(c) * z.digit[i];
        if (i) out.digit[i - 1] = static_cast<std::int64_t>(static_cast<Word>(sum) & digit_mask);
        sum >>= steps;
    }
    out.digit[out.digits - 1] = static_cast<std::int64_t>(sum);
    return out;
}

/// x + m where x is negative, then negated where `negate` says so.
template <std::size_t Words>
Signed<Words> settle(const Signed<Words>& x, const Signed<Words>& m, Mask negate) {
    Signed<Words> out;
    const auto sign = static_cast<std::int64_t>(negate),
               add = static_cast<std::int64_t>(x.negative());
    std::int64_t carry = 0;
    for (std::size_t i = 0; i < out.digits; ++i) {
        carry += ((x.digit[i] + (m.digit[i] & add)) ^ sign) - sign;
        out.digit[i] = i + 1 < out.digits ? carry & static_cast<std::int64_t>(digit_mask) : carry;
        carry >>= steps;
    }
    return out;
}

}  // namespace

template <std::size_t Words>
auto Modulus<Words>::invert(const Value& a) const -> Value {
    // Each of f and g is always d or e times a, modulo m.
    const auto m = split(value());
    auto f = m, g = split(a);
    Signed<Words> d{}, e{{1}};
    // After 2.3 steps for each bit g is zero, and f plus or minus the gcd. The loop asks g only
    // then, and always gets the same answer.
    constexpr int rounds = (46 * 64 * Words + 27) / 20 / steps + 1;
    std::int64_t balance = -1;
    for (int round = 0; round < rounds || !g.zero(); ++round) {
        const Matrix t =
            divide(balance, static_cast<Word>(f.digit[0]) | static_cast<Word>(f.digit[1]) << steps,
                   static_cast<Word>(g.digit[0]) | static_cast<Word>(g.digit[1]) << steps);
        const auto next_f = combine(t.u, f, t.v, g, 0, m);
        g = combine(t.q, f, t.r, g, 0, m);
        f = next_f;
        // d and e get the multiple of m that makes them divisible, and stay between -2m and m.
        const auto fill = [&](std::int64_t x, std::int64_t y) {
            const auto start =
                (static_cast<Word>(x) & d.negative()) + (static_cast<Word>(y) & e.negative());
            const auto low = static_cast<Word>(x) * static_cast<Word>(d.digit[0]) +
                             static_cast<Word>(y) * static_cast<Word>(e.digit[0]);
            return static_cast<std::int64_t>(start - ((start - inverse_ * low) & digit_mask));
        };
        const auto next_d = combine(t.u, d, t.v, e, fill(t.u, t.v), m);
        e = combine(t.q, d, t.r, e, fill(t.q, t.r), m);
        d = next_d;
    }
    const Value inverse = join(settle(settle(d, m, f.negative()), m, 0));
    // Left in the domain, a stood for a / one_; its inverse has to enter twice.
    return enter(enter(inverse));
}

template Number<4> Modulus<4>::invert(const Number<4>&) const;
template Number<8> Modulus<8>::invert(const Number<8>&) const;

}  // namespace twc::curve
