// GOST 28147-89 contexts: streams of data in pieces of any length.
#include <algorithm>
#include <cstdlib>

#include "gostcrypt/crypto/cipher/modes.h"

using namespace twc;

namespace {

// Encrypts, decrypts or authenticates one or eight streams that share a mode and an S-box, and
// keeps between calls what a stream needs to go on in the middle of a block. A caller initialises
// a context, sets the mode, loads the IVs and then feeds data, in that order, because setting the
// mode clears IVs and positions. The data calls all lead to run, which checks the request, settles
// how many block steps the call takes and feeds the streams in turn. For each feed a temporary
// Stream is keyed and works directly on the context's arrays.
constexpr std::size_t blockLength = Gost89::blockLength;

enum class Operation { Encrypt, Decrypt, Mac };

/// One stream of a context while a call feeds it.
class Stream {
public:
    // By the time a Stream is made, run has turned away a context without an S-box and keys that
    // fail isKey256, so nothing is checked again here.
    Stream(twcGost89Ctx_t& context, std::uint32_t index, const genkey_t& key)
        : mode(context.mode),
          state(context.state[index]),
          block(context.block[index]),
          position(context.position[index]),
          mac(context.mac[index]) {
        PlainKey256 plain;
        unmask(key, plain);
        cipher.blockLength = blockLength;
        cipher.gost89.setKey(*context.sbox, plain.data(), context.flags & TWC_GOST89_REVERSED);
        const std::uint32_t bit = 1u << index;
        // In counter mode a new IV is encrypted once to give the starting counter. Clearing the
        // bit keeps the next call from encrypting the running counter again, which would break the
        // gamma in mid-stream.
        if (mode == TWC_MODE_CTR && context.iv_pending & bit) {
            cipher.encrypt(state, state, 1);
            context.iv_pending &= ~bit;
        }
    }

    // ECB and CBC take whole blocks and would drop a remainder, so check refuses lengths that are
    // not multiples of 8 in these modes.
    void feed(Operation operation, const std::uint8_t* in, std::uint8_t* out, std::size_t length) {
        const std::size_t blocks = length / blockLength;
        const bool encrypt = operation == Operation::Encrypt;
        switch (mode) {
            case TWC_MODE_MAC:
                return authenticate(in, length);
            case TWC_MODE_ECB:
                return encrypt ? cipher.encrypt(in, out, blocks) : cipher.decrypt(in, out, blocks);
            case TWC_MODE_CBC:
                return (encrypt ? modes::cbcEncrypt : modes::cbcDecrypt)(cipher, chain(), in, out,
                                                                         blocks);
            default:
                return mask(encrypt, in, out, length);
        }
    }

private:
    modes::Register chain() { return {state, blockLength}; }

    /// CTR and CFB: the rest of a block that was begun before, whole blocks, the beginning of
    /// another.
    void mask(bool encrypt, const std::uint8_t* in, std::uint8_t* out, std::size_t length) {
        const auto bytes = [&](std::size_t count) {
            for (; count; --count, --length, ++in, ++out) {
                // The input byte is saved first because out may be the same memory as in.
                const std::uint8_t given = *in;
                *out = given ^ block[position];
                // The ciphertext byte replaces the gamma byte just used: the output when
                // encrypting, the input when decrypting. After eight bytes CFB has its next
                // chaining value in block; CTR has no more use for these bytes.
                block[position++] = encrypt ? *out : given;
            }
            if (position < blockLength) return;
            position = 0;
            if (mode == TWC_MODE_CFB) std::copy_n(block, blockLength, state);
        };
        // With position 3 and length 20, 5 bytes finish the old block, 8 go through as a whole
        // block and 7 begin another. The lambda itself moves in, out and length.
        if (position) bytes(std::min<std::size_t>(length, blockLength - position));
        if (const std::size_t blocks = length / blockLength) {
            // Counter mode is the same in both directions. CFB encryption has to go block by
            // block, since each ciphertext is the next cipher input.
            const auto whole = mode == TWC_MODE_CTR ? gamma : encrypt ? chained : modes::cfbDecrypt;
            whole(cipher, chain(), in, out, blocks);
            in += blocks * blockLength;
            out += blocks * blockLength;
            length %= blockLength;
        }
        // If bytes are left here, position is 0: either no block was begun or the bytes above
        // completed it. So block can be filled anew.
        if (!length) return;
        if (mode == TWC_MODE_CTR) {
            // Gamma added to zeros is the gamma itself, and this also moves the counter in state
            // one step on.
            std::fill_n(block, blockLength, 0);
            gamma(cipher, chain(), block, block, 1);
        } else {
            // The chaining value stays in state until eight ciphertext bytes are gathered and
            // replace it.
            cipher.encrypt(state, block, 1);
        }
        bytes(length);
    }

