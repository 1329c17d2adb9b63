// The inner loops of Modulus, chosen once for each modulus by its kind and by the processor.
#pragma once

#include "gostcrypt/crypto/curve/number.h"

namespace twc::curve {

/// How products are reduced. R is the first power of two above all numbers, 2^(64 Words).
enum class Kind {
    general,      // Montgomery's method: multiply() gives a b / R
    below_power,  // R - d: the upper half of a product counts d times
    above_half,   // R/2 + d: it counts -2d times
};

template <std::size_t Words>
struct Constants {
    Word factor;  // d of the special kinds, below 2^30; -1 / modulus modulo 2^64 of the general one
    Number<Words> modulus;
};

/// Both operands are below the modulus, except that one factor of a product may be any number.
/// Takes the same time for all of them; `out` may be an operand.
template <std::size_t Words>
using Operation = void(Number<Words>& out, const Number<Words>& a, const Constants<Words>& m,
                       const Number<Words>& b);

template <std::size_t Words>
struct Operations {
    Operation<Words>*add, *subtract, *multiply[3];  // multiply by Kind
};

template <std::size_t Words>
Operations<Words> portableOperations();
/// All null where the processor lacks the instructions: MULX, ADCX and ADOX came with Broadwell and
/// Zen.
template <std::size_t Words>
Operations<Words> x86Operations();

}  // namespace twc::curve
