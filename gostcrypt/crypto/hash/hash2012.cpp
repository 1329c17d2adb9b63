/*
 * Computes the GOST R 34.11-2012 hash with digests of 256 or 512 bits. Init sets the starting `h`,
 * Update passes whole blocks through `feed` to `absorb`, and Finalize lets `finish` add the
 * padding and closing steps before copying the digest. Between calls the context holds the
 * chaining value `h`, the bit count `n`, the sum of blocks `sigma` and an incomplete block. A
 * `buffered` of -1 marks a finished context, which takes no more data and can't be saved.
 */
#include <cstddef>

#include "common/wipe.h"
#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/hash/blocks.h"
#include "gostcrypt/crypto/hash/second_block.h"
#include "gostcrypt/crypto/hash/streebog.h"
#include "gostcrypt/include/twcrypt/hash.h"
#include "gostcrypt/lib/wide.h"

using namespace twc;

namespace {

using Context = twcGostHash2012Ctx_t;

constexpr std::int64_t kBlock = sizeof Context::buffer;

// A saved state: version 1, the fields before `buffered` as they stand, `buffered`, 1 for 512 bits.
constexpr std::size_t kFields = offsetof(Context, buffered), kSaved = kFields + 3;
// One version byte, 256 bytes of fields and two closing bytes. The fields are copied raw, so a
// change in the context's layout would change the saved format, and this stops the build.
static_assert(kSaved == 259);

void absorb(Context& context, const std::uint8_t* data, std::uint64_t blocks) {
    // The count for the next block is written before this one is compressed: read right after
    // it was written, it would keep the next compression waiting.
    std::uint8_t n[2][kBlock];
    // Two slots take turns holding the count. With 3 blocks the counts go to n[1], n[0], n[1], and
    // the last is found at n[3 % 2]. With no blocks, n[0] goes back unchanged.
    std::memcpy(n[0], context.n, kBlock);
    for (std::uint64_t i = 0; i < blocks; ++i, data += kBlock) {
        wide.add512(n[(i + 1) % 2], n[i % 2], C512_512.data(), 0);
        wide.add512(context.sigma, context.sigma, data, 0);
        g_N(context.h, n[i % 2], data);
    }
    std::memcpy(context.n, n[blocks % 2], kBlock);
}

// Pads the tail with a byte 1 and zeros. `count` is at most 63 here, as full buffers are absorbed
// at once, so there is room for the 1. A message of whole blocks, or an empty one, gets a block of
// padding alone.
void finish(Context& context) {
    const auto count = context.buffered;
    std::fill(context.buffer + count, context.buffer + kBlock, 0);
    context.buffer[count] = 1;
    g_N(context.h, context.n, context.buffer);

    // The tail's length in bits, low byte first: 40 bytes give 64 and 1, which is 64 + 256 = 320.
    const std::uint8_t bits[kBlock] = {static_cast<std::uint8_t>(count << 3),
                                       static_cast<std::uint8_t>(count >> 5)};
    // Added only after the compression above, because `g_N` takes the count of bits before its
    // block.
    wide.add512(context.n, context.n, bits, 0);
    wide.add512(context.sigma, context.sigma, context.buffer, 0);
    g_N(context.h, C512_0.data(), context.n);
    g_N(context.h, C512_0.data(), context.sigma);
    context.buffered = -1;
}

}  // namespace

// Finishes a message of exactly two blocks without changing `first`, so one prepared context can
// serve many second blocks. `first` must have absorbed exactly one block: its `n` and `buffer` are
// not looked at, and the counts are constants. All 64 bytes of `h` are written.
void twc::digestSecondBlock(const Context& first, const std::uint8_t* block, std::uint8_t* digest) {
    static constexpr std::uint8_t bits[kBlock] = {0, 4};  // of two blocks
    struct Running {
        std::uint8_t h[kBlock], sigma[kBlock];
    };
    kvr::Wiped<Running> running;
    // The padding block is the number 1, so it adds itself to the sum as a carry.
    wide.add512(running.sigma, first.sigma, block, 1);
    std::memcpy(running.h, first.h, kBlock);
    g_N(running.h, C512_512.data(), block);
    g_N(running.h, bits, C512_1.data());
    g_N(running.h, C512_0.data(), bits);
    g_N(running.h, C512_0.data(), running.sigma);
    std::memcpy(digest, running.h, kBlock);
}

