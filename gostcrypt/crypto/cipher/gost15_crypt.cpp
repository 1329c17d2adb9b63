// GOST R 34.13-2015 contexts: encryption and decryption.
#include <algorithm>
#include <optional>

#include "gostcrypt/crypto/cipher/acpkm.h"
#include "gostcrypt/crypto/cipher/gost15_context.h"

using namespace twc;
using namespace twc::gost15;

namespace {

bool encrypts(std::uint32_t mode) {
    return mode >= TWC_MODE_ECB && mode <= TWC_MODE_CTR_ACPKM;
}
bool takesWholeBlocks(std::uint32_t mode) {
    return mode == TWC_MODE_ECB || mode == TWC_MODE_CBC;
}

/// Whether the mode has the IV and the sections that it needs.
twcStatus_t checkSettings(const twcGost15Ctx_t& context, modes::Register iv) {
    if (context.mode == TWC_MODE_ECB) return TWC_STATUS_OK;
    if (!iv.data() || iv.empty()) return TWC_STATUS_BAD_ARGUMENT;
    const bool wholeBlocks = context.mode == TWC_MODE_OFB || context.mode == TWC_MODE_CBC;
    const bool fits =
        wholeBlocks ? iv.size() % context.block_length == 0 : iv.size() >= context.block_length;
    if (!fits) return TWC_STATUS_LENGTH_MISMATCH;
    const bool needsSections = context.mode == TWC_MODE_CTR_ACPKM;
    return needsSections && !context.section_size ? TWC_STATUS_SHORT_INPUT : TWC_STATUS_OK;
}

/// The mode under the key of one call.
class Crypt {
public:
    Crypt(twcGost15Ctx_t& context, const genkey_t& key, modes::Register iv, Direction direction)
        : context(context), iv(iv), encrypt(direction == Direction::Encrypt) {
        PlainKey256 plain;
        unmask(key, plain);
        if (context.mode == TWC_MODE_CTR_ACPKM)
            meshed.emplace(context.block_length, plain, context.section_size, context.sections_done,
                           context.section_left);
        else
            cipher.setKey(context.block_length, plain.data(),
                          !encrypt && takesWholeBlocks(context.mode));
    }
    ~Crypt() {
        if (!meshed) return;
        context.sections_done = meshed->done();
        context.section_left = meshed->left();
    }

    void blocks(const std::uint8_t* in, std::uint8_t* out, std::size_t count) {
        switch (context.mode) {
            case TWC_MODE_ECB:
                return encrypt ? cipher.encrypt(in, out, count) : cipher.decrypt(in, out, count);
            case TWC_MODE_CTR:
                return modes::ctr(cipher, iv, in, out, count);
            case TWC_MODE_OFB:
                return modes::ofb(cipher, iv, in, out, count);
            case TWC_MODE_CBC:
                return (encrypt ? modes::cbcEncrypt : modes::cbcDecrypt)(cipher, iv, in, out,
                                                                         count);
            case TWC_MODE_CFB:
                return (encrypt ? modes::cfbEncrypt : modes::cfbDecrypt)(cipher, iv, in, out,
                                                                         count);
            default:
                return meshed->crypt(iv, in, out, count);
        }
    }

    /// Takes what completes blocks and keeps the rest for later; answers how much it wrote.
    std::size_t update(const std::uint8_t* in, std::uint8_t* out, std::size_t length) {
        const std::size_t n = context.block_length;
        std::size_t written = 0;
        if (context.tail_length) {
            const std::size_t missing = std::min(n - context.tail_length, length);
            std::copy_n(in, missing, context.tail + context.tail_length);
            context.tail_length += missing;
            in += missing;
            length -= missing;
            if (context.tail_length < n) return 0;
            blocks(context.tail, out, 1);
            context.tail_length = 0;
            written = n;
        }
        const std::size_t rest = length % n;
        if (length >= n) blocks(in, out + written, length / n);
        if (rest) std::copy_n(in + length - rest, rest, context.tail);
        context.tail_length = rest;
        return written + length - rest;
    }

