// GOST R 34.13-2015 contexts: start and settings.
#include "gostcrypt/crypto/cipher/gost15_context.h"

#include <algorithm>
#include <cstdlib>

#include "gostcrypt/crypto/cipher/acpkm.h"

using namespace twc;
using namespace twc::gost15;

void gost15::startMessage(twcGost15Ctx_t& context) {
    context.flags &= ~(openFlag(Direction::Encrypt) | openFlag(Direction::Decrypt));
    context.tail_length = 0;
    std::ranges::fill(context.tail, 0);
    std::ranges::fill(context.mac, 0);
    context.sections_done = 0;
    context.section_left = context.section_size;
    context.portions_used = 0;
    context.portion_blocks_left = 0;
}

twcStatus_t gost15::setIv(twcGost15Ctx_t& context, std::span<const std::uint8_t> iv) {
    std::uint8_t* copy = nullptr;
    if (iv.size() > sizeof context.short_iv) {
        copy = static_cast<std::uint8_t*>(std::malloc(iv.size()));
        if (!copy) return TWC_STATUS_NO_MEMORY;
    }
    std::ranges::copy(iv, copy ? copy : context.short_iv);
    std::free(context.long_iv);
    context.long_iv = copy;
    context.iv_length = iv.size();
    return TWC_STATUS_OK;
}

twcStatus_t gost15::ScopedContext::start(std::uint32_t mode, std::uint64_t section_size,
                                         std::uint64_t master_section_size) {
    if (const auto status = twcGost15CtxInit(&context, TWC_GOST15)) return status;
    if (const auto status = twcGost15SetMode(&context, mode, 0)) return status;
    if (mode != TWC_MODE_CTR_ACPKM && mode != TWC_MODE_OMAC_ACPKM) return TWC_STATUS_OK;
    return twcGost15SetParametersACPKM(&context, section_size, master_section_size);
}

twcStatus_t twcGost15CtxAlloc(twcGost15Ctx_t** out, uint32_t algorithm, uint32_t block_length) {
    if (!out || algorithm != TWC_GOST15 || !isBlockLength(block_length))
        return TWC_STATUS_BAD_ARGUMENT;
    *out = static_cast<twcGost15Ctx_t*>(std::calloc(1, sizeof(twcGost15Ctx_t)));
    if (!*out) return TWC_STATUS_NO_MEMORY;
    (*out)->block_length = block_length;
    return TWC_STATUS_OK;
}

twcStatus_t twcGost15CtxInit(twcGost15Ctx_t* context, uint32_t algorithm) {
    if (!context || algorithm != TWC_GOST15 || !isBlockLength(context->block_length))
        return TWC_STATUS_BAD_ARGUMENT;
    const uint32_t length = context->block_length;
    twcpGost15FreeIVStorage(context);
    *context = {};
    context->block_length = length;
    return TWC_STATUS_OK;
}

twcStatus_t twcGost15CtxAllocInitialized(twcGost15Ctx_t** out, uint32_t algorithm,
                                         uint32_t block_length) {
    if (const auto status = twcGost15CtxAlloc(out, algorithm, block_length)) return status;
    return twcGost15CtxInit(*out, algorithm);
}

void twcGost15CtxFree(twcGost15Ctx_t* context) {
    if (!context) return;
    twcpGost15FreeIVStorage(context);
    kvr::wipe(context, sizeof *context);
    std::free(context);
}

void twcpGost15FreeIVStorage(twcGost15Ctx_t* context) {
    std::free(context->long_iv);
    context->long_iv = nullptr;
    context->iv_length = 0;
}

twcStatus_t twcGost15ForGenerator(twcGost15Ctx_t* context) {
    return context ? TWC_STATUS_OK : TWC_STATUS_BAD_ARGUMENT;
}

twcStatus_t twcGost15SetMode(twcGost15Ctx_t* context, uint32_t mode, uint32_t flags) {
    if (!context || !isMode(mode) || !isBlockLength(context->block_length))
        return TWC_STATUS_BAD_ARGUMENT;
    context->mode = mode;
    context->flags = flags;
    startMessage(*context);
    return TWC_STATUS_OK;
}

twcStatus_t twcGost15SetParametersACPKM(twcGost15Ctx_t* context, uint64_t section_size,
                                        uint64_t master_section_size) {
    if (!context || !context->block_length) return TWC_STATUS_BAD_ARGUMENT;
    if (section_size == 0 || section_size % context->block_length ||
        master_section_size % SectionKeys::portionLength(context->block_length))
        return TWC_STATUS_SHORT_INPUT;
    if (context->mode != TWC_MODE_CTR_ACPKM && context->mode != TWC_MODE_OMAC_ACPKM)
        return TWC_STATUS_FAILED;
    context->section_size = section_size;
    context->master_section_size = master_section_size;
    context->section_left = section_size;
    context->portion_blocks_left = 0;
    return TWC_STATUS_OK;
}

twcStatus_t twcGost15SetState(twcGost15Ctx_t* context, twcGost15Vio_t* stream, uint32_t count) {
    if (!context || !stream || count != 1 || (!stream->iv && stream->iv_length))
        return TWC_STATUS_BAD_ARGUMENT;
    const bool counts = isCounter(context->mode);
    const std::size_t half = context->block_length / 2;
    if (counts && stream->iv_length < half) return TWC_STATUS_LENGTH_MISMATCH;
    if (const auto status = setIv(*context, {stream->iv, counts ? half : stream->iv_length}))
        return status;
    if (counts) {
        std::fill_n(context->short_iv + half, half, 0);
        context->iv_length = context->block_length;
    }
    startMessage(*context);
    return TWC_STATUS_OK;
}

twcStatus_t twcGost15SetStateSimple(twcGost15Ctx_t* context, const void* iv, uint64_t iv_length) {
    twcGost15Vio_t stream{};
    stream.iv = static_cast<uint8_t*>(const_cast<void*>(iv));
    stream.iv_length = iv_length;
    return twcGost15SetState(context, &stream, 1);
}
