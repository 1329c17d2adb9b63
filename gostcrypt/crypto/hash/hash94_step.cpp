/*
 * Binds the generic step to the table-driven cipher, recasting the four 64-bit words as cipher
 * blocks and back.
 */
#include "gostcrypt/crypto/hash/hash94_step.h"

void twc::hash94Step(std::uint8_t* h, const std::uint8_t* m, const twcGost89Sbox_t& sbox) {
    hash94::step(h, m, [&](const hash94::Keys& keys, const hash94::Words& words) {
        const auto blocks = std::bit_cast<std::array<gost89::Halves, 4>>(words);
        return std::bit_cast<hash94::Words>(gost89::encrypt(sbox, keys, blocks));
    });
}
