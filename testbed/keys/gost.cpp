/*
 * Wraps libgcrypt's handles in functions that take views and return new byte vectors, and builds
 * the Magma MAC by hand on top. encrypt is the base of magma, which magmaMac calls block by block.
 * The functions start the library themselves, so callers need no set-up, and an error that reaches
 * must() becomes a std::runtime_error.
 */
#include "testbed/keys/gost.h"

#include <gcrypt.h>

#include <algorithm>
#include <stdexcept>

namespace testbed {
namespace {

void must(gcry_error_t error) {
    if (error) throw std::runtime_error(gcry_strerror(error));
}

void startLibrary() {
    // Runs once, even with several threads. gcry_check_version comes first because it initializes
    // the library; a failure is remembered and thrown again on later calls.
    static const bool started =
        gcry_check_version(nullptr) && !gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0);
    if (!started) throw std::runtime_error("libgcrypt does not start");
}

Bytes hash(int algorithm, View data) {
    startLibrary();
    // Both algorithms used here give 32 bytes. libgcrypt writes the digest without being told the
    // size of the buffer.
    Bytes digest(32);
    gcry_md_hash_buffer(algorithm, digest.data(), data.data(), data.size());
    return digest;
}

/// One block. Magma is GOST 28147-89 with the bytes of all words the other way round.
Bytes magma(View key, Bytes block) {
    Bytes turned(key.begin(), key.end());
    // Bytes 0 1 2 3 of a key word become 3 2 1 0, so the key's length must be a multiple of 4. The
    // block is reversed as a whole, which also swaps its two halves.
    for (auto word = turned.begin(); word != turned.end(); word += 4) std::reverse(word, word + 4);
    std::ranges::reverse(block);
    block = encrypt(newTable, turned, {}, block);
    std::ranges::reverse(block);
    return block;
}

}  // namespace

Bytes encrypt(const char* table, View key, View iv, View data) {
    startLibrary();
    gcry_cipher_hd_t cipher;
    // Without an IV the data must consist of whole blocks of 8 bytes; CFB takes any length and
    // keeps it.
    must(gcry_cipher_open(&cipher, GCRY_CIPHER_GOST28147,
                          iv.empty() ? GCRY_CIPHER_MODE_ECB : GCRY_CIPHER_MODE_CFB, 0));
    must(gcry_cipher_ctl(cipher, GCRYCTL_SET_SBOX, const_cast<char*>(table), 0));
    must(gcry_cipher_setkey(cipher, key.data(), key.size()));
    if (!iv.empty()) must(gcry_cipher_setiv(cipher, iv.data(), iv.size()));
    Bytes out(data.size());
    must(gcry_cipher_encrypt(cipher, out.data(), out.size(), data.data(), data.size()));
    gcry_cipher_close(cipher);
    return out;
}

Bytes mac(View key, View data, const char* table) {
    startLibrary();
    gcry_mac_hd_t context;
    must(gcry_mac_open(&context, GCRY_MAC_GOST28147_IMIT, 0, nullptr));
    must(gcry_mac_ctl(context, GCRYCTL_SET_SBOX, const_cast<char*>(table), 0));
    must(gcry_mac_setkey(context, key.data(), key.size()));
    must(gcry_mac_write(context, data.data(), data.size()));
    Bytes value(8);
    std::size_t length = value.size();
    must(gcry_mac_read(context, value.data(), &length));
    gcry_mac_close(context);
    return value;
}

Bytes magmaMac(View key, View data) {
    // Shifts the block left by one bit as a big-endian number, and folds a lost top bit back in as
    // 0x1B: 80 00 .. 00 becomes 00 .. 00 1B. Going from the front, block[i + 1] is still unshifted
    // when it is read.
    const auto doubled = [](Bytes block) {
        const bool carry = block[0] & 0x80;
        for (std::size_t i = 0; i < block.size(); ++i)
            block[i] = static_cast<std::uint8_t>(block[i] << 1 |
                                                 (i + 1 < block.size() ? block[i + 1] >> 7 : 0));
        if (carry) block.back() ^= 0x1B;
        return block;
    };
    Bytes whitening = doubled(magma(key, Bytes(8)));
    Bytes padded(data.begin(), data.end());
    // Data that does not fill its last block is doubled for once more and padded: 13 bytes get
    // 0x80 and two zeros, which makes 16. Data of 16 bytes stays as it is, and the different
    // whitening keeps the two cases apart.
    if (padded.size() % 8) {
        whitening = doubled(whitening);
        padded.push_back(0x80);
        padded.resize((padded.size() + 7) / 8 * 8);
    }
    for (std::size_t i = 0; i < 8; ++i) padded[padded.size() - 8 + i] ^= whitening[i];
    Bytes value(8);
    for (std::size_t at = 0; at < padded.size(); at += 8) {
        for (std::size_t i = 0; i < 8; ++i) value[i] ^= padded[at + i];
        value = magma(key, value);
    }
    return value;
}

Bytes hash94(View data) {
    return hash(GCRY_MD_GOSTR3411_CP, data);
}

Bytes hash2012(View data) {
    return hash(GCRY_MD_STRIBOG256, data);
}

Bytes pbkdf2(std::string_view password, View salt) {
    startLibrary();
    Bytes key(32);
    must(gcry_kdf_derive(password.data(), password.size(), GCRY_KDF_PBKDF2, GCRY_MD_STRIBOG512,
                         salt.data(), salt.size(), 2000, key.size(), key.data()));
    return key;
}

}  // namespace testbed
