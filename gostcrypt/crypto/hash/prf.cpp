// The pseudo-random functions of TLS 1.2 and IPsec with HMAC-GOST R 34.11-2012 (RFC 7836).
#include "gostcrypt/crypto/hash/hmac.h"
#include "gostcrypt/crypto/secret_bytes.h"
#include "gostcrypt/include/twcrypt/extra.h"

using namespace twc;

namespace {

using Bytes = Hmac::Bytes;

Bytes bytes(const void* data, std::uint64_t length) {
    return {static_cast<const std::uint8_t*>(data), length};
}

/// The HMAC of a PRF; a hash that they don't know leaves it without one.
const twcHMACOps_t* prfOps(std::uint32_t hmac) {
    // GOST R 34.11-94 is turned away here, so the callers answer TWC_STATUS_BAD_FORMAT for it just
    // as for an unknown number.
    return hmac == TWC_HMAC_94 ? nullptr : hmacOps(hmac);
}

/// T1 | T2 | ..., each the MAC of the one before it, `s` and, when `counted`, its own number.
twcStatus_t ipsec(const genkey_t* key, const binstr_t* s, std::uint32_t hmac, bool counted,
                  std::uint64_t out_length, void* out) {
    if (!key || !key->key.data || !key->key.length || !s || !s->data || !s->length || !out ||
        !out_length)
        return TWC_STATUS_BAD_ARGUMENT;
    const auto* ops = prfOps(hmac);
    if (!ops) return TWC_STATUS_BAD_FORMAT;
    const SecretBytes plain(*key);
    if (!plain) return TWC_STATUS_NO_MEMORY;

    Hmac mac(*ops, plain);
    kvr::Wiped<Hmac::Value> t;
    // Empty in the first round, so T1 covers only `s` and perhaps the number. Afterwards it is a
    // view into `t`, which the next call both reads and overwrites; Hmac allows that.
    Bytes previous;
    std::uint8_t number = 0;
    for (HmacOutput rest(out, out_length); rest; rest.take(previous)) {
        ++number;
        // `counted` becomes the length of the last part: 1 appends the number, 0 leaves an empty
        // span. For 40 bytes from a 32-byte MAC, T1 fills 32 and T2, computed in full, gives its
        // first 8.
        previous = mac(t, {previous, bytes(s->data, s->length), bytes(&number, counted)});
    }
    return TWC_STATUS_OK;
}

}  // namespace

// The chain is A1 = MAC(label | seed), A2 = MAC(A1) and so on; output block i is MAC(Ai | label |
// seed).
twcStatus_t twcPRFTLS(const genkey_t* secret, const void* label, uint64_t label_length,
                      const void* seed, uint64_t seed_length, uint32_t hmac, uint64_t out_length,
                      void* out) {
    if (!secret || !secret->key.data || !secret->key.length || !label || !label_length || !seed ||
        !seed_length || !out || !out_length)
        return TWC_STATUS_BAD_ARGUMENT;
    const auto* ops = prfOps(hmac);
    if (!ops) return TWC_STATUS_BAD_FORMAT;
    const SecretBytes plain(*secret);
    if (!plain) return TWC_STATUS_NO_MEMORY;

    Hmac mac(*ops, plain);
    const Bytes name = bytes(label, label_length), salt = bytes(seed, seed_length);
    // Two buffers, because `chain` points into `a` and has to outlive the output block: the next
    // link is computed from it.
    kvr::Wiped<Hmac::Value> a, block;
    Bytes chain = mac(a, {name, salt});
    // The loop needs no condition up front, as out_length is not zero. Leaving right after take()
    // saves computing a link that no block would use.
    for (HmacOutput rest(out, out_length);; chain = mac(a, {chain})) {
        rest.take(mac(block, {chain, name, salt}));
        if (!rest) return TWC_STATUS_OK;
    }
}

twcStatus_t twcPRFIPsecKeyMat(const genkey_t* key, const binstr_t* s, uint32_t hmac,
                              uint64_t out_length, void* out) {
    return ipsec(key, s, hmac, false, out_length, out);
}

twcStatus_t twcPRFIPsecPrfPlus(const genkey_t* key, const binstr_t* s, uint32_t hmac,
                               uint64_t out_length, void* out) {
    return ipsec(key, s, hmac, true, out_length, out);
}
