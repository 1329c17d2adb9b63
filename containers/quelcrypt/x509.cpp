/*
 * Reads fields out of DER certificates in the caller's memory and checks their GOST R 34.10-2001
 * signatures. Nothing is kept between calls: a function walks from the certificate's first byte
 * with a der::Reader until it reaches its field. A missing or unexpected element throws Malformed,
 * which valueOr turns into 0, null, 255 or a partly filled structure. Pointers in the answers lead
 * into the certificate, which has to outlive them. The walk is bounded by the length that the
 * outermost header announces, so that many bytes must be readable.
 */
#include "quelcrypt/x509.h"

#include <algorithm>

#include "common/hex.h"
#include "containers/shared/asn1.h"
#include "containers/shared/der.h"
#include "quelcrypt/hash.h"
#include "quelcrypt/signature.h"

using namespace der;
using namespace kvr::literals;

namespace {

// What object identifiers begin with.
constexpr auto key_2001 = "2a8503020213"_hex;
constexpr auto key_2012_256 = "2a85030701010101"_hex;
constexpr auto key_2012_512 = "2a85030701010102"_hex;
// In this family and the next, the octet behind these six is the curve's number.
constexpr auto signature_curves = "2a8503020223"_hex;
constexpr auto exchange_curves = "2a8503020224"_hex;
constexpr auto curves_512 = "2a85030701020102"_hex;
constexpr auto e_mail = "2a864886f70d010901"_hex;
constexpr auto key_usage = "551d0f"_hex;

constexpr std::uint8_t utc_time = 0x17, boolean = 0x01;
constexpr std::uint8_t issuer_id = 0x81, subject_id = 0x82;  // [1] and [2], primitive
// Also the answer for a malformed certificate, so callers need to test for one value only.
constexpr std::uint8_t unknown_curve = 255;

// These identifiers are compared in full. The e-mail address is not among them because its
// identifier is longer and its last occurrence counts, not its first.
constexpr std::pair<std::array<std::uint8_t, 3>, x_509_value_t x_509_name_t::*> name_fields[] = {
    {"550406"_hex, &x_509_name_t::country},  {"550403"_hex, &x_509_name_t::name},
    {"55040a"_hex, &x_509_name_t::org_name}, {"55040b"_hex, &x_509_name_t::org_unit_name},
    {"550405"_hex, &x_509_name_t::SN},       {"550408"_hex, &x_509_name_t::state},
    {"55042e"_hex, &x_509_name_t::DNQ},
};

bool startsWith(View bytes, View beginning) {
    return bytes.size() >= beginning.size() &&
           std::ranges::equal(bytes.first(beginning.size()), beginning);
}

/// The elements of what is signed.
Reader open(const std::uint8_t* certificate) {
    return Reader(elementAt(certificate)).enter(Sequence).enter(Sequence);
}

// Finds the key by its shape: the first field that is a sequence beginning with a sequence. The
// algorithm before it begins with an identifier, names with a set and the validity with a time.
// This works with and without a version field. When the fields run out, next() throws, which is
// what ends the loop.
Element publicKeyInfo(const std::uint8_t* certificate) {
    Reader fields = open(certificate);
    while (true) {
        const Element field = fields.next();
        if (field.tag == Sequence && !field.content.empty() && field.content[0] == Sequence)
            return field;
    }
}

/// The key's algorithm and its parameters.
Reader keyAlgorithm(const std::uint8_t* certificate) {
    return Reader(publicKeyInfo(certificate).content).enter(Sequence);
}

// The first identifier among the key's parameters names the curve.
View curve(const std::uint8_t* certificate) {
    Reader algorithm = keyAlgorithm(certificate);
    algorithm.take(ObjectIdentifier);
    return algorithm.enter(Sequence).take(ObjectIdentifier).content;
}

// The first byte of a bit string's content counts the unused bits at its end. It is dropped here,
// and a string without even that byte is malformed.
std::span<std::uint8_t> bitString(Reader& from) {
    const auto content = from.take(BitString).content;
    if (content.empty()) throw Malformed();
    return content.subspan(1);
}

x_509_ref_t reference(std::span<std::uint8_t> bytes) {
    return {bytes.data(), static_cast<std::uint16_t>(bytes.size())};
}

}  // namespace

