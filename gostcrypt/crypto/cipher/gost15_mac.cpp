// GOST R 34.13-2015 contexts: the MAC, and the one that changes its key from section to section.
#include <algorithm>
#include <optional>

#include "gostcrypt/crypto/cipher/acpkm.h"
#include "gostcrypt/crypto/cipher/gost15_context.h"

using namespace twc;

namespace {

using Block = kvr::Wiped<std::array<std::uint8_t, 16>>;

/// The running MAC under the key of one call.
class Mac {
public:
    Mac(twcGost15Ctx_t& context, const genkey_t& key) : context(context), n(context.block_length) {
        PlainKey256 plain;
        unmask(key, plain);
        if (context.mode != TWC_MODE_OMAC_ACPKM) {
            cipher.setKey(n, plain.data());
            return;
        }
        // The key of the section that was begun before is the last one taken.
        const bool begun = context.portions_used != 0;
        sections.emplace(n, plain, context.master_section_size, context.portions_used - begun);
        if (begun) takeKey();
    }

    /// Takes whole blocks, none of which may be the message's last.
    void add(const std::uint8_t* data, std::size_t blocks) {
        while (blocks) {
            const std::size_t count = std::min(blocks, blocksUnderThisKey());
            modes::cbcMac(cipher, context.mac, data, count);
            data += count * n;
            blocks -= count;
            if (sections) context.portion_blocks_left -= count;
        }
    }

    /// The last block is what waits in the context.
    void finish(std::uint8_t* out) {
        const bool complete = context.tail_length == n;
        blocksUnderThisKey();
        if (!sections) {
            cipher.encrypt(closing.data(), closing.data(), 1);
            modes::twice(closing.data(), n);
        }
        if (!complete) {
            modes::twice(closing.data(), n);
            context.tail[context.tail_length] = 0x80;
            std::fill(context.tail + context.tail_length + 1, context.tail + n, 0);
        }
        modes::exclusiveOr(closing.data(), closing.data(), context.tail, n);
        modes::cbcMac(cipher, context.mac, closing.data(), 1);
        std::copy_n(context.mac, n, out);
        gost15::startMessage(context);
    }

private:
    std::size_t blocksUnderThisKey() {
        if (!sections) return SIZE_MAX;
        if (context.portion_blocks_left == 0) {
            takeKey();
            ++context.portions_used;
            context.portion_blocks_left = context.section_size / n;
        }
        return context.portion_blocks_left;
    }

    void takeKey() {
        PlainKey256 key;
        sections->next(key, closing.data());
        cipher.setKey(n, key.data());
    }

    twcGost15Ctx_t& context;
    const std::size_t n;
    BlockCipher cipher;
    std::optional<SectionKeys> sections;  // OMAC-ACPKM
    Block closing;                        // goes into the last block
};

bool isMac(const twcGost15Ctx_t& context) {
    return context.mode == TWC_MODE_MAC || context.mode == TWC_MODE_OMAC_ACPKM;
}

/// Whether the sections of OMAC-ACPKM are set.
bool hasSections(const twcGost15Ctx_t& context) {
    return context.mode == TWC_MODE_MAC || (context.section_size && context.master_section_size);
}

}  // namespace

twcStatus_t twcGost15MAC(twcGost15Ctx_t* context, twcGost15Vio_t* stream, uint32_t count) {
    if (!context || !stream || count != 1) return TWC_STATUS_BAD_ARGUMENT;
    stream->flags &= ~0xFFu;
    if (!isMac(*context)) return TWC_STATUS_BAD_FORMAT;
    if (stream->length == 0 || stream->flags & static_cast<std::uint32_t>(TWC_VIO_SKIP)) {
        stream->flags |= TWC_VIO_FINISHED;
        return TWC_STATUS_END;
    }
    if (!isKey256(stream->key) || !stream->in) return TWC_STATUS_BAD_ARGUMENT;
    if (!hasSections(*context)) return TWC_STATUS_SHORT_INPUT;
    std::optional<Mac> mac;  // not needed while the data fits into a block
    modes::holdBack(context->tail, context->tail_length, context->block_length,
                    {stream->in, stream->length},
                    [&](const std::uint8_t* data, std::size_t blocks) {
                        if (!mac) mac.emplace(*context, *stream->key);
                        mac->add(data, blocks);
                    });
    stream->in += stream->length;
    stream->length = 0;
    stream->flags |= TWC_VIO_FED | TWC_VIO_FINISHED;
    if (context->tail_length < context->block_length) stream->flags |= TWC_VIO_PARTIAL;
    return TWC_STATUS_OK;
}

twcStatus_t twcGost15MACSimple(twcGost15Ctx_t* context, const genkey_t* key, const void* data,
                               uint64_t length) {
    if (!context || !isKey256(key) || !data) return TWC_STATUS_BAD_ARGUMENT;
    twcGost15Vio_t stream{length, static_cast<const std::uint8_t*>(data), nullptr, key, nullptr, 0,
                          0};
    return twcGost15MAC(context, &stream, 1);
}

twcStatus_t twcGost15MACUpdate(twcGost15Ctx_t* context, const genkey_t* key, const void* data,
                               uint64_t length) {
    return twcGost15MACSimple(context, key, data, length);
}

twcStatus_t twcGost15MACGetValue(twcGost15Ctx_t* context, const genkey_t* key, void* out) {
    if (!context || !isKey256(key) || !out || !isMac(*context)) return TWC_STATUS_BAD_ARGUMENT;
    if (!hasSections(*context)) return TWC_STATUS_SHORT_INPUT;
    Mac(*context, *key).finish(static_cast<std::uint8_t*>(out));
    return TWC_STATUS_OK;
}
