// The key wrap of R 50.1.113-2016, section 4.6 (RFC 7836): UKM | encrypted key | MAC, under a key
// that the UKM diversifies.
#include <cstring>

#include "gostcrypt/crypto/cipher/block_cipher.h"
#include "gostcrypt/include/twcrypt/extra.h"
#include "gostcrypt/lib/util.h"

using namespace twc;

namespace {

constexpr std::size_t kKey = sizeof(PlainKey256), kMac = 4;
constexpr std::uint8_t R_50_1_113_4_6_label[] = {0x26, 0xBD, 0xB8, 0x78};
// In bytes. With the key and the MAC added, a wrapped key is 44 to 52 bytes long.
constexpr std::uint64_t kShortestUkm = 8, kLongestUkm = 16;

bool isMaskedKey(const genkey_t* key) {
    // Unwrapping masks the key within the caller's structure, so that key has to bring a mask. The
    // KEK only has to pass isKey256.
    return isKey256(key) && key->mask.data && key->mask.length;
}

// Derives the working key from the KEK with the whole UKM as the seed; encryption and MAC both use
// it. `cipher` has its key only when the status is TWC_STATUS_OK.
twcStatus_t setKey(Gost89& cipher, const genkey_t* kek, const std::uint8_t* ukm,
                   std::uint64_t ukm_length) {
    PlainKey256 diversified;
    if (const auto status = twcKDF256(kek, R_50_1_113_4_6_label, sizeof R_50_1_113_4_6_label, ukm,
                                      ukm_length, diversified.data()))
        return status;
    cipher.setKey(*gost89::preparedSbox(TWC_SBOX_TC26_Z), diversified.data(), false);
    return TWC_STATUS_OK;
}

std::uint32_t mac(const Gost89& cipher, const std::uint8_t* ukm, const PlainKey256& key) {
    // The first block of the UKM is the starting state. The rest of a longer UKM acts on the MAC
    // only through the derived key.
    gost89::Halves state = cipher.load(ukm);
    // 32 bytes in blocks of 8 make four steps, each of which XORs a block of the plain key into
    // the state first.
    for (std::size_t i = 0; i < kKey; i += Gost89::blockLength)
        state = gost89::macStep(*cipher.sbox, cipher.keys, state ^ cipher.load(&key[i]));
    // One 32-bit half of the state is the MAC, hence the 4 bytes of kMac.
    return state.n1;
}

}  // namespace

twcStatus_t twcKeyWrapTC26(const void* ukm, uint64_t ukm_length, const genkey_t* kek,
                           const genkey_t* key, void* out, uint64_t* out_length) {
    if (!ukm || ukm_length < kShortestUkm || ukm_length > kLongestUkm || !isKey256(kek) ||
        !isMaskedKey(key) || !out_length)
        return TWC_STATUS_BAD_ARGUMENT;
    const std::uint64_t size = ukm_length + kKey + kMac;
    // A null buffer or a length of zero asks for the size, for instance 8 + 32 + 4 = 44.
    if (!out || !*out_length) {
        *out_length = size;
        return TWC_STATUS_OK;
    }
    if (*out_length < size) return TWC_STATUS_OVERFLOW;

    const auto* seed = static_cast<const std::uint8_t*>(ukm);
    kvr::Wiped<Gost89> cipher;
    if (const auto status = setKey(cipher, kek, seed, ukm_length)) return status;
    PlainKey256 plain;
    unmask(*key, plain);
    // The MAC is that of the plain key, so unwrapping has to decrypt before it can compute its
    // own.
    const std::uint32_t check = mac(cipher, seed, plain);
    auto* at = static_cast<std::uint8_t*>(out);
    // memmove allows for a UKM that already lies in `out`. Key setup and MAC have read it by now,
    // and nothing below reads it again.
    std::memmove(at, ukm, ukm_length);
    cipher.encrypt(plain.data(), at + ukm_length, kKey / Gost89::blockLength);
    std::memcpy(at + ukm_length + kKey, &check, kMac);
    return TWC_STATUS_OK;
}

twcStatus_t twcKeyUnwrapTC26(const genkey_t* kek, const void* wrapped, uint64_t length,
                             genkey_t* key) {
    if (!isKey256(kek) || !wrapped || length < kShortestUkm + kKey + kMac ||
        length > kLongestUkm + kKey + kMac || !isMaskedKey(key))
        return TWC_STATUS_BAD_ARGUMENT;
    const auto* ukm = static_cast<const std::uint8_t*>(wrapped);
    // The UKM has no length field; its length is what the key and the MAC leave over, as in 44 -
    // 32 - 4 = 8. The bounds checked above keep it between 8 and 16.
    const std::uint64_t ukm_length = length - kKey - kMac;
    kvr::Wiped<Gost89> cipher;
    if (const auto status = setKey(cipher, kek, ukm, ukm_length)) return status;
    PlainKey256 plain;
    cipher.decrypt(ukm + ukm_length, plain.data(), kKey / Gost89::blockLength);
    const std::uint32_t check = mac(cipher, ukm, plain);
    std::memcpy(key->key.data, plain.data(), kKey);
    genkey_mask(key);
    return equalSecret(&check, ukm + ukm_length + kKey, kMac) ? TWC_STATUS_OK : TWC_STATUS_FAILED;
}
