/*
 * Runs libtwcrypt's cipher, MAC, hashes and key derivation directly on the caller's memory. Spans
 * are first turned into the library's string and key structures, which point at the same bytes, so
 * those bytes must outlive their use; a Cipher therefore needs its key's memory for as long as it
 * lives. Failures come back as the library's status, where zero means success.
 */
#include "gostcontexts/calls.h"

#include <algorithm>

namespace kvr::gost {

binstr_t asString(View bytes) {
    binstr_t string;
    __binstr_init(&string, bytes.data(), bytes.size());
    return string;
}

genkey_t asKey(View bytes) {
    // Neither a mask nor its bytes: the key is used as it stands.
    return {asString(bytes), {}, {}, TWC_MASK_NONE};
}

Cipher::Cipher(twcSbox_t sbox, std::uint32_t mode, View key, const std::uint8_t* iv)
    : key_(asKey(key)) {
    // An unusable S-box shows in the status of what follows.
    twcGost89CtxInit(&context_, 1, sbox);
    twcGost89SetMode(&context_, mode, 0);
    if (iv) twcGost89SetStateSimple(&context_, iv);
}

twcStatus_t Cipher::encrypt(View in, std::uint8_t* out) {
    // Nothing to do, and an empty span may have a null pointer, which thus never reaches the
    // library.
    if (in.empty()) return TWC_STATUS_OK;
    return twcGost89EncryptSimple(&context_, &key_, in.data(), out, in.size());
}

twcStatus_t Cipher::decrypt(View in, std::uint8_t* out) {
    if (in.empty()) return TWC_STATUS_OK;
    return twcGost89DecryptSimple(&context_, &key_, in.data(), out, in.size());
}

twcStatus_t Cipher::mac(View message, std::uint8_t* out) {
    // The library hands out 8 bytes; only the first 4 go to `out`, which needs no more room than
    // that.
    std::uint8_t value[8];
    if (const auto status = twcGost89MACSimple(&context_, &key_, message.data(), message.size()))
        return status;
    if (const auto status = twcGost89MACGetValue(&context_, value)) return status;
    std::copy_n(value, 4, out);
    return TWC_STATUS_OK;
}

twcStatus_t hash2012(View data, std::uint32_t bits, std::uint8_t* digest) {
    Wiped<twcGostHash2012Ctx_t> context;
    twcGostHash2012Init(&context, bits);
    twcGostHash2012Update(&context, data.data(), data.size());
    return twcGostHash2012Finalize(&context, digest);
}

twcStatus_t hash94(View data, const std::uint8_t* start, std::uint8_t* digest) {
    Wiped<twcGostHash94Ctx_t> context;
    twcGostHash94Init(&context, 0, start);
    twcGostHash94Update(&context, data.data(), data.size());
    return twcGostHash94Finalize(&context, digest);
}

twcStatus_t deriveKey(Derivation& derive, View password, View salt, std::uint32_t iterations,
                      std::span<std::uint8_t> key) {
    const binstr_t secret = asString(password), start = asString(salt);
    // This structure points at the caller's `key`, so the derived bytes land there without a copy,
    // and the span's size sets how many are asked for.
    genkey_t out = asKey(key);
    twcPKCS5Request_t request{};
    request.key = &out;
    request.iterations = iterations;
    request.password = &secret;
    request.salt = &start;
    return derive(&request);
}

}  // namespace kvr::gost
