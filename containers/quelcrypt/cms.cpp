// Messages around a signer block: built, taken apart and verified.
#include "quelcrypt/cms.h"

#include <algorithm>
#include <optional>

#include "containers/quelcrypt/signed_data.h"
#include "quelcrypt/x509.h"

using namespace cms;
using der::element, der::elementAt, der::Reader, der::valueOr;

namespace {

constexpr std::uint8_t version[] = {der::Integer, 1, 1};

Bytes message(const Form& form, View content, View block, const std::uint8_t* certificate,
              bool include_certificate) {
    const x_509_fields_t fields = x_509_get_field_pointers(certificate);
    const View issuer = elementAt(fields.issuer.element), serial = elementAt(fields.serial.element);
    if (issuer.empty() || serial.empty()) throw der::Malformed();

    Bytes parts(block.begin(), block.end());
    Reader rest(parts);
    der::Element signature = rest.next();
    View attributes;
    if (signature.tag == der::context(0)) {
        attributes = signature.whole;
        signature = rest.next();
    }
    if (signature.tag != der::OctetString || signature.content.size() != 2 * form.length)
        throw der::Malformed();
    const View behind = View(parts).subspan(attributes.size());  // with the unsigned attributes
    const Bytes signer =
        element(der::Sequence, {version, element(der::Sequence, {issuer, serial}), form.digest_id,
                                attributes, form.signature_id, behind});

    Bytes inside, certificates;
    if (!content.empty()) inside = element(der::context(0), {element(der::OctetString, {content})});
    if (include_certificate) certificates = element(der::context(0), {elementAt(certificate)});
    const Bytes data = element(der::Sequence, {version, element(der::Set, {form.digest_id}),
                                               element(der::Sequence, {signed_data, inside}),
                                               certificates, element(der::Set, {signer})});
    return element(der::Sequence, {signed_data, element(der::context(0), {data})});
}

std::uint32_t create(const Form& form, View content, bool with_content, View block,
                     const std::uint8_t* certificate, std::uint8_t include_certificate,
                     std::uint8_t* out) {
    if (!block.data() || with_content == content.empty()) return 0;
    return deliver(out,
                   [&] { return message(form, content, block, certificate, include_certificate); });
}

/// The elements behind a message's digest algorithm, which tells its form.
struct Opened {
    const Form& form;
    Reader rest;
};

Opened open(const std::uint8_t* message) {
    Reader info = Reader(elementAt(message)).enter(der::Sequence);
    if (!std::ranges::equal(info.next().whole, signed_data)) throw der::Malformed();
    Reader data = info.enter(der::context(0)).enter(der::Sequence);
    data.take(der::Integer);  // version
    const View algorithm = data.enter(der::Set).next().whole;
    for (const Form* form : {&gost2001, &gost2012_256, &gost2012_512})
        if (std::ranges::equal(algorithm, form->digest_id)) return {*form, data};
    throw der::Malformed();
}

/// The element with the tag `inner` that the next one, `outer`, begins with.
std::optional<der::Element> firstIn(Reader from, std::uint8_t outer, std::uint8_t inner) {
    if (from.atEnd()) return {};
    const der::Element field = from.next();
    if (field.tag != outer || field.content.empty()) return {};
    const der::Element first = Reader(field.content).next();
    return first.tag == inner ? std::optional(first) : std::nullopt;
}

cms_signed_data_t parse(const std::uint8_t* message) {
    cms_signed_data_t out{};
    const auto refer = [](std::uint8_t*& address, std::uint32_t& length, auto bytes) {
        address = bytes.data();
        length = static_cast<std::uint32_t>(bytes.size());
    };
    auto [form, data] = open(message);
    Reader encapsulated = data.enter(der::Sequence);
    encapsulated.take(der::ObjectIdentifier);
    if (const auto inside = firstIn(encapsulated, der::context(0), der::OctetString))
        refer(out.content, out.contentLen, inside->content);

    der::Element field = data.next();
    if (field.tag == der::context(0)) {
        Reader certificates(field.whole);
        if (const auto first = firstIn(certificates, der::context(0), der::Sequence))
            refer(out.cert, out.certLen, first->whole);
        field = data.next();
    }
    if (field.tag == der::context(1)) field = data.next();  // revocation lists
    if (field.tag != der::Set) throw der::Malformed();

    Reader signer = Reader(field.content).enter(der::Sequence);
    signer.take(der::Integer);  // version
    refer(out.sid, out.sidLen, signer.take(der::Sequence).whole);
    signer.take(der::Sequence);  // digest algorithm
    field = signer.next();
    if (field.tag == der::context(0)) {
        refer(out.signedAttrs, out.signedAttrsLen, field.whole);
        field = signer.next();
    }
    if (field.tag != der::Sequence) throw der::Malformed();
    // Whoever verifies it takes its size for granted.
    refer(out.signature, out.signatureLen, signer.octets(2 * form.length));
    return out;
}

enum Verdict : std::uint8_t { NoKey = 3, Nothing = 4, Valid = 5, Invalid = 6 };

/// `digest` is null when only the attributes are to be verified.
std::uint8_t verify(const Form& form, const std::uint8_t* attributes, View digest,
                    const std::uint8_t* certificate, const std::uint8_t* signature) {
    const std::uint8_t* key = x_509_get_open_key(certificate);
    const std::uint8_t curve = form.curve(certificate);
    if (!key || curve == 255) return NoKey;
    return valueOr<std::uint8_t>(Invalid, [&] {
        Bytes covered(digest.begin(), digest.end());
        if (attributes) {
            const View whole = elementAt(attributes), stored = messageDigest(whole);
            if (stored.size() != form.length ||
                (digest.data() && !std::ranges::equal(stored, digest)))
                return Invalid;
            covered = digestOfSet(form, whole);
        }
        return form.check(covered.data(), key, signature, curve) ? Valid : Invalid;
    });
}

std::uint8_t verifyData(const Form& form, const std::uint8_t* attributes, const void* data,
                        std::uint32_t length, const std::uint8_t* certificate,
                        const std::uint8_t* signature) {
    std::uint8_t digest[64];
    View given;
    // Data may be empty, and then must not pass for any other.
    if (data) {
        form.digest({static_cast<const std::uint8_t*>(data), length}, digest);
        given = View(digest).first(form.length);
    }
    return verify(form, attributes, given, certificate, signature);
}

/// The form for a certificate's key; null for another generation.
const Form* formFor(const std::uint8_t* certificate) {
    const std::uint8_t version = x_509_get_gost_version(certificate);
    return version >= 2 ? formOf(version - 1) : nullptr;
}

}  // namespace

