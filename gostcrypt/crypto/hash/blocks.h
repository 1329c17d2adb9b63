// How both hashes take their message: whole blocks at once, the rest waits in the context.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "gostcrypt/include/twcrypt/base.h"

namespace twc {

/// Gives the message so far to `absorb`(context, data, blocks). The context's `buffered` is -1 once
/// finished.
template <typename Context>
twcStatus_t feed(Context& context, const void* data, std::uint64_t length,
                 void (*absorb)(Context&, const std::uint8_t*, std::uint64_t)) {
    constexpr std::uint64_t block = sizeof context.buffer;
    if (context.buffered < 0) return TWC_STATUS_NOT_INITIALISED;
    if (!length) return TWC_STATUS_OK;
    if (!data) return TWC_STATUS_BAD_ARGUMENT;
    auto* in = static_cast<const std::uint8_t*>(data);
    if (context.buffered) {
        const auto part = std::min(length, block - context.buffered);
        std::memcpy(context.buffer + context.buffered, in, part);
        in += part;
        length -= part;
        if (context.buffered + part < block) {
            context.buffered += part;
            return TWC_STATUS_OK;
        }
        absorb(context, context.buffer, 1);
    }
    const auto rest = length % block;
    absorb(context, in, length / block);
    std::memcpy(context.buffer, in + length - rest, rest);
    context.buffered = static_cast<std::int64_t>(rest);
    return TWC_STATUS_OK;
}

}  // namespace twc
