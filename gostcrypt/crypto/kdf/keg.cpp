// The key generation function KEG of R 1323565.1.020-2018 (RFC 9189).
#include <algorithm>

#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/cipher/block_cipher.h"
#include "gostcrypt/include/twcrypt/extra.h"

using namespace twc;

twcStatus_t twcKEG(const uint8_t* secret, const uint8_t* peer, const uint8_t* h,
                   const gost3410_param_t* params, uint8_t* out) {
    if (!secret || !peer || !h || !params || !out || (params->bits != 256 && params->bits != 512))
        return TWC_STATUS_BAD_ARGUMENT;
    std::uint8_t ukm[16];
    std::reverse_copy(h, h + sizeof ukm, ukm);
    // An all-zero UKM becomes 01 00 ... 00, so the key agreement is not given zero.
    if (std::ranges::count(ukm, 0) == sizeof ukm) ukm[0] = 1;
    if (params->bits == 512)
        return sign2012_agree_key(ukm, sizeof ukm, secret, peer, 64, params, out);

    // A 256-bit curve yields only 32 bytes, which serve as the key of the tree.
    PlainKey256 agreed;
    if (const auto status =
            sign2012_agree_key(ukm, sizeof ukm, secret, peer, agreed.size(), params, agreed.data()))
        return status;
    const genkey_t key{{agreed.size(), agreed.data()}, {}, {}, TWC_MASK_NONE};
    // The label is 8 characters without the terminating zero. The seed is h[16] to h[23], which
    // the UKM leaves unused.
    return twcKDFTree256(&key, "kdf tree", 8, h + 16, 8, 1, 512, out);
}
