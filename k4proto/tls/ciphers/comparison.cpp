#include "k4proto/tls/ciphers/comparison.h"

#include <openssl/engine.h>

#include <numeric>
#include <vector>

#include "k4proto/keys/openssl.h"

namespace tls {
namespace {

using osslwrap::Owned;
using MacContext = Owned<EVP_MD_CTX, EVP_MD_CTX_free>;

/// Protects a few records as TLS does, and answers what comes of it: nothing when a step fails.
std::vector<std::uint8_t> protect(const Suite& suite, const EVP_CIPHER* cipher, const EVP_MD* mac,
                                  int keyType) {
    std::array<std::uint8_t, 32> secret;
    std::iota(secret.begin(), secret.end(), 1);
    const Owned<EVP_CIPHER_CTX, EVP_CIPHER_CTX_free> encryption(EVP_CIPHER_CTX_new());
    const Owned<EVP_PKEY, EVP_PKEY_free> key(
        EVP_PKEY_new_mac_key(keyType, nullptr, secret.data(), secret.size()));
    const MacContext all(EVP_MD_CTX_new());
    if (!key ||
        EVP_CipherInit_ex(encryption.get(), cipher, nullptr, secret.data(), secret.data(), 1) <=
            0 ||
        EVP_DigestSignInit_ex(all.get(), nullptr, EVP_MD_get0_name(mac), nullptr, nullptr,
                              key.get(), nullptr) <= 0)
        return {};

    std::vector<std::uint8_t> out;
    // Keys change within the long record, and from one number to the next.
    for (const auto& [number, length] : {std::pair{0ull, 40u}, {1ull, 5000u}, {1ull << 40, 15u}}) {
        std::uint64_t counter = __builtin_bswap64(number);
        const MacContext ofRecord(EVP_MD_CTX_new());
        EVP_MD_CTX* const used = suite.hasRecordKeys ? ofRecord.get() : all.get();
        if (suite.hasRecordKeys &&
            (EVP_MD_CTX_copy_ex(used, all.get()) <= 0 ||
             EVP_MD_CTX_ctrl(used, EVP_MD_CTRL_TLSTREE, 0, &counter) <= 0 ||
             EVP_CIPHER_CTX_ctrl(encryption.get(), EVP_CTRL_TLSTREE, 0, &counter) <= 0))
            return {};
        std::vector<std::uint8_t> record(length, 'x');
        std::array<std::uint8_t, 16> value;
        std::size_t valueLength = value.size();
        if (EVP_DigestSignUpdate(used, record.data(), length) <= 0 ||
            EVP_DigestSignFinal(used, value.data(), &valueLength) <= 0 ||
            EVP_Cipher(encryption.get(), record.data(), record.data(), length) <= 0)
            return {};
        out.insert(out.end(), record.begin(), record.end());
        out.insert(out.end(), value.begin(), value.begin() + valueLength);
    }
    return out;
}

}  // namespace

bool agreesWithEngine(const Suite& suite, const Methods& ours) {
    const Owned<ENGINE, ENGINE_free> gost(ENGINE_by_id("gost"));
    const auto made = protect(suite, ours.cipher, ours.mac, macKeyType());
    return !made.empty() && made == protect(suite, ENGINE_get_cipher(gost.get(), suite.cipher),
                                            ENGINE_get_digest(gost.get(), suite.mac), suite.mac);
}

}  // namespace tls