    /// CFB encryption, with the chaining value in registers: every block waits for the one before.
    static void chained(const BlockCipher& cipher, modes::Register state, const std::uint8_t* in,
                        std::uint8_t* out, std::size_t blocks) {
        const Gost89& gost89 = cipher.gost89;
        gost89::Halves sum = gost89.load(state.data());
        for (; blocks; --blocks, in += blockLength, out += blockLength) {
            sum = gost89::encrypt(*gost89.sbox, gost89.keys, sum) ^ gost89.load(in);
            gost89.store(out, sum);
        }
        // The last ciphertext block becomes the chaining value, so a later call or a partial block
        // goes on from here.
        gost89.store(state.data(), sum);
    }

    /// The counter mode of GOST 28147-89, whose halves count in steps of their own.
    static void gamma(const BlockCipher& cipher, modes::Register counter, const std::uint8_t* in,
                      std::uint8_t* out, std::size_t blocks) {
        const Gost89& gost89 = cipher.gost89;
        gost89::Halves n = gost89.load(counter.data());
        kvr::Wiped<std::array<std::uint8_t, 128 * blockLength>> chunk;
        while (blocks) {
            // Up to 128 counters are encrypted in one call; 300 blocks go as 128, 128 and 44.
            const std::size_t count = std::min(blocks, chunk.size() / blockLength);
            for (std::size_t i = 0; i < count; ++i) {
                // The counter steps before it is used, so the stored value is the last one used
                // and the next call starts with its successor.
                n.n1 += 0x01010101;
                n.n2 += 0x01010104;
                // A sum below the addend means that it wrapped, and the carry is added back.
                // 0xFEFEFEFC wraps to 0 and becomes 1, while 0xFEFEFEFB gives 0xFFFFFFFF without a
                // carry and stays so.
                n.n2 += n.n2 < 0x01010104;  // modulo 2^32 - 1
                gost89.store(&chunk[i * blockLength], n);
            }
            gost89.encrypt(chunk.data(), chunk.data(), count);
            modes::exclusiveOr(out, in, chunk.data(), count * blockLength);
            in += count * blockLength;
            out += count * blockLength;
            blocks -= count;
        }
        gost89.store(counter.data(), n);
    }

    // Leaves a valid MAC of everything fed so far after each call, yet lets more data follow:
    // state holds the sum over whole blocks, block and position the unfinished tail, and mac the
    // sum with that tail padded.
    void authenticate(const std::uint8_t* data, std::size_t length) {
        const Gost89& gost89 = cipher.gost89;
        gost89::Halves sum = gost89.load(state);
        const auto add = [&](const std::uint8_t* from) {
            return gost89::macStep(*gost89.sbox, gost89.keys, sum ^ gost89.load(from));
        };
        if (position) {
            const std::size_t count = std::min<std::size_t>(length, blockLength - position);
            std::copy_n(data, count, block + position);
            data += count;
            length -= count;
            // With position 6 and one byte of data this gives 7 and the block waits; with two or
            // more it gives 0 and the block is added.
            position = (position + count) % blockLength;
            if (position == 0) sum = add(block);
        }
        for (; length >= blockLength; data += blockLength, length -= blockLength) sum = add(data);
        // The sum is saved before the padding below goes into it. Otherwise the next call would
        // continue from a padded block and get another MAC than the same data in one piece.
        gost89.store(state, sum);
        if (length) {
            std::copy_n(data, length, block);
            position = length;
        }
        // The tail may come from this call or an earlier one. Zeros go only behind position, where
        // later data overwrites them.
        if (position) {
            std::fill(block + position, block + blockLength, 0);
            sum = add(block);
        }
        gost89.store(mac, sum);
    }

