/*
 * Turns a password into a GOST 28147-89 key and an 8-byte start value, then seals secrets with
 * them and opens them again. Either constructor sets `key_` and `iv_`, and the const methods start
 * a new context from them for each secret. Sealing takes the MAC of the plain bytes; opening must
 * therefore decrypt before it can check.
 */
#include "gostcontexts/passwordseal.h"

#include <algorithm>

#include "common/require.h"
#include "gostcontexts/calls.h"
#include "gostcontexts/hash.h"

namespace kvr::gost {
namespace {

using Block = std::array<std::uint8_t, PasswordSeal::macLength>;
using KeyBytes = Wiped<std::array<std::uint8_t, Key::size>>;

std::shared_ptr<const Key> makeKey(const void* bytes) {
    const auto key = std::make_shared<Key>(bytes);
    key->set_sbox(Sbox::Hash94);
    return key;
}

}  // namespace

void pbkdf2(std::span<const std::uint8_t> password, std::span<const std::uint8_t> salt,
            std::uint32_t iterations, std::span<std::uint8_t> out) {
    deriveKey(twcpPKCS5GostDeriveKey2012NoCheck, password, salt, iterations, out);
}

PasswordSeal::PasswordSeal(Bytes password, std::span<const std::uint8_t, 32> salt) {
    KeyBytes key;
    pbkdf2(password, salt, 2000, key);
    key_ = makeKey(key.data());
    std::ranges::copy(salt.first(iv_.size()), iv_.begin());
}

PasswordSeal::PasswordSeal(Bytes password, std::span<const std::uint8_t, 8> start,
                           const void* mixer) {
    std::ranges::copy(start, iv_.begin());
    EcbContext mixing(makeKey(mixer));
    KeyBytes digest;
    // The digest of one round is the password of the next, and the start value goes in encrypted
    // once more each time: round 0 hashes the given password with the value encrypted once.
    for (int i = 0; i < 1000; ++i) {
        mixing.encrypt(iv_.data(), iv_.data(), iv_.size());
        Hash94 hash(Sbox::Hash94);
        hash.hash(password.data(), password.size());
        hash.hash(iv_.data(), iv_.size());
        std::copy_n(hash.result(), digest.size(), digest.begin());
        // Moves the view, not the bytes: the next round reads `digest` and overwrites it only
        // after its hash is done.
        password = digest;
    }
    // After 1000 encryptions in the loop this is number 1001, so the CFB start value is not one
    // that went into a hash.
    mixing.encrypt(iv_.data(), iv_.data(), iv_.size());
    key_ = makeKey(digest.data());
}

void PasswordSeal::seal(Bytes secret, std::span<std::uint8_t> sealed) const {
    KVR_REQUIRE(sealed.size() == secret.size() + macLength);
    mac(secret, &sealed[secret.size()]);
    ChainedContext(key_, TWC_MODE_CFB, iv_.data())
        .encrypt(secret.data(), sealed.data(), secret.size());
}

bool PasswordSeal::open(Bytes sealed, std::span<std::uint8_t> secret) const {
    KVR_REQUIRE(sealed.size() == secret.size() + macLength);
    ChainedContext(key_, TWC_MODE_CFB, iv_.data())
        .decrypt(sealed.data(), secret.data(), secret.size());
    Block found;
    mac(secret, found.data());
    if (std::ranges::equal(found, sealed.last(macLength))) return true;
    wipe(secret.data(), secret.size());
    return false;
}

void PasswordSeal::mac(Bytes secret, void* out) const {
    MacContext context(key_);
    context.imit(secret.data(), secret.size());
    context.result(out);
}

}  // namespace kvr::gost
