#include "testbed/keys/keys.h"

#include <gcrypt.h>

#include <stdexcept>

namespace testbed {
namespace {

constexpr char hashTable[] = "1.2.643.2.2.30.1", cipherTable[] = "1.2.643.2.2.31.1";

void must(gcry_error_t error) {
    if (error) throw std::runtime_error(gcry_strerror(error));
}

void startLibrary() {
    static const bool started =
        gcry_check_version(nullptr) && !gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0);
    if (!started) throw std::runtime_error("libgcrypt does not start");
}

void append(Bytes& to, View more) {
    to.insert(to.end(), more.begin(), more.end());
}

/// GOST 28147-89 in CFB, or in ECB without an IV.
Bytes encrypt(const char* table, View key, View iv, View data) {
    gcry_cipher_hd_t cipher;
    must(gcry_cipher_open(&cipher, GCRY_CIPHER_GOST28147,
                          iv.empty() ? GCRY_CIPHER_MODE_ECB : GCRY_CIPHER_MODE_CFB, 0));
    must(gcry_cipher_ctl(cipher, GCRYCTL_SET_SBOX, const_cast<char*>(table), 0));
    must(gcry_cipher_setkey(cipher, key.data(), key.size()));
    if (!iv.empty()) must(gcry_cipher_setiv(cipher, iv.data(), iv.size()));
    Bytes out(data.size());
    must(gcry_cipher_encrypt(cipher, out.data(), out.size(), data.data(), data.size()));
    gcry_cipher_close(cipher);
    return out;
}

Bytes mac(View key, View data) {
    gcry_mac_hd_t context;
    must(gcry_mac_open(&context, GCRY_MAC_GOST28147_IMIT, 0, nullptr));
    must(gcry_mac_ctl(context, GCRYCTL_SET_SBOX, const_cast<char*>(hashTable), 0));
    must(gcry_mac_setkey(context, key.data(), key.size()));
    must(gcry_mac_write(context, data.data(), data.size()));
    Bytes value(8);
    std::size_t length = value.size();
    must(gcry_mac_read(context, value.data(), &length));
    gcry_mac_close(context);
    return value;
}

void appendSealed(Bytes& to, View key, View iv, View secret) {
    append(to, encrypt(hashTable, key, iv, secret));
    append(to, mac(key, secret));
}

struct Derived {
    Bytes key, iv;
};

/// How the older forms turn a password into a key.
Derived derive(std::string_view password, View start, View mixer) {
    Bytes digest(password.begin(), password.end()), value(start.begin(), start.end());
    for (int i = 0; i < 1000; ++i) {
        value = encrypt(hashTable, mixer, {}, value);
        append(digest, value);
        Bytes next(32);
        gcry_md_hash_buffer(GCRY_MD_GOSTR3411_CP, next.data(), digest.data(), digest.size());
        digest = next;
    }
    return {digest, encrypt(hashTable, mixer, {}, value)};
}

}  // namespace

Bytes storedKey(std::string_view password, View salt, View key, View seed) {
    startLibrary();
    Bytes derived(32), record(salt.begin(), salt.end());
    must(gcry_kdf_derive(password.data(), password.size(), GCRY_KDF_PBKDF2, GCRY_MD_STRIBOG512,
                         salt.data(), salt.size(), 2000, derived.size(), derived.data()));
    appendSealed(record, derived, salt.first(8), key);
    appendSealed(record, derived, salt.first(8), seed);
    return record;
}

Bytes olderStoredKey(std::string_view password, View start, View key, View seed, View mixer) {
    startLibrary();
    const Derived derived = derive(password, start, mixer);
    Bytes record(start.begin(), start.end());
    appendSealed(record, derived.key, derived.iv, key);
    appendSealed(record, derived.key, derived.iv, seed);
    return record;
}

Bytes keyFile(const KeyFileKind& kind, std::string_view password, View start, View key,
              std::string_view name) {
    startLibrary();
    const Derived derived = derive(password, start, kind.mixer);
    Bytes body(start.begin(), start.end());
    appendSealed(body, derived.key, derived.iv, key);
    body.resize(248);
    for (std::size_t i = 0; i < name.size(); ++i)
        body.at(120 + 2 * i) = static_cast<std::uint8_t>(name[i]);
    Bytes file(kind.tag.begin(), kind.tag.end());
    append(file, encrypt(cipherTable, kind.body, Bytes(8), body));
    return file;
}

}  // namespace testbed
