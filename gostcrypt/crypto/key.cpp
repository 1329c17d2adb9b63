/*
 * Allocates, loads, masks and wipes keys that may be stored combined with a mask of the same
 * length. All masking goes through `combine`, in place or into another buffer. A masked key, its
 * scratch space and its mask share one allocation, so they are released together. Loading combines
 * nothing: when a mask is given, the bytes must already carry it.
 */
#include "gostcrypt/include/twcrypt/key.h"

#include <cstdlib>
#include <cstring>

namespace {

constexpr uint64_t scratch_length = 4096;

enum class Step { Add, Remove };

/// Writes the key's bytes `in` to `out`, adding or removing `mask` the way the key is masked.
void combine(const genkey_t& key, Step step, const uint8_t* in, const uint8_t* mask, uint8_t* out) {
    const uint64_t length = key.key.length;
    // A length that is no multiple of 4 is copied as it is in both directions, so adding and
    // removing still match.
    if (key.mode == TWC_MASK_NONE || length % 4 != 0) {
        if (in != out && length) std::memmove(out, in, length);
        return;
    }
    for (uint64_t i = 0; i < length; i += 4) {
        uint32_t word, mask_word;
        std::memcpy(&word, in + i, 4);
        std::memcpy(&mask_word, mask + i, 4);
        // XOR undoes itself, so `step` matters only for addition, which wraps modulo 2^32:
        // 0xFFFFFFFF + 2 is 1, and 1 - 2 is 0xFFFFFFFF again.
        if (key.mode & TWC_MASK_XOR)
            word ^= mask_word;
        else
            word = step == Step::Add ? word + mask_word : word - mask_word;
        std::memcpy(out + i, &word, 4);
    }
}

bool shorter(const binstr_t& source, const binstr_t& target) {
    return source.length < target.length;
}

}  // namespace

twcStatus_t genkey_alloc(genkey_t* key, uint64_t length, uint32_t mode) {
    if (!key) return TWC_STATUS_BAD_ARGUMENT;
    *key = {};
    // Keeps the size below from overflowing. With a mask, 32 bytes take 2 * 32 + 4096 = 4160.
    if (length > SIZE_MAX / 4) return TWC_STATUS_NO_MEMORY;
    const uint64_t size = mode == TWC_MASK_NONE ? length : 2 * length + scratch_length;
    // A key of length 0 still gets one byte, as null `data` means that there is no key.
    auto* block = static_cast<uint8_t*>(std::calloc(size ? size : 1, 1));
    if (!block) return TWC_STATUS_NO_MEMORY;
    key->key = {length, block};
    if (mode != TWC_MASK_NONE) {
        key->scratch = {scratch_length, block + length};
        key->mask = {length, block + length + scratch_length};
    }
    key->mode = mode;
    return TWC_STATUS_OK;
}

twcStatus_t genkey_load(genkey_t* key, const binstr_t* bytes, const binstr_t* mask) {
    if (!key || !key->key.data || !bytes || !bytes->data) return TWC_STATUS_BAD_ARGUMENT;
    const bool masked = mask && mask->data && key->mask.data;
    // Both lengths are checked before the first write, so a refusal leaves the key unchanged.
    // Longer input is accepted and its excess ignored.
    if (shorter(*bytes, key->key) || (masked && shorter(*mask, key->mask)))
        return TWC_STATUS_LENGTH_MISMATCH;
    std::memcpy(key->key.data, bytes->data, key->key.length);
    if (masked) std::memcpy(key->mask.data, mask->data, key->mask.length);
    twc_memreset_s(key->scratch.data, key->scratch.length);
    return TWC_STATUS_OK;
}

void genkey_mask(genkey_t* key) {
    combine(*key, Step::Add, key->key.data, key->mask.data, key->key.data);
}

void genkey_unmask(genkey_t* key) {
    combine(*key, Step::Remove, key->key.data, key->mask.data, key->key.data);
}

void genkey_mask_to(const genkey_t* key, binstr_t* out) {
    combine(*key, Step::Add, key->key.data, key->mask.data, out->data);
}

void genkey_unmask_to(const genkey_t* key, binstr_t* out) {
    combine(*key, Step::Remove, key->key.data, key->mask.data, out->data);
}

// Changes the mask without baring the key. With addition, key 5 under mask 3 is stored as 8; a
// fresh 2 makes that 10 under mask 5, which still gives 5. `fresh` needs as many bytes as the key.
void genkey_remask(genkey_t* key, const binstr_t* fresh) {
    if (key->mode == TWC_MASK_NONE) return;
    combine(*key, Step::Add, key->key.data, fresh->data, key->key.data);
    combine(*key, Step::Add, key->mask.data, fresh->data, key->mask.data);
}

void genkey_wipe(genkey_t* key) {
    twc_memreset_s(key->key.data, key->key.length);
    twc_memreset_s(key->mask.data, key->mask.length);
}

// For keys of `genkey_alloc`, where `data` is the start of the whole block. Clearing the pointers
// makes a second call do nothing.
void genkey_free(genkey_t* key) {
    if (!key->key.data) return;
    genkey_wipe(key);
    std::free(key->key.data);
    key->key.data = key->scratch.data = key->mask.data = nullptr;
}

twcStatus_t genkey_pair_alloc(genkey_pair_t* pair, uint64_t secret_length, uint32_t mode,
                              uint64_t public_length) {
    *pair = {};
    if (const auto status = genkey_alloc(&pair->secret, secret_length, mode)) return status;
    const auto status = binstr_alloc(&pair->public_key, public_length);
    // The call reports failure, so it must not leave the secret half allocated.
    if (status) genkey_free(&pair->secret);
    return status;
}

twcStatus_t genkey_pair_sec_load(genkey_pair_t* pair, const binstr_t* bytes, const binstr_t* mask) {
    return genkey_load(pair ? &pair->secret : nullptr, bytes, mask);
}

void genkey_pair_wipe(genkey_pair_t* pair) {
    genkey_wipe(&pair->secret);
    twc_memreset_s(pair->public_key.data, pair->public_key.length);
}

void genkey_pair_free(genkey_pair_t* pair) {
    binstr_free(&pair->public_key);
    genkey_free(&pair->secret);
}
