// Files with a private key.
#include "k4proto/import/profile.h"
#include "k4proto/import/profile_parts.h"
#include "k4proto/import/pu_keyconv.h"

namespace k4proto::profile {
namespace {

int convert(const Container& container, const Bytes& file, const K4SecContainer& password,
            const K4MaskedSecContainer<40>& seed, ProfileAdaptParams<char>& params) {
    // Starts as zeros, and the signature stays so: validateTopSecretKeyImpl fills in only what
    // follows it.
    topsecretkey_struct record{};
    if (!validateTopSecretKeyImpl(file, &record)) return wrongFormat;
    K4MaskedSecContainer<32> key;
    // Passes on 3 or 4 from decryptPrivateKey, so a missing built-in key can be told from a wrong
    // password.
    if (const int error = decryptPrivateKey(&record.key, password, key)) return error;
    // The key is sealed under the password that opened it, so the time from the file still
    // applies, converted to seconds since 1970.
    auto sealed =
        seal(container, key, seed, password,
             static_cast<unsigned long long>(windowsTickToUnixSeconds(record.passwordSetTime)));
    // The caller's record is written only after this check and keeps its old container on any
    // failure.
    if (sealed.empty()) return notSealed;
    params.keyContainer = std::move(sealed);
    return success;
}

}  // namespace

bool validateTopSecretKey(const Bytes& file) {
    // Without a record only the signature is checked and nothing is decrypted, so no password is
    // needed.
    return validateTopSecretKeyImpl(file, nullptr);
}

int convertTopSecretKeyPkcs15(const Bytes& file, const K4SecContainer& password,
                              const K4MaskedSecContainer<40>& seed,
                              ProfileAdaptParams<char>& params) {
    return convert(pkcs15, file, password, seed, params);
}

int convertTopSecretKeyPBKDF2(const Bytes& file, const K4SecContainer& password,
                              const K4MaskedSecContainer<40>& seed,
                              ProfileAdaptParams<char>& params) {
    // Keeps no time.
    constexpr Container pbkdf2{
        &crypto::createPBKDF2Container, 32, "encryptKey random can`t set seed",
        "encryptKey random can`t generate salt", "encryptKey can`t generate PBKDF2"};
    return convert(pbkdf2, file, password, seed, params);
}

}  // namespace k4proto::profile
