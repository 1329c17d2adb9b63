/*
 * Keeps a user's seed and its time as a small JSON text, encrypted in a file whose path is settled
 * at construction. save() builds the text, encrypts it and replaces the file; load() goes the same
 * way back and fills the two public fields. Both turn exceptions into a logged false, and the
 * readable copies of the seed made on the way are wiped as soon as they have served.
 */
#include "core/request/entropyseed.h"

#include <nlohmann/json.hpp>
#include <optional>
#include <span>
#include <system_error>

#include "common/base64.h"
#include "common/wipe.h"
#include "core/crypto/twcrypt_wrapper/twcryptwrapper.h"
#include "core/log/log.h"
#include "core/users/personals.h"
#include "core/users/safefile.h"
#include "platform/account.h"

using kvr::wipe;
using nlohmann::json;

namespace {

/// The content of the file, as it is before encryption.
KvrSecContainer describe(const std::string& seed, std::int64_t timestamp) {
    std::string base64 =
        kvr::encode64({reinterpret_cast<const unsigned char*>(seed.data()), seed.size()});
    // Base64 needs no JSON escapes. 40 bytes become 56 characters; the fixed parts take 24 and the
    // longest timestamp 20, so the 64 spare characters suffice.
    std::string text = R"({"seed":")";
    text.reserve(base64.size() + 64);  // growing would leave copies behind
    text.append(base64).append(R"(","timestamp":)").append(std::to_string(timestamp)).append("}");
    KvrSecContainer plain(text);
    wipe(base64);
    wipe(text);
    return plain;
}

}  // namespace

EntropySeedSettings::EntropySeedSettings(const std::string& userName)
    : userName_(userName), path_(Personals(userName, "").SeedFilePath()) {}

EntropySeedSettings::~EntropySeedSettings() {
    wipe(seed);
}

bool EntropySeedSettings::save() const try {
    KvrSecContainer encrypted;
    if (TWCryptWrapper::gost15_encrypt_cfb_simple(describe(seed, timestamp), encrypted)) {
        kvr::log::debug("EntropySeedSettings::%s: Failed to encrypt data") % "save";
        return false;
    }
    const platform::Account account(userName_);
    std::optional<safefile::Owner> owner;
    // With a known account the file goes to that user, even when another one runs the process.
    if (account) owner = {account->pw_uid, account->pw_gid};
    safefile::replaceFile(
        path_, {reinterpret_cast<const char*>(encrypted.data()), encrypted.size()}, 0600, owner);
    kvr::log::debug("EntropySeedSettings::%s: OK file=\"%s\" size=%d timestamp=%d") % "save" %
        path_ % seed.size() % timestamp;
    return true;
} catch (const std::system_error&) {
    kvr::log::debug("EntropySeedSettings::%s: Failed file=\"%s\"") % "save" % path_;
    return false;
} catch (const std::exception& error) {
    kvr::log::debug("EntropySeedSettings::%s: Failed: %s") % "save" % error.what();
    return false;
}

bool EntropySeedSettings::load() try {
    KvrSecContainer plain;
    const KvrSecContainer encrypted(safefile::readFile(path_, safefile::treeOwner(path_)));
    if (TWCryptWrapper::gost15_decrypt_cfb_simple(encrypted, plain)) {
        kvr::log::debug("EntropySeedSettings::%s: Failed to decrypt data") % "load";
        return false;
    }
    // The parser's own errors quote the text, and with it the seed.
    json content = json::parse(plain.data(), plain.data() + plain.size(), nullptr, false);
    // The parser is told not to throw, so bad text gives a value that is no object. Indexing adds
    // a missing key as null, so an absent field and a null one fail alike.
    if (!content.is_object() || content["seed"].is_null() || content["timestamp"].is_null()) {
        kvr::log::debug("EntropySeedSettings::%s: Failed: Invalid data") % "load";
        return false;
    }
    // A reference into the parsed document, so that the wipe below reaches the document's own
    // copy. A seed that is not a string throws here and ends in the last handler.
    auto& base64 = content["seed"].get_ref<std::string&>();
    wipe(seed);
    seed = kvr::decode64(base64);
    wipe(base64);
    // A timestamp of the wrong type throws when the seed is already replaced, so after false the
    // fields must not be used.
    timestamp = content["timestamp"].get<long long>();
    kvr::log::debug("EntropySeedSettings::%s: OK file=\"%s\" size=%d timestamp=%d") % "load" %
        path_ % seed.size() % timestamp;
    return true;
} catch (const std::system_error&) {
    kvr::log::debug("EntropySeedSettings::%s: Failed to open file \"%s\" for reading") % "load" %
        path_;
    return false;
} catch (const std::exception& error) {
    kvr::log::debug("EntropySeedSettings::%s: Failed: %s") % "load" % error.what();
    return false;
}
