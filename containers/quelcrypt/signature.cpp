/*
 * Signs, checks signatures, makes keys and agrees on secrets by handing raw bytes to the
 * sign2012_* functions. The exported functions look a curve up by number and pass their fixed-size
 * arguments on as views; a helper then builds a temporary Context and makes the call. The 2001
 * lookup goes with 32-byte private keys and the 2012 lookup with 64-byte ones, and the size of the
 * views decides how much randomness is drawn and how much of an agreed point is hashed. A status
 * of zero means success, but the two checks turn that round and answer 1 for a signature that
 * holds.
 */
#include "quelcrypt/signature.h"

#include "gostcontexts/calls.h"
#include "quelcrypt/library.h"

using kvr::gost::View;

namespace {

/// What one call needs. Keys that are made or computed go to the memory that they are given.
class Context {
public:
    // `k` carries the random number of a signature or the ukm of a key agreement; the other calls
    // leave it empty.
    Context(const gost3410_param_t* curve, View private_key, View public_key, View k = {})
        : keys_{kvr::gost::asKey(private_key), kvr::gost::asString(public_key)},
          context_{nullptr, &keys_, kvr::gost::asString(k), 0} {
        __sign2012_ctx_init(&context_, curve);
    }
    // context_ points to the keys_ of its own object, so a copy would still refer to the keys of
    // the first one.
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;
    // The helpers pass a temporary, which lives until the whole call expression ends. The pointer
    // must not be kept for longer.
    operator sign2012_ctx_t*() { return &context_; }

private:
    genkey_pair_t keys_;
    sign2012_ctx_t context_;
};

/// Random bytes, as many as a private key has.
class Random {
public:
    // Draws whole blocks of 32 bytes: one for a length of 32, two for 64, which is as much as
    // values_ can hold. A block that fails sets length_ to 0, and failed() reads that as the sign
    // of failure.
    explicit Random(std::size_t length) : length_(length) {
        for (std::size_t i = 0; i < length / sizeof(type_u256); ++i)
            if (PRNG_get(&values_[i])) length_ = 0;
    }
    bool failed() const { return length_ == 0; }
    // The view points into this object, so the object has to outlive the call that reads it.
    operator View() const { return kvr::gost::view(&values_, length_); }

private:
    std::size_t length_;
    kvr::Wiped<std::array<type_u256, 2>> values_;
};

// Every signature draws a new k, since two signatures that share one would give the private key
// away.
uint8_t sign(const gost3410_param_t* curve, View digest, View private_key, uint8_t* signature) {
    const Random k(private_key.size());
    if (k.failed()) return TWC_STATUS_FAILED;
    return static_cast<uint8_t>(
        sign2012_sign(Context(curve, private_key, {}, k), signature, digest.data()));
}

// The sizes of the digest and the signature are not passed on; both have to fit the curve.
uint8_t check(const gost3410_param_t* curve, View digest, View public_key, View signature) {
    return sign2012_verify(Context(curve, {}, public_key), signature.data(), digest.data()) == 0;
}

uint8_t makeKeys(const gost3410_param_t* curve, View private_key, View public_key) {
    const Random random(private_key.size());
    if (random.failed()) return TWC_STATUS_FAILED;
    return static_cast<uint8_t>(
        sign2012_generate_pair(Context(curve, private_key, public_key), View(random).data()));
}

// Unlike makeKeys, this reads the private key and needs no random bytes.
uint8_t makePublicKey(const gost3410_param_t* curve, View private_key, View public_key) {
    return static_cast<uint8_t>(sign2012_create_pub_key(Context(curve, private_key, public_key)));
}

/// Hands the agreed point to `hash`.
uint8_t agree(const gost3410_param_t* curve, View ukm, View private_key, View peer, auto&& hash) {
    // Has room for the larger point, 128 bytes, and is wiped because the shared secret is derived
    // from it.
    kvr::Wiped<type_u1024> point;
    const twcStatus_t status =
        sign2012_generate_VKO(Context(curve, private_key, {}, ukm), point.bytes, peer.data());
    // A point is as long as the peer's public key, so 64 of the 128 bytes are hashed for a 32-byte
    // private key. After a failure nothing is hashed and `out` is not written.
    return static_cast<uint8_t>(status ? status : hash(View(point.bytes).first(peer.size())));
}

}  // namespace

uint8_t GOST_34_10_2001_create_DS(const type_u256* digest, const type_u256* private_key,
                                  type_u512* signature, uint8_t curve) {
    return sign(TWCrypt_par_2001(curve), digest->bytes, private_key->bytes, signature->bytes);
}

uint8_t GOST_34_10_2012_create_DS_512_bit(const type_u512* digest, const type_u512* private_key,
                                          type_u1024* signature, uint8_t curve) {
    return sign(TWCrypt_par_2012(curve), digest->bytes, private_key->bytes, signature->bytes);
}

uint8_t GOST_34_10_2001_check_DS(const type_u256* digest, const type_u512* public_key,
                                 const type_u512* signature, uint8_t curve) {
    return check(TWCrypt_par_2001(curve), digest->bytes, public_key->bytes, signature->bytes);
}

uint8_t GOST_34_10_2012_check_DS_512_bit(const type_u512* digest, const type_u1024* public_key,
                                         const type_u1024* signature, uint8_t curve) {
    return check(TWCrypt_par_2012(curve), digest->bytes, public_key->bytes, signature->bytes);
}

uint8_t GOST_34_10_2001_gen_key_pair(type_u256* private_key, type_u512* public_key, uint8_t curve) {
    return makeKeys(TWCrypt_par_2001(curve), private_key->bytes, public_key->bytes);
}

uint8_t GOST_34_10_2012_512_gen_key_pair(type_u512* private_key, type_u1024* public_key,
                                         uint8_t curve) {
    return makeKeys(TWCrypt_par_2012(curve), private_key->bytes, public_key->bytes);
}

uint8_t GOST_34_10_2001_gen_open_key(const type_u256* private_key, type_u512* public_key,
                                     uint8_t curve) {
    return makePublicKey(TWCrypt_par_2001(curve), private_key->bytes, public_key->bytes);
}

uint8_t GOST_34_10_2012_512_gen_open_key(const type_u512* private_key, type_u1024* public_key,
                                         uint8_t curve) {
    return makePublicKey(TWCrypt_par_2012(curve), private_key->bytes, public_key->bytes);
}

uint8_t GOST_34_10_2001_VKO(type_u256* out, const type_u64* ukm, const type_u256* private_key,
                            const type_u512* peer, uint8_t curve) {
    return agree(TWCrypt_par_2001(curve), ukm->bytes, private_key->bytes, peer->bytes,
                 [&](View point) { return kvr::gost::hash94(point, nullptr, out->bytes); });
}

// Differs from GOST_34_10_2001_VKO only in the hash of the point.
uint8_t GOST_34_10_2012_VKO_256(type_u256* out, const type_u64* ukm, const type_u256* private_key,
                                const type_u512* peer, uint8_t curve) {
    return agree(TWCrypt_par_2001(curve), ukm->bytes, private_key->bytes, peer->bytes,
                 [&](View point) { return kvr::gost::hash2012(point, 256, out->bytes); });
}

uint8_t GOST_34_10_2012_VKO_512(type_u512* out, const type_u512* ukm, const type_u512* private_key,
                                const type_u1024* peer, uint8_t curve) {
    return agree(TWCrypt_par_2012(curve), ukm->bytes, private_key->bytes, peer->bytes,
                 [&](View point) { return kvr::gost::hash2012(point, 512, out->bytes); });
}
