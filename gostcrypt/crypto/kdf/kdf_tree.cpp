// KDF_TREE_GOSTR3411_2012_256 and KDF_GOSTR3411_2012_256 (RFC 7836).
#include "gostcrypt/crypto/cipher/block_cipher.h"
#include "gostcrypt/crypto/hash/hmac.h"
#include "gostcrypt/include/twcrypt/extra.h"
#include "gostcrypt/lib/util.h"

using namespace twc;

twcStatus_t twcKDFTree256(const genkey_t* key, const void* label, uint64_t label_length,
                          const void* seed, uint64_t seed_length, uint32_t counter_length,
                          uint64_t bits, void* out) {
    if (!isKey256(key) || !label || !label_length || !seed || !seed_length || !out ||
        counter_length < 1 || counter_length > 4)
        return TWC_STATUS_BAD_ARGUMENT;
    // Blocks are numbered from 1, so a one-byte counter reaches 255 blocks, or 255 * 256 = 65280
    // bits. Beyond that it would wrap and blocks would repeat.
    const std::uint64_t most_blocks = (1ull << 8 * counter_length) - 1;
    if (bits > 256 * most_blocks) return TWC_STATUS_BAD_ARGUMENT;

    PlainKey256 plain;
    unmask(*key, plain);
    Hmac mac(twcpHmacOpsGost2012_256, {plain.size(), plain.data()});

    const Hmac::Bytes name(static_cast<const std::uint8_t*>(label), label_length);
    const Hmac::Bytes salt(static_cast<const std::uint8_t*>(seed), seed_length);
    constexpr std::uint8_t separator[] = {0};
    const auto length = bigEndian(bits);
    // Leading zero bytes of the length are dropped: 512 is 0x0200 with 54 leading zero bits, so 54
    // / 8 = 6 bytes go and 02 00 remains. Zero is treated apart because __builtin_clzll(0) is
    // undefined.
    const std::size_t zeros = bits ? __builtin_clzll(bits) / 8 : 7;

    kvr::Wiped<Hmac::Value> block;
    std::uint64_t number = 0;
    for (HmacOutput rest(out, bits / 8); rest;) {
        // Only the counter differs from block to block. In big-endian order its low bytes come
        // last, so last(counter_length) keeps them.
        const auto counter = bigEndian(++number);
        rest.take(mac(block, {Hmac::Bytes(counter).last(counter_length), name, separator, salt,
                              Hmac::Bytes(length).subspan(zeros)}));
    }
    return TWC_STATUS_OK;
}

twcStatus_t twcKDF256(const genkey_t* key, const void* label, uint64_t label_length,
                      const void* seed, uint64_t seed_length, void* out) {
    // 256 bits are a single block, so `out` receives 32 bytes.
    return twcKDFTree256(key, label, label_length, seed, seed_length, 1, 256, out);
}
