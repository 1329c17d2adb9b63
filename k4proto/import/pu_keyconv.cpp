/*
 * Opens private keys that arrive either as records inside profiles or as files of their own. Both
 * ways lead to a pu_key_container, which decryptPrivateKey opens with the user's password and a
 * built-in value from the key file. Profile records are recognised by their length alone, key
 * files by their signature, and a key file loses an outer layer of encryption first.
 */
#include "k4proto/import/pu_keyconv.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>

#include "common/keyfile.h"
#include "common/wipe.h"
#include "gostcontexts/clientkeyfile.h"
#include "gostcontexts/passwordseal.h"
#include "k4proto/log.h"

namespace k4proto::profile {
namespace {

using KeyBytes = kvr::Wiped<std::array<std::uint8_t, 32>>;

/// The record inside profiles.
struct CspRecord {
    std::uint8_t name[128];  // UTF-16, least significant byte first, up to a zero
    std::uint8_t unread[261];
    pu_key_container key;
    std::uint8_t passwordSetTime[8];
};
// The alignment of 1 is what allows the cast below from string data at any address. The fields add
// up as 128 + 261 + 48 + 8 = 445.
static_assert(sizeof(CspRecord) == cspRecordLength && alignof(CspRecord) == 1);

/// Null for bytes of another length.
const CspRecord* cspRecord(const std::string& content) {
    if (content.size() == cspRecordLength)
        return reinterpret_cast<const CspRecord*>(content.data());
    log::error("KavrelKeyConteynerConvertImpl sizeof(CSPDRV_CONTAINER) != content.size() {} != {}",
               cspRecordLength, content.size());
    return nullptr;
}

}  // namespace

int decryptPrivateKey(const pu_key_container* record, const K4SecContainer& password,
                      K4MaskedSecContainer<32>& key) {
    KeyBytes mixer, plain;
    try {
        kvr::keyfile::read("new_key", mixer);
    } catch (const kvr::keyfile::Error& error) {
        log::error("decryptPrivateKey, {}", error.what());
        return 3;
    }
    // The record is passed on as 48 plain bytes: the first 8 go into the derivation, and the other
    // 40 are the encrypted key and its MAC. The field order of pu_key_container must stay as it
    // is.
    const std::span<const std::uint8_t, sizeof *record> bytes(
        reinterpret_cast<const std::uint8_t*>(record), sizeof *record);
    const kvr::gost::PasswordSeal seal({password.data(), password.size()}, bytes.first<8>(),
                                       mixer.data());
    if (!seal.open(bytes.subspan<8>(), plain)) {
        log::error("decryptPrivateKey, mac check fail");
        return 4;
    }
    log::debug("decryptPrivateKey, bingo!!! , mac matched");
    // Reached only after the MAC has matched, so on any error the caller's key is not touched.
    key.assign(plain.data(), plain.size());
    return 0;
}

int CSPDecryptPrivateKeyImpl(const std::string& content, const K4SecContainer& password,
                             K4MaskedSecContainer<32>& key, unsigned long long& time) {
    const CspRecord* record = cspRecord(content);
    if (!record) return 1;
    long long ticks;
    std::memcpy(&ticks, record->passwordSetTime, sizeof ticks);
    // Set before the key is opened, so the caller gets the time even when the password turns out
    // wrong.
    time = static_cast<unsigned long long>(windowsTickToUnixSeconds(ticks));
    return decryptPrivateKey(&record->key, password, key);
}

int CSPGetPrivateKeyName(const std::string& content, std::wstring& name) {
    const CspRecord* record = cspRecord(content);
    if (!record) return 1;
    for (std::size_t i = 0; i < sizeof record->name; i += 2) {
        // The low byte comes first: 0x41 followed by 0x04 gives 0x0441. A name that fills all 64
        // units needs no closing zero.
        const int unit = record->name[i] | record->name[i + 1] << 8;
        if (!unit) break;
        name += static_cast<wchar_t>(unit);
    }
    return 0;
}

std::int64_t windowsTickToUnixSeconds(long long ticks) {
    // Ten million ticks make a second, and the second number is the seconds from 1601 to 1970. So
    // 116444736010000000 ticks become 11644473601 and then 1; fractions of a second are dropped.
    return ticks / 10'000'000 - 11'644'473'600;
}

bool validateTopSecretKeyImpl(const std::vector<unsigned char>& data, topsecretkey_struct* record) {
    // Everything behind the signature: 312 - 64 = 248 bytes.
    constexpr std::size_t tag = sizeof record->signature, body = sizeof *record - tag;
    try {
        if (!kvr::gost::isClientKeyFile(data, kvr::keyfile::bytes<tag>("magic"))) {
            log::error("validateTopSecretKeyImpl wrong input data");
            return false;
        }
        if (!record) return true;
        KeyBytes key;
        kvr::keyfile::read("internal_key", key);
        // Writes past the signature straight into the caller's record, whose own signature field
        // is left alone.
        kvr::gost::decryptClientKeyFile(
            data, key.data(),
            std::span<std::uint8_t, body>(reinterpret_cast<std::uint8_t*>(record) + tag, body));
        return true;
    } catch (const kvr::keyfile::Error& error) {
        log::error("validateTopSecretKeyImpl {}", error.what());
        return false;
    }
}

}  // namespace k4proto::profile
