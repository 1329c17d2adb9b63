// Numbers of 256 bits, alone and modulo an odd p. Outputs may be inputs.
#pragma once

#include "containers/values.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

extern const type_u256* const zero_256_bit_ptr;
extern const type_u256* const one_256_bit_ptr;
// Entry i is 2^i times the base point of the curve CryptoPro A: x, then y.
extern const type_u512 p_table[256];

// These answer the carry, the borrow, and the bit that falls out.
uint32_t GOST_34_10_2001_add_256_bit(type_u256* sum, const type_u256* a, const type_u256* b);
uint32_t GOST_34_10_2001_sub_256_bit(type_u256* difference, const type_u256* a, const type_u256* b);
uint32_t GOST_34_10_2001_shr_256_bit(type_u256* number);
void GOST_34_10_2001_set_256_bit(type_u256* destination, const type_u256* source);

// 0: a < b, 1: equal, 2: a > b.
uint8_t GOST_34_10_2001_comparison_256_bit(const type_u256* a, const type_u256* b);
// 1: zero, 2: more.
uint8_t GOST_34_10_2001_comparison_256_bit_zero(const type_u256* number);
// 0: zero, 1: one, 2: more.
uint8_t GOST_34_10_2001_comparison_256_bit_one(const type_u256* number);

// For a and b below p; the product for any b.
void GOST_34_10_2001_add_mod_p_256_bit(type_u256* sum, const type_u256* a, const type_u256* b,
                                       const type_u256* p);
void GOST_34_10_2001_sub_mod_p_256_bit(type_u256* difference, const type_u256* a,
                                       const type_u256* b, const type_u256* p);
void GOST_34_10_2001_mul_mod_p_256_bit(type_u256* product, const type_u256* a, const type_u256* b,
                                       const type_u256* p);
// Puts b / a in the place of a. A null b stands for 1; dividing by 0 gives 0.
void GOST_34_10_2001_div_mod_p_256_bit(type_u256* a, const type_u256* b, const type_u256* p);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
