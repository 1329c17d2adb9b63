/*
 * Checks the block cipher through the public context calls in ECB mode. The TC 26 S-box is
 * compared with a known ciphertext, while the RDP boxes are checked by a round trip alone.
 */
#include "common/hex.h"
#include "gostcrypt/crypto/checks.h"
#include "gostcrypt/include/twcrypt/cipher.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;
using namespace twc;

namespace {

constexpr auto plaintext = "6357b6fc8f3f31404e2ca3f42c531051"_hex;
constexpr auto ciphertext = "90e095711e8071ed8dbcfbbf1dc3f82b"_hex;  // with the S-box of TC 26

/// Encrypts and decrypts again; `expected` is not known for every S-box.
void check(twcSbox_t sbox, std::span<const std::uint8_t> expected = {}) {
    constexpr auto bytes = "1dde80d7c81decb2c4ef791357f4258bce4d4e05167b0edb863abeb237214c8a"_hex;
    const genkey_t key = asKey(bytes);
    twcGost89Ctx_t context;
    must(twcGost89CtxInit(&context, 1, sbox));
    must(twcGost89SetMode(&context, TWC_MODE_ECB, 0));
    // The copy is encrypted and decrypted in place, so plaintext stays intact for the final
    // comparison. Its 16 bytes are two whole blocks, as ECB requires.
    auto text = plaintext;
    must(twcGost89EncryptSimple(&context, &key, text.data(), text.data(), text.size()));
    if (!expected.empty()) mustEqual(text, expected);
    must(twcGost89DecryptSimple(&context, &key, text.data(), text.data(), text.size()));
    mustEqual(text, plaintext);
}

}  // namespace

twcStatus_t twc::gost89_self_test() {
    return firstFailure([] { check(TWC_SBOX_TC26_Z, ciphertext); });
}

twcStatus_t twc::gost89_self_test_RDP_SBOXes() {
    // Without known ciphertexts, this shows that decryption undoes encryption, not that the tables
    // hold the right values.
    return firstFailure([] {
        for (const twcSbox_t sbox : {TWC_SBOX_RDP_A, TWC_SBOX_RDP_003, TWC_SBOX_RDP_006})
            check(sbox);
    });
}
