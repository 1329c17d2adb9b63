/*
 * Encrypts data in place with GOST 28147-89 beside a MAC, and seals a private key together with
 * its seed under a password. For data, one loaded key object serves both the MAC and the cipher,
 * and decryption takes the two steps in the opposite order. For the private key, the salt is
 * stored in the record, so opening needs just the record and the password.
 */
#include "k4proto/keys/crypto_context.h"

#include <algorithm>

#include "gostcontexts/passwordseal.h"
#include "k4proto/log.h"

using k4proto::log::fail;

namespace legacyK3proto {
namespace {

using Mac = std::array<std::uint8_t, 8>;

// Encryption and decryption must agree on the S-box, so it is set here for the MAC and the cipher
// alike.
std::shared_ptr<Key> sealingKey(const unsigned char* bytes) {
    const auto key = load_key(bytes);
    key->set_sbox(StandartSbox::Hash94);
    return key;
}

Mac macOf(const std::shared_ptr<Key>& key, const void* data, unsigned long length) {
    const auto context = create_imit_context(key);
    context->imit(data, length);
    Mac mac;
    context->result(mac.data());
    return mac;
}

std::span<const std::uint8_t> bytes(const K4SecContainer& secret) {
    return {secret.data(), secret.size()};
}

}  // namespace

bool generatePBKDF2(const K4SecContainer& password, const unsigned char* salt,
                    unsigned long saltLength, int iterations, int keyLength,
                    K4SecContainer& derived) {
    if (keyLength < 1 || keyLength > 64) return false;
    K4SecContainer key;
    key.init(keyLength);
    // A count of zero or less runs as one iteration: -5 derives the same key as 1.
    kvr::gost::pbkdf2(password, {salt, saltLength}, std::max(iterations, 1),
                      {key.data(), key.size()});
    derived = std::move(key);
    return true;
}

bool encryptData(const unsigned char* key, const unsigned char* iv, unsigned char* mac, void* data,
                 unsigned long length) {
    const auto sealing = sealingKey(key);
    // Must come before the cipher, which overwrites the plain data that the MAC covers.
    std::ranges::copy(macOf(sealing, data, length), mac);
    create_cfb_context(sealing, iv)->encrypt(data, data, length);
    return true;
}

bool decryptData(const unsigned char* key, const unsigned char* iv, const unsigned char* mac,
                 void* data, unsigned long length) {
    const auto sealing = sealingKey(key);
    create_cfb_context(sealing, iv)->decrypt(data, data, length);
    return std::ranges::equal(macOf(sealing, data, length), std::span(mac, sizeof(Mac)));
}

bool encryptRas3Key(const K4MaskedSecContainer<32>& key, const K4MaskedSecContainer<40>& seed,
                    StoredPrivateKey* record, const K4SecContainer& password,
                    const K4SecContainer& salt) {
    if (salt.size() != sizeof record->salt) return fail(false, "encryptRas3Key: wrong salt size");
    std::ranges::copy(salt, record->salt.begin());
    const kvr::gost::PasswordSeal seal(bytes(password), record->salt);
    // The container that `body()` returns lives to the end of the statement, so the span into it
    // stays valid during the call.
    seal.seal(bytes(key.body()), record->key);
    seal.seal(bytes(seed.body()), record->seed);
    return true;
}

bool decryptRas3Key(const StoredPrivateKey& record, K4MaskedSecContainer<32>* key,
                    K4MaskedSecContainer<40>* seed, const K4SecContainer& password) {
    const kvr::gost::PasswordSeal seal(bytes(password), record.salt);
    // Both parts are opened into locals first, so a failure on the seed leaves the caller's key
    // untouched too.
    K4FixedSecContainer<32> plainKey;
    if (!seal.open(record.key, {plainKey.data(), plainKey.size()}))
        return fail(false, "decryptRas3Key: could not decrypt key");
    K4FixedSecContainer<40> plainSeed;
    if (!seal.open(record.seed, {plainSeed.data(), plainSeed.size()}))
        return fail(false, "decryptRas3Key: could not decrypt seed");
    key->assign(plainKey);
    seed->assign(plainSeed);
    return true;
}

}  // namespace legacyK3proto
