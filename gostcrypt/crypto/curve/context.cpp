// The public functions: contexts, and the choice between the two sizes of curve.
#include <array>
#include <new>

#include "common/wipe.h"
#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/curve/signature.h"
#include "gostcrypt/include/twcrypt/hash.h"

namespace {

/// Overwrites what the last calls left on the stack: private keys, k, and all that is computed from
/// them. They use up to 8 KB of it.
[[gnu::noinline]] void wipeStack() {
    // Not being inlined, the function gets its frame about where the calls before it had theirs,
    // so the array lies over their remains. It must stay larger than the deepest of them.
    uint8_t left_over[12 * 1024];
    kvr::wipe(left_over, sizeof left_over);
}

// The types come from the two functions alone, which must agree; the values then convert to them,
// as uint8_t* does to const uint8_t*. An unknown size is refused before either function runs.
template <typename... Arguments>
twcStatus_t choose(const sign2012_ctx_t* context,
                   twcStatus_t (&with_256)(const sign2012_ctx_t&, Arguments...),
                   twcStatus_t (&with_512)(const sign2012_ctx_t&, Arguments...),
                   std::type_identity_t<Arguments>... arguments) {
    if (!context || !context->params) return TWC_STATUS_BAD_ARGUMENT;
    const auto bits = context->params->bits;
    if (bits != 256 && bits != 512) return TWC_STATUS_BAD_ARGUMENT;
    const auto status = (bits == 256 ? with_256 : with_512)(*context, arguments...);
    // This comes before the status is looked at, so failed calls are wiped up after as well.
    wipeStack();
    return status;
}

}  // namespace

twcStatus_t sign2012_ctx_alloc(sign2012_ctx_t** out, uint64_t secret_length, uint32_t mask_mode,
                               uint64_t public_length, uint64_t k_length) {
    if (!out) return TWC_STATUS_BAD_ARGUMENT;
    auto* context = new (std::nothrow) sign2012_ctx_t{};
    if (!context) return TWC_STATUS_NO_MEMORY;
    context->keys = new (std::nothrow) genkey_pair_t{};
    // This stays if the keys can't be allocated. Each failure from here on ends in
    // sign2012_ctx_free, which copes with a half-made context because its fields were
    // value-initialized, and `out` stays untouched.
    twcStatus_t status = TWC_STATUS_NO_MEMORY;
    if (context->keys)
        status = genkey_pair_alloc(context->keys, secret_length, mask_mode, public_length);
    if (!status) status = binstr_alloc(&context->k, k_length);
    if (status)
        sign2012_ctx_free(context);
    else
        *out = context;
    return status;
}

void sign2012_ctx_free(sign2012_ctx_t* context) {
    if (!context) return;
    if (context->keys) genkey_pair_free(context->keys);
    delete context->keys;
    // With k, the signature gives the private key away.
    if (context->k.data) kvr::wipe(context->k.data, context->k.length);
    binstr_free(&context->k);
    delete context;
}

twcStatus_t __sign2012_ctx_init(sign2012_ctx_t* context, const gost3410_param_t* params) {
    if (!context) return TWC_STATUS_BAD_ARGUMENT;
    // Only the pointer is kept, so the set must outlive the context. A null set is stored too, and
    // choose then refuses the context.
    context->params = params;
    context->flags = TWC_SIGN_BIG_ENDIAN;
    return params ? TWC_STATUS_OK : TWC_STATUS_BAD_ARGUMENT;
}

// Loads whichever parts are given, in the order secret, public key, k, and stops at the first
// failure; what was loaded before stays. A mask alone counts as nothing, and k can go into a
// context without keys.
twcStatus_t sign2012_info_load(sign2012_ctx_t* context, const binstr_t* secret,
                               const binstr_t* mask, const binstr_t* public_key,
                               const binstr_t* k) {
    if (!context) return TWC_STATUS_BAD_ARGUMENT;
    if (!secret && !public_key && !k) return TWC_STATUS_FAILED;
    if ((secret || public_key) && !context->keys) return TWC_STATUS_BAD_ARGUMENT;
    twcStatus_t status = TWC_STATUS_OK;
    if (secret) status = genkey_pair_sec_load(context->keys, secret, mask);
    if (!status && public_key)
        status = binstr_copy(&context->keys->public_key, public_key->data, public_key->length);
    if (!status && k) status = binstr_copy(&context->k, k->data, k->length);
    return status;
}

twcStatus_t sign2012_generate_pair(sign2012_ctx_t* context, const uint8_t* random) {
    return choose(context, twc::sign2001_gen_key_pair, twc::sign2012_gen_key_pair, random);
}

twcStatus_t sign2012_create_pub_key(sign2012_ctx_t* context) {
    return choose(context, twc::sign2001_gen_pub_key, twc::sign2012_gen_pub_key);
}

twcStatus_t sign2012_sign(sign2012_ctx_t* context, uint8_t* signature, const uint8_t* digest) {
    return choose(context, twc::sign2001_create_DS, twc::sign2012_create_DS, digest, signature);
}

twcStatus_t sign2012_verify(sign2012_ctx_t* context, const uint8_t* signature,
                            const uint8_t* digest) {
    // The inner functions take the digest first. Both pointers are to const bytes here, so the
    // compiler would not notice a swap.
    return choose(context, twc::sign2001_check_DS, twc::sign2012_check_DS_512_bit, digest,
                  signature);
}

twcStatus_t sign2012_generate_VKO(sign2012_ctx_t* context, uint8_t* point, const uint8_t* peer) {
    return choose(context, twc::sign2001_VKO_256, twc::sign2012_VKO_512, point, peer);
}

// The key is the hash of the point that sign2012_generate_VKO computes. For that a temporary
// context is put together, in which ukm takes the place of k.
twcStatus_t twc::sign2012_agree_key(const uint8_t* ukm, uint64_t ukm_length, const uint8_t* secret,
                                    const uint8_t* peer, uint64_t kek_length,
                                    const gost3410_param_t* params, uint8_t* kek) {
    if (!params || !kek || (!ukm && ukm_length) || (kek_length != 32 && kek_length != 64))
        return TWC_STATUS_BAD_ARGUMENT;
    if (!secret) return TWC_STATUS_FAILED;
    const uint64_t size = params->bits / 8;
    genkey_pair_t keys{};
    __binstr_init(&keys.secret.key, secret, size);
    sign2012_ctx_t context{.params = params, .keys = &keys, .k = {}, .flags = 0};
    __binstr_init(&context.k, ukm, ukm_length);

    kvr::Wiped<std::array<uint8_t, 128>> point;
    if (const auto status = sign2012_generate_VKO(&context, point.data(), peer)) return status;
    kvr::Wiped<twcGostHash2012Ctx_t> hash;
    // The hash takes its length in bits, and it doesn't depend on the size of the curve: with a
    // 512-bit curve and a kek_length of 32, the 128 bytes of the point become 32.
    if (const auto status = twcGostHash2012Init(&hash, static_cast<uint32_t>(8 * kek_length)))
        return status;
    if (const auto status = twcGostHash2012Update(&hash, point.data(), 2 * size)) return status;
    return twcGostHash2012Finalize(&hash, kek);
}
