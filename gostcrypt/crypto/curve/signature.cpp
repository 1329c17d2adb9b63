/*
 * Makes key pairs, signatures and shared points from the raw byte strings of a context. Each
 * operation first finds the group for the context's parameters and checks pointers and lengths,
 * then loads numbers, calculates modulo the group order q and stores the result. Missing or
 * wrongly sized input gives TWC_STATUS_BAD_ARGUMENT; values that are well formed but unusable give
 * a failure status. Key generation leaves the secret masked, and the other operations that need it
 * take it through loadSecret().
 */
#include "gostcrypt/crypto/curve/signature.h"

#include <algorithm>

#include "gostcrypt/crypto/curve/group.h"

namespace twc::curve {
namespace {

template <std::size_t Words>
constexpr std::size_t size = 8 * Words;  // bytes of one number

// The length must match exactly: a 32-byte key isn't accepted for a 64-byte curve, nor the other
// way round.
bool holds(const binstr_t& string, std::size_t length) {
    return string.data && string.length == length;
}

// Only splits the bytes into x and y. Whether the point lies on the curve is for the caller to
// check with contains().
template <std::size_t Words>
Affine<Words> loadPoint(const uint8_t* bytes) {
    return {load<Words>(bytes), load<Words>(bytes + size<Words>)};
}

template <std::size_t Words>
void storePoint(uint8_t* bytes, const Affine<Words>& point) {
    store(bytes, point.x);
    store(bytes + size<Words>, point.y);
}

/// The private key without its mask. False when the context has none of the right length.
template <std::size_t Words>
bool loadSecret(const sign2012_ctx_t& context, Number<Words>& secret) {
    if (!context.keys || !holds(context.keys->secret.key, size<Words>)) return false;
    // The unmasked bytes go straight into the words of `secret`, so the length must have been
    // checked before.
    binstr_t out{size<Words>, reinterpret_cast<uint8_t*>(&secret)};
    genkey_unmask_to(&context.keys->secret, &out);
    return true;
}

// Signing and verifying must both use this. A digest that is a multiple of q, such as q itself,
// would leave nothing of k in the signature and can't be inverted, so 1 takes its place.
template <std::size_t Words>
Number<Words> loadDigest(const Group<Words>& group, const uint8_t* digest) {
    const auto e = group.scalars().reduce(load<Words>(digest));
    return isZero(e) ? Number<Words>{1} : e;
}

}  // namespace

template <std::size_t Words>
twcStatus_t generateKeyPair(const sign2012_ctx_t& context, const uint8_t* random) {
    const auto* group = findGroup<Words>(*context.params);
    if (!group || !random || !context.keys || !holds(context.keys->secret.key, size<Words>) ||
        !holds(context.keys->public_key, 2 * size<Words>))
        return TWC_STATUS_BAD_ARGUMENT;
    const auto input = load<Words>(random), d = group->scalars().reduce(input);
    // Zero input counts as a wrong argument, while another multiple of q, which also reduces to 0,
    // is reported as a failure.
    if (isZero(input)) return TWC_STATUS_BAD_ARGUMENT;
    if (isZero(d)) return TWC_STATUS_FAILED;
    storePoint(context.keys->public_key.data, group->multiplyBase(d));
    store(context.keys->secret.key.data, d);
    // Must come after the store, because it masks the key in place.
    genkey_mask(&context.keys->secret);
    return TWC_STATUS_OK;
}

template <std::size_t Words>
twcStatus_t derivePublicKey(const sign2012_ctx_t& context) {
    const auto* group = findGroup<Words>(*context.params);
    Number<Words> d;
    if (!group || !loadSecret(context, d) || !holds(context.keys->public_key, 2 * size<Words>))
        return TWC_STATUS_BAD_ARGUMENT;
    // A stored key may be q or above, so it is reduced first. A multiple of q gives the neutral
    // point, which is no public key.
    const auto point = group->multiplyBase(group->scalars().reduce(d));
    if (neutral(point)) return TWC_STATUS_FAILED;
    storePoint(context.keys->public_key.data, point);
    return TWC_STATUS_OK;
}

template <std::size_t Words>
twcStatus_t createSignature(const sign2012_ctx_t& context, const uint8_t* digest,
                            uint8_t* signature) {
    const auto* group = findGroup<Words>(*context.params);
    Number<Words> d;
    if (!group || !digest || !signature || !loadSecret(context, d) ||
        !holds(context.k, size<Words>))
        return TWC_STATUS_BAD_ARGUMENT;
    const auto& q = group->scalars();
    const auto k = q.reduce(load<Words>(context.k.data));
    const auto r = q.reduce(group->multiplyBase(k).x);
    // A factor inside the domain and one outside make a product outside.
    const auto s =
        q.add(q.multiply(q.enter(r), d), q.multiply(q.enter(k), loadDigest(*group, digest)));
    // Another k is needed then. Nothing has been written to `signature` yet.
    if (isZero(r) || isZero(s)) return TWC_STATUS_SIGN_FAILED;
    store(signature, s);
    store(signature + size<Words>, r);
    if (context.flags & TWC_SIGN_BIG_ENDIAN) reverseHalves<Words>(signature);
    return TWC_STATUS_OK;
}

template <std::size_t Words>
twcStatus_t checkSignature(const sign2012_ctx_t& context, const uint8_t* digest,
                           const uint8_t* signature) {
    const auto* group = findGroup<Words>(*context.params);
    if (!group || !digest || !signature || !context.keys ||
        !holds(context.keys->public_key, 2 * size<Words>))
        return TWC_STATUS_BAD_ARGUMENT;
    // reverseHalves() works in place and the caller's signature is const, so it gets a copy.
    uint8_t halves[2 * size<Words>];
    std::copy_n(signature, sizeof halves, halves);
    if (context.flags & TWC_SIGN_BIG_ENDIAN) reverseHalves<Words>(halves);
    const auto s = load<Words>(halves), r = load<Words>(halves + size<Words>);

    const auto& q = group->scalars();
    // Accepts 1 to q - 1. The subtraction is done for its borrow, which tells that half is below
    // q.
    const auto in_range = [&](const Number<Words>& half) {
        Number<Words> unused;
        return !isZero(half) && subtract(unused, half, q.value());
    };
    if (!in_range(s) || !in_range(r)) return TWC_STATUS_FAILED;
    const auto key = loadPoint<Words>(context.keys->public_key.data);
    if (!group->contains(key)) return TWC_STATUS_FAILED;
    // From s = r d + k e follows k = s / e - (r / e) d. With q = 11, d = 3, k = 5, e = 2 and r =
    // 7, s is 31 mod 11 = 9. Then v = 6, the factors are 54 mod 11 = 10 and -42 mod 11 = 2, and 10
    // + 2 * 3 = 16 is 5 again, which is k.
    const auto v = q.invert(q.enter(loadDigest(*group, digest)));
    return group->sumHasX(r, q.multiply(v, s), q.negate(q.multiply(v, r)), key) ? TWC_STATUS_OK
                                                                                : TWC_STATUS_FAILED;
}

template <std::size_t Words>
twcStatus_t agreeKey(const sign2012_ctx_t& context, uint8_t* point, const uint8_t* peer) {
    const auto* group = findGroup<Words>(*context.params);
    Number<Words> d;
    if (!group || !point || !peer || !loadSecret(context, d) || context.k.length > size<Words>)
        return TWC_STATUS_BAD_ARGUMENT;
    const auto key = loadPoint<Words>(peer);
    if (!group->contains(key)) return TWC_STATUS_FAILED;

    // Without a ukm the factor is 1. A shorter one fills the low bytes and the rest stays zero:
    // the 8 bytes of the self-test become the lowest word.
    Number<Words> ukm{1};
    if (context.k.data && context.k.length) {
        ukm = {};
        std::memcpy(&ukm, context.k.data, context.k.length);
    }
    const auto& q = group->scalars();
    const auto agreed = group->agree(q.multiply(q.enter(ukm), d), key);
    if (neutral(agreed)) return TWC_STATUS_FAILED;
    storePoint(point, agreed);
    return TWC_STATUS_OK;
}

// s and r keep their places; only the bytes within each are turned round. A second call restores
// the first state.
template <std::size_t Words>
void reverseHalves(uint8_t* signature) {
    std::reverse(signature, signature + size<Words>);
    std::reverse(signature + size<Words>, signature + 2 * size<Words>);
}

template twcStatus_t generateKeyPair<4>(const sign2012_ctx_t&, const uint8_t*);
template twcStatus_t generateKeyPair<8>(const sign2012_ctx_t&, const uint8_t*);
template twcStatus_t derivePublicKey<4>(const sign2012_ctx_t&);
template twcStatus_t derivePublicKey<8>(const sign2012_ctx_t&);
template twcStatus_t createSignature<4>(const sign2012_ctx_t&, const uint8_t*, uint8_t*);
template twcStatus_t createSignature<8>(const sign2012_ctx_t&, const uint8_t*, uint8_t*);
template twcStatus_t checkSignature<4>(const sign2012_ctx_t&, const uint8_t*, const uint8_t*);
template twcStatus_t checkSignature<8>(const sign2012_ctx_t&, const uint8_t*, const uint8_t*);
template twcStatus_t agreeKey<4>(const sign2012_ctx_t&, uint8_t*, const uint8_t*);
template twcStatus_t agreeKey<8>(const sign2012_ctx_t&, uint8_t*, const uint8_t*);
template void reverseHalves<4>(uint8_t*);
template void reverseHalves<8>(uint8_t*);

}  // namespace twc::curve
