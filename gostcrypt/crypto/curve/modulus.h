// Arithmetic modulo an odd number, in a time that does not depend on the operands.
#pragma once

#include "gostcrypt/crypto/curve/operations.h"

namespace twc::curve {

/// Values live below the modulus and, between enter() and leave(), in a domain that makes products
/// quick: times R for general moduli, the plain numbers for the special kinds.
template <std::size_t Words>
class Modulus {
public:
    using Value = Number<Words>;

    /// `portable` does without the processor's special instructions.
    explicit Modulus(const Value& modulus, bool portable = false);

    const Value& value() const { return constants_.modulus; }
    const Value& one() const { return one_; }

    Value enter(const Value& number) const { return multiply(number, square_); }  // any number
    Value leave(const Value& a) const { return multiply(a, {1}); }
    Value reduce(const Value& number) const { return leave(enter(number)); }

    Value add(const Value& a, const Value& b) const { return run(add_, a, b); }
    Value subtract(const Value& a, const Value& b) const { return run(subtract_, a, b); }
    Value multiply(const Value& a, const Value& b) const { return run(multiply_, a, b); }
    Value square(const Value& a) const { return multiply(a, a); }
    Value negate(const Value& a) const { return subtract({}, a); }
    Value invert(const Value& a) const;  // 0 has the inverse 0

private:
    Value run(Operation<Words>* operation, const Value& a, const Value& b) const {
        Value out;
        operation(out, a, constants_, b);
        return out;
    }

    Constants<Words> constants_;
    Operation<Words>*add_, *subtract_, *multiply_;
    Word inverse_;  // -1 / modulus modulo 2^64
    Value one_;     // 1 in the domain
    Value square_;  // one_ times one_: multiplying by it enters the domain
};

extern template class Modulus<4>;
extern template class Modulus<8>;

}  // namespace twc::curve
