#include "testbed/keys/keys.h"

#include <gcrypt.h>

#include <stdexcept>

namespace testbed {
namespace {

constexpr char hashTable[] = "1.2.643.2.2.30.1", cipherTable[] = "1.2.643.2.2.31.1";

void must(gcry_error_t error) {
    if (error) throw std::runtime_error(gcry_strerror(error));
}

void start() {
    static const bool started = [] {
        return gcry_check_version(nullptr) && !gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0);
    }();
    if (!started) throw std::runtime_error("libgcrypt does not start");
}

void append(Bytes& to, const Bytes& more) {
    to.insert(to.end(), more.begin(), more.end());
}

/// GOST 28147-89, without an IV in ECB.
Bytes encrypt(const char* table, const Bytes& key, const Bytes& iv, Bytes data) {
    gcry_cipher_hd_t cipher;
    must(gcry_cipher_open(&cipher, GCRY_CIPHER_GOST28147,
                          iv.empty() ? GCRY_CIPHER_MODE_ECB : GCRY_CIPHER_MODE_CFB, 0));
    must(gcry_cipher_ctl(cipher, GCRYCTL_SET_SBOX, const_cast<char*>(table), 0));
    must(gcry_cipher_setkey(cipher, key.data(), key.size()));
    if (!iv.empty()) must(gcry_cipher_setiv(cipher, iv.data(), iv.size()));
    must(gcry_cipher_encrypt(cipher, data.data(), data.size(), nullptr, 0));
    gcry_cipher_close(cipher);
    return data;
}

Bytes mac(const Bytes& key, const Bytes& data) {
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

void appendSealed(Bytes& to, const Bytes& key, const Bytes& iv, const Bytes& secret) {
    append(to, encrypt(hashTable, key, iv, secret));
    append(to, mac(key, secret));
}

/// The key that the older forms make from a password; `value` becomes the IV.
Bytes derive(std::string_view password, Bytes& value, const Bytes& mixer) {
    Bytes digest(password.begin(), password.end());
    for (int i = 0; i < 1000; ++i) {
        value = encrypt(hashTable, mixer, {}, value);
        append(digest, value);
        Bytes next(32);
        gcry_md_hash_buffer(GCRY_MD_GOSTR3411_CP, next.data(), digest.data(), digest.size());
        digest = next;
    }
    value = encrypt(hashTable, mixer, {}, value);
    return digest;
}

}  // namespace

Bytes storedKey(std::string_view password, const Bytes& salt, const Bytes& key, const Bytes& seed) {
    start();
    Bytes derived(32);
    must(gcry_kdf_derive(password.data(), password.size(), GCRY_KDF_PBKDF2, GCRY_MD_STRIBOG512,
                         salt.data(), salt.size(), 2000, derived.size(), derived.data()));
    const Bytes iv(salt.begin(), salt.begin() + 8);
    Bytes record = salt;
    appendSealed(record, derived, iv, key);
    appendSealed(record, derived, iv, seed);
    return record;
}

Bytes olderStoredKey(std::string_view password, const Bytes& start_value, const Bytes& key,
                     const Bytes& seed, const Bytes& mixer) {
    start();
    Bytes iv = start_value, record = start_value;
    const Bytes derived = derive(password, iv, mixer);
    appendSealed(record, derived, iv, key);
    appendSealed(record, derived, iv, seed);
    return record;
}

Bytes keyFile(const KeyFileKind& kind, std::string_view password, const Bytes& start_value,
              const Bytes& key, std::string_view name) {
    start();
    Bytes iv = start_value, body = start_value;
    const Bytes derived = derive(password, iv, kind.mixer);
    appendSealed(body, derived, iv, key);
    body.resize(248);
    for (std::size_t i = 0; i < name.size(); ++i)
        body.at(120 + 2 * i) = static_cast<std::uint8_t>(name[i]);
    Bytes file = kind.tag;
    append(file, encrypt(cipherTable, kind.body, Bytes(8), body));
    return file;
}

}  // namespace testbed
