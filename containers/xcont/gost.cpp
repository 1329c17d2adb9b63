#include "gostcontexts/calls.h"

#include <cstring>

#include "xcont/gost.h"

using kvr::gost::view;

namespace {

kvr::gost::Cipher cipher(const twcGost89Sbox_t* sbox, std::uint32_t mode, const type_u256* key,
                         const type_u64* iv = nullptr) {
    return {reinterpret_cast<twcSbox_t>(sbox), mode, key->bytes, iv ? iv->bytes : nullptr};
}

}  // namespace

void GOST_28147_89_Z_ECB(void* data, uint32_t length, const type_u256* key,
                         const twcGost89Sbox_t* sbox) {
    cipher(sbox, TWC_MODE_ECB, key).encrypt(view(data, length), static_cast<uint8_t*>(data));
}

void GOST_28147_89_R_ECB(void* data, uint32_t length, const type_u256* key,
                         const twcGost89Sbox_t* sbox) {
    cipher(sbox, TWC_MODE_ECB, key).decrypt(view(data, length), static_cast<uint8_t*>(data));
}

void GOST_28147_89_Z_CFB(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         const twcGost89Sbox_t* sbox) {
    cipher(sbox, TWC_MODE_CFB, key, iv).encrypt(view(data, length), static_cast<uint8_t*>(data));
}

void GOST_28147_89_R_CFB(void* data, uint32_t length, const type_u256* key, const type_u64* iv,
                         const twcGost89Sbox_t* sbox) {
    cipher(sbox, TWC_MODE_CFB, key, iv).decrypt(view(data, length), static_cast<uint8_t*>(data));
}

uint32_t GOST_28147_89_MAC(const void* data, uint32_t length, const type_u256* key,
                           const type_u64* start, const twcGost89Sbox_t* sbox) {
    uint8_t bytes[4] = {};
    cipher(sbox, TWC_MODE_MAC, key, start).mac(view(data, length), bytes);
    uint32_t mac;
    std::memcpy(&mac, bytes, sizeof mac);
    return mac;
}

int GOST_34_11_2012_hash_512_bit(const void* data, uint32_t length, type_u512* digest) {
    return kvr::gost::hash2012(view(data, length), 512, digest->bytes);
}

int GOST_34_11_2012_hash_256_bit(const void* data, uint32_t length, type_u256* digest) {
    return kvr::gost::hash2012(view(data, length), 256, digest->bytes);
}

int GOST_34_11_94_hash(const void* data, uint32_t length, const type_u256* start,
                       type_u256* digest) {
    return kvr::gost::hash94(view(data, length), start ? start->bytes : nullptr, digest->bytes);
}

int GOST_34_11_2012_HMAC_512_bit(const void* data, uint32_t length, const void* key,
                                 uint8_t key_length, type_u512* mac) {
    const binstr_t secret = kvr::gost::asString(view(key, key_length));
    const binstr_t message = kvr::gost::asString(view(data, length));
    return twcGostHmac2012_512(mac->bytes, &secret, &message);
}

int GOST_34_11_94_HMAC(const void* data, uint32_t length, const void* key, uint8_t key_length,
                       type_u256* mac) {
    const binstr_t secret = kvr::gost::asString(view(key, key_length));
    const binstr_t message = kvr::gost::asString(view(data, length));
    return twcGostHmac94(mac->bytes, &secret, &message);
}

int pkcs5_PBKDF2(const void* password, uint8_t password_length, const void* salt,
                 uint8_t salt_length, uint16_t iterations, type_u256* key) {
    return kvr::gost::deriveKey(twcpPKCS5GostDeriveKey94NoCheck, view(password, password_length),
                                view(salt, salt_length), iterations, key->bytes);
}

int pkcs5_PBKDF2_2012(const void* password, uint8_t password_length, const void* salt,
                      uint8_t salt_length, uint16_t iterations, type_u256* key) {
    return kvr::gost::deriveKey(twcpPKCS5GostDeriveKey2012NoCheck, view(password, password_length),
                                view(salt, salt_length), iterations, key->bytes);
}
