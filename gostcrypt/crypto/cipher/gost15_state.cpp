// GOST R 34.13-2015 contexts: saved states, with which a message goes on in another context.
#include <algorithm>
#include <cstdlib>

#include "gostcrypt/crypto/cipher/acpkm.h"
#include "gostcrypt/crypto/cipher/gost15_context.h"
#include "gostcrypt/crypto/record.h"

using namespace twc;
using namespace twc::gost15;

// Writes what a message needs to go on, but not the key, which the caller passes again. With a
// null `out` it only reports the size; otherwise the given length must match exactly, and nothing
// is written if it does not.
twcStatus_t twcGost15SaveState(twcGost15Ctx_t* context, void* out, binstr_t* size) {
    constexpr std::uint64_t longestIv = 255;  // its length is saved in a byte
    if (!context || !size) return TWC_STATUS_BAD_ARGUMENT;
    const modes::Register iv = ownIv(*context);
    if (iv.size() > longestIv) return TWC_STATUS_OVERFLOW;
    // 42 is 8 for the total, 4 each for mode and flags, 1 each for the two lengths, and 24 for the
    // three section numbers. Blocks of 16 with an IV of 32 bytes make 90. A new field has to
    // change this sum and the reader as well.
    const std::uint64_t total = context->block_length + iv.size() + 42;
    if (!out) {
        size->length = total;
        return TWC_STATUS_OK;
    }
    if (size->length != total) return TWC_STATUS_BAD_ARGUMENT;
    RecordWriter record(out);
    record.number(total);
    record.number(context->mode);
    record.number(context->flags);
    record.number(static_cast<std::uint8_t>(context->tail_length));
    record.bytes(context->tail, context->block_length);
    record.number(static_cast<std::uint8_t>(iv.size()));
    record.number(context->section_size);
    record.number(context->sections_done);
    record.number(context->section_left);
    record.bytes(iv.data(), iv.size());
    return TWC_STATUS_OK;
}

// The block length is taken from the context, not from the record, so the context must have been
// set up for the same cipher. Fields are read in the order SaveState writes them, into a separate
// object.
twcStatus_t twcGost15RestoreState(twcGost15Ctx_t* context, const void* state, uint64_t size) {
    if (!context || !state || !isBlockLength(context->block_length)) return TWC_STATUS_BAD_ARGUMENT;
    const uint32_t n = context->block_length;
    RecordReader record(state, size);
    if (record.number<std::uint64_t>() != size) return TWC_STATUS_LENGTH_MISMATCH;
    twcGost15Ctx_t restored{};
    restored.block_length = n;
    restored.mode = record.number<std::uint32_t>();
    restored.flags = record.number<std::uint32_t>();
    restored.tail_length = record.number<std::uint8_t>();
    record.bytes(restored.tail, n);
    restored.iv_length = record.number<std::uint8_t>();
    restored.section_size = record.number<std::uint64_t>();
    restored.sections_done = record.number<std::uint64_t>();
    restored.section_left = record.number<std::uint64_t>();
    // Holds the largest length a byte can give, so `iv_length` needs no check before the copy.
    std::array<std::uint8_t, 255> iv;
    record.bytes(iv.data(), restored.iv_length);
    if (!record.wasExact()) return TWC_STATUS_LENGTH_MISMATCH;

    // A full tail is refused, unlike in a MAC state. A section size of 0 passes, and then
    // `section_left` has to be 0 too. Up to this check a failure leaves the caller's context
    // untouched.
    if (!isMode(restored.mode) || restored.tail_length >= n || restored.section_size % n ||
        restored.section_left % n || restored.section_left > restored.section_size)
        return TWC_STATUS_BAD_ARGUMENT;
    if (const auto status = twcGost15CtxInit(context, TWC_GOST15)) return status;
    // The IV goes through setIv, so a length that it refuses ends in a status and `restored` is
    // not copied.
    if (const auto status = setIv(restored, {iv.data(), restored.iv_length})) return status;
    *context = restored;
    return TWC_STATUS_OK;
}

