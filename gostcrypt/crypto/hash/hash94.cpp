/*
 * Computes the GOST R 34.11-94 hash, whose digest is 32 bytes. Init chooses the S-box, Update
 * passes blocks of 32 bytes through `feed` to `absorb`, and `finish` mixes in the tail, the length
 * and the sum. The context carries the chaining value `h`, the length in bits `l`, the sum of
 * blocks `sigma` and a pointer to the prepared S-box. As a pointer means nothing outside the
 * process, a saved state names the S-box by its place in a list.
 */
#include <cstddef>

#include "common/wipe.h"
#include "gostcrypt/crypto/cipher/gost89_rounds.h"
#include "gostcrypt/crypto/hash/blocks.h"
#include "gostcrypt/crypto/hash/hash94_step.h"
#include "gostcrypt/crypto/hash/second_block.h"
#include "gostcrypt/include/twcrypt/hash.h"
#include "gostcrypt/lib/wide.h"

using namespace twc;

namespace {

using Context = twcGostHash94Ctx_t;

constexpr std::int64_t kBlock = sizeof Context::buffer;

// A saved state: version 1, the place of its S-box in this list, the context's fields before
// `buffered` as they stand, `buffered`.
constexpr twcSbox_t kSavedSboxes[] = {TWC_SBOX_GOSTR3411_94_TEST, TWC_SBOX_GOSTR3411_94_CRYPTOPRO};
constexpr std::size_t kFields = offsetof(Context, buffered), kSaved = kFields + 3;
// Two leading bytes, 128 bytes of raw fields and one for `buffered`. A changed context layout
// stops the build here.
static_assert(kSaved == 131);

// The length and the sum are both kept modulo 2^256, as the carry out of the additions is dropped.
void absorb(Context& context, const std::uint8_t* data, std::uint64_t blocks) {
    for (; blocks; --blocks, data += kBlock) {
        hash94Step(context.h, data, *context.sbox);
        wide.add256(context.l, context.l, C256_256.data(), 0);
        wide.add256(context.sigma, context.sigma, data, 0);
    }
}

void finish(Context& context) {
    // Only an incomplete block is filled up with zeros. A message of whole blocks gets no extra
    // one, unlike in the 2012 hash.
    if (const auto count = context.buffered) {
        std::fill(context.buffer + count, context.buffer + kBlock, 0);
        // At most 31 bytes wait here, so the bit count is at most 248 and fits one byte.
        const std::uint8_t bits[kBlock] = {static_cast<std::uint8_t>(8 * count)};
        wide.add256(context.l, context.l, bits, 0);
        wide.add256(context.sigma, context.sigma, context.buffer, 0);
        hash94Step(context.h, context.buffer, *context.sbox);
    }
    // The length goes in before the sum, and swapping them would change the digest.
    hash94Step(context.h, context.l, *context.sbox);
    hash94Step(context.h, context.sigma, *context.sbox);
    context.buffered = -1;
}

}  // namespace

// Finishes a message of exactly two blocks from a context that has absorbed the first, leaving
// `first` as it was. The total of 512 bits is a constant and `first.l` is not read, so a context
// at any other position gives a wrong digest.
void twc::digestSecondBlock(const Context& first, const std::uint8_t* block, std::uint8_t* digest) {
    static constexpr std::uint8_t bits[kBlock] = {0, 2};  // of two blocks
    struct Running {
        std::uint8_t h[kBlock], sigma[kBlock];
    };
    kvr::Wiped<Running> running;
    wide.add256(running.sigma, first.sigma, block, 0);
    std::memcpy(running.h, first.h, kBlock);
    hash94Step(running.h, block, *first.sbox);
    hash94Step(running.h, bits, *first.sbox);
    hash94Step(running.h, running.sigma, *first.sbox);
    std::memcpy(digest, running.h, kBlock);
}

twcStatus_t twcGostHash94Init(Context* context, twcSbox_t sbox, const uint8_t* start) {
    if (!context) return TWC_STATUS_BAD_ARGUMENT;
    // A zero `sbox` chooses the CryptoPro set, which the HMAC table relies on.
    if (!sbox) sbox = TWC_SBOX_GOSTR3411_94_CRYPTOPRO;
    *context = {};
    context->sbox = gost89::preparedSbox(sbox);
    if (!context->sbox) return TWC_STATUS_BAD_ARGUMENT;
    // The optional 32 bytes begin the sum of blocks, while `h` still starts at zero.
    if (start) std::memcpy(context->sigma, start, sizeof context->sigma);
    return TWC_STATUS_OK;
}

twcStatus_t twcGostHash94Update(Context* context, const void* data, uint64_t length) {
    return feed(*context, data, length, absorb);
}

twcStatus_t twcGostHash94Finalize(Context* context, void* digest) {
    // A finished context skips this, so a repeated call gives the same digest.
    if (context->buffered >= 0) finish(*context);
    std::memcpy(digest, context->h, sizeof context->h);
    return TWC_STATUS_OK;
}

twcStatus_t twcGostHash94SaveState(const Context* context, void* out, uint64_t* size) {
    if (!out) {
        *size = kSaved;
        return TWC_STATUS_OK;
    }
    if (*size != kSaved) return TWC_STATUS_BAD_ARGUMENT;
    if (context->buffered < 0) return TWC_STATUS_NOT_INITIALISED;
    auto* state = static_cast<std::uint8_t*>(out);
    for (std::uint8_t i = 0; i < std::size(kSavedSboxes); ++i) {
        // S-boxes are compared by address, which needs `preparedSbox` to return the same pointer
        // for the same name each time. A context with an S-box outside the list ends in
        // TWC_STATUS_BAD_FORMAT.
        if (context->sbox != gost89::preparedSbox(kSavedSboxes[i])) continue;
        state[0] = 1;
        state[1] = i;
        std::memcpy(state + 2, context, kFields);
        state[kFields + 2] = static_cast<std::uint8_t>(context->buffered);
        return TWC_STATUS_OK;
    }
    return TWC_STATUS_BAD_FORMAT;
}

twcStatus_t twcGostHash94RestoreState(Context* context, const void* saved, uint64_t size) {
    const auto* state = static_cast<const std::uint8_t*>(saved);
    if (!state) return TWC_STATUS_BAD_ARGUMENT;
    if (size < kSaved) return TWC_STATUS_LENGTH_MISMATCH;
    // The index is checked before it is used to look up the list below.
    if (state[0] != 1 || state[1] >= std::size(kSavedSboxes)) return TWC_STATUS_BAD_FORMAT;
    if (state[kFields + 2] > kBlock) return TWC_STATUS_BAD_ARGUMENT;
    std::memcpy(context, state + 2, kFields);
    context->sbox = gost89::preparedSbox(kSavedSboxes[state[1]]);
    context->buffered = state[kFields + 2];
    // A full buffer counts as a block. This has to follow the lookup of the S-box, which `absorb`
    // uses.
    if (context->buffered == kBlock) {
        absorb(*context, context->buffer, 1);
        context->buffered = 0;
    }
    return TWC_STATUS_OK;
}
