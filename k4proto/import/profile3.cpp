// Connection profiles of version 3: an encrypted JSON document and its digest.
#include <algorithm>
#include <cstring>
#include <optional>
#include <span>

#include "common/base64.h"
#include "common/hex.h"
#include "common/json.h"
#include "k4proto/certificates/p7b.h"
#include "k4proto/import/profile.h"
#include "k4proto/import/profile_parts.h"
#include "k4proto/import/pu_keyconv.h"
#include "k4proto/keys/crypto_context.h"
#include "k4proto/log.h"

namespace k4proto::profile {
namespace {

using namespace kvr::literals;
using nlohmann::json;
using Params = ProfileAdaptParams<unsigned char>;

// Sixteen hex digits make eight bytes, and validatePUConfig compares them with the start of the
// file.
constexpr auto signature = "8992473412008257"_hex;
// The four bytes at 12 give the length of the document, and the encrypted body follows at 16.
// Bytes 8 to 11 are not looked at here.
constexpr std::size_t lengthAt = 12, bodyAt = 16, digestLength = 32;
constexpr Container container{
    &crypto::createPBKDF2Container, 32, "encryptKey random can`t set seed",
    "encryptKey random can`t generate salt", "encryptKey  can`t generate PBKDF2"};

// Serves twice in decrypt: it turns a password of any length into the 32 bytes of the key, and it
// checks the decrypted document. The result is copied out, so callers do not depend on the local
// hash context.
auto digest(std::span<const unsigned char> data) {
    const auto hash = legacyK3proto::create_hash_12_context(256);
    hash->hash(data.data(), data.size());
    kvr::Wiped<std::array<unsigned char, digestLength>> result;
    std::copy_n(hash->result(), digestLength, result.begin());
    return result;
}

/// The document, or nothing for a file of another kind, a wrong password and a damaged file.
std::optional<std::string> decrypt(const Bytes& file, const K4SecContainer& password) {
    if (!validatePUConfig(file)) return {};
    // The temporary digest lives until the end of this statement, so its pointer holds while
    // load_key runs. Don't keep that pointer any longer.
    const auto key = legacyK3proto::load_key(digest({password.data(), password.size()}).data());
    key->set_sbox(legacyK3proto::StandartSbox::CryptoProA);
    // validatePUConfig has made sure of at least 16 bytes, so the subtraction can't wrap. A file
    // of exactly 16 gives an empty body, which the size check below turns down.
    Bytes body(file.size() - bodyAt);
    log::error("decryptRasProfileV3 decrypt_len {}", body.size());
    // A wrong password goes unnoticed here and just yields other bytes. Only the digest comparison
    // below tells.
    legacyK3proto::create_ecb_context(key)->decrypt(file.data() + bodyAt, body.data(), body.size());

    std::uint32_t length;
    // Copied byte by byte because the field need not be aligned for an integer. It is taken in the
    // byte order of the machine.
    std::memcpy(&length, &file[lengthAt], sizeof length);
    const std::span plain(body);
    // The order matters: the size check keeps the subtraction from wrapping, and the bound on the
    // length keeps both spans inside the body. With a body of 64 bytes the length may be at most
    // 32; a length of 20 puts the digest at 20 to 51, and the last 12 bytes are ignored.
    if (body.size() < digestLength || length > body.size() - digestLength ||
        !std::ranges::equal(digest(plain.first(length)), plain.subspan(length, digestLength))) {
        log::error("decryptRasProfileV3 wrong json password");
        return {};
    }
    return std::string(body.begin(), body.begin() + length);
}

// A document without a chain is fine and leaves both certificate fields as they were.
int readCertificates(const json& auth, Params& params) {
    const json* chain = find(auth, "user_cert_chain");
    if (!chain) return success;
    const std::string bytes = decoded(*chain);
    crypto::p7b bundle;
    if (!bundle.load(std::vector<char>(bytes.begin(), bytes.end()))) {
        log::error("fillCredentials user_cert_chain ");
        return wrongFormat;
    }
    // Must come before back(), which needs at least one certificate.
    if (bundle.getCerts().empty()) {
        log::error("fillCredentials encryptKey ");
        return wrongFormat;
    }
    // The last certificate of the bundle is taken as the user's, so the order inside the bundle
    // matters. The root field then gets the whole bundle, the user's certificate included.
    const auto& user = bundle.getCerts().back()->getDer();
    params.userCert.assign(user.begin(), user.end());
    params.rootCerts.assign(bytes.begin(), bytes.end());
    return success;
}

/// Hands the user's part of the document and a copy of the record to `read`. The copy replaces the
/// record after a success.
template <typename Read>
int readProfile(const Bytes& file, const K4SecContainer& password, Params& params, Read read) {
    const auto text = decrypt(file, password);
    if (!text) return wrongProfilePassword;
    try {
        const json document = kvr::parseJson(*text);
        // Work goes on in a copy, so an error code or an exception from `read` leaves the caller's
        // record untouched.
        Params found = params;
        found.profileJson = *text;
        // Without an "auth" member `read` is not called, and the import still succeeds with
        // nothing but the text of the document replaced.
        if (const json* auth = find(document, "auth"))
            if (const int error = read(*auth, found)) return error;
        params = std::move(found);
        return success;
    } catch (const std::exception& error) {
        log::error("fillCredentials wrong parse PU key {} ", reason(error));
        return wrongFormat;
    }
}

}  // namespace

bool validatePUConfig(const Bytes& file) {
    // The size is tested first because the comparison reads eight bytes without looking for the
    // end of the file. Asking for 16 also covers the length field that decrypt reads.
    if (file.size() >= bodyAt && std::equal(signature.begin(), signature.end(), file.begin()))
        return true;
    log::error("validatePUConfig wrong input data");
    return false;
}

int decryptRasProfileV3(const Bytes& file, const K4SecContainer& profilePassword,
                        const K4SecContainer& keyPassword, const K4SecContainer& newPassword,
                        const K4MaskedSecContainer<40>& seed, Params& params) {
    return readProfile(file, profilePassword, params, [&](const json& auth, Params& found) -> int {
        const json* record = find(auth, "user_key");
        K4MaskedSecContainer<32> key;
        // The call insists on handing back the time of the password. This version drops it and
        // passes 0 to seal.
        if (unsigned long long unused; record)
            if (const int error =
                    CSPDecryptPrivateKeyImpl(decoded(*record), keyPassword, key, unused))
                return error;
        // Certificates come before sealing, because seal also seeds the generator of the process.
        // A bad bundle thus ends the import before that happens.
        if (const int error = readCertificates(auth, found)) return error;
        if (!record) return success;
        // An empty new password means that the key stays under the old one.
        const auto sealed =
            seal(container, key, seed, newPassword.empty() ? keyPassword : newPassword, 0);
        found.keyContainer.assign(sealed.begin(), sealed.end());
        return sealed.empty() ? notSealed : success;
    });
}

int decryptRasProfileV3NoKey(const Bytes& file, const K4SecContainer& profilePassword,
                             Params& params) {
    return readProfile(file, profilePassword, params, [](const json& auth, Params& found) -> int {
        // The name lies unencrypted in the key record, so no key password is needed. It is
        // appended to whatever name the record already held.
        if (const json* record = find(auth, "user_key"))
            if (const int error = CSPGetPrivateKeyName(decoded(*record), found.keyName))
                return error;
        return readCertificates(auth, found);
    });
}

}  // namespace k4proto::profile
