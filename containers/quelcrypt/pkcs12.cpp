/*
 * Seals a 32-byte key and a 40-byte seed under a password in a container of 428 bytes, and opens,
 * changes and checks such containers. The password gives a key for encryption and one for the MAC,
 * each made with the salt and count that the container stores for it. Sealing encrypts first and
 * computes the MAC over the result; opening decrypts only after the MAC has matched. A new seed or
 * password is worked into a copy that is written back last, so a failure leaves the caller's
 * container alone.
 */
#include "quelcrypt/pkcs12.h"

#include <algorithm>
#include <cstdlib>

#include "containers/quelcrypt/pkcs12_format.h"
#include "gostcontexts/calls.h"
#include "quelcrypt/cipher.h"
#include "quelcrypt/hash.h"

using namespace pkcs12;
using kvr::gost::view;

namespace {

using Key = kvr::Wiped<type_u256>;

constexpr std::uint8_t sbox = 2;

// The stored number has 7 bits to a byte: 88 00 is 8 << 7 | 0, which makes 1024. The added zero
// ends the decoding inside the array even if both stored bytes have their high bit set.
std::uint16_t iterationsIn(Container& container, std::size_t offset) {
    const auto value = valueAt(container, offset, 2);
    const std::uint8_t number[] = {value[0], value[1], 0};
    const std::uint8_t* begin = number;
    return pkcs12_ber_decode(&begin);
}

// `salt` and `iterations` are offsets of elements, not values, so the same steps serve encryption
// and MAC.
Key keyFor(Container& container, View password, std::size_t salt, std::size_t iterations) {
    type_u256 salt_value;
    std::ranges::copy(valueAt(container, salt, 32), salt_value.bytes);
    Key key;
    pkcs5_PBKDF2(password.data(), static_cast<std::uint8_t>(password.size()), &salt_value,
                 iterationsIn(container, iterations), &key);
    return key;
}

/// Encrypts contents, or decrypts them.
void crypt(Container& container, View password, Contents& contents) {
    const Key key = keyFor(container, password, salt_at, iterations_at);
    type_u64 iv;
    std::ranges::copy(valueAt(container, iv_at, sizeof iv), iv.bytes);
    // Counter mode XORs a key stream onto the data, so the same call works both ways.
    GOST_28147_89_ZR_CTR(contents.data(), contents.size(), &key, &iv, sbox);
}

type_u256 macOf(Container& container, View password) {
    const Key key = keyFor(container, password, mac_salt_at, mac_iterations_at);
    type_u256 mac;
    GOST_34_11_94_HMAC(&container[safe_at], safe_length, &key, sizeof key, &mac);
    return mac;
}

void verify(Container& container, View password) {
    const auto mac = valueAt(container, mac_at, 32);
    if (!std::ranges::equal(mac, macOf(container, password).bytes)) throw Failure::WrongMac;
}

void seal(Container& container, View password, Contents contents) {
    crypt(container, password, contents);
    std::ranges::copy(contents, valueAt(container, contents_at, contents.size()).begin());
    // The MAC covers the ciphertext, bytes 181 to 332, so it can be computed only once that is in
    // place.
    std::ranges::copy(macOf(container, password).bytes, valueAt(container, mac_at, 32).begin());
}

/// Counter mode with the same key and IV would give away the difference of two contents.
void sealAnew(Container& container, View password, const Contents& contents) {
    const auto salt = valueAt(container, salt_at, 32), iv = valueAt(container, iv_at, 8);
    arc4random_buf(salt.data(), salt.size());
    arc4random_buf(iv.data(), iv.size());
    // The new salts have to be in the container before seal, which reads them back from there to
    // derive its keys.
    std::ranges::copy(salt, valueAt(container, mac_salt_at, salt.size()).begin());
    seal(container, password, contents);
}

Contents unseal(Container& container, View password) {
    verify(container, password);
    Contents contents;
    std::ranges::copy(valueAt(container, contents_at, contents.size()), contents.begin());
    crypt(container, password, contents);
    return contents;
}

// Malformed here means that the decrypted contents lack the element, which callers see as NoValue
// rather than as a damaged container.
std::span<std::uint8_t> valueIn(Contents& contents, std::size_t offset, std::size_t length) try {
    return valueAt(contents, offset, length);
} catch (Failure) {
    throw Failure::NoValue;
}

/// Runs an operation on a copy and answers the code of its failure, or 0.
std::uint8_t withCopy(const std::uint8_t* original, auto&& operation) {
    return run([&] {
        Container container;
        std::copy_n(original, container.size(), container.begin());
        operation(container);
    });
}

}  // namespace