twcStatus_t twcGostHash2012Init(Context* context, uint32_t size) {
    // The size may be given as the library's constant or as the plain number of bits.
    if (size == TWC_HASH_2012_256) size = 256;
    if (size == TWC_HASH_2012_512) size = 512;
    if (!context || (size != 256 && size != 512)) return TWC_STATUS_BAD_ARGUMENT;
    *context = {};
    context->digest_size = size;
    // The shorter hash starts from bytes of 1, the longer one from the zeros just assigned.
    if (size == 256) std::fill_n(context->h, sizeof context->h, 1);
    return TWC_STATUS_OK;
}

twcStatus_t twcGostHash2012Update(Context* context, const void* data, uint64_t length) {
    return feed(*context, data, length, absorb);
}

twcStatus_t twcGostHash2012Finalize(Context* context, void* digest) {
    // A second call finds -1, skips the closing steps and copies the same digest again.
    if (context->buffered >= 0) finish(*context);
    const std::size_t size = context->digest_size / 8;
    // The 256-bit digest is the last 32 bytes of `h`, not the first.
    std::memcpy(digest, context->h + sizeof context->h - size, size);
    return TWC_STATUS_OK;
}

twcStatus_t twcGostHash2012SaveState(const Context* context, void* out, uint64_t* size) {
    // A null `out` only asks for the size. Otherwise `*size` must be exactly that number.
    if (!out) {
        *size = kSaved;
        return TWC_STATUS_OK;
    }
    if (*size != kSaved) return TWC_STATUS_BAD_ARGUMENT;
    if (context->buffered < 0) return TWC_STATUS_NOT_INITIALISED;
    auto* state = static_cast<std::uint8_t*>(out);
    state[0] = 1;
    std::memcpy(state + 1, context, kFields);
    state[kFields + 1] = static_cast<std::uint8_t>(context->buffered);
    state[kFields + 2] = context->digest_size == 512;
    return TWC_STATUS_OK;
}

twcStatus_t twcGostHash2012RestoreState(Context* context, const void* saved, uint64_t size) {
    const auto* state = static_cast<const std::uint8_t*>(saved);
    if (!state) return TWC_STATUS_BAD_ARGUMENT;
    if (size < kSaved) return TWC_STATUS_LENGTH_MISMATCH;
    if (state[0] != 1) return TWC_STATUS_BAD_FORMAT;
    // A full buffer of 64 bytes is accepted, although `feed` never leaves one.
    if (state[kFields + 1] > kBlock) return TWC_STATUS_BAD_ARGUMENT;
    std::memcpy(context, state + 1, kFields);
    context->buffered = state[kFields + 1];
    context->digest_size = state[kFields + 2] ? 512 : 256;
    // `feed` and `finish` count on a buffer that is not full, so a full one is absorbed now.
    if (context->buffered == kBlock) {
        absorb(*context, context->buffer, 1);
        context->buffered = 0;
    }
    return TWC_STATUS_OK;
}

twcStatus_t twc::hash2012_message(const void* data, std::uint64_t length, void* digest,
                                  std::uint64_t digest_length) {
    kvr::Wiped<Context> context;
    // `digest_length` is in bytes: 32 becomes 256 and 64 becomes 512.
    if (const auto status = twcGostHash2012Init(&context, 8 * digest_length)) return status;
    if (const auto status = twcGostHash2012Update(&context, data, length)) return status;
    return twcGostHash2012Finalize(&context, digest);
}
