// What the parts of the GOST R 34.13-2015 contexts know of each other.
#pragma once

#include "gostcrypt/crypto/cipher/modes.h"

namespace twc::gost15 {

enum class Direction { Encrypt, Decrypt };

/// The flag of a message in pieces, from its first Update to its Final.
constexpr std::uint32_t openFlag(Direction direction) {
    return direction == Direction::Encrypt ? 2 : 4;
}

inline bool isMode(std::uint32_t mode) {
    return mode >= TWC_MODE_MAC && mode <= TWC_MODE_OMAC_ACPKM;
}
inline bool isCounter(std::uint32_t mode) {
    return mode == TWC_MODE_CTR || mode == TWC_MODE_CTR_ACPKM;
}

inline modes::Register ownIv(twcGost15Ctx_t& context) {
    return {context.long_iv ? context.long_iv : context.short_iv, context.iv_length};
}

/// Keeps a copy.
twcStatus_t setIv(twcGost15Ctx_t& context, std::span<const std::uint8_t> iv);

/// Forgets what is left of the message before, but not the IV.
void startMessage(twcGost15Ctx_t& context);

/// A context that lives as long as a call.
class ScopedContext {
public:
    explicit ScopedContext(std::uint32_t block_length) { context.block_length = block_length; }
    ScopedContext(const ScopedContext&) = delete;
    ScopedContext& operator=(const ScopedContext&) = delete;
    ~ScopedContext() { twcpGost15FreeIVStorage(&context); }

    /// The section sizes matter to the modes with key meshing.
    twcStatus_t start(std::uint32_t mode, std::uint64_t section_size,
                      std::uint64_t master_section_size);
    operator twcGost15Ctx_t*() { return &context; }

private:
    twcGost15Ctx_t context{};
};

}  // namespace twc::gost15
