#include "k3crypto/auth/keywrap.h"

#include <bit>

namespace {

std::shared_ptr<Crypto::Key> load(const void* bytes) {
    const auto key = Crypto::load_key(bytes);
    key->set_sbox(Crypto::StandartSbox::CryptoProA);
    return key;
}

/// RFC 4357, 6.5: the key encrypts itself once for each byte of the UKM, whose bits sort the words
/// of the key into the two sums that make the start value.
std::shared_ptr<Crypto::Key> diversify(const Crypto::Key& key,
                                       const std::array<std::uint8_t, 8>& ukm) {
    kvr::Wiped<std::array<std::uint32_t, 8>> words;
    key.dump_unmasked(words.data());
    for (const std::uint8_t chosen : ukm) {
        kvr::Wiped<std::array<std::uint32_t, 2>> sums;
        for (std::size_t i = 0; i < words.size(); ++i) sums[chosen >> i & 1 ? 0 : 1] += words[i];
        Crypto::create_cfb_context(load(words.data()), sums.data())
            ->encrypt(words.data(), words.data(), sizeof words);
    }
    return load(words.data());
}

}  // namespace

std::shared_ptr<Crypto::Key> K3CRYPTO::unwrap(const WrappedKey& wrapped,
                                              const Crypto::Key& agreed) {
    const auto wrapping = diversify(agreed, wrapped.ukm);
    kvr::Wiped<std::array<std::uint8_t, Crypto::keysize>> key;
    Crypto::create_ecb_context(wrapping)->decrypt(wrapped.key.data(), key.data(), key.size());
    const std::uint32_t mac = calculate_mac(key.data(), wrapped.ukm.data(), wrapping);
    return mac == std::bit_cast<std::uint32_t>(wrapped.mac) ? load(key.data()) : nullptr;
}
