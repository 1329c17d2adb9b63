/*
 * Derives keys for a counter, compares keys without showing them, computes the MAC of a wrapped
 * key and converts bytes to and from hexadecimal text. For a derived key, makeTable() encrypts a
 * table under the base key until it is usable, and derive() lets the encrypted counter choose one
 * entry from each row. The two public variants differ in whether the cipher starts again for each
 * try.
 */
#include "k3crypto/core/crypto.h"

#include <cstdlib>
#include <limits>

#include "k3crypto/keytable.h"
#include "k3crypto/log.h"
#include "k3crypto/system.h"

namespace {

using Block = std::array<std::uint8_t, 8>;

Block encryptedZeros(const std::shared_ptr<Crypto::Key>& key) {
    Block block{};
    Crypto::create_ecb_context(key)->encrypt(block.data(), block.data(), block.size());
    return block;
}

/// Fills `table`; false when no try gave a usable one.
bool makeTable(const std::shared_ptr<Crypto::Key>& key, const void* iv, bool startAnew,
               KeyTable& table) {
    auto cipher = Crypto::create_cfb_context(key, iv);
    for (int i = 0; i < keyTableTries; ++i) {
        if (startAnew) cipher = Crypto::create_cfb_context(key, iv);
        // The table is encrypted in place, so a rejected try is the input of the next. Without a
        // new start the cipher also carries its chaining state on, so the two ways can differ from
        // the second try.
        cipher->encrypt(&table, &table, sizeof table);
        if (isUsable(table)) return true;
    }
    return false;
}

std::shared_ptr<Crypto::Key> derive(const std::shared_ptr<Crypto::Key>& key, const KeyTable& table,
                                    std::uint64_t counter) {
    const auto mix = Crypto::load_key(K3Proto::System::sharedKeys().mix_key.data());
    mix->set_sbox(key->get_sbox());
    Crypto::create_ecb_context(mix)->encrypt(&counter, &counter, sizeof counter);

    kvr::Wiped<std::array<std::uint8_t, Crypto::keysize>> derived;
    // Each row uses up four bits of the encrypted counter, lowest first: a value ending in 0x3A
    // takes column 10 from row 0 and column 3 from row 1. An entry 0x1234 is stored as the bytes
    // 12 34.
    for (std::size_t row = 0; row < table.size(); ++row, counter >>= 4) {
        const std::uint16_t value = table[row][counter & 0xF];
        derived[2 * row] = static_cast<std::uint8_t>(value >> 8);
        derived[2 * row + 1] = static_cast<std::uint8_t>(value);
    }
    Crypto::create_ecb_context(key)->decrypt(derived.data(), derived.data(), derived.size());
    return Crypto::load_key(derived.data());
}

}  // namespace

int Crypto::compare_keys(const std::shared_ptr<Key>& a, const std::shared_ptr<Key>& b) {
    const auto order = encryptedZeros(b) <=> encryptedZeros(a);
    return order > 0 ? 1 : order < 0 ? -1 : 0;
}

std::shared_ptr<Crypto::Key> Crypto::make_derived_key(const std::shared_ptr<Key>& key,
                                                      const void* iv, unsigned long long counter) {
    kvr::Wiped<KeyTable> table;
    if (makeTable(key, iv, false, table)) return derive(key, table, counter);
    Log::inf("Crypto:make_derived_key: check not passed");
    return nullptr;
}

std::shared_ptr<Crypto::Key> Crypto::make_derived_key_kernel_clone(const std::shared_ptr<Key>& key,
                                                                   const void* iv,
                                                                   unsigned long long counter) {
    kvr::Wiped<KeyTable> table;
    if (makeTable(key, iv, true, table)) return derive(key, table, counter);
    Log::inf("Crypto:make_derived_key_kernel_clone: check not passed");
    return nullptr;
}

std::uint32_t calculate_mac(const void* data, const void* ukm, std::shared_ptr<Crypto::Key> kek) {
    kvr::Wiped<std::array<std::uint8_t, Crypto::keysize>> key;
    std::memcpy(key.data(), data, key.size());
    // Mixing the UKM into the first block has the effect of starting the MAC from it. This happens
    // in a copy, so the caller's key stays as it is.
    for (std::size_t i = 0; i < 8; ++i) key[i] ^= static_cast<const std::uint8_t*>(ukm)[i];
    const auto mac = Crypto::create_imit_context(kek);
    mac->imit(key.data(), key.size());
    return mac->result();
}

std::string K3CRYPTO::bytesToHexString(const unsigned char* bytes, std::size_t length) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    for (std::size_t i = 0; i < length; ++i)
        text.append({digits[bytes[i] >> 4], digits[bytes[i] & 0xF], ' '});
    return text;
}

void K3CRYPTO::bytesFromHexString(const std::string& text, std::vector<unsigned char>& out) {
    // The text may be a key, of which a stream would leave a copy behind.
    const char* at = text.c_str();
    for (char* end;; at = end) {
        const unsigned long number = std::strtoul(at, &end, 16);
        // Each number yields one byte however many digits it has: "0A 1FF" appends 0A and FF. What
        // was appended before a bad item stays in `out`.
        if (end == at || number > std::numeric_limits<std::uint32_t>::max()) return;
        out.push_back(static_cast<unsigned char>(number));
    }
}
