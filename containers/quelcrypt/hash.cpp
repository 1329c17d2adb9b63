#include "quelcrypt/hash.h"

#include <cstddef>
#include <cstring>

#include "gostcontexts/calls.h"

using kvr::gost::view;

namespace {

using Context94 = kvr::Wiped<twcGostHash94Ctx_t>;
using Context2012 = kvr::Wiped<twcGostHash2012Ctx_t>;

/// Takes the context to where the stream is. Both keep the same four values.
void load(auto& context, const auto& stream) {
    static_assert(offsetof(std::remove_reference_t<decltype(context)>, buffered) ==
                  sizeof stream.values);
    std::memcpy(static_cast<void*>(&context), stream.values, sizeof stream.values);
    context.buffered = stream.pending;
}

void save(const auto& context, auto& stream) {
    std::memcpy(stream.values, static_cast<const void*>(&context), sizeof stream.values);
    stream.pending = static_cast<uint8_t>(context.buffered);
}

void start2012(uint32_t size, stream_hash_2012_t* stream) {
    Context2012 context;
    twcGostHash2012Init(&context, size);
    save(context, *stream);
}

int end2012(uint32_t size, void* digest, const stream_hash_2012_t* stream) {
    Context2012 context;
    twcGostHash2012Init(&context, size);
    load(context, *stream);
    return twcGostHash2012Finalize(&context, digest);
}

void hmac(decltype(twcGostHmac94) compute, kvr::gost::View data, kvr::gost::View key, void* mac) {
    const binstr_t secret = kvr::gost::asString(key), message = kvr::gost::asString(data);
    compute(mac, &secret, &message);
}

std::uint32_t rounds(uint16_t iterations) {
    return iterations ? iterations : 65536;
}

}  // namespace

int GOST_34_11_94_hash(const void* data, uint32_t length, const type_u256* start,
                       type_u256* digest) {
    return kvr::gost::hash94(view(data, length), start ? start->bytes : nullptr, digest->bytes);
}

void GOST_34_11_94_hash_init(const type_u256* start, stream_hash_t* stream) {
    *stream = {};
    if (start) stream->values[0] = *start;
}

void GOST_34_11_94_hash_write(const void* data, uint32_t length, stream_hash_t* stream) {
    Context94 context;
    twcGostHash94Init(&context, 0, nullptr);
    load(context, *stream);
    twcGostHash94Update(&context, data, length);
    save(context, *stream);
}

int GOST_34_11_94_hash_end(type_u256* digest, const stream_hash_t* stream) {
    Context94 context;
    twcGostHash94Init(&context, 0, nullptr);
    load(context, *stream);
    return twcGostHash94Finalize(&context, digest);
}

int GOST_34_11_2012_hash_256_bit(const void* data, uint32_t length, type_u256* digest) {
    return kvr::gost::hash2012(view(data, length), 256, digest->bytes);
}

int GOST_34_11_2012_hash_512_bit(const void* data, uint32_t length, type_u512* digest) {
    return kvr::gost::hash2012(view(data, length), 512, digest->bytes);
}

void GOST_34_11_2012_hash_256_init(stream_hash_2012_t* stream) {
    start2012(256, stream);
}

void GOST_34_11_2012_hash_512_init(stream_hash_2012_t* stream) {
    start2012(512, stream);
}

void GOST_34_11_2012_hash_write(const void* data, uint32_t length, stream_hash_2012_t* stream) {
    Context2012 context;
    // The size matters at the start and in the end.
    twcGostHash2012Init(&context, 512);
    load(context, *stream);
    twcGostHash2012Update(&context, data, length);
    save(context, *stream);
}

int GOST_34_11_2012_hash_256_end(type_u256* digest, const stream_hash_2012_t* stream) {
    return end2012(256, digest, stream);
}

int GOST_34_11_2012_hash_512_end(type_u512* digest, const stream_hash_2012_t* stream) {
    return end2012(512, digest, stream);
}

void GOST_34_11_94_HMAC(const void* data, uint32_t length, const void* key, uint8_t key_length,
                        type_u256* mac) {
    hmac(twcGostHmac94, view(data, length), view(key, key_length), mac);
}

void GOST_34_11_2012_HMAC_256_bit(const void* data, uint32_t length, const void* key,
                                  uint8_t key_length, type_u256* mac) {
    hmac(twcGostHmac2012_256, view(data, length), view(key, key_length), mac);
}

void GOST_34_11_2012_HMAC_512_bit(const void* data, uint32_t length, const void* key,
                                  uint8_t key_length, type_u512* mac) {
    hmac(twcGostHmac2012_512, view(data, length), view(key, key_length), mac);
}

void pkcs5_PBKDF2(const void* password, uint8_t password_length, const type_u256* salt,
                  uint16_t iterations, type_u256* key) {
    kvr::gost::deriveKey(twcpPKCS5GostDeriveKey94NoCheck, view(password, password_length),
                         salt->bytes, rounds(iterations), key->bytes);
}

void pkcs5_PBKDF2_2012(const void* password, uint8_t password_length, const void* salt,
                       uint16_t iterations, type_u256* key) {
    kvr::gost::deriveKey(twcpPKCS5GostDeriveKey2012NoCheck, view(password, password_length),
                         view(salt, 4), rounds(iterations), key->bytes);
}
