// Writes key containers as CryptoPro CSP does, with the algorithms of libgcrypt and OpenSSL.
#pragma once

#include <openssl/bn.h>

#include <memory>

#include "common/keyfile.h"
#include "testbed/der.h"
#include "testbed/keys/gost.h"

namespace provider {

using namespace vectors;

struct Container {
    Bytes primary, masks;
    bool operator==(const Container&) const = default;
};

// Without mac the check value after each key is left out, alone drops the sequence around the
// keys, and salt is a length in bytes.
struct Options {
    bool mac = true, alone = false;
    std::size_t salt = 12;
};

/// a b modulo the order of the curve CryptoPro A.
inline Bytes multiply(const Bytes& a, const Bytes& b) {
    const auto number = [](const Bytes& from) {
        return std::unique_ptr<BIGNUM, decltype(&BN_free)>(
            BN_lebin2bn(from.data(), static_cast<int>(from.size()), nullptr), BN_free);
    };
    const std::unique_ptr<BN_CTX, decltype(&BN_CTX_free)> context(BN_CTX_new(), BN_CTX_free);
    const auto left = number(a), right = number(b),
               order = number(
                   bytes("0xffffffffffffffffffffffffffffffff6c611070995ad10045841b09b761b893"));
    BN_mod_mul(left.get(), left.get(), right.get(), order.get(), context.get());
    Bytes out(32);
    BN_bn2lebinpad(left.get(), out.data(), 32);
    return out;
}

inline Bytes passwordKey(std::string_view password, const Bytes& salt) {
    Bytes wide;
    // Each character takes four bytes, lowest first: "a" becomes 61 00 00 00.
    for (const char c : password) wide.insert(wide.end(), {static_cast<std::uint8_t>(c), 0, 0, 0});
    const auto text = kvr::keyfile::text("provider_container_text", 32);
    Bytes state(text.begin(), text.end());
    const auto next = [&](const Bytes& first, const Bytes& second) {
        // The pads are those of HMAC, but both halves go into a single hash instead of two nested
        // ones.
        Bytes inner = state, outer = state;
        for (auto& byte : inner) byte ^= 0x36;
        for (auto& byte : outer) byte ^= 0x5C;
        return testbed::hash94(der::join({inner, first, outer, second}));
    };
    const Bytes start = testbed::hash94(der::join({salt, wide}));
    // Each round hashes the same start and changes just the state, which next reads by reference.
    // An empty password gets 2 rounds, others 2000.
    for (int i = password.empty() ? 2 : 2000; i; --i) state = next(start, start);
    return testbed::hash94(next(salt, wide));
}

inline Container write(std::initializer_list<Bytes> keys, std::string_view password,
                       const Options& options = {}) {
    const auto octets = [](const Bytes& content) { return der::element(4, content); };
    const auto mac = [](const Bytes& key, const Bytes& data) {
        Bytes out = testbed::mac(key, data, testbed::cipherTable);
        out.resize(4);
        return out;
    };
    const Bytes mask(32, 0x6B), salt(options.salt, 0x31), secret = passwordKey(password, salt);
    Bytes primary;
    for (const Bytes& key : keys) {
        // The key is stored multiplied by the mask, so a reader gets it back by multiplying with
        // the inverse of the mask modulo the order.
        const Bytes masked = multiply(key, mask);
        testbed::append(primary,
                        octets(testbed::encrypt(testbed::cipherTable, secret, {}, masked)));
        // Taken over the masked key before encryption, so a reader can check it after decrypting.
        if (options.mac) testbed::append(primary, octets(mac(secret, masked)));
    }
    return {options.alone ? primary : der::sequence(primary),
            der::sequence(octets(mask), octets(salt), octets(mac(mask, salt)))};
}

}  // namespace provider
