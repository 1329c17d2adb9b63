/*
 * Lays out private keys in records that a password protects. A key is derived from the password
 * first, then each secret is encrypted and followed by its MAC, and the result goes behind the
 * salt or start value that the reader needs to derive the same key. keyFile and profileKey put
 * such a record among further fields at fixed offsets.
 */
#include "testbed/keys/keys.h"

namespace testbed {
namespace {

// The MAC covers the plain secret, not the encrypted one, so it can only be checked after
// decryption. The secret grows by 8 bytes.
void appendSealed(Bytes& to, View key, View iv, View secret) {
    append(to, encrypt(hashTable, key, iv, secret));
    append(to, mac(key, secret));
}

struct Derived {
    Bytes key, iv;
};

/// How the older forms turn a password into a key.
Derived derive(std::string_view password, View start, View mixer) {
    // Each round encrypts the value once more and hashes it behind the digest so far; in the first
    // round the password itself stands there. The last digest, 32 bytes, is the key, and one
    // further encryption of the value gives the IV.
    Bytes digest(password.begin(), password.end()), value(start.begin(), start.end());
    for (int i = 0; i < 1000; ++i) {
        value = encrypt(hashTable, mixer, {}, value);
        append(digest, value);
        digest = hash94(digest);
    }
    return {digest, encrypt(hashTable, mixer, {}, value)};
}

/// The start of the derivation, the key and its MAC.
Bytes sealed(std::string_view password, View start, View key, View mixer) {
    const Derived derived = derive(password, start, mixer);
    Bytes record(start.begin(), start.end());
    appendSealed(record, derived.key, derived.iv, key);
    return record;
}

// Fields in fixed places, least significant byte first.
void putName(Bytes& to, std::size_t at, std::u16string_view name) {
    for (const char16_t unit : name) {
        // at() throws when a name is too long for the buffer, instead of writing behind it.
        to.at(at++) = static_cast<std::uint8_t>(unit);
        to.at(at++) = static_cast<std::uint8_t>(unit >> 8);
    }
}
void putTime(Bytes& to, std::size_t at, std::uint64_t time) {
    for (std::size_t i = 0; i < 8; ++i) to.at(at + i) = static_cast<std::uint8_t>(time >> 8 * i);
}

}  // namespace

Bytes storedKey(std::string_view password, View salt, View key, View seed) {
    const Bytes derived = pbkdf2(password, salt);
    Bytes record(salt.begin(), salt.end());
    // Both secrets use the same key and IV. The sizes add up to 32 + (32 + 8) + (40 + 8) = 120
    // bytes.
    appendSealed(record, derived, salt.first(8), key);
    appendSealed(record, derived, salt.first(8), seed);
    return record;
}

Bytes olderStoredKey(std::string_view password, View start, View key, View seed, View mixer) {
    const Derived derived = derive(password, start, mixer);
    Bytes record(start.begin(), start.end());
    appendSealed(record, derived.key, derived.iv, key);
    appendSealed(record, derived.key, derived.iv, seed);
    return record;
}

Bytes keyFile(const KeyFileKind& kind, std::string_view password, View start, View key,
              std::u16string_view name, std::uint64_t time) {
    Bytes body = sealed(password, start, key, kind.mixer);
    // The sealed part takes 8 + 32 + 8 = 48 bytes and the rest is filled with zeros. A name of 64
    // characters ends exactly at 120 + 128 = 248.
    body.resize(248);
    putTime(body, 112, time);
    putName(body, 120, name);
    Bytes file(kind.tag.begin(), kind.tag.end());
    // The IV of 8 bytes selects CFB; an empty one would mean ECB. The tag stays unencrypted.
    append(file, encrypt(cipherTable, kind.body, Bytes(8), body));
    return file;
}

Bytes profileKey(View mixer, std::string_view password, View start, View key,
                 std::u16string_view name, std::uint64_t time) {
    Bytes record(389);
    putName(record, 0, name);
    append(record, sealed(password, start, key, mixer));
    // 389 bytes for the name and 48 sealed ones make 437, where the time begins.
    record.resize(445);
    putTime(record, 437, time);
    return record;
}

}  // namespace testbed
