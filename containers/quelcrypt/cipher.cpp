#include "quelcrypt/cipher.h"

#include <algorithm>
#include <cstring>

#include "common/hex.h"
#include "gostcontexts/calls.h"
#include "quelcrypt/library.h"

using kvr::gost::view;

namespace {

kvr::gost::Cipher cipher(std::uint32_t mode, const type_u256* key, const type_u64* iv,
                         uint8_t sbox) {
    return {TWCrypt_sbox(sbox), mode, key->bytes, iv ? iv->bytes : nullptr};
}

void encrypt(void* data, uint32_t length, kvr::gost::Cipher cipher) {
    cipher.encrypt(view(data, length), static_cast<uint8_t*>(data));
}

void decrypt(void* data, uint32_t length, kvr::gost::Cipher cipher) {
    cipher.decrypt(view(data, length), static_cast<uint8_t*>(data));
}

/// A context whose running values the caller keeps.
kvr::Wiped<twcGost89Ctx_t> context(std::uint32_t mode, uint8_t sbox) {
    kvr::Wiped<twcGost89Ctx_t> context;
    twcGost89CtxInit(&context, 1, TWCrypt_sbox(sbox));
    twcGost89SetMode(&context, mode, 0);
    return context;
}

constexpr uint8_t not_started = 255;

}  // namespace

void GOST_28147_89_Z_ECB(void* data, uint32_t length, const type_u256* key, uint8_t sbox) {
    encrypt(data, length, cipher(TWC_MODE_ECB, key, nullptr, sbox));
}

void GOST_28147_89_R_ECB(void* data, uint32_t length, const type_u256* key, uint8_t sbox) {
    decrypt(data, length, cipher(TWC_MODE_ECB, key, nullptr, sbox));
}

void GOST_28147_89_Z_CFB(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         uint8_t sbox) {
    encrypt(data, length, cipher(TWC_MODE_CFB, key, iv, sbox));
}

void GOST_28147_89_R_CFB(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         uint8_t sbox) {
    decrypt(data, length, cipher(TWC_MODE_CFB, key, iv, sbox));
}

void GOST_28147_89_Z_CBC(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         uint8_t sbox) {
    decrypt(data, length, cipher(TWC_MODE_CBC, key, iv, sbox));
}

void GOST_28147_89_R_CBC(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         uint8_t sbox) {
    encrypt(data, length, cipher(TWC_MODE_CBC, key, iv, sbox));
}

void GOST_28147_89_ZR_CTR(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                          uint8_t sbox) {
    encrypt(data, length, cipher(TWC_MODE_CTR, key, iv, sbox));
}

void GOST_28147_89_ZR_CTR_init(const type_u256* key, const type_u64* iv, uint8_t sbox,
                               stream_GOST_CTR_t* stream) {
    *stream = {*key, iv ? *iv : type_u64{}, not_started, {}, sbox};
}

void GOST_28147_89_ZR_CTR_step(void* data, uint32_t length, stream_GOST_CTR_t* stream) {
    if (length == 0) return;
    auto running = context(TWC_MODE_CTR, stream->sbox);
    if (stream->position == not_started) {
        twcGost89SetStateSimple(&running, stream->counter.bytes);
    } else {
        std::ranges::copy(stream->counter.bytes, running.state[0]);
        std::ranges::copy(stream->block.bytes, running.block[0]);
        running.position[0] = stream->position;
    }
    const genkey_t key = kvr::gost::asKey(stream->key.bytes);
    twcGost89EncryptSimple(&running, &key, data, data, length);
    std::ranges::copy(running.state[0], stream->counter.bytes);
    std::ranges::copy(running.block[0], stream->block.bytes);
    stream->position = running.position[0];
}

uint32_t GOST_28147_89_MAC(const void* data, uint32_t length, const type_u256* key,
                           const type_u64* iv, uint8_t sbox) {
    uint8_t bytes[4] = {};
    cipher(TWC_MODE_MAC, key, iv, sbox).mac(view(data, length), bytes);
    uint32_t mac;
    std::memcpy(&mac, bytes, sizeof mac);
    return mac;
}

void GOST_28147_89_MAC_init(const type_u256* key, uint8_t sbox, stream_MAC_t* stream) {
    *stream = {*key, {}, {}, sbox, 0};
}

uint32_t GOST_28147_89_MAC_step(const void* data, uint32_t length, stream_MAC_t* stream) {
    auto running = context(TWC_MODE_MAC, stream->sbox);
    std::ranges::copy(stream->chain.bytes, running.state[0]);
    std::ranges::copy(stream->chain.bytes, running.mac[0]);
    const genkey_t key = kvr::gost::asKey(stream->key.bytes);
    twcGost89MACSimple(&running, &key, stream->block.bytes, stream->pending);
    twcGost89MACSimple(&running, &key, data, length);
    std::ranges::copy(running.state[0], stream->chain.bytes);
    std::ranges::copy(running.block[0], stream->block.bytes);
    stream->pending = running.position[0];
    uint32_t mac;
    std::memcpy(&mac, running.mac[0], sizeof mac);
    return mac;
}

void GOST_28147_89_padding(const uint8_t* source, uint8_t count, uint8_t* block, uint8_t numbers) {
    if (count == 0 || count >= 8) return;
    std::copy_n(source, count, block);
    std::fill(block + count, block + 8, numbers ? 8 - count : 0);
}

void GOST_28147_89_key_mesh(type_u256* key, type_u64* iv, uint8_t sbox) {
    using namespace kvr::literals;
    constexpr auto constant =
        "6900722264c904238d3adb9646e92ac418feac9400ed0712c086dcc2ef4ca92b"_hex;
    kvr::Wiped<type_u256> next;
    std::ranges::copy(constant, next.bytes);
    GOST_28147_89_R_ECB(&next, sizeof next, key, sbox);
    *key = next;
    if (iv) GOST_28147_89_Z_ECB(iv, sizeof *iv, key, sbox);
}

void GOST_28147_89_Key_Wrap(type_u256* out, uint8_t* mac, const type_u64* ukm, const type_u256* kek,
                            const type_u256* cek, uint8_t sbox) {
    const uint32_t value = GOST_28147_89_MAC(cek, sizeof *cek, kek, ukm, sbox);
    std::memcpy(mac, &value, sizeof value);
    *out = *cek;
    GOST_28147_89_Z_ECB(out, sizeof *out, kek, sbox);
}

int GOST_28147_89_Key_Unwrap(type_u256* out, const type_u64* ukm, const type_u256* kek,
                             const type_u256* wrapped, const uint8_t* mac, uint8_t sbox) {
    *out = *wrapped;
    GOST_28147_89_R_ECB(out, sizeof *out, kek, sbox);
    const uint32_t value = GOST_28147_89_MAC(out, sizeof *out, kek, ukm, sbox);
    return std::memcmp(mac, &value, sizeof value) ? 1 : 0;
}
