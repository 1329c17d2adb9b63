/*
 * Computes HMAC over the 94 hash and both sizes of the 2012 hash. A table of operations hides
 * which hash is in use, so the rest of the code is written once. `setKey` runs the key block
 * through the hash for the inner and the outer pass and stores both states. Each message then
 * starts from a copy of the inner state, and `finish` closes it with a copy of the outer one, so
 * the key is processed once however many messages follow.
 */
#include "gostcrypt/crypto/hash/hmac.h"

#include <cstring>

using namespace twc;

namespace {

// The block is 64 bytes for both digest sizes, as they differ only in the start value and the part
// of `h` given out.
template <std::uint32_t Bits>
constexpr twcHMACOps_t hash2012{
    .digest_length = Bits / 8,
    .block_length = 64,
    .init = [](auto& state) { twcGostHash2012Init(&state.hash2012, Bits); },
    .update = [](auto& state, auto data,
                 auto length) { twcGostHash2012Update(&state.hash2012, data, length); },
    .finalize = [](auto& state, auto digest) { twcGostHash2012Finalize(&state.hash2012, digest); },
};

// Keys longer than a block are replaced by their digest, while one of exactly a block is used as
// it is. Nothing is written behind a short key, so `padded` has to begin as zeros.
void setKey(twcHMACCtx_t& context, const twcHMACOps_t& ops, const binstr_t& key) {
    kvr::Wiped<Hmac::Value> padded;
    if (key.length > ops.block_length) {
        ops.init(context.running);
        ops.update(context.running, key.data, key.length);
        ops.finalize(context.running, padded.data());
    } else if (key.length) {
        std::memcpy(padded.data(), key.data, key.length);
    }
    const auto start = [&](twcHMACState_t& state, std::uint8_t change) {
        for (auto& byte : padded) byte ^= change;
        ops.init(state);
        ops.update(state, padded.data(), ops.block_length);
    };
    start(context.inner, 0x36);
    // `padded` already carries the 0x36, so this change removes it and applies 0x5C in one pass. A
    // key byte 0x01 is 0x37 for the inner state, then 0x37 ^ 0x6A = 0x5D, which is 0x01 ^ 0x5C.
    // The inner state must therefore come first.
    start(context.outer, 0x36 ^ 0x5C);
    context.running = context.inner;
    context.ops = &ops;
}

/// `out` gets the MAC, and the context is ready for the next message.
void finish(twcHMACCtx_t& context, void* out) {
    kvr::Wiped<Hmac::Value> digest;
    const twcHMACOps_t& ops = *context.ops;
    ops.finalize(context.running, digest.data());
    // The inner digest is already out, so `running` can be reused for the outer pass.
    context.running = context.outer;
    ops.update(context.running, digest.data(), ops.digest_length);
    ops.finalize(context.running, out);
    context.running = context.inner;
}

// Null data is accepted only with length 0, so empty keys and messages are allowed.
bool readable(const binstr_t* string) {
    return string && (string->data || !string->length);
}

twcStatus_t hmac(void* out, const binstr_t* key, const binstr_t* message, std::uint32_t hmac) {
    kvr::Wiped<twcHMACCtx_t> context;
    if (const auto status = twcHMACInit(&context, key, hmac)) return status;
    if (const auto status = twcHMACUpdate(&context, message)) return status;
    return twcHMACFinalize(&context, out);
}

}  // namespace

// With constant initialisation the tables are ready before any constructor of a static object
// runs.
constinit const twcHMACOps_t twc::twcpHmacOpsGost2012_256 = hash2012<256>;
constinit const twcHMACOps_t twc::twcpHmacOpsGost2012_512 = hash2012<512>;
// Blocks are 32 bytes here, so a key of 33 bytes is already hashed. The S-box 0 leaves the choice
// to twcGostHash94Init.
constinit const twcHMACOps_t twc::twcpHmacOpsGost94{
    .digest_length = 32,
    .block_length = 32,
    .init = [](auto& state) { twcGostHash94Init(&state.hash94, 0, nullptr); },
    .update = [](auto& state, auto data,
                 auto length) { twcGostHash94Update(&state.hash94, data, length); },
    .finalize = [](auto& state, auto digest) { twcGostHash94Finalize(&state.hash94, digest); },
};

const twcHMACOps_t* twc::hmacOps(std::uint32_t hmac) {
    switch (hmac) {
        case TWC_HMAC_94:
            return &twcpHmacOpsGost94;
        case TWC_HMAC_2012_256:
            return &twcpHmacOpsGost2012_256;
        case TWC_HMAC_2012_512:
            return &twcpHmacOpsGost2012_512;
        default:
            return nullptr;
    }
}

Hmac::Hmac(const twcHMACOps_t& ops, const binstr_t& key) {
    setKey(context_, ops, key);
}

// The parts count as one joined message. The returned bytes are a view into `out` and live as long
// as it does. `out` is written last, and the object can then take another message under the same
// key.
Hmac::Bytes Hmac::operator()(Value& out, std::initializer_list<Bytes> parts) {
    for (const auto part : parts) context_.ops->update(context_.running, part.data(), part.size());
    finish(context_, out.data());
    return Bytes(out).first(context_.ops->digest_length);
}

twcStatus_t twcHMACInit(twcHMACCtx_t* context, const binstr_t* key, uint32_t hmac) {
    if (!context || !readable(key)) return TWC_STATUS_BAD_ARGUMENT;
    *context = {};
    const auto* ops = hmacOps(hmac);
    // The context is already cleared, so after this failure its `ops` is null and Update and
    // Finalize refuse it.
    if (!ops) return TWC_STATUS_BAD_FORMAT;
    setKey(*context, *ops, *key);
    return TWC_STATUS_OK;
}

twcStatus_t twcHMACUpdate(twcHMACCtx_t* context, const binstr_t* data) {
    if (!context || !context->ops || !readable(data)) return TWC_STATUS_BAD_ARGUMENT;
    context->ops->update(context->running, data->data, data->length);
    return TWC_STATUS_OK;
}

twcStatus_t twcHMACFinalize(twcHMACCtx_t* context, void* out) {
    if (!context || !context->ops || !out) return TWC_STATUS_BAD_ARGUMENT;
    finish(*context, out);
    // The stored inner and outer states depend on the key and go with the wipe. The context needs
    // twcHMACInit before another message, while an `Hmac` object keeps its key.
    kvr::wipe(context, sizeof *context);
    return TWC_STATUS_OK;
}

twcStatus_t twcGostHmac94(void* out, const binstr_t* key, const binstr_t* message) {
    return hmac(out, key, message, TWC_HMAC_94);
}

twcStatus_t twcGostHmac2012_256(void* out, const binstr_t* key, const binstr_t* message) {
    return hmac(out, key, message, TWC_HMAC_2012_256);
}

twcStatus_t twcGostHmac2012_512(void* out, const binstr_t* key, const binstr_t* message) {
    return hmac(out, key, message, TWC_HMAC_2012_512);
}