namespace {

std::uint64_t macStateSize(const twcGost15Ctx_t& context) {
    // 53 is 4 for the mode, 1 for the tail's length and 48 for six numbers of 8 bytes, two of
    // which are the master position. The tail and the MAC so far take a block each.
    return 2 * context.block_length + 53;
}

/// Where the master key stream stands after the keys taken so far: sections done, bytes left in the
/// last.
std::array<std::uint64_t, 2> masterPosition(const twcGost15Ctx_t& context) {
    // Nothing taken, or no master sections, gives two zeros. This also keeps `taken - 1` from
    // wrapping and the division from having a zero divisor.
    if (context.portions_used == 0 || context.master_section_size == 0) return {};
    const std::uint64_t taken =
        context.portions_used * SectionKeys::portionLength(context.block_length);
    // The 1 makes a section that is just used up count as the current one with nothing left. If
    // portions had 48 bytes and master sections 96, two portions would give 0 done and 0 left,
    // three would give 1 and 48.
    const std::uint64_t done = (taken - 1) / context.master_section_size;
    return {done, (done + 1) * context.master_section_size - taken};
}

}  // namespace

twcStatus_t twcGost15MACSaveState(twcGost15Ctx_t* context, void* out, uint64_t* size) {
    if (!context || !size) return TWC_STATUS_BAD_ARGUMENT;
    if (!out) {
        *size = macStateSize(*context);
        return TWC_STATUS_OK;
    }
    if (*size != macStateSize(*context)) return TWC_STATUS_BAD_ARGUMENT;
    RecordWriter record(out);
    record.number(context->mode);
    record.number(static_cast<std::uint8_t>(context->tail_length));
    record.bytes(context->tail, context->block_length);
    record.bytes(context->mac, context->block_length);
    record.number(context->section_size);
    record.number(context->master_section_size);
    record.number(masterPosition(*context));
    record.number(context->portions_used);
    record.number(context->portion_blocks_left);
    return TWC_STATUS_OK;
}

twcStatus_t twcGost15MACRestoreState(twcGost15Ctx_t* context, const void* state, uint64_t size) {
    if (!context || !state || !isBlockLength(context->block_length)) return TWC_STATUS_BAD_ARGUMENT;
    // Unlike the cipher's record this one does not begin with its size. The comparison also turns
    // away a state of the other block length, 85 bytes against 69.
    if (size != macStateSize(*context)) return TWC_STATUS_LENGTH_MISMATCH;
    const uint32_t n = context->block_length;
    // Starts from zeros, so members that the record does not carry are zero after a restore.
    twcGost15Ctx_t restored{};
    restored.block_length = n;
    RecordReader record(state, size);
    restored.mode = record.number<std::uint32_t>();
    restored.tail_length = record.number<std::uint8_t>();
    record.bytes(restored.tail, n);
    record.bytes(restored.mac, n);
    restored.section_size = record.number<std::uint64_t>();
    restored.master_section_size = record.number<std::uint64_t>();
    record.number<std::array<std::uint64_t, 2>>();  // follows from the next number
    restored.portions_used = record.number<std::uint64_t>();
    restored.portion_blocks_left = record.number<std::uint64_t>();

    // A full tail is allowed: the last block of a MAC is treated differently, so a complete one
    // has to wait until more data follows.
    if (!isMode(restored.mode) || restored.tail_length > n) return TWC_STATUS_BAD_ARGUMENT;
    if (restored.mode == TWC_MODE_OMAC_ACPKM &&
        (restored.section_size % n || restored.master_section_size % SectionKeys::portionLength(n)))
        return TWC_STATUS_SHORT_INPUT;
    // Blocks can be left only in a section whose keys were taken. With sections of 32 bytes and
    // blocks of 16 at most 2 are; before the first portion, none.
    const std::uint64_t most_left = restored.portions_used ? restored.section_size / n : 0;
    if (restored.portion_blocks_left > most_left) return TWC_STATUS_BAD_ARGUMENT;
    if (const auto status = twcGost15CtxInit(context, TWC_GOST15)) return status;
    *context = restored;
    return TWC_STATUS_OK;
}
