// Authenticated encryption: one message for each start of a context, in one call or in pieces.
#include <algorithm>
#include <new>
#include <vector>

#include "gostcrypt/crypto/aead/mgm.h"
#include "gostcrypt/crypto/cipher/modes.h"
#include "gostcrypt/crypto/record.h"
#include "gostcrypt/include/twcrypt/extra.h"
#include "gostcrypt/lib/util.h"

using namespace twc;

// One message and its direction. The order is: allocate or twcAEADCtxInit(), twcAEADSetNonce(),
// for decryption twcAEADImitSetValue(), then either one Simple call or a row of Update calls and
// one Final. The key is not kept here: calls that need it get it and build a short-lived Mgm on
// `state`, where counters and sum survive in between. A context takes no second message until it
// is initialized again.
struct twcAEADCtx_t {
    std::uint32_t block_length = 0;
    std::uint32_t phase = 0;  // TWC_AEAD_* while a message comes in pieces
    bool encrypts = false;    // its direction
    bool used = false;        // the nonce has served its message

    MgmState::Block encryption_nonce{}, authentication_nonce{};  // first bit 0 and 1
    MgmState state{};
    MgmState::Block held{};  // the last 1 to n bytes of the phase so far
    std::uint8_t held_length = 0;
    std::uint64_t associated_length = 0, text_length = 0;

    MgmState::Block expected_tag{};
    // 0 while no tag is announced; decryption fails then.
    std::uint8_t expected_length = 0;
    std::vector<std::uint8_t> cache;  // ciphertext, until its tag is known to be right
};

namespace {

using Bytes = std::span<const std::uint8_t>;

Bytes view(const void* data, std::uint64_t length) {
    return {static_cast<const std::uint8_t*>(data), length};
}

/// The last block is filled up with zeros.
void authenticate(const twcAEADCtx_t& context, Mgm& mgm, Bytes data) {
    // With blocks of 16, 35 bytes give 2 whole blocks and a rest of 3 that gets 13 zeros. Because
    // of this filling it may run just at the end of the associated data and at the end of the
    // text; pieces go through modes::holdBack() first.
    const std::size_t n = context.block_length, rest = data.size() % n;
    mgm.authenticate(data.data(), data.size() / n);
    if (!rest) return;
    MgmState::Block last{};
    std::ranges::copy(data.last(rest), last.begin());
    mgm.authenticate(last.data(), 1);
}

void crypt(const twcAEADCtx_t& context, Mgm& mgm, Bytes in, std::uint8_t* out) {
    // Text keeps its length: with blocks of 16, 20 bytes are one whole block and 4 bytes that pass
    // through `last` and are copied to offset 16. `in` and `out` may be the same buffer, as the
    // rest is still unwritten when it is read.
    const std::size_t n = context.block_length, rest = in.size() % n;
    mgm.crypt(in.data(), out, in.size() / n);
    if (!rest) return;
    kvr::Wiped<MgmState::Block> last;
    std::ranges::copy(in.last(rest), last.begin());
    mgm.crypt(last.data(), last.data(), 1);
    std::copy_n(last.begin(), rest, out + in.size() - rest);
}

/// Whether the finished message has the tag that was announced. Without one, none is right.
bool hasExpectedTag(const twcAEADCtx_t& context) {
    // Compares as many bytes as were announced, so a tag of 4 bytes is checked against the first 4
    // of the sum.
    return context.expected_length &&
           equalSecret(context.state.sum.data(), context.expected_tag.data(),
                       context.expected_length);
}

twcStatus_t checkWhole(const twcAEADCtx_t* context, const genkey_t* key, const void* in,
                       const void* out, std::uint64_t length, const void* associated,
                       std::uint64_t associated_length) {
    // A used nonce is refused, since a second message under it would repeat the key stream. Text
    // or associated data may be missing, but not both; their pointers may be null just where the
    // length is 0.
    if (!context || context->used || !isKey256(key) || length + associated_length == 0 ||
        (length && (!in || !out)) || (associated_length && !associated))
        return TWC_STATUS_BAD_ARGUMENT;
    return TWC_STATUS_OK;
}

/// The next piece belongs to `phase`: closes the one before and starts the counters that are due.
void enter(twcAEADCtx_t& context, Mgm& mgm, std::uint32_t phase) {
    if (context.phase == phase) return;
    // The held bytes are the end of the associated data, so they can be filled up with zeros now.
    // The authentication counter runs on into the text; it is started just for the first piece of
    // a message.
    if (context.phase)
        authenticate(context, mgm, Bytes(context.held).first(context.held_length));
    else
        mgm.startAuthentication(context.authentication_nonce.data());
    // Decryption starts this counter in twcAEADDecryptFinal(), when the tag has been checked.
    if (phase == TWC_AEAD_TEXT && context.encrypts)
        mgm.startEncryption(context.encryption_nonce.data());
    context.phase = phase;
    context.held_length = 0;
    // Only twcAEADCtxInit() or a restored state takes this back; a new nonce alone does not.
    context.used = true;
}

twcStatus_t checkPiece(const twcAEADCtx_t* context, const genkey_t* key, const void* data,
                       std::uint64_t length, std::uint32_t type, bool encrypts) {
    const bool known = type == TWC_AEAD_ASSOCIATED || type == TWC_AEAD_TEXT;
    if (!context || !isKey256(key) || !data || !length || !known) return TWC_STATUS_BAD_ARGUMENT;
    // A running message keeps its direction and goes forward: associated data, then text, with no
    // way back. Without one, the nonce must be unused.
    const bool continues =
        context->phase ? context->encrypts == encrypts && type >= context->phase : !context->used;
    return continues ? TWC_STATUS_OK : TWC_STATUS_BAD_ARGUMENT;
}

void addAssociated(twcAEADCtx_t& context, Mgm& mgm, Bytes data) {
    enter(context, mgm, TWC_AEAD_ASSOCIATED);
    context.associated_length += data.size();
    // Passes on whole blocks but keeps the last 1 to n bytes, as it is not known yet whether more
    // will follow or the end has to be filled up.
    modes::holdBack(
        context.held.data(), context.held_length, context.block_length, data,
        [&](const std::uint8_t* from, std::size_t blocks) { mgm.authenticate(from, blocks); });
}

}  // namespace

