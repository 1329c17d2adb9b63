/*
 * Keeps a private key and a seed as the raw bytes of one StoredPrivateKey and leaves encryption
 * and decryption to legacyK3proto. load takes bytes after a size check alone, so a wrong password
 * or damaged content shows only when open decrypts them. extractPkey, extractSeed and updateSeed
 * all pass through open, which answers InvalidData until a load has succeeded; generate alone does
 * not unlock it.
 */
#include "k4proto/keys/pbkdf2_container.h"

#include <cstring>

#include "k4proto/keys/crypto_context.h"
#include "k4proto/log.h"

using legacyK3proto::StoredPrivateKey;

namespace crypto {

bool pbkdf2Container::load(const std::vector<char>& bytes) {
    if (bytes.size() != sizeof(StoredPrivateKey)) {
        k4proto::log::error("pbkdf2Container::load, illegal size {}", bytes.size());
        return false;
    }
    stored_ = bytes;
    loaded_ = true;
    return true;
}

bool pbkdf2Container::generate(const K4MaskedSecContainer<32>& pkey,
                               const K4MaskedSecContainer<40>& seed, const K4SecContainer& password,
                               const K4SecContainer& salt, unsigned long long) {
    StoredPrivateKey record;
    if (!legacyK3proto::encryptRas3Key(pkey, seed, &record, password, salt)) return false;
    const auto* bytes = reinterpret_cast<const char*>(&record);
    // Reached only after the encryption has succeeded, so a failure leaves the earlier bytes in
    // place. loaded_ stays as it was.
    stored_.assign(bytes, bytes + sizeof record);
    return true;
}

cryptoError pbkdf2Container::updateSeed(const K4MaskedSecContainer<40>& seed,
                                        const K4SecContainer& password) {
    K4MaskedSecContainer<32> pkey;
    // Opening the old record first shows that one is loaded and that the password fits it, so the
    // new seed is not sealed under a different password.
    if (const auto error = extractPkey(pkey, password); error != cryptoError::NoError) return error;
    K4SecContainer salt;
    // Reads the salt from the front of the stored bytes, which relies on salt being the first
    // member of StoredPrivateKey.
    salt.assign(stored_.data(), sizeof StoredPrivateKey::salt);
    return generate(pkey, seed, password, salt, 0) ? cryptoError::NoError
                                                   : cryptoError::UpdateSeedFail;
}

cryptoError pbkdf2Container::extractPkey(K4MaskedSecContainer<32>& pkey,
                                         const K4SecContainer& password) const {
    K4MaskedSecContainer<40> seed;
    return open(pkey, seed, password);
}

cryptoError pbkdf2Container::extractSeed(K4MaskedSecContainer<40>& seed,
                                         const K4SecContainer& password) const {
    K4MaskedSecContainer<32> pkey;
    return open(pkey, seed, password);
}

cryptoError pbkdf2Container::changePassword(const K4SecContainer&, const K4SecContainer&) {
    return cryptoError::InvalidData;
}

cryptoError pbkdf2Container::upgrage(const std::vector<char>&, const K4SecContainer&,
                                     const K4SecContainer&) {
    return cryptoError::InvalidData;
}

cryptoError pbkdf2Container::passwordSetTime(const K4SecContainer&, long&) const {
    return cryptoError::InvalidData;
}

cryptoError pbkdf2Container::open(K4MaskedSecContainer<32>& pkey, K4MaskedSecContainer<40>& seed,
                                  const K4SecContainer& password) const {
    if (!loaded_) {
        k4proto::log::error("pbkdf2Container::extractPkey, no load valid data");
        return cryptoError::InvalidData;
    }
    StoredPrivateKey record;
    // The vector holds plain chars, so they are copied into a real record. Both load and generate
    // leave exactly this many bytes.
    std::memcpy(&record, stored_.data(), sizeof record);
    // A failed decryption is reported as WrongPassword, whatever its cause.
    return legacyK3proto::decryptRas3Key(record, &pkey, &seed, password)
               ? cryptoError::NoError
               : cryptoError::WrongPassword;
}

std::shared_ptr<pkeyContainer> createPBKDF2Container() {
    return std::make_shared<pbkdf2Container>();
}

}  // namespace crypto
