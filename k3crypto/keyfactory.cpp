#include "k3crypto/keyfactory.h"

#include <algorithm>

#include "common/require.h"
#include "gostcontexts/passwordseal.h"
#include "k3crypto/log.h"
#include "k3crypto/random/random.h"
#include "k3crypto/system.h"

using kvr::gost::PasswordSeal;

namespace {

using KeyFactory::PrivateKey;
using KeyFactory::Seed;

static_assert(sizeof(StoredPrivateKeyLegacy) == 96);

PasswordSeal::Bytes bytes(const SecContainer& container) {
    return {container.data(), container.size()};
}

PasswordSeal sealOf(const StoredPrivateKey& record, const SecContainer& password) {
    return {bytes(password), record.salt};
}

PasswordSeal sealOf(const StoredPrivateKeyLegacy& record, const SecContainer& password) {
    return {bytes(password), record.start, K3Proto::System::sharedKeys().legacy_record_key.data()};
}

/// `fresh` are the record's random bytes.
template <class Record, std::size_t Size>
bool encrypt(const PrivateKey& key, const Seed& seed,
             std::array<unsigned char, Size> Record::*fresh, Record* out,
             const SecContainer& password) {
    Record record;
    if (!K3CRYPTO::Random::isReady() ||
        !K3CRYPTO::Random::generate((record.*fresh).data(), Size, nullptr)) {
        Log::err("KeyFactory::encryptKey: random generator not ready");
        return false;
    }
    const PasswordSeal seal = sealOf(record, password);
    SecContainer plain;
    key.body(plain);
    seal.seal(bytes(plain), record.key);
    seed.body(plain);
    seal.seal(bytes(plain), record.seed);
    *out = record;
    return true;
}

template <class Record>
bool decrypt(const Record& record, PrivateKey* key, Seed* seed, const SecContainer& password) {
    const PasswordSeal seal = sealOf(record, password);
    FixedSecContainer<32> plainKey;
    if (!seal.open(record.key, {plainKey.data(), plainKey.size()})) {
        Log::err("KeyFactory::decryptKey: could not decrypt key");
        return false;
    }
    FixedSecContainer<40> plainSeed;
    if (!seal.open(record.seed, {plainSeed.data(), plainSeed.size()})) {
        Log::err("KeyFactory::decryptKey: could not decrypt seed");
        return false;
    }
    key->assign(plainKey);
    seed->assign(plainSeed);
    return true;
}

}  // namespace

bool KeyFactory::encryptKey(const PrivateKey& key, const Seed& seed, StoredPrivateKey* record,
                            const SecContainer& password) {
    return encrypt(key, seed, &StoredPrivateKey::salt, record, password);
}

bool KeyFactory::decryptKey(const StoredPrivateKey& record, PrivateKey* key, Seed* seed,
                            const SecContainer& password) {
    return decrypt(record, key, seed, password);
}

bool KeyFactory::decryptKeyOnly(const StoredPrivateKey& record, PrivateKey* key,
                                const SecContainer& password) {
    Seed seed;
    return decryptKey(record, key, &seed, password);
}

bool KeyFactory::decryptSeedOnly(const StoredPrivateKey& record, Seed* seed,
                                 const SecContainer& password) {
    PrivateKey key;
    return decryptKey(record, &key, seed, password);
}

bool KeyFactory::updateSeed(StoredPrivateKey& record, const SecContainer& password,
                            const Seed& newSeed) {
    PrivateKey key;
    if (!decryptKeyOnly(record, &key, password)) {
        Log::err("KeyFactory::updateSeed: could not decrypt container");
        return false;
    }
    if (encryptKey(key, newSeed, &record, password)) return true;
    Log::err("KeyFactory::updateSeed: could not encrypt container");
    return false;
}

bool KeyFactory::encryptKeyLegacy(const PrivateKey& key, const Seed& seed,
                                  StoredPrivateKeyLegacy* record, const SecContainer& password) {
    return encrypt(key, seed, &StoredPrivateKeyLegacy::start, record, password);
}

bool KeyFactory::decryptKeyLegacy(const StoredPrivateKeyLegacy& record, PrivateKey* key, Seed* seed,
                                  const SecContainer& password) {
    return decrypt(record, key, seed, password);
}

void KeyFactory::generatePBKDF2(const SecContainer& password, const unsigned char* salt,
                                std::size_t saltLength, int iterations, int outputLength,
                                SecContainer& out) {
    KVR_REQUIRE(outputLength >= 0);
    SecContainer derived;
    derived.init(outputLength);
    kvr::gost::pbkdf2(bytes(password), {salt, saltLength}, std::max(iterations, 1),
                      {derived.data(), derived.size()});
    out = std::move(derived);
}