// Counts the header too, unlike x_509_get_block_length. An indefinite length gives 0, because both
// parts of the sum are 0 then.
uint32_t x_509_get_certificate_length(const uint8_t* certificate) {
    if (!certificate || *certificate != Sequence) return 0;
    return static_cast<uint32_t>(elementAt(certificate).size());
}

// A header of more than four bytes has at least three length octets, more than the 16-bit answer
// is meant for.
uint16_t x_509_get_block_length(const uint8_t* element) {
    return ASN1_header_legth(element) > 4 ? 0
                                          : static_cast<uint16_t>(ASN1_get_block_length(element));
}

uint8_t* x_509_find_public_key_info_block(const uint8_t* certificate) {
    return valueOr<uint8_t*>(nullptr, [&] { return publicKeyInfo(certificate).whole.data(); });
}

// The bit string wraps an octet string, whose content is the key. Its size has to be exactly 128
// bytes for version 3 and 64 for anything else, so a pointer other than null promises that many
// bytes.
uint8_t* x_509_get_open_key(const uint8_t* certificate) {
    return valueOr<uint8_t*>(nullptr, [&] {
        Reader info(publicKeyInfo(certificate).content);
        info.next();  // algorithm
        return Reader(bitString(info))
            .octets(x_509_get_gost_version(certificate) == 3 ? 128 : 64)
            .data();
    });
}

// 1 is a key of 2001, 2 one of 2012 with 256 bits, 3 one of 2012 with 512 bits, and 0 anything
// else.
uint8_t x_509_get_gost_version(const uint8_t* certificate) {
    return valueOr<uint8_t>(0, [&] {
        const View algorithm = keyAlgorithm(certificate).take(ObjectIdentifier).content;
        return startsWith(algorithm, key_2001)       ? 1
               : startsWith(algorithm, key_2012_256) ? 2
               : startsWith(algorithm, key_2012_512) ? 3
                                                     : 0;
    });
}

uint8_t x_509_get_open_key_parametrs_ds(const uint8_t* certificate) {
    return valueOr<uint8_t>(unknown_curve, [&] {
        const View id = curve(certificate);
        // Makes sure that there is an octet behind the prefix before it is read. With it,
        // 2a850302022302 gives 2, and 2a850302022400 gives 1.
        if (id.size() <= signature_curves.size()) return unknown_curve;
        const uint8_t number = id[signature_curves.size()];
        if (startsWith(id, signature_curves)) return number;
        // These are the curves A and C under other names.
        if (startsWith(id, exchange_curves)) return static_cast<uint8_t>(number == 0 ? 1 : 3);
        return unknown_curve;
    });
}

// The size is compared first, so that the octet behind the prefix exists: 2a8503070102010201 gives
// 1.
uint8_t x_509_get_open_key_parametrs_ds_512bit(const uint8_t* certificate) {
    return valueOr<uint8_t>(unknown_curve, [&] {
        const View id = curve(certificate);
        return id.size() > curves_512.size() && startsWith(id, curves_512) ? id[curves_512.size()]
                                                                           : unknown_curve;
    });
}

// Answers for the signature alone. Without an issuer the certificate is checked with its own key,
// as a root is.
uint8_t x_509_check_certificate(const uint8_t* certificate, const uint8_t* issuer) {
    return valueOr<uint8_t>(0, [&] {
        const uint8_t* signer = issuer ? issuer : certificate;
        const auto* key = reinterpret_cast<const type_u512*>(x_509_get_open_key(signer));
        const uint8_t curve = x_509_get_open_key_parametrs_ds(signer);
        // Keys on the 512-bit curves end here, since the function above answers 255 for them.
        if (!key || curve == unknown_curve) return 0;

        Reader parts = Reader(elementAt(certificate)).enter(Sequence);
        // The signature covers the signed part with its tag and length, so the digest is taken
        // over the whole element and not over its content.
        const View covered = parts.take(Sequence).whole;
        parts.next();  // algorithm
        const auto signature = bitString(parts);
        // Has to come before the cast below, which takes the bytes for a full type_u512.
        if (signature.size() != sizeof(type_u512)) return 0;
        type_u256 digest;
        GOST_34_11_94_hash(covered.data(), static_cast<uint32_t>(covered.size()), nullptr, &digest);
        // The plus turns the answer into an int like the zeros returned above; without a declared
        // return type, all returns of a lambda must agree.
        return +GOST_34_10_2001_check_DS(
            &digest, key, reinterpret_cast<const type_u512*>(signature.data()), curve);
    });
}

