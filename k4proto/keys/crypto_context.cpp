#include "k4proto/keys/crypto_context.h"

#include <algorithm>

#include "gostcontexts/passwordseal.h"
#include "k4proto/keys/tw_log.h"

namespace legacyK3proto {
namespace {

using Mac = std::array<std::uint8_t, 8>;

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

bool fail(const char* message) {
    tw_log::err(message);
    return false;
}

/// The key that protects a record.
bool deriveKey(const K4SecContainer& password, const StoredPrivateKey& record,
               K4SecContainer& derived) {
    return generatePBKDF2(password, record.salt, sizeof record.salt, 2000, Key::size, derived);
}

}  // namespace

bool generatePBKDF2(const K4SecContainer& password, const unsigned char* salt,
                    unsigned long saltLength, int iterations, int keyLength,
                    K4SecContainer& derived) {
    if (keyLength < 1 || keyLength > 64) return false;
    K4SecContainer key;
    key.init(keyLength);
    kvr::gost::pbkdf2(password, {salt, saltLength}, std::max(iterations, 1),
                      {key.data(), key.size()});
    derived = std::move(key);
    return true;
}

bool encryptData(const unsigned char* key, const unsigned char* iv, unsigned char* mac, void* data,
                 unsigned long length) {
    const auto sealing = sealingKey(key);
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
    kvr::Wiped<StoredPrivateKey> fresh;  // holds the secrets until they are encrypted
    if (salt.size() != sizeof fresh.salt) return fail("encryptRas3Key: wrong salt size");
    std::ranges::copy(salt, fresh.salt);
    std::ranges::copy(key.body(), fresh.key);
    std::ranges::copy(seed.body(), fresh.seed);
    K4SecContainer derived;
    if (!deriveKey(password, fresh, derived))
        return fail("encryptRas3Key: could not generate PBKDF2");
    encryptData(derived.data(), fresh.salt, fresh.keyMac, fresh.key, sizeof fresh.key);
    encryptData(derived.data(), fresh.salt, fresh.seedMac, fresh.seed, sizeof fresh.seed);
    *record = fresh;
    return true;
}

bool decryptRas3Key(const StoredPrivateKey& record, K4MaskedSecContainer<32>* key,
                    K4MaskedSecContainer<40>* seed, const K4SecContainer& password) {
    kvr::Wiped<StoredPrivateKey> open(record);
    K4SecContainer derived;
    if (!deriveKey(password, open, derived))
        return fail("decryptRas3Key: could not generate PBKDF2");
    if (!decryptData(derived.data(), open.salt, open.keyMac, open.key, sizeof open.key))
        return fail("decryptRas3Key: could not decrypt key");
    if (!decryptData(derived.data(), open.salt, open.seedMac, open.seed, sizeof open.seed))
        return fail("decryptRas3Key: could not decrypt seed");
    key->assign(open.key, sizeof open.key);
    seed->assign(open.seed, sizeof open.seed);
    return true;
}

}  // namespace legacyK3proto