uint32_t CMS_SignedData_create(const void* content, uint32_t content_length, const uint8_t* block,
                               uint32_t block_length, const uint8_t* certificate,
                               uint8_t include_certificate, uint8_t* out) {
    return create(gost2001, {static_cast<const uint8_t*>(content), content_length}, content,
                  {block, block_length}, certificate, include_certificate, out);
}

uint32_t CMS_SignedData_create_2012(const void* content, uint32_t content_length,
                                    const uint8_t* block, uint32_t block_length,
                                    const uint8_t* certificate, uint8_t include_certificate,
                                    uint8_t* out, uint8_t size) {
    const Form* form = formOf(size);
    if (!form) return 0;
    return create(*form, {static_cast<const uint8_t*>(content), content_length}, content,
                  {block, block_length}, certificate, include_certificate, out);
}

cms_signed_data_t CMS_SignedData_parse(const uint8_t* message) {
    cms_signed_data_t unknown{};
    unknown.error = 1;
    return valueOr(unknown, [&] { return parse(message); });
}

uint8_t CMS_get_version(const uint8_t* message) {
    return valueOr<uint8_t>(0, [&] {
        const Form* form = &open(message).form;
        return form == &gost2001 ? 1 : form == &gost2012_256 ? 2 : 3;
    });
}

uint8_t CMS_SignedData_check(const uint8_t* signed_attributes, const void*, const void* data,
                             uint32_t length, const uint8_t* certificate,
                             const type_u512* signature) {
    if (!signed_attributes && (!data || !length)) return Nothing;
    return verifyData(gost2001, signed_attributes, data, length, certificate, signature->bytes);
}

uint8_t CMS_SignedData_check_hash(const uint8_t* signed_attributes, const void*, const void* digest,
                                  uint32_t digest_length, const uint8_t* certificate,
                                  const type_u512* signature) {
    if (!signed_attributes && (!digest || digest_length != gost2001.length)) return Nothing;
    return verify(gost2001, signed_attributes,
                  digest ? View(static_cast<const uint8_t*>(digest), digest_length) : View(),
                  certificate, signature->bytes);
}

uint8_t CMS_SignedData_check_2012(const uint8_t* signed_attributes, const void*, const void* data,
                                  uint32_t length, const uint8_t* certificate,
                                  const uint8_t* signature) {
    const Form* form = formFor(certificate);
    if (!form || (!signed_attributes && (!data || !length))) return Nothing;
    return verifyData(*form, signed_attributes, data, length, certificate, signature);
}

uint8_t CMS_SignedData_check_hash_2012(const uint8_t* signed_attributes, const void*,
                                       const THash* digest, const uint8_t* certificate,
                                       const uint8_t* signature) {
    const Form* form = formFor(certificate);
    if (!form || (!signed_attributes && !digest)) return Nothing;
    return verify(*form, signed_attributes,
                  digest ? View(digest->bytes).first(form->length) : View(), certificate,
                  signature);
}

uint8_t* CMS_SignedAttr_find_msg_digest_value_field(const uint8_t* signed_attributes) {
    return valueOr<uint8_t*>(nullptr,
                             [&] { return messageDigest(elementAt(signed_attributes)).data(); });
}

cms_text_t CMS_SignedAttr_MIME_type(const uint8_t* signed_attributes) {
    return valueOr(cms_text_t{}, [&] {
        Reader attributes(Reader(elementAt(signed_attributes)).next().content);
        while (true) {
            Reader attribute = attributes.enter(der::Sequence);
            if (!std::ranges::equal(attribute.next().whole, content_type)) continue;
            Reader value = attribute.enter(der::Set).enter(der::Sequence);
            value.next();  // identifier
            const auto text = value.take(der::OctetString).content;
            return cms_text_t{text.data(), static_cast<uint32_t>(text.size())};
        }
    });
}
