// The same operations with the chains of carries that compilers do not make: MULX multiplies
// without touching the flags, ADCX and ADOX carry in one flag each, so that the lower and the upper
// halves of all products are added in one pass.
#include "gostcrypt/crypto/curve/operations.h"

#ifdef __x86_64__

// Most macros work through a list of registers, least significant first, by recursion; so one text
// serves numbers of 4 and of 8 words.
asm(R"(
.intel_syntax noprefix

# words = words op number at pointer, the first with `first` and the others with `next`
.macro each first next pointer offset word more:vararg
    \first \word, [\pointer+\offset]
    .ifnb \more
    each \next, \next, \pointer, \offset+8, \more
    .endif
.endm

.macro store pointer offset word more:vararg
    mov [\pointer+\offset], \word
    .ifnb \more
    store \pointer, \offset+8, \more
    .endif
.endm

.macro for_each op word more:vararg
    \op \word
    .ifnb \more
    for_each \op, \more
    .endif
.endm

.macro clear word
    xor \word, \word
.endm
.macro carry word
    adc \word, 0
.endm
.macro borrow word
    sbb \word, 0
.endm

# words += rdx * number at pointer. The last word and both carry flags are zero before.
.macro add_multiple pointer offset word next more:vararg
    mulx rbp, rax, [\pointer+\offset]
    adcx \word, rax
    adox \next, rbp
    .ifnb \more
    add_multiple \pointer, \offset+8, \next, \more
    .else
    mov eax, 0
    adcx \next, rax
    .endif
.endm

# The product of the numbers at rsi and rcx. Its lower half goes to the stack. The registers, zero before,
# turn by one for each word: the last becomes the first of the upper half, the last but one is free.
.macro multiply count offset word more:vararg
    mov rdx, [rsi+\offset]
    add_multiple rcx, 0, \word, \more
    mov [rsp+\offset], \word
    xor \word, \word
    .if \offset+8 < 8*\count
    multiply \count, \offset+8, \more, \word
    .endif
.endm

# Montgomery's reduction with the constants at rsi. The registers turn in the same way.
.macro reduce count word more:vararg
    mov rdx, \word
    imul rdx, [rsi]
    xor eax, eax
    add_multiple rsi, 8, \word, \more
    .if \count > 1
    reduce \count-1, \more, \word
    .endif
.endm

# words = words * rdx + lower half on the stack + rcx; what exceeds them ends in rcx.
.macro fold offset below above word more:vararg
    mulx \above, \word, \word
    adcx \word, [rsp+\offset]
    adox \word, \below
    .ifnb \more
    fold \offset+8, \above, \below, \more
    .else
    mov eax, 0
    adcx \above, rax
    adox \above, rax
    .endif
.endm

# Gives the words of a sum, with the carry in the flag and a zero in `above`, less the modulus if they reach it.
.macro finish_sum constants above words:vararg
    adc \above, 0
    store rdi, 0, \words
    each sub, sbb, \constants, 8, \words
    sbb \above, 0
    each cmovc, cmovc, rdi, 0, \words
    store rdi, 0, \words
.endm

# Gives the words of a difference, with the borrow in the flag, plus the modulus if they are negative.
.macro finish_difference constants words:vararg
    sbb rax, rax
    store rdi, 0, \words
    each add, adc, \constants, 8, \words
    test rax, rax
    each cmovz, cmovz, rdi, 0, \words
    store rdi, 0, \words
.endm

# Arguments: rdi out, rsi a, rdx constants, rcx b.
.macro function name count
    .globl \name\()_\count
    .hidden \name\()_\count
    .type \name\()_\count, @function
    .p2align 5
\name\()_\count:
.endm
# The frame has room for two numbers, with the constants above them.
.macro enter count saved:vararg
    for_each push, \saved, rdx
    sub rsp, 16*\count
.endm
.macro leave count saved:vararg
    add rsp, 16*\count+8
    for_each pop, \saved
    ret
.endm

# words: all but the last, with their last in `top` once more
.macro multiplications count spare last top word more:vararg
function twc_multiply_general, \count
    enter_\count
    for_each clear, \word, \more, \last, \spare
    multiply \count, 0, \word, \more, \last, \spare
    store rsp, 8*\count, \spare, \word, \more
    each mov, mov, rsp, 0, \word, \more, \last
    xor \spare, \spare
    mov rsi, [rsp+16*\count]
    reduce \count, \word, \more, \last, \spare
    each add, adc, rsp, 8*\count, \spare, \word, \more
    finish_sum rsi, \last, \spare, \word, \more
    leave_\count

function twc_multiply_below_power, \count
    enter_\count
    for_each clear, \word, \more, \last, \spare
    multiply \count, 0, \word, \more, \last, \spare
    mov rdx, [rsp+16*\count]
    mov rdx, [rdx]
    xor ecx, ecx
    fold 0, rcx, rbp, \spare, \word, \more
    # One d too many makes the addition carry exactly when the sum is not below the modulus.
    inc rcx
    imul rcx, rdx
    add \spare, rcx
    for_each carry, \word, \more
    sbb rax, rax
    andn rax, rax, rdx
    sub \spare, rax
    for_each borrow, \word, \more
    store rdi, 0, \spare, \word, \more
    leave_\count

function twc_multiply_above_half, \count
    enter_\count
    for_each clear, \word, \more, \last, \spare
    multiply \count, 0, \word, \more, \last, \spare
    for_each not, \spare, \word, \more
    mov rsi, [rsp+16*\count]
    mov rdx, [rsi]
    add rdx, rdx
    lea rcx, [rdx+1]
    imul rcx, rdx
    xor eax, eax
    fold 0, rcx, rbp, \spare, \word, \more
    # What exceeds R/2 counts -d times.
    shld rcx, \top, 1
    btr \top, 63
    imul rcx, [rsi]
    sub \spare, rcx
    for_each borrow, \word, \more
    finish_difference rsi, \spare, \word, \more
    leave_\count
.endm

.macro add_modulo words:vararg
    each mov, mov, rsi, 0, \words
    xor eax, eax
    each add, adc, rcx, 0, \words
    finish_sum rdx, rax, \words
.endm
.macro subtract_modulo words:vararg
    each mov, mov, rsi, 0, \words
    each sub, sbb, rcx, 0, \words
    finish_difference rdx, \words
.endm

function twc_add, 4
    add_modulo r8, r9, r10, r11
    ret
function twc_add, 8
    for_each push, r12, r13, r14, r15
    add_modulo r8, r9, r10, r11, r12, r13, r14, r15
    for_each pop, r15, r14, r13, r12
    ret
function twc_subtract, 4
    subtract_modulo r8, r9, r10, r11
    ret
function twc_subtract, 8
    for_each push, r12, r13, r14, r15
    subtract_modulo r8, r9, r10, r11, r12, r13, r14, r15
    for_each pop, r15, r14, r13, r12
    ret

.macro enter_4
    enter 4, rbp, r12
.endm
.macro leave_4
    leave 4, r12, rbp
.endm
.macro enter_8
    enter 8, rbx, rbp, r12, r13, r14, r15
.endm
.macro leave_8
    leave 8, r15, r14, r13, r12, rbp, rbx
.endm
multiplications 4, r12, r11, r10, r8, r9, r10
multiplications 8, rbx, r15, r14, r8, r9, r10, r11, r12, r13, r14

.att_syntax prefix
)");