    /// The last, incomplete block, filled up with zeros.
    std::size_t finish(std::uint8_t* out) {
        const std::size_t length = context.tail_length;
        if (length) {
            kvr::Wiped<std::array<std::uint8_t, 16>> block;
            std::copy_n(context.tail, length, block.data());
            blocks(block.data(), block.data(), 1);
            std::copy_n(block.data(), finalLength(context), out);
        }
        const std::size_t written = length ? finalLength(context) : 0;
        meshed.reset();
        startMessage(context);
        return written;
    }

    static std::size_t finalLength(const twcGost15Ctx_t& context) {
        return takesWholeBlocks(context.mode) ? context.block_length : context.tail_length;
    }

private:
    twcGost15Ctx_t& context;
    const modes::Register iv;
    const bool encrypt;
    BlockCipher cipher;
    std::optional<MeshedCounter> meshed;
};

/// Data that the next Update of this direction puts before its own.
std::size_t waiting(const twcGost15Ctx_t& context, Direction direction) {
    return context.flags & openFlag(direction) ? context.tail_length : 0;
}

twcStatus_t check(const twcGost15Ctx_t& context, const twcGost15Vio_t& stream, Direction direction,
                  bool last) {
    if (!encrypts(context.mode)) return TWC_STATUS_BAD_FORMAT;
    if (stream.flags & static_cast<std::uint32_t>(TWC_VIO_SKIP)) return TWC_STATUS_END;
    if (stream.length == 0)
        return context.mode == TWC_MODE_ECB ? TWC_STATUS_END : TWC_STATUS_BAD_ARGUMENT;
    if (!isKey256(stream.key) || !stream.in || !stream.out) return TWC_STATUS_BAD_ARGUMENT;
    if (const auto status = checkSettings(context, {stream.iv, stream.iv_length})) return status;
    if (!last || direction == Direction::Encrypt || !takesWholeBlocks(context.mode))
        return TWC_STATUS_OK;
    const std::uint64_t total = waiting(context, direction) + stream.length;
    return total % context.block_length ? TWC_STATUS_LENGTH_MISMATCH : TWC_STATUS_OK;
}

/// One piece of a message; the `last` one leaves nothing behind.
twcStatus_t crypt(twcGost15Ctx_t& context, twcGost15Vio_t& stream, Direction direction, bool last) {
    stream.flags &= ~0xFFu;
    if (const auto status = check(context, stream, direction, last)) {
        if (status == TWC_STATUS_END) stream.flags |= TWC_VIO_FINISHED;
        return status;
    }
    if (!(context.flags & openFlag(direction))) startMessage(context);
    context.flags |= openFlag(direction);

    Crypt run(context, *stream.key, {stream.iv, stream.iv_length}, direction);
    stream.out += run.update(stream.in, stream.out, stream.length);
    stream.flags |= TWC_VIO_FED | TWC_VIO_FINISHED | (context.tail_length ? TWC_VIO_PARTIAL : 0);
    if (last) stream.out += run.finish(stream.out);
    stream.in += stream.length;
    stream.length = 0;
    return TWC_STATUS_OK;
}

/// The descriptor of a call that works with the context's own IV.
twcGost15Vio_t describe(twcGost15Ctx_t& context, const genkey_t* key, const void* in, void* out,
                        std::uint64_t length) {
    const modes::Register iv = ownIv(context);
    return {length,
            static_cast<const std::uint8_t*>(in),
            static_cast<std::uint8_t*>(out),
            key,
            iv.data(),
            iv.size(),
            0};
}

twcStatus_t whole(twcGost15Ctx_t* context, const genkey_t* key, const void* in, void* out,
                  std::uint64_t length, Direction direction) {
    if (!context || !isKey256(key) || !in || !out) return TWC_STATUS_BAD_ARGUMENT;
    twcGost15Vio_t stream = describe(*context, key, in, out, length);
    return crypt(*context, stream, direction, true);
}

twcStatus_t update(twcGost15Ctx_t* context, const genkey_t* key, const void* in,
                   std::uint64_t length, void* out, std::uint64_t* out_length,
                   Direction direction) {
    if (!context || !context->block_length || !out_length) return TWC_STATUS_BAD_ARGUMENT;
    const std::uint64_t total = waiting(*context, direction) + length;
    const std::uint64_t size = total - total % context->block_length;
    if (!out) {
        *out_length = size;
        return TWC_STATUS_OK;
    }
    if (*out_length < size) return TWC_STATUS_NO_MEMORY;
    twcGost15Vio_t stream = describe(*context, key, in, out, length);
    return crypt(*context, stream, direction, false);
}

twcStatus_t finish(twcGost15Ctx_t* context, const genkey_t* key, void* out,
                   std::uint64_t* out_length, Direction direction) {
    if (!context || !out_length) return TWC_STATUS_BAD_ARGUMENT;
    if (context->tail_length == 0) {
        *out_length = 0;
        if (out) startMessage(*context);
        return TWC_STATUS_OK;
    }
    if (!encrypts(context->mode)) return TWC_STATUS_BAD_FORMAT;
    if (direction == Direction::Decrypt && takesWholeBlocks(context->mode))
        return TWC_STATUS_LENGTH_MISMATCH;
    const std::size_t size = Crypt::finalLength(*context);
    if (!out) {
        *out_length = size;
        return TWC_STATUS_OK;
    }
    if (*out_length < size) return TWC_STATUS_NO_MEMORY;
    if (!isKey256(key)) return TWC_STATUS_BAD_ARGUMENT;
    if (!(context->flags & openFlag(direction))) return TWC_STATUS_FAILED;
    if (const auto status = checkSettings(*context, ownIv(*context))) return status;
    Crypt(*context, *key, ownIv(*context), direction).finish(static_cast<std::uint8_t*>(out));
    return TWC_STATUS_OK;
}

}  // namespace