// Salt and IV are the caller's, so equal arguments give an equal container; later updates draw
// their own.
uint8_t pkcs12_create_conteiner(uint8_t* out, uint16_t, const type_u256* key, const uint8_t* seed,
                                const void* password, uint8_t password_length, const uint8_t* salt,
                                const uint8_t* iv) {
    Container created = newContainer(view(salt, 32), view(iv, 8));
    seal(created, view(password, password_length),
         newContents(key->bytes, view(seed, seed_length)));
    std::ranges::copy(created, out);
    return 0;
}

uint8_t pkcs12_open_conteiner(type_u256* key, uint8_t* seed, const void* password,
                              uint8_t password_length, const uint8_t* container) {
    return withCopy(container, [&](Container& copy) {
        Contents contents = unseal(copy, view(password, password_length));
        // Both values are found before either is written, so if one is missing, both outputs stay
        // untouched.
        std::span<std::uint8_t> stored_key, stored_seed;
        if (key) stored_key = valueIn(contents, key_at, 32);
        if (seed) stored_seed = valueIn(contents, seed_at, seed_length);
        if (key) std::ranges::copy(stored_key, key->bytes);
        if (seed) std::ranges::copy(stored_seed, seed);
    });
}

uint8_t pkcs12_close_conteiner(const uint8_t* seed, const void* password, uint8_t password_length,
                               uint8_t* container) {
    return withCopy(container, [&](Container& copy) {
        const View secret = view(password, password_length);
        Contents contents = unseal(copy, secret);
        std::copy_n(seed, seed_length, valueIn(contents, seed_at, seed_length).begin());
        sealAnew(copy, secret, contents);
        std::ranges::copy(copy, container);
    });
}

uint8_t pkcs12_conteiner_change_pass(const void* old_password, uint8_t old_length,
                                     const void* new_password, uint8_t new_length,
                                     uint8_t* container) {
    return withCopy(container, [&](Container& copy) {
        const Contents contents = unseal(copy, view(old_password, old_length));
        sealAnew(copy, view(new_password, new_length), contents);
        std::ranges::copy(copy, container);
    });
}

uint8_t pkcs12_conteiner_check_MAC(const void* password, uint8_t password_length,
                                   const uint8_t* container) {
    return withCopy(container,
                    [&](Container& copy) { verify(copy, view(password, password_length)); });
}

uint8_t pkcs12_get_pbkdf2_par(uint8_t* salt, uint16_t* iterations, const uint8_t* container) {
    return withCopy(container, [&](Container& copy) {
        *iterations = iterationsIn(copy, iterations_at);
        std::ranges::copy(valueAt(copy, salt_at, 32), salt);
    });
}

// The offset has to be that of an element's tag. The length is measured against the container's
// end, not against the element's own length.
uint8_t pkcs12_get_block(const uint8_t* container, uint16_t offset, uint16_t length, uint8_t* out) {
    return withCopy(
        container, [&](Container& copy) { std::ranges::copy(valueAt(copy, offset, length), out); });
}

// Writes into the caller's container itself, but not before the place is found. The MAC isn't
// renewed: after a change within the 310 bytes from offset 23 the stored one no longer matches.
uint8_t pkcs12_set_block(uint8_t* container, uint16_t offset, uint16_t length, const uint8_t* in) {
    return run([&] {
        const std::span whole(container, std::tuple_size_v<Container>);
        std::copy_n(in, length, valueAt(whole, offset, length).begin());
    });
}

void pkcs12_copy_data(uint8_t* destination, const uint8_t* source, uint16_t length) {
    std::copy_n(source, length, destination);
}
