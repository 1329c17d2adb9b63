#include <algorithm>

#include "common/hex.h"
#include "gostcrypt/include/twcrypt/cipher.h"
#include "gostcrypt/lib/selftest.h"

using namespace kvr::literals;

namespace {

constexpr auto plaintext = "6357b6fc8f3f31404e2ca3f42c531051"_hex;
constexpr auto ciphertext = "90e095711e8071ed8dbcfbbf1dc3f82b"_hex;  // with the S-box of TC 26

using Text = std::array<std::uint8_t, 16>;

twcStatus_t crypt(decltype(twcGost89EncryptSimple)* direction, twcSbox_t sbox, const Text& in,
                  Text& out) {
    auto bytes = "1dde80d7c81decb2c4ef791357f4258bce4d4e05167b0edb863abeb237214c8a"_hex;
    const genkey_t key{{bytes.size(), bytes.data()}, {}, {}, TWC_MASK_NONE};
    twcGost89Ctx_t context;
    if (const auto status = twcGost89CtxInit(&context, 1, sbox)) return status;
    if (const auto status = twcGost89SetMode(&context, TWC_MODE_ECB, 0)) return status;
    return direction(&context, &key, in.data(), out.data(), in.size());
}

/// Encrypts and decrypts again; `expected` is not known for every S-box.
twcStatus_t check(twcSbox_t sbox, const Text* expected) {
    Text encrypted, decrypted;
    if (const auto status = crypt(twcGost89EncryptSimple, sbox, plaintext, encrypted))
        return status;
    if (const auto status = crypt(twcGost89DecryptSimple, sbox, encrypted, decrypted))
        return status;
    const bool right = decrypted == plaintext && (!expected || encrypted == *expected);
    return right ? TWC_STATUS_OK : TWC_STATUS_FAILED;
}

}  // namespace

twcStatus_t twc::gost89_self_test() {
    return check(TWC_SBOX_TC26_Z, &ciphertext);
}

twcStatus_t twc::gost89_self_test_RDP_SBOXes() {
    for (const twcSbox_t sbox : {TWC_SBOX_RDP_A, TWC_SBOX_RDP_003, TWC_SBOX_RDP_006})
        if (const auto status = check(sbox, nullptr)) return status;
    return TWC_STATUS_OK;
}