    const std::uint32_t mode;
    std::uint8_t* const state;
    std::uint8_t* const block;
    // A reference into the context, so progress outlives this object. It stays below 8 between
    // calls, and at 0 in ECB and CBC.
    std::uint8_t& position;
    std::uint8_t* const mac;
    BlockCipher cipher;
};

bool isSkipped(const twcGost89Vio_t& stream) {
    return stream.flags & static_cast<std::uint32_t>(TWC_VIO_SKIP);
}
bool hasData(const twcGost89Vio_t& stream) {
    return !isSkipped(stream) && stream.length;
}

// The order decides which status wins: a call without data ends with TWC_STATUS_END even when no
// mode is set. Skipped and empty streams may have null pointers, and a MAC needs no output.
twcStatus_t check(const twcGost89Ctx_t& context, std::span<const twcGost89Vio_t> streams,
                  Operation operation) {
    const auto anyFed = [&](auto&& question) {
        return std::ranges::any_of(
            streams, [&](const auto& stream) { return hasData(stream) && question(stream); });
    };
    const bool mac = operation == Operation::Mac;
    const bool wholeBlocks = context.mode == TWC_MODE_ECB || context.mode == TWC_MODE_CBC;
    if (!anyFed([](const auto&) { return true; })) return TWC_STATUS_END;
    if (anyFed([&](const auto& stream) {
            return !isKey256(stream.key) || !stream.in || (!mac && !stream.out);
        }))
        return TWC_STATUS_BAD_ARGUMENT;
    if (context.mode == 0 || mac != (context.mode == TWC_MODE_MAC)) return TWC_STATUS_BAD_FORMAT;
    if (wholeBlocks && anyFed([](const auto& stream) { return stream.length % blockLength; }))
        return TWC_STATUS_LENGTH_MISMATCH;
    return TWC_STATUS_OK;
}

/// Feeds a stream at most `steps` blocks, of which the first may have begun before.
void feed(twcGost89Ctx_t& context, std::uint32_t index, twcGost89Vio_t& stream, std::uint64_t steps,
          Operation operation) {
    // Position is at most 7 and steps at least 1, so the difference cannot go below zero. Two
    // steps from position 3 allow 13 bytes: 5 to finish the block and 8 more.
    const std::uint64_t length =
        std::min(stream.length, steps * blockLength - context.position[index]);
    Stream(context, index, *stream.key).feed(operation, stream.in, stream.out, length);
    stream.in += length;
    stream.length -= length;
    // A MAC does not move the output along; the current value is written to the same place after
    // each feed.
    if (operation != Operation::Mac)
        stream.out += length;
    else if (stream.out)
        std::copy_n(context.mac[index], blockLength, stream.out);
    stream.flags |= TWC_VIO_FED;
    if (context.position[index]) stream.flags |= TWC_VIO_PARTIAL;
}

twcStatus_t run(twcGost89Ctx_t* context, twcGost89Vio_t* first, std::uint32_t count,
                Operation operation) {
    if (!context || !context->sbox || !first || count > context->streams)
        return TWC_STATUS_BAD_ARGUMENT;
    const std::span streams(first, count);
    // The low eight flag bits start afresh with each call and the higher ones are kept. This
    // happens before the check, so flags change even when the call is refused.
    for (auto& stream : streams)
        stream.flags = (stream.flags & ~0xFFu) | (hasData(stream) ? 0 : TWC_VIO_FINISHED);
    if (const twcStatus_t status = check(*context, streams, operation)) return status;

    // All take as many steps of a block as the shortest stream has, and at least one.
    std::uint64_t steps = UINT64_MAX / blockLength;
    // Fresh streams of 20 and 12 bytes have 3 and 2 steps, so both take 2: the first is left with
    // 4 bytes and the call returns TWC_STATUS_END, the second is finished. A stream that is empty
    // but not skipped holds the others to one step.
    for (std::uint32_t i = 0; i < count; ++i)
        if (!isSkipped(streams[i]))
            steps = std::min(
                steps, (context->position[i] + streams[i].length + blockLength - 1) / blockLength);
    steps = std::max<std::uint64_t>(steps, 1);

    twcStatus_t status = TWC_STATUS_OK;
    for (std::uint32_t i = 0; i < count; ++i) {
        if (!hasData(streams[i])) continue;
        feed(*context, i, streams[i], steps, operation);
        if (streams[i].length)
            status = TWC_STATUS_END;
        else
            streams[i].flags |= TWC_VIO_FINISHED;
    }
    return status;
}

twcStatus_t runOne(twcGost89Ctx_t* context, const genkey_t* key, const void* in, void* out,
                   std::uint64_t length, Operation operation) {
    // With a single stream nothing shorter limits the steps, so all of the data is taken in one
    // call. Length 0 gives TWC_STATUS_END.
    twcGost89Vio_t stream{};
    stream.length = length;
    stream.in = static_cast<const std::uint8_t*>(in);
    stream.out = static_cast<std::uint8_t*>(out);
    stream.key = key;
    return run(context, &stream, 1, operation);
}

}  // namespace

twcStatus_t twcGost89CtxAlloc(twcGost89Ctx_t** out, uint32_t streams) {
    // The memory comes zeroed, and run refuses the context until twcGost89CtxInit has given it an
    // S-box.
    if (!out || (streams != 1 && streams != 8)) return TWC_STATUS_BAD_ARGUMENT;
    *out = static_cast<twcGost89Ctx_t*>(std::calloc(1, sizeof(twcGost89Ctx_t)));
    return *out ? TWC_STATUS_OK : TWC_STATUS_NO_MEMORY;
}

twcStatus_t twcGost89CtxInit(twcGost89Ctx_t* context, uint32_t streams, twcSbox_t sbox) {
    if (!context) return TWC_STATUS_BAD_ARGUMENT;
    *context = {};
    if (streams != 1 && streams != 8) return TWC_STATUS_BAD_ARGUMENT;
    context->streams = streams;
    // The pointer is kept, not the tables, so a caller's own S-box object has to outlive the
    // context.
    context->sbox = gost89::preparedSbox(sbox);
    return context->sbox ? TWC_STATUS_OK : TWC_STATUS_BAD_ARGUMENT;
}

