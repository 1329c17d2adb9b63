/*
 * Describes each supported algorithm as a Form, a table of sizes, identifiers and functions, so
 * that code for messages can work without knowing which one it has. The sign and check adapters
 * cast plain byte pointers to the fixed-size types of the signature functions. Two more functions
 * deal with signed attributes: one finds the digest stored in them, the other computes the digest
 * that gets signed. A signer fills in the first before it asks for the second, which covers it.
 */
#include "containers/quelcrypt/signed_data.h"

#include <algorithm>

#include "gostcontexts/calls.h"
#include "quelcrypt/signature.h"
#include "quelcrypt/x509.h"

namespace cms {
namespace {

// Signing is tied to this curve number, while the check functions take the curve as an argument.
constexpr std::uint8_t curve_a = 1;

constexpr auto digest_94 = "300a06062a85030202090500"_hex;
constexpr auto digest_2012_256 = "300c06082a850307010102020500"_hex;
constexpr auto digest_2012_512 = "300c06082a850307010102030500"_hex;
constexpr auto signature_2001 = "300a06062a85030202130500"_hex;
constexpr auto signature_2012_256 = "300c06082a850307010101010500"_hex;
constexpr auto signature_2012_512 = "300c06082a850307010101020500"_hex;

// Nothing checks the length: `bytes` must have at least sizeof(Value) bytes behind it.
template <typename Value>
const Value* as(const std::uint8_t* bytes) {
    return reinterpret_cast<const Value*>(bytes);
}

std::uint8_t sign256(const std::uint8_t* digest, const std::uint8_t* key, std::uint8_t* signature) {
    return GOST_34_10_2001_create_DS(as<type_u256>(digest), as<type_u256>(key),
                                     reinterpret_cast<type_u512*>(signature), curve_a);
}

std::uint8_t sign512(const std::uint8_t* digest, const std::uint8_t* key, std::uint8_t* signature) {
    return GOST_34_10_2012_create_DS_512_bit(as<type_u512>(digest), as<type_u512>(key),
                                             reinterpret_cast<type_u1024*>(signature), curve_a);
}

std::uint8_t check256(const std::uint8_t* digest, const std::uint8_t* key,
                      const std::uint8_t* signature, std::uint8_t curve) {
    return GOST_34_10_2001_check_DS(as<type_u256>(digest), as<type_u512>(key),
                                    as<type_u512>(signature), curve);
}

std::uint8_t check512(const std::uint8_t* digest, const std::uint8_t* key,
                      const std::uint8_t* signature, std::uint8_t curve) {
    return GOST_34_10_2012_check_DS_512_bit(as<type_u512>(digest), as<type_u1024>(key),
                                            as<type_u1024>(signature), curve);
}

}  // namespace

constinit const Form gost2001{
    .length = 32,
    .digest_id = digest_94,
    .signature_id = signature_2001,
    .digest = [](View data, std::uint8_t* out) { return kvr::gost::hash94(data, nullptr, out); },
    .sign = sign256,
    .curve = x_509_get_open_key_parametrs_ds,
    .check = check256,
};

// Shares length, signing and checking with gost2001; only the hash and the identifiers differ.
constinit const Form gost2012_256{
    .length = 32,
    .digest_id = digest_2012_256,
    .signature_id = signature_2012_256,
    .digest = [](View data, std::uint8_t* out) { return kvr::gost::hash2012(data, 256, out); },
    .sign = sign256,
    .curve = x_509_get_open_key_parametrs_ds,
    .check = check256,
};

constinit const Form gost2012_512{
    .length = 64,
    .digest_id = digest_2012_512,
    .signature_id = signature_2012_512,
    .digest = [](View data, std::uint8_t* out) { return kvr::gost::hash2012(data, 512, out); },
    .sign = sign512,
    .curve = x_509_get_open_key_parametrs_ds_512bit,
    .check = check512,
};

const Form* formOf(std::uint8_t size) {
    return size == 1 ? &gost2012_256 : size == 2 ? &gost2012_512 : nullptr;
}

// The result points into the attributes themselves, so a caller can write a digest through it. Its
// length is left for the caller to compare.
std::span<std::uint8_t> messageDigest(View signed_attributes) {
    // The element's own header gives its length; the size of the view is not used.
    der::Reader attributes =
        der::Reader(der::elementAt(signed_attributes.data())).enter(der::context(0));
    // No end condition is needed: reading past the last attribute throws.
    while (true) {
        der::Reader attribute = attributes.enter(der::Sequence);
        // The identifier is compared with its tag and length. After it comes the SET, whose first
        // element holds the digest.
        if (std::ranges::equal(attribute.next().whole, message_digest))
            return der::Reader(attribute.next().content).next().content;
    }
}

Bytes digestOfSet(const Form& form, View signed_attributes) {
    Bytes set(signed_attributes.begin(), signed_attributes.end()), digest(form.length);
    // In the message the attributes carry the tag context 0, but CMS signs them under the tag SET.
    // Only the first byte changes, and only in this copy.
    set.at(0) = der::Set;
    form.digest(set, digest.data());
    return digest;
}

}  // namespace cms
