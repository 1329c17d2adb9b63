// Attributes, and the signer blocks that they make up.
#include <algorithm>
#include <string_view>

#include "containers/quelcrypt/signed_data.h"
#include "containers/shared/asn1.h"
#include "quelcrypt/encoding.h"

using namespace cms;
using der::element;

namespace {

// A null text counts as empty, whatever its length says.
std::string_view textOf(const char* text, std::uint32_t length) {
    return text ? std::string_view(text, length) : std::string_view();
}

/// Calls `use` with every part of a text; there is none behind a last "&".
void forEachPart(std::string_view text, auto&& use) {
    // "a&b&" gives "a" and "b". "a&&b" also gives the empty part in the middle, which attribute()
    // refuses because it has no colon. The two std::min calls keep a last part without "&" within
    // the text.
    while (!text.empty()) {
        const std::size_t end = std::min(text.find('&'), text.size());
        use(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

Bytes identifier(std::string_view text) {
    // The converter takes the length as a single byte, so a longer text would be cut short.
    if (text.size() > 255 || text.find_first_not_of("0123456789.") != text.npos)
        throw der::Malformed();
    // The encoded form of an identifier is no longer than its text: "1.2.840" has 7 characters and
    // becomes the 3 bytes 2a 86 48.
    Bytes octets(text.size());
    octets.resize(ASN1_code_ASCII_OID_to_DER(text.data(), static_cast<std::uint8_t>(text.size()),
                                             octets.data()));
    if (octets.empty()) throw der::Malformed();
    return element(der::ObjectIdentifier, {octets});
}

Bytes decoded(std::string_view base64) {
    // For an empty text, or one of "=" alone, find_last_not_of gives npos, and adding 1 wraps that
    // to 0. `digits` is then empty and gets refused.
    const std::string_view digits = base64.substr(0, base64.find_last_not_of('=') + 1);
    if (digits.empty() || base64.size() % 4 || base64.size() - digits.size() > 2 ||
        std::ranges::any_of(digits, [](char c) { return Base64_decode(c) == 255; }))
        throw der::Malformed();
    // Room for the unpadded case, then cut to what was decoded: "QUI=" reserves 3 bytes and keeps
    // 2.
    Bytes out(base64.size() / 4 * 3);
    out.resize(
        Base64_decode_msg(base64.data(), static_cast<std::uint32_t>(base64.size()), out.data()));
    return out;
}

// Turns "identifier:base64" into a SEQUENCE of the identifier and a SET. The decoded bytes go into
// the SET as they are, so they must already be encoded elements.
Bytes attribute(std::string_view text) {
    const std::size_t colon = text.find(':');
    if (colon == text.npos) throw der::Malformed();
    return element(der::Sequence, {identifier(text.substr(0, colon)),
                                   element(der::Set, {decoded(text.substr(colon + 1))})});
}

void append(Bytes& to, const Bytes& more) {
    to.insert(to.end(), more.begin(), more.end());
}

Bytes attributes(std::string_view text) {
    Bytes out;
    forEachPart(text, [&](std::string_view part) { append(out, attribute(part)); });
    return out;
}

// Lays out a block with zeros where the digest and the signature belong; sign() later fills both
// in place, so their sizes must be final here. Without signed text there are no signed attributes
// at all, and the block starts with the signature.
Bytes signerBlock(const Form& form, std::string_view signed_text, std::string_view unsigned_text) {
    Bytes block;
    if (!signed_text.empty()) {
        Bytes all = element(der::Sequence, {content_type, element(der::Set, {signed_data})});
        const Bytes digest = element(der::OctetString, {Bytes(form.length)});
        append(all, element(der::Sequence, {message_digest, element(der::Set, {digest})}));
        append(all, attributes(signed_text));
        // Must come before the wrapping below, as the sort expects the bare elements one after
        // another.
        CMS_DER_SetOf_sort(all.data(), static_cast<std::uint32_t>(all.size()));
        block = element(der::context(0), {all});
    }
    append(block, element(der::OctetString, {Bytes(2 * form.length)}));
    if (!unsigned_text.empty())
        append(block, element(der::context(1), {attributes(unsigned_text)}));
    return block;
}

/// Callers know the usual size. Short identifiers need more than that.
std::uint32_t createBlock(const Form& form, std::string_view signed_text,
                          std::string_view unsigned_text, std::uint32_t usual_size,
                          std::uint8_t* out) {
    const std::uint32_t size =
        deliver(out, [&] { return signerBlock(form, signed_text, unsigned_text); });
    // Without `out` this may answer more than the block needs, so it is a size to allocate and not
    // the length of the block. Failure stays 0 and is not hidden by the usual size.
    return out || size == 0 ? size : std::max(size, usual_size);
}

constexpr std::uint8_t no_block = 2, incomplete = 4;

// Signs `digest`, which must have form.length bytes, and fills the block in place. With signed
// attributes the digest is stored in them and the signature covers their SET; without them it
// covers the digest itself. The block comes without a length, so its element headers must be
// right.
std::uint8_t sign(const Form& form, std::uint8_t* block, View digest, const std::uint8_t* key) {
    return der::valueOr<std::uint8_t>(no_block, [&]() -> std::uint8_t {
        std::span<std::uint8_t> set, stored_digest, slot = der::elementAt(block);
        if (!slot.empty() && slot[0] == der::context(0)) {
            set = slot;
            // The signature follows directly behind the attributes.
            slot = der::elementAt(set.data() + set.size());
            stored_digest = messageDigest(set);
            // Catches a block that was built for a form with another digest length.
            if (stored_digest.size() != form.length) return no_block;
        }
        const auto signature = der::Reader(slot).octets(2 * form.length);

        Bytes made(signature.size()), covered(digest.begin(), digest.end());
        if (!set.empty()) {
            // Works on a copy, so that the caller's block stays as it was if signing fails. The
            // place of the digest is carried over as an offset, because stored_digest points into
            // the original.
            Bytes complete(set.begin(), set.end());
            std::ranges::copy(digest, complete.begin() + (stored_digest.data() - set.data()));
            covered = digestOfSet(form, complete);
        }
        if (const auto status = form.sign(covered.data(), key, made.data())) return status;
        if (!set.empty()) std::ranges::copy(digest, stored_digest.begin());
        std::ranges::copy(made, signature.begin());
        return 0;
    });
}

std::uint8_t signData(const Form& form, std::uint8_t* block, const void* data, std::uint32_t length,
                      const std::uint8_t* key) {
    if (!data || !length) return incomplete;
    // Fits the longest digest of the forms; 32-byte ones use the first half.
    std::uint8_t digest[64];
    form.digest({static_cast<const std::uint8_t*>(data), length}, digest);
    return sign(form, block, View(digest).first(form.length), key);
}

// Looks at the first byte alone: a block starts with its signed attributes or, without them, with
// the signature.
bool isBlock(const std::uint8_t* block) {
    return block && (*block == der::context(0) || *block == der::OctetString);
}

}  // namespace

uint32_t CMS_create_Attribute(const char* text, uint32_t length, uint8_t* out) {
    return deliver(out, [&] { return attribute(textOf(text, length)); });
}

// Joins the attributes without a wrapper around them. The answer 0 stands for an empty text as
// well as for a malformed one.
uint32_t CMS_create_Attr(const char* text, uint32_t length, uint8_t* out) {
    return deliver(out, [&] { return attributes(textOf(text, length)); });
}

// Tells whether a text names attributes that signerBlock adds by itself: 1 for the content type, 2
// for the message digest, 3 for one of each.
uint8_t CMS_check_SignedAttr(const char* text, uint32_t length) {
    uint8_t found = 0;
    forEachPart(textOf(text, length), [&](std::string_view part) {
        const std::string_view id = part.substr(0, part.find(':'));
        found += id == "1.2.840.113549.1.9.3" ? 1 : id == "1.2.840.113549.1.9.4" ? 2 : 0;
    });
    return found;
}

// Orders elements by their encoded length, shortest first, and keeps the order of equally long
// ones. If they can't be parsed, they stay untouched.
void CMS_DER_SetOf_sort(uint8_t* elements, uint32_t length) {
    const std::span<uint8_t> bytes(elements, length);
    deliver(elements, [&] {
        std::vector<std::span<uint8_t>> sorted;
        for (der::Reader rest(bytes); !rest.atEnd();) sorted.push_back(rest.next().whole);
        std::ranges::stable_sort(sorted, {}, [](auto element) { return element.size(); });
        // The spans point into `elements`, so the result is gathered apart and copied back by
        // deliver at the end.
        Bytes out;
        for (const auto element : sorted) out.insert(out.end(), element.begin(), element.end());
        return out;
    });
}

uint32_t CMS_create_SignedAttr(const char* signed_text, uint32_t signed_length,
                               const char* unsigned_text, uint32_t unsigned_length, const void*,
                               uint8_t, uint8_t* out) {
    const std::string_view attributes = textOf(signed_text, signed_length);
    // 66 is the signature element, a header of 2 bytes and 64 of content. 141 adds the two
    // built-in attributes, 26 bytes for the content type and 49 for the digest.
    const uint32_t usual_size = (attributes.empty() ? 66 : signed_length + 141) + unsigned_length;
    return createBlock(gost2001, attributes, textOf(unsigned_text, unsigned_length), usual_size,
                       out);
}

uint32_t CMS_create_SignedAttr_2012(const char* signed_text, uint32_t signed_length,
                                    const char* unsigned_text, uint32_t unsigned_length,
                                    uint8_t* out, uint8_t size) {
    const Form* form = formOf(size);
    if (!form) return 0;
    const uint32_t usual_size =
        (signed_text ? signed_length : 0) + unsigned_length + (size == 1 ? 141 : 237);
    return createBlock(*form, textOf(signed_text, signed_length),
                       textOf(unsigned_text, unsigned_length), usual_size, out);
}

uint32_t CMS_SignedAttr_buffer_len(uint32_t signed_length) {
    // Counted in 64 bits, so that a length near the 32-bit limit can't wrap round to a small one.
    // A length of 100 gives 175 + 66 = 241; from 65460 on the answer is 0.
    const uint64_t attributes = signed_length ? uint64_t{signed_length} + 75 : 0;
    return attributes < 65535 ? static_cast<uint32_t>(attributes + 66) : 0;
}

uint8_t CMS_sig_SignedAttr(uint8_t* block, const void* data, uint32_t length,
                           const type_u256* key) {
    return isBlock(block) ? signData(gost2001, block, data, length, key->bytes) : no_block;
}

uint8_t CMS_sig_SignedAttr_hash(uint8_t* block, const type_u256* digest, const type_u256* key) {
    if (!isBlock(block)) return no_block;
    return digest ? sign(gost2001, block, digest->bytes, key->bytes) : incomplete;
}

uint8_t CMS_sig_SignedAttr_2012(uint8_t* block, const void* data, uint32_t length,
                                const TSecretKey* key, uint8_t size) {
    if (!isBlock(block)) return no_block;
    const Form* form = formOf(size);
    return form ? signData(*form, block, data, length, key->bytes) : incomplete;
}

// A bad block is reported before a missing digest or an unknown size. Of the digest, only as many
// bytes as the form has are used.
uint8_t CMS_sig_SignedAttr_hash_2012(uint8_t* block, const THash* digest, const TSecretKey* key,
                                     uint8_t size) {
    if (!isBlock(block)) return no_block;
    const Form* form = formOf(size);
    return form && digest ? sign(*form, block, View(digest->bytes).first(form->length), key->bytes)
                          : incomplete;
}
