#include "containers/shared/pkcs15_vault.h"

#include <algorithm>

#include "containers/shared/asn1.h"
#include "gostcontexts/calls.h"

namespace pkcs15 {
namespace {

void must(twcStatus_t status) {
    if (status) throw Failure::Malformed;
}

}  // namespace

void Random::fill(std::span<std::uint8_t> out) const {
    if (random_get_ready_percent(generator) != 100 ||
        random_generate(generator, out.data(), out.size(), nullptr, next_seed))
        throw Failure::NoRandom;
}

Vault::Vault(const Form& form, View key) : form_(form) {
    std::ranges::copy(key, key_.begin());
}

Vault::Vault(const Token& token, View password) : form_(token.form) {
    must(kvr::gost::deriveKey(*form_.derive, password, token.salt, token.iterations, key_));
}

void Vault::seal(View value, const Envelope& envelope, const Random& random) const {
    Key key;
    std::array<std::uint8_t, 16> vectors;
    random.fill(key);
    random.fill(vectors);
    std::copy_n(vectors.begin(), 8, envelope.iv.begin());
    std::copy_n(vectors.begin() + 8, 8, envelope.key.ukm.begin());
    wrap(key, envelope.key);

    std::uint8_t header[6];
    const auto header_length =
        ASN1_set_header(header, der::OctetString, static_cast<std::uint32_t>(value.size()));
    kvr::gost::Cipher cipher(form_.sbox, TWC_MODE_CFB, key, envelope.iv.data());
    must(cipher.encrypt({header, header_length}, envelope.ciphertext.data()));
    must(cipher.encrypt(value, envelope.ciphertext.data() + header_length));
}

void Vault::open(const Envelope& envelope, std::span<std::uint8_t> out) const {
    const Key key = unwrap(envelope.key);
    std::uint8_t header[2];
    kvr::gost::Cipher cipher(form_.sbox, TWC_MODE_CFB, key, envelope.iv.data());
    must(cipher.decrypt(envelope.ciphertext.first(2), header));
    must(cipher.decrypt(envelope.ciphertext.subspan(2), out.data()));
}

bool Vault::fits(const WrappedKey& wrapped) const {
    return std::ranges::equal(check(unwrap(wrapped), wrapped.ukm), wrapped.mac);
}

void Vault::authenticate(const AuthenticatedData& data, const Random& random) const {
    random.fill(data.mac_key.ukm);
    Key key;
    random.fill(key);
    wrap(key, data.mac_key);
    must(form_.digest(data.content, data.digest.data()));
    std::ranges::copy_n(mac(key, data.attributes).begin(), form_.digest_length, data.mac.begin());
}

void Vault::verify(const AuthenticatedData& data) const {
    if (!fits(data.mac_key)) throw Failure::WrongPassword;
    Mac digest;
    must(form_.digest(data.content, digest.data()));
    const Mac expected = mac(unwrap(data.mac_key), data.attributes);
    if (!std::equal(data.digest.begin(), data.digest.end(), digest.begin()) ||
        !std::equal(data.mac.begin(), data.mac.end(), expected.begin()))
        throw Failure::Altered;
}

void Vault::wrap(const Key& key, const WrappedKey& out) const {
    std::ranges::copy(check(key, out.ukm), out.mac.begin());
    must(kvr::gost::Cipher(form_.sbox, TWC_MODE_ECB, key_).encrypt(key, out.key.data()));
}

Key Vault::unwrap(const WrappedKey& wrapped) const {
    Key key;
    must(kvr::gost::Cipher(form_.sbox, TWC_MODE_ECB, key_).decrypt(wrapped.key, key.data()));
    return key;
}

std::array<std::uint8_t, 4> Vault::check(const Key& key, View ukm) const {
    std::array<std::uint8_t, 4> mac;
    must(kvr::gost::Cipher(form_.sbox, TWC_MODE_MAC, key_, ukm.data()).mac(key, mac.data()));
    return mac;
}

Vault::Mac Vault::mac(const Key& key, View attributes) const {
    Bytes covered(attributes.begin(), attributes.end());
    covered[0] = 0x82;  // as every reader of this format computes it, whatever the tag is
    const binstr_t secret = kvr::gost::asString(key), message = kvr::gost::asString(covered);
    Mac mac{};
    must(form_.hmac(mac.data(), &secret, &message));
    return mac;
}

}  // namespace pkcs15
