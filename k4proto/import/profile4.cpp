// Connection profiles of version 4: a JSON document, which may be encrypted.
#include <algorithm>
#include <optional>

#include "common/base64.h"
#include "common/hex.h"
#include "common/json.h"
#include "common/wipe.h"
#include "k4proto/certificates/p7b.h"
#include "k4proto/import/profile.h"
#include "k4proto/import/profile_parts.h"
#include "k4proto/import/pu_keyconv.h"
#include "k4proto/import/twcryptfacade.h"
#include "k4proto/log.h"

namespace k4proto::profile {
namespace {

using namespace kvr::literals;
using nlohmann::json;
using Params = ProfileAdaptParams<char>;

// Only encrypted files begin with these eight bytes. The overloads that take a document expect
// plain JSON and don't look for them.
constexpr auto signature = "7423963282340035"_hex;

/// The user's key until it is sealed again.
struct Key {
    K4MaskedSecContainer<32> key;
    K4MaskedSecContainer<40> seed;
    // In seconds since 1970, as CSPDecryptPrivateKeyImpl writes it.
    unsigned long long passwordSetTime = 0;
};

// Seed and key come from the same entry. A missing member makes at() throw, which readDocument
// turns into wrongFormat.
int readKey(const json& entry, const K4SecContainer& password, Key& key) {
    std::string seed = decoded(entry.at("seed"));
    // The answer is kept in a variable so that the decoded seed is wiped on both ways out. Wiping
    // gets only the pointer and the length, so the string still has its size for the message
    // below.
    const bool fits = seed.size() == key.seed.size();
    if (fits) key.seed.assign(seed.data(), seed.size());
    kvr::wipe(seed.data(), seed.size());
    if (!fits) {
        log::error("decryptRasProfileV4, seed of {} bytes", seed.size());
        return wrongFormat;
    }
    return CSPDecryptPrivateKeyImpl(decoded(entry.at("key")), password, key.key,
                                    key.passwordSetTime);
}

int readCertificates(const json& document, Params& params) {
    // Only the first user and the first root entry are read. Where a member is present but has
    // another shape, at() or get() throws and the whole import fails.
    if (const json* users = find(document, "user"))
        params.userCert = kvr::convertPEMtoDER(users->at(0).at("cert").get<std::string>());
    if (const json* roots = find(document, "root")) {
        crypto::p7b bundle;
        if (!bundle.load(kvr::convertPEMtoDER(unescaped(roots->at(0))))) return wrongFormat;
        params.rootCerts = bundle.getBinary();
    }
    return success;
}

/// Hands the parsed document and a copy of the record to `read`, and the copy back after a success.
template <typename Read>
int readDocument(const Bytes& text, Params& params, Read read) try {
    // The try block spans the whole function, so it catches syntax errors as well as missing
    // members and wrong types met inside `read`.
    const json document = kvr::parseJson(text);
    // The caller's record changes only by the move at the end; every earlier way out leaves it as
    // it was.
    Params found = params;
    if (const int error = read(document, found)) return error;
    found.profileJson.assign(text.begin(), text.end());
    params = std::move(found);
    return success;
} catch (const std::exception& error) {
    log::error("decryptRasProfileV4, cant parse config {} ", reason(error));
    return wrongFormat;
}

int decrypt(const Bytes& file, const K4SecContainer& password, Bytes& document) {
    // Also guarantees that the start of the encrypted part lies within the file. A file that is
    // nothing but a signature passes, and getDecryption then refuses the empty rest with 1.
    if (!validateConfig40(file)) return wrongFormat;
    return twcrypt::TWCryptFacade(password).getDecryption(
        {file.begin() + signature.size(), file.end()}, document);
}

}  // namespace

bool validateConfig40(const Bytes& file) {
    return file.size() >= signature.size() &&
           std::equal(signature.begin(), signature.end(), file.begin());
}

bool validateMKConfig(const Bytes& file) try {
    // The number itself decides nothing and is only logged. 4 and 3.5 both pass, while a missing
    // version or the text "4" throws and gives false.
    const auto version = kvr::parseJson(file).at("version").get<double>();
    log::info("validateMKConfig version {} ", version);
    return true;
} catch (const std::exception& error) {
    log::error("validateMKConfig wrong input data {}", reason(error));
    return false;
}

int decryptRasProfileV4(const Bytes& file, const K4SecContainer& profilePassword,
                        const K4SecContainer& keyPassword, const K4SecContainer& newPassword,
                        Params& params) {
    Bytes document;
    // The profile password opens the file, the key password only the key inside it. Errors of this
    // step go back as getDecryption reports them.
    if (const int error = decrypt(file, profilePassword, document)) return error;
    return decryptRasProfileV4(document, keyPassword, newPassword, params);
}

int decryptRasProfileV4(const Bytes& document, const K4SecContainer& keyPassword,
                        const K4SecContainer& newPassword, Params& params) {
    return readDocument(document, params, [&](const json& profile, Params& found) -> int {
        // Stays empty when the document has no keys; then only certificates are imported. Of
        // several keys the first is taken.
        std::optional<Key> key;
        if (const json* keys = find(profile, "keys"))
            if (const int error = readKey(keys->at(0), keyPassword, key.emplace())) return error;
        // Done before seal, which seeds the generator of the process, so that broken certificates
        // stop the import first.
        if (const int error = readCertificates(profile, found)) return error;
        if (!key) return success;
        // A password that stays keeps the time when it was set, for example 1700000000. A new one
        // gets 0, which stands for now.
        found.keyContainer =
            newPassword.empty()
                ? seal(pkcs15, key->key, key->seed, keyPassword, key->passwordSetTime)
                : seal(pkcs15, key->key, key->seed, newPassword, 0);
        // On failure the empty container goes no further than the copy, because readDocument
        // returns before the move.
        return found.keyContainer.empty() ? notSealed : success;
    });
}

int decryptRasProfileV4NoKey(const Bytes& file, const K4SecContainer& profilePassword,
                             Params& params) {
    Bytes document;
    if (const int error = decrypt(file, profilePassword, document)) return error;
    return decryptRasProfileV4NoKey(document, params);
}

int decryptRasProfileV4NoKey(const Bytes& document, Params& params) {
    return readDocument(document, params, [](const json& profile, Params& found) -> int {
        // Neither the seed nor the key is opened here, so an entry without a seed still gives its
        // name.
        if (const json* keys = find(profile, "keys"))
            if (const int error =
                    CSPGetPrivateKeyName(decoded(keys->at(0).at("key")), found.keyName))
                return error;
        return readCertificates(profile, found);
    });
}

}  // namespace k4proto::profile