twcStatus_t twcGost15Encrypt(twcGost15Ctx_t* context, twcGost15Vio_t* stream, uint32_t count) {
    if (!context || !stream || count != 1) return TWC_STATUS_BAD_ARGUMENT;
    return crypt(*context, *stream, Direction::Encrypt, true);
}

twcStatus_t twcGost15Decrypt(twcGost15Ctx_t* context, twcGost15Vio_t* stream, uint32_t count) {
    if (!context || !stream || count != 1) return TWC_STATUS_BAD_ARGUMENT;
    return crypt(*context, *stream, Direction::Decrypt, true);
}

twcStatus_t twcGost15EncryptSimple(twcGost15Ctx_t* context, const genkey_t* key, const void* in,
                                   void* out, uint64_t length) {
    return whole(context, key, in, out, length, Direction::Encrypt);
}

twcStatus_t twcGost15DecryptSimple(twcGost15Ctx_t* context, const genkey_t* key, const void* in,
                                   void* out, uint64_t length) {
    return whole(context, key, in, out, length, Direction::Decrypt);
}

twcStatus_t twcGost15EncryptUpdate(twcGost15Ctx_t* context, const genkey_t* key, const void* in,
                                   uint64_t length, void* out, uint64_t* out_length) {
    return update(context, key, in, length, out, out_length, Direction::Encrypt);
}

twcStatus_t twcGost15DecryptUpdate(twcGost15Ctx_t* context, const genkey_t* key, const void* in,
                                   uint64_t length, void* out, uint64_t* out_length) {
    return update(context, key, in, length, out, out_length, Direction::Decrypt);
}

twcStatus_t twcGost15EncryptFinal(twcGost15Ctx_t* context, const genkey_t* key, void* out,
                                  uint64_t* out_length) {
    return finish(context, key, out, out_length, Direction::Encrypt);
}

twcStatus_t twcGost15DecryptFinal(twcGost15Ctx_t* context, const genkey_t* key, void* out,
                                  uint64_t* out_length) {
    return finish(context, key, out, out_length, Direction::Decrypt);
}