uint32_t x_509_get_key_usage(const uint8_t* certificate) {
    return valueOr<uint32_t>(0, [&]() -> uint32_t {
        Reader fields = open(certificate);
        const auto version = fields.enter(context(0)).take(Integer).content;
        // Versions count from zero, so 2 is the third version, the first with extensions.
        if (version.empty() || version[0] < 2) return 0;
        fields.take(Integer);                               // serial number
        // Algorithm, issuer, validity, subject and the key itself; what follows is optional.
        for (int i = 0; i < 5; ++i) fields.take(Sequence);  // up to the public key
        Element field = fields.next();
        // Either identifier may be absent, but they come in this order. If nothing is left to
        // read, next() throws and the answer is 0.
        for (const auto tag : {issuer_id, subject_id})
            if (field.tag == tag) field = fields.next();
        if (field.tag != context(3)) return 0;

        Reader extensions = Reader(field.content).enter(Sequence);
        // Ends with the wanted extension, or by the exception at the end of the list, which gives
        // 0.
        while (true) {
            Reader extension = extensions.enter(Sequence);
            if (!startsWith(extension.take(ObjectIdentifier).content, key_usage)) continue;
            Element value = extension.next();
            // The boolean marks a critical extension and is left out when false.
            if (value.tag == boolean) value = extension.next();
            if (value.tag != OctetString) return 0;
            Reader inside(value.content);
            uint32_t usage = 0;
            int shift = 0;
            for (const uint8_t byte : bitString(inside)) {
                // Shifting a 32-bit number by 32 is undefined, so bytes after the fourth are
                // ignored.
                if (shift == 32) break;
                // Bit strings count from the highest bit of a byte. Reversing makes named bit n
                // bit n of the answer: a0 becomes 05.
                usage |= uint32_t{ASN1_rotate_rigth_BIT_STRING_byte(byte)} << shift;
                shift += 8;
            }
            return usage;
        }
    });
}

x_509_name_t x_509_parse_Name_field(const uint8_t* name) {
    // Lives outside the operation, so fields found before a malformed element are kept.
    x_509_name_t out{};
    valueOr(0, [&] {
        for (Reader sets = Reader(elementAt(name)).enter(Sequence); !sets.atEnd();) {
            // Looks at the first attribute of a set only.
            Reader attribute(Reader(sets.next().content).next().content);
            const Element type = attribute.next();
            if (type.tag != ObjectIdentifier) continue;
            const Element found = attribute.next();
            const x_509_value_t value{found.tag, static_cast<uint8_t>(found.content.size()),
                                      found.content.data()};
            if (startsWith(type.content, e_mail)) out.e_mail = value;
            // A tag of 0 means not found yet, so the first occurrence stays. Callers can tell a
            // missing field by the same 0.
            for (const auto& [id, field] : name_fields)
                if (std::ranges::equal(type.content, id) && !(out.*field).tag) out.*field = value;
        }
        return 0;
    });
    return out;
}

// The references include tag and length, so that issuer.element and subject.element can go
// straight to x_509_parse_Name_field. A certificate without a version field leaves them all empty.
x_509_fields_t x_509_get_field_pointers(const uint8_t* certificate) {
    x_509_fields_t out{};
    valueOr(0, [&] {
        Reader fields = open(certificate);
        fields.take(context(0));  // version
        out.serial = reference(fields.take(Integer).whole);
        fields.take(Sequence);  // algorithm
        out.issuer = reference(fields.take(Sequence).whole);
        out.validity = reference(fields.take(Sequence).whole);
        out.subject = reference(fields.take(Sequence).whole);
        return 0;
    });
    return out;
}

x_509_textbox_t x_509_get_textbox_of_cer(const uint8_t* certificate) {
    x_509_textbox_t out{};
    valueOr(0, [&] {
        Reader fields = open(certificate);
        fields.next();  // version
        const Element serial = fields.next();
        // Without a version field everything lies one place earlier and the algorithm is found
        // here, so no serial number is stored.
        if (serial.tag == Integer) out.serial = reference(serial.content);
        fields.next();  // algorithm
        fields.next();  // issuer
        Reader validity = fields.enter(Sequence);
        // Only the tag of UTCTime is accepted. Another kind of time ends the reading, with the
        // serial number already stored.
        out.not_before = reference(validity.take(utc_time).content);
        out.not_after = reference(validity.take(utc_time).content);
        return 0;
    });
    return out;
}