twcStatus_t twcGost89CtxAllocInitialized(twcGost89Ctx_t** out, uint32_t streams, twcSbox_t sbox) {
    if (const twcStatus_t status = twcGost89CtxAlloc(out, streams)) return status;
    const twcStatus_t status = twcGost89CtxInit(*out, streams, sbox);
    // A failed start leaves the caller with null and nothing to free.
    if (status) {
        twcGost89CtxFree(*out);
        *out = nullptr;
    }
    return status;
}

void twcGost89CtxFree(twcGost89Ctx_t* context) {
    if (context) kvr::wipe(context, sizeof *context);
    std::free(context);
}

twcStatus_t twcGost89SetMode(twcGost89Ctx_t* context, uint32_t mode, uint32_t flags) {
    constexpr uint32_t modes[] = {TWC_MODE_MAC, TWC_MODE_ECB, TWC_MODE_CTR, TWC_MODE_CBC,
                                  TWC_MODE_CFB};
    if (!context || std::ranges::find(modes, mode) == std::end(modes))
        return TWC_STATUS_BAD_ARGUMENT;
    // Stream count and S-box survive a change of mode; state, positions, pending IVs and MACs
    // start from zero. IVs are therefore loaded after this call.
    const twcGost89Ctx_t before = *context;
    *context = {};
    context->mode = mode;
    context->flags = flags;
    context->streams = before.streams;
    context->sbox = before.sbox;
    return TWC_STATUS_OK;
}

twcStatus_t twcGost89SetMemResetWithConst(twcGost89Ctx_t* context) {
    // Copies of a key are wiped without the generator anyway, so there is nothing to switch.
    return context && twcStatus() != TWC_STATUS_OK ? TWC_STATUS_OK : TWC_STATUS_BAD_ARGUMENT;
}

twcStatus_t twcGost89SetState(twcGost89Ctx_t* context, twcGost89Vio_t* streams, uint32_t count) {
    if (!context || !streams || count > context->streams) return TWC_STATUS_BAD_ARGUMENT;
    context->iv_pending = 0;
    for (uint32_t i = 0; i < count; ++i) {
        // A stream without an IV keeps its state and position. One that gets an IV drops any block
        // it had begun.
        if (!streams[i].iv) continue;
        std::copy_n(streams[i].iv, blockLength, context->state[i]);
        context->position[i] = 0;
        context->iv_pending |= 1u << i;
        // The IV counts as taken, so passing the same array again does not load it a second time.
        streams[i].iv = nullptr;
    }
    return TWC_STATUS_OK;
}

twcStatus_t twcGost89SetStateSimple(twcGost89Ctx_t* context, const uint8_t* iv) {
    twcGost89Vio_t stream{};
    stream.iv = iv;
    return twcGost89SetState(context, &stream, 1);
}

twcStatus_t twcGost89Encrypt(twcGost89Ctx_t* context, twcGost89Vio_t* streams, uint32_t count) {
    return run(context, streams, count, Operation::Encrypt);
}

twcStatus_t twcGost89Decrypt(twcGost89Ctx_t* context, twcGost89Vio_t* streams, uint32_t count) {
    return run(context, streams, count, Operation::Decrypt);
}

twcStatus_t twcGost89MAC(twcGost89Ctx_t* context, twcGost89Vio_t* streams, uint32_t count) {
    return run(context, streams, count, Operation::Mac);
}

twcStatus_t twcGost89EncryptSimple(twcGost89Ctx_t* context, const genkey_t* key, const void* in,
                                   void* out, uint64_t length) {
    return runOne(context, key, in, out, length, Operation::Encrypt);
}

twcStatus_t twcGost89DecryptSimple(twcGost89Ctx_t* context, const genkey_t* key, const void* in,
                                   void* out, uint64_t length) {
    return runOne(context, key, in, out, length, Operation::Decrypt);
}

twcStatus_t twcGost89MACSimple(twcGost89Ctx_t* context, const genkey_t* key, const void* data,
                               uint64_t length) {
    return runOne(context, key, data, nullptr, length, Operation::Mac);
}

twcStatus_t twcGost89MACGetValue(twcGost89Ctx_t* context, void* out) {
    if (!context || !out || context->mode != TWC_MODE_MAC) return TWC_STATUS_BAD_ARGUMENT;
    // Takes 8 bytes for one stream and 64 for eight, whether or not all of them were fed. Reading
    // does not end the MAC, and more data may follow.
    std::memcpy(out, context->mac, blockLength * context->streams);
    return TWC_STATUS_OK;
}