twcStatus_t twcAEADCtxAlloc(twcAEADCtx_t** out, uint32_t lanes, uint32_t block_length) {
    if (!out || lanes != 1 || !isBlockLength(block_length)) return TWC_STATUS_BAD_ARGUMENT;
    *out = new (std::nothrow) twcAEADCtx_t;
    if (!*out) return TWC_STATUS_NO_MEMORY;
    (*out)->block_length = block_length;
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADCtxInit(twcAEADCtx_t* context, uint32_t lanes) {
    if (!context || lanes != 1) return TWC_STATUS_BAD_ARGUMENT;
    // The block length is the one thing that survives; nonces, tag, cache and counters all go.
    const uint32_t block_length = context->block_length;
    *context = {};
    context->block_length = block_length;
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADCtxAllocInitialized(twcAEADCtx_t** out, uint32_t lanes, uint32_t block_length) {
    return twcAEADCtxAlloc(out, lanes, block_length);  // starts as twcAEADCtxInit leaves it
}

void twcAEADCtxFree(twcAEADCtx_t* context) {
    delete context;
}

twcStatus_t twcAEADSetNonce(twcAEADCtx_t* context, const uint8_t* nonce) {
    if (!context || !nonce) return TWC_STATUS_BAD_ARGUMENT;
    std::copy_n(nonce, context->block_length, context->encryption_nonce.begin());
    context->authentication_nonce = context->encryption_nonce;
    // The first bit separates the two counters, so they never start from the same block: a first
    // byte of 0x9C becomes 0x1C for encryption and stays 0x9C for authentication.
    context->encryption_nonce[0] &= 0x7F;
    context->authentication_nonce[0] |= 0x80;
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADEncryptSimple(twcAEADCtx_t* context, const genkey_t* key, const void* plaintext,
                                 void* ciphertext, uint64_t length, const void* associated,
                                 uint64_t associated_length) {
    if (const auto status =
            checkWhole(context, key, plaintext, ciphertext, length, associated, associated_length))
        return status;
    context->used = true;
    Mgm mgm(context->state, context->block_length, *key);
    mgm.startAuthentication(context->authentication_nonce.data());
    authenticate(*context, mgm, view(associated, associated_length));
    mgm.startEncryption(context->encryption_nonce.data());
    crypt(*context, mgm, view(plaintext, length), static_cast<uint8_t*>(ciphertext));
    // The tag covers the ciphertext, so this must follow crypt() and reads what that has just
    // written. The tag stays in `state.sum` for twcAEADImitGetValue().
    authenticate(*context, mgm, view(ciphertext, length));
    mgm.finish(associated_length, length);
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADDecryptSimple(twcAEADCtx_t* context, const genkey_t* key, const void* ciphertext,
                                 void* plaintext, uint64_t length, const void* associated,
                                 uint64_t associated_length) {
    if (const auto status =
            checkWhole(context, key, ciphertext, plaintext, length, associated, associated_length))
        return status;
    context->used = true;
    Mgm mgm(context->state, context->block_length, *key);
    mgm.startAuthentication(context->authentication_nonce.data());
    authenticate(*context, mgm, view(associated, associated_length));
    authenticate(*context, mgm, view(ciphertext, length));
    mgm.finish(associated_length, length);
    // Nothing has been written to `plaintext` yet, so a wrong or unannounced tag leaves it as it
    // was.
    if (!hasExpectedTag(*context)) return TWC_STATUS_FAILED;
    mgm.startEncryption(context->encryption_nonce.data());
    crypt(*context, mgm, view(ciphertext, length), static_cast<uint8_t*>(plaintext));
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADImitGetValue(twcAEADCtx_t* context, void* tag, uint64_t length) {
    if (!context || !tag || length > context->block_length) return TWC_STATUS_BAD_ARGUMENT;
    std::memcpy(tag, context->state.sum.data(), length);
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADImitSetValue(twcAEADCtx_t* context, const void* tag, uint64_t length) {
    // Length 0 is refused because hasExpectedTag() takes it for a tag that was not announced.
    if (!context || !tag || !length || length > context->block_length)
        return TWC_STATUS_BAD_ARGUMENT;
    std::memcpy(context->expected_tag.data(), tag, length);
    context->expected_length = static_cast<std::uint8_t>(length);
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADEncryptUpdate(twcAEADCtx_t* context, const genkey_t* key, const void* data,
                                 uint64_t length, uint32_t type, void* out, uint64_t* out_length) {
    if (const auto status = checkPiece(context, key, data, length, type, true)) return status;
    const std::size_t n = context->block_length;
    if (type == TWC_AEAD_TEXT) {
        if (!out_length) return TWC_STATUS_BAD_ARGUMENT;
        // Bytes held from the associated data do not count: enter() will use them up before the
        // text.
        const std::uint64_t held = context->phase == TWC_AEAD_TEXT ? context->held_length : 0;
        // At least 1 byte stays back, even at a block border. With n = 16, 5 held and 30 new bytes
        // give 34 / 16 * 16 = 32 and keep 3; 16 held and 16 new give 16 and keep 16.
        const std::uint64_t size = (held + length - 1) / n * n;
        if (!out) {
            *out_length = size;
            return TWC_STATUS_OK;
        }
        if (*out_length < size) return TWC_STATUS_NO_MEMORY;
    }
    // Must come before enter(), which decides by it whether to start the encryption counter.
    context->encrypts = true;
    Mgm mgm(context->state, n, *key);
    if (type == TWC_AEAD_ASSOCIATED) {
        addAssociated(*context, mgm, view(data, length));
        return TWC_STATUS_OK;
    }
    enter(*context, mgm, TWC_AEAD_TEXT);
    context->text_length += length;
    auto* to = static_cast<std::uint8_t*>(out);
    modes::holdBack(context->held.data(), context->held_length, n, view(data, length),
                    [&](const std::uint8_t* from, std::size_t blocks) {
                        // Encrypts first, then authenticates the ciphertext from `to`; the pointer
                        // moves on so that a further call for the same piece writes behind it.
                        mgm.crypt(from, to, blocks);
                        mgm.authenticate(to, blocks);
                        to += blocks * n;
                    });
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADEncryptFinal(twcAEADCtx_t* context, const genkey_t* key, void* out,
                                uint64_t* out_length, void* tag, uint64_t tag_length) {
    if (!context) return TWC_STATUS_BAD_ARGUMENT;
    if (!context->phase || !context->encrypts) return TWC_STATUS_BAD_FORMAT;
    // In the associated phase the held bytes are not text, and there is nothing to put out.
    const std::size_t size = context->phase == TWC_AEAD_TEXT ? context->held_length : 0;
    if ((!out || size) && !out_length) return TWC_STATUS_BAD_ARGUMENT;
    if (!out) {
        *out_length = size;
        return TWC_STATUS_OK;
    }
    if (size && *out_length < size) return TWC_STATUS_NO_MEMORY;
    if (!isKey256(key) || !tag || tag_length > context->block_length)
        return TWC_STATUS_BAD_ARGUMENT;

    Mgm mgm(context->state, context->block_length, *key);
    const Bytes held = Bytes(context->held).first(context->held_length);
    // Encrypts in place: `held` looks into the same bytes, so the copy and the authentication
    // below both get ciphertext.
    if (size) crypt(*context, mgm, held, context->held.data());
    std::copy_n(held.begin(), size, static_cast<std::uint8_t*>(out));
    authenticate(*context, mgm, held);
    mgm.finish(context->associated_length, context->text_length);
    // Ends the message, while `used` stays set, so further pieces are refused.
    context->phase = 0;
    return twcAEADImitGetValue(context, tag, tag_length);
}

twcStatus_t twcAEADDecryptUpdate(twcAEADCtx_t* context, const genkey_t* key, const void* data,
                                 uint64_t length, uint32_t type) {
    if (const auto status = checkPiece(context, key, data, length, type, false)) return status;
    context->encrypts = false;
    const Bytes piece = view(data, length);
    Mgm mgm(context->state, context->block_length, *key);
    if (type == TWC_AEAD_ASSOCIATED) {
        addAssociated(*context, mgm, piece);
        return TWC_STATUS_OK;
    }
    // Grows the cache before phase and counters change, so that without memory the message stands
    // where it was.
    try {
        context->cache.insert(context->cache.end(), piece.begin(), piece.end());
    } catch (const std::exception&) {
        return TWC_STATUS_NO_MEMORY;
    }
    enter(*context, mgm, TWC_AEAD_TEXT);
    context->text_length += length;
    modes::holdBack(
        context->held.data(), context->held_length, context->block_length, piece,
        [&](const std::uint8_t* from, std::size_t blocks) { mgm.authenticate(from, blocks); });
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADDecryptFinal(twcAEADCtx_t* context, const genkey_t* key, void* out,
                                uint64_t* out_length) {
    if (!context) return TWC_STATUS_BAD_ARGUMENT;
    if (!context->phase || context->encrypts) return TWC_STATUS_BAD_FORMAT;
    const std::size_t size = context->cache.size();
    if ((!out || size) && !out_length) return TWC_STATUS_BAD_ARGUMENT;
    if (!out) {
        *out_length = size;
        return TWC_STATUS_OK;
    }
    if (size && *out_length < size) return TWC_STATUS_NO_MEMORY;
    if (!isKey256(key)) return TWC_STATUS_BAD_ARGUMENT;

    Mgm mgm(context->state, context->block_length, *key);
    authenticate(*context, mgm, Bytes(context->held).first(context->held_length));
    mgm.finish(context->associated_length, context->text_length);
    context->phase = 0;
    // Empties the cache whatever the tag check says. With the phase at 0 too, a failed message
    // cannot be tried again: the next call gets TWC_STATUS_BAD_FORMAT.
    const auto ciphertext = std::exchange(context->cache, {});
    if (!hasExpectedTag(*context)) return TWC_STATUS_FAILED;
    mgm.startEncryption(context->encryption_nonce.data());
    crypt(*context, mgm, ciphertext, static_cast<std::uint8_t*>(out));
    return TWC_STATUS_OK;
}

namespace {

/// The state word of a saved message in pieces.
std::uint32_t stateWord(bool encrypts, std::uint32_t phase) {
    if (phase == 0) return 0;
    const std::uint32_t associated = encrypts ? 0x004 : 0x040;
    // Encryption gives 0x004 for associated data and 0x010 for text, decryption 0x040 and 0x100.
    return phase == TWC_AEAD_ASSOCIATED ? associated : associated << 2;
}

std::uint64_t savedSize(const twcAEADCtx_t& context) {
    // 33 is 8 for the size, 4 each for state word and phase, 8 each for the two lengths and 1 for
    // `held_length`. With blocks of 16 that makes 129; a decryption with a 16-byte tag and 20
    // bytes of text adds 17 and 28, which gives 174.
    std::uint64_t size = 6 * context.block_length + 33;
    if (!context.phase || context.encrypts) return size;
    size += 1 + context.expected_length;
    return context.phase == TWC_AEAD_TEXT ? size + 8 + context.cache.size() : size;
}

/// The blocks of a saved state, in their order.
std::array<MgmState::Block*, 6> savedBlocks(twcAEADCtx_t& context) {
    // Saving and restoring both go through this list; another order would make states that are
    // already saved unreadable.
    return {&context.held,
            &context.state.sum,
            &context.state.authentication,
            &context.state.encryption,
            &context.encryption_nonce,
            &context.authentication_nonce};
}

twcStatus_t restore(twcAEADCtx_t& context, RecordReader& record, std::uint64_t size) {
    const auto word = record.number<std::uint32_t>();
    context.phase = record.number<std::uint32_t>();
    // The direction is not stored on its own: a word that does not fit encryption is taken for
    // decryption, and the check below refuses it if it fits neither.
    context.encrypts = word == stateWord(true, context.phase);
    context.text_length = record.number<std::uint64_t>();
    context.associated_length = record.number<std::uint64_t>();
    context.used = context.text_length || context.associated_length;
    context.held_length = record.number<std::uint8_t>();
    for (auto* block : savedBlocks(context)) record.bytes(block->data(), context.block_length);
    // `held_length` later says how much of `held` to read, so it must not exceed a block.
    if (context.phase > TWC_AEAD_TEXT || context.held_length > context.block_length ||
        word != stateWord(context.encrypts, context.phase))
        return TWC_STATUS_BAD_ARGUMENT;
    if (context.phase && !context.encrypts) {
        context.expected_length = record.number<std::uint8_t>();
        if (context.expected_length > context.block_length) return TWC_STATUS_BAD_ARGUMENT;
        record.bytes(context.expected_tag.data(), context.expected_length);
        if (context.phase == TWC_AEAD_TEXT) {
            const auto length = record.number<std::uint64_t>();
            // The text cannot be longer than the record that holds it; checked before resize(), so
            // a damaged length does not ask for huge memory.
            if (length > size) return TWC_STATUS_BAD_ARGUMENT;
            context.cache.resize(length);
            record.bytes(context.cache.data(), length);
        }
    }
    return record.wasExact() ? TWC_STATUS_OK : TWC_STATUS_BAD_ARGUMENT;
}

}  // namespace

twcStatus_t twcAEADSaveState(twcAEADCtx_t* context, void* out, uint64_t* size) {
    if (!context || !size) return TWC_STATUS_BAD_ARGUMENT;
    const std::uint64_t total = savedSize(*context);
    if (!out) {
        *size = total;
        return TWC_STATUS_OK;
    }
    if (*size != total) return TWC_STATUS_BAD_ARGUMENT;
    RecordWriter record(out);
    // The record holds no key; the caller has to bring it again after restoring.
    record.number(total);
    record.number(stateWord(context->encrypts, context->phase));
    record.number(context->phase);
    record.number(context->text_length);
    record.number(context->associated_length);
    record.number(context->held_length);
    for (const auto* block : savedBlocks(*context))
        record.bytes(block->data(), context->block_length);
    // The same conditions as in savedSize() and restore(); a field added to one of the three must
    // be added to all.
    if (context->phase && !context->encrypts) {
        record.number(context->expected_length);
        record.bytes(context->expected_tag.data(), context->expected_length);
        if (context->phase == TWC_AEAD_TEXT) {
            record.number(std::uint64_t{context->cache.size()});
            record.bytes(context->cache.data(), context->cache.size());
        }
    }
    return TWC_STATUS_OK;
}

twcStatus_t twcAEADRestoreState(twcAEADCtx_t* context, const void* state, uint64_t size) {
    if (!context || !state) return TWC_STATUS_BAD_ARGUMENT;
    RecordReader record(state, size);
    // Still before any change, so a record of the wrong length leaves the context as it was.
    if (record.number<std::uint64_t>() != size) return TWC_STATUS_LENGTH_MISMATCH;
    // Keeps the block length, which is not in the record: the context must have been allocated
    // with that of the saved one.
    twcAEADCtxInit(context, 1);
    try {
        const auto status = restore(*context, record, size);
        // No half-read state may stay behind; the nonce is gone then too.
        if (status) twcAEADCtxInit(context, 1);
        return status;
    } catch (const std::exception&) {
        twcAEADCtxInit(context, 1);
        return TWC_STATUS_NO_MEMORY;
    }
}
