// The DER of a key container: PKCS #15 inside CMS.
//
//     AuthenticatedData, under a MAC key that is wrapped for the password's key
//         token
//             salt and iterations that make the password's key
//             the random generator's seed  } each an EnvelopedData, under a key of its own
//             the private key              } that is wrapped for the password's key
//
// New containers are written with zeros where values belong. Reading finds those places, in new
// containers as in old ones.
#pragma once

#include "containers/shared/der.h"
#include "twcrypt/hash.h"
#include "twcrypt/pkcs5.h"

namespace pkcs15 {

using der::Bytes;
using der::View;

/// What the algorithms of 2001 and 2012 change in a container.
struct Form {
    std::uint8_t key_tag;     // of the private-key object
    std::size_t longest_key;  // besides keys of 32 bytes
    twcSbox_t sbox;
    View sbox_id, hmac_id, digest_id;  // object identifiers
    std::size_t digest_length;         // of the HMAC too
    twcStatus_t (*digest)(View data, std::uint8_t* out);
    decltype(&twcGostHmac94) hmac;
    decltype(&twcpPKCS5GostDeriveKey94NoCheck) derive;
};
extern const Form gost2001, gost2012;

inline constexpr std::size_t seed_length = 40;
/// A key usage for "none": 0 would stand for all.
inline constexpr std::uint16_t no_usage = 0x01;

/// The tagged EnvelopedData for a value.
Bytes envelopedData(const Form& form, std::size_t value_length);
/// The token as the content that AuthenticatedData encapsulates. `usage` has the bits of X.509.
Bytes encapsulatedToken(const Form& form, std::size_t key_length, std::uint16_t usage);
Bytes authenticatedData(const Form& form, View encapsulated);

struct WrappedKey {
    std::span<std::uint8_t> ukm, key, mac;
};

struct Envelope {
    WrappedKey key;
    std::span<std::uint8_t> iv, ciphertext;
};

struct AuthenticatedData {
    WrappedKey mac_key;
    std::span<std::uint8_t> content;     // what the digest covers
    std::span<std::uint8_t> attributes;  // what the MAC covers
    std::span<std::uint8_t> digest, mac;
};

struct Token {
    const Form& form;
    std::span<std::uint8_t> salt;
    std::uint32_t iterations;
    der::Reader objects;
};

// All of them throw der::Malformed.
/// The token's elements behind its version.
der::Reader openToken(std::span<std::uint8_t> container);
Envelope readEnvelope(der::Reader content);
AuthenticatedData readAuthenticatedData(const Form& form, std::span<std::uint8_t> container);
Token readToken(const Form& form, std::span<std::uint8_t> container);
Envelope seedOf(const Token& token);
Envelope keyOf(const Token& token);
/// The form of the container's private key; null without one.
const Form* formOf(std::span<std::uint8_t> container);

}  // namespace pkcs15