namespace twc::curve {

extern "C" {
// The alias names a function type, so these are functions, not variables. C linkage keeps the
// names equal to the labels that the function macro builds from name and count. The parameters of
// Operation arrive in rdi, rsi, rdx and rcx, and the text above reads the factor at offset 0 of
// Constants and the modulus at offset 8, so neither declaration can change without it.
Operation<4> twc_add_4, twc_subtract_4, twc_multiply_general_4, twc_multiply_below_power_4,
    twc_multiply_above_half_4;
// The multiplications of this width occupy all sixteen general registers: nine for the turning
// words, rax and rbp for partial products, rdx for the multiplier, three pointers and the stack
// pointer. So the pointer to the constants waits on the stack, at rsp + 128 here and rsp + 64 for
// 4 words. The leave macro skips it and then pops the saved registers, whose list must mirror that
// of enter.
Operation<8> twc_add_8, twc_subtract_8, twc_multiply_general_8, twc_multiply_below_power_8,
    twc_multiply_above_half_8;
}

// Hands back the whole set or an empty one, never a mixture, as the constructor of Modulus looks
// at add alone to decide whether to take the portable set. So addition and subtraction, which need
// no special instruction, are withheld as well.
template <std::size_t Words>
static Operations<Words> ifSupported(const Operations<Words>& operations) {
    // BMI2 brings MULX, and ADX brings ADCX and ADOX; add_multiple and fold use all three.
    const bool supported = __builtin_cpu_supports("bmi2") && __builtin_cpu_supports("adx");
    return supported ? operations : Operations<Words>{};
}

// The product modulo R - d in small numbers, with R = 16 and d = 3: 12 * 11 = 8 * 16 + 4, and the
// fold gives 4 + 8 * 3 = 28, which is 12 with 1 above. Adding (1 + 1) * 3 to 12 gives 18, which
// carries and leaves 2, the answer modulo 13. Without a carry, 3 would be taken off again.
template <>
Operations<4> x86Operations() {
    // The three products stand in the order of Kind, whose value Modulus uses as the index. They
    // share one type, so a swapped pair would still compile and reduce wrongly. The width is
    // spelled out because it cannot be deduced from a braced list.
    return ifSupported<4>(
        {twc_add_4,
         twc_subtract_4,
         {twc_multiply_general_4, twc_multiply_below_power_4, twc_multiply_above_half_4}});
}
// The product modulo R/2 + d in small numbers, with R = 256 and d = 3: 130 * 100 = 50 * 256 + 200.
// The complement of 50 is 205, and the fold gives 200 + 6 * 205 + 6 + 36 = 1472 = 11 * 128 + 64.
// Then 64 - 11 * 3 = 31, the answer modulo 131; a negative result would get the modulus added
// once.
template <>
Operations<8> x86Operations() {
    return ifSupported<8>(
        {twc_add_8,
         twc_subtract_8,
         {twc_multiply_general_8, twc_multiply_below_power_8, twc_multiply_above_half_8}});
}

}  // namespace twc::curve

#else

namespace twc::curve {

// Modulus is instantiated for 4 and 8 words on every platform and calls this function for both, so
// both definitions are needed here for the library to link.
template <>
Operations<4> x86Operations() {
    // All pointers are null, which sends the constructor of Modulus to the portable routines.
    return {};
}
template <>
Operations<8> x86Operations() {
    return {};
}

}  // namespace twc::curve

#endif
