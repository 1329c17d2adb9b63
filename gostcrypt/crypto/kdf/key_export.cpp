// KExp15 and KImp15 of R 1323565.1.017-2018 (RFC 9189): a key travels encrypted together with its
// MAC, under two other keys.
#include <cstring>

#include "gostcrypt/crypto/calls.h"
#include "gostcrypt/crypto/cipher/block_cipher.h"
#include "gostcrypt/crypto/secret_bytes.h"
#include "gostcrypt/include/twcrypt/extra.h"
#include "gostcrypt/lib/util.h"

using namespace twc;

namespace {

bool present(const genkey_t* key) {
    return key && key->key.data;
}

}  // namespace

// Both work on IV | key | MAC. The MAC is that of everything before it, and everything after the IV
// is encrypted.

twcStatus_t twcKExp15(const genkey_t* key, const genkey_t* encryption_key, const genkey_t* mac_key,
                      const void* iv, uint64_t iv_length, uint32_t block_length, void* out,
                      binstr_t* out_length) {
    if (!present(key) || !present(encryption_key) || !present(mac_key) || !iv || !iv_length ||
        !isBlockLength(block_length) || !out_length)
        return TWC_STATUS_BAD_ARGUMENT;
    // The MAC is as long as a block: a 32-byte key takes 40 bytes with blocks of 8 and 48 with
    // blocks of 16.
    const std::uint64_t size = key->key.length + block_length;
    if (!out) {
        out_length->length = size;
        return TWC_STATUS_OK;
    }
    // The length has to match exactly; a larger buffer is refused too.
    if (out_length->length != size) return TWC_STATUS_LENGTH_MISMATCH;

    // IV, key and MAC lie side by side, so the MAC can run over IV and key as one span and the
    // encryption over key and MAC as another.
    const SecretBytes all(iv_length + size);
    if (!all) return TWC_STATUS_NO_MEMORY;
    binstr_t plain{key->key.length, all.data + iv_length};
    std::memcpy(all.data, iv, iv_length);
    genkey_unmask_to(key, &plain);
    const binstr_t covered{iv_length + plain.length, all.data};
    // The MAC goes right behind the key and has to be there before the encryption below, which
    // covers both.
    if (const auto status = gost15_mac_message(&covered, mac_key, TWC_MODE_MAC,
                                               plain.data + plain.length, block_length, 0, 0))
        return status;
    // Only key | MAC reaches `out`. The IV is not part of it, so the importing side has to get it
    // separately.
    return gost15_encrypt_message(plain.data, size, encryption_key, iv, iv_length, TWC_MODE_CTR,
                                  block_length, 0, out);
}

twcStatus_t twcKImp15(const void* in, uint64_t length, const genkey_t* encryption_key,
                      const genkey_t* mac_key, const void* iv, uint64_t iv_length,
                      uint32_t block_length, genkey_t* key) {
    if (!in || !length || !present(encryption_key) || !present(mac_key) || !iv || !iv_length ||
        !isBlockLength(block_length) || !key)
        return TWC_STATUS_BAD_ARGUMENT;
    // Keeps the subtraction below from wrapping around.
    if (length < block_length) return TWC_STATUS_LENGTH_MISMATCH;
    const std::uint64_t key_length = length - block_length;
    // A key without a buffer asks for the length: 40 bytes with blocks of 8 hold a key of 32.
    if (!key->key.data) {
        key->key.length = key_length;
        return TWC_STATUS_OK;
    }
    if (key->key.length != key_length) return TWC_STATUS_LENGTH_MISMATCH;

    const SecretBytes all(iv_length + length);
    if (!all) return TWC_STATUS_NO_MEMORY;
    // Decrypting to the place behind the IV rebuilds the layout over which twcKExp15 computed its
    // MAC.
    std::uint8_t* const plain = all.data + iv_length;
    std::memcpy(all.data, iv, iv_length);
    if (const auto status = gost15_decrypt_message(in, length, encryption_key, iv, iv_length,
                                                   TWC_MODE_CTR, block_length, 0, plain))
        return status;
    const binstr_t covered{iv_length + key_length, all.data};
    std::uint8_t mac[16];
    if (const auto status =
            gost15_mac_message(&covered, mac_key, TWC_MODE_MAC, mac, block_length, 0, 0))
        return status;
    // The key bytes of the caller are written only after the MAC has matched; a mismatch leaves
    // them as they were.
    if (!equalSecret(mac, plain + key_length, block_length)) return TWC_STATUS_FAILED;
    std::memcpy(key->key.data, plain, key_length);
    // Works on the plain bytes just copied, so it has to follow the memcpy.
    genkey_mask(key);
    return TWC_STATUS_OK;
}
