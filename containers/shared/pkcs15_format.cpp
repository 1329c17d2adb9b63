#include "containers/shared/pkcs15_format.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <string_view>

#include "common/hex.h"
#include "gostcontexts/calls.h"

namespace pkcs15 {
namespace {

using namespace der;
using namespace kvr::literals;

// Object identifiers, as whole elements.
constexpr auto pkcs15_content = "060a2a864886f70d010f0301"_hex;
constexpr auto id_data = "06092a864886f70d010701"_hex;
constexpr auto content_type = "06092a864886f70d010903"_hex;
constexpr auto message_digest = "06092a864886f70d010904"_hex;
constexpr auto pbkdf2 = "06092a864886f70d01050c"_hex;
constexpr auto gost28147 = "06062a8503020215"_hex;
constexpr auto gost28147_key_wrap = "06072a850302020d00"_hex;
constexpr auto gost28147_param_a = "06072a850302021f01"_hex;
constexpr auto gost28147_param_z = "06092a8503070102050101"_hex;
constexpr auto hmac_94 = "06062a850302020a"_hex;
constexpr auto hmac_2012_512 = "06082a85030701010402"_hex;
constexpr auto digest_94 = "06062a8503020209"_hex;
constexpr auto digest_2012_512 = "06082a85030701010203"_hex;

constexpr std::uint8_t password_key_id[] = {0, 0, 0, 1}, private_key_id[] = {0, 0, 0, 2};
constexpr std::uint8_t iterations[] = {2000 >> 8, 2000 & 0xFF};

constexpr std::uint8_t ciphertext_tag = 0x80;  // [0], primitive

// Paths to the objects in a token, and from there to the envelope: each tag is that of the first
// element inside the one before.
constexpr std::uint8_t seed_path[] = {context(7), context(0), context(1)};
constexpr std::uint8_t envelope_path[] = {context(1), context(2)};
std::array<std::uint8_t, 3> keyPath(const Form& form) {
    return {context(0), context(0), form.key_tag};
}

Bytes integer(std::uint8_t value) {
    return element(Integer, {{&value, 1}});
}

Bytes octets(View value) {
    return element(OctetString, {value});
}

Bytes zeros(std::size_t count) {
    return octets(Bytes(count));
}

Bytes bits(std::initializer_list<std::uint8_t> bytes) {
    const std::uint8_t last = std::rbegin(bytes)[0];
    const std::uint8_t unused = last ? std::countr_zero(last) : 6;
    return element(BitString, {{&unused, 1}, bytes});
}

Bytes sequence(std::initializer_list<View> content) {
    return element(Sequence, content);
}

/// The content at the end of a path.
Bytes enclosed(View path, std::initializer_list<View> content) {
    Bytes out = element(path.back(), content);
    for (std::size_t i = path.size() - 1; i-- > 0;) out = element(path[i], {out});
    return out;
}

Bytes attributes(std::string_view label, std::uint8_t flags) {
    return sequence({element(Utf8String, {Bytes(label.begin(), label.end())}), bits({flags})});
}

/// From the bits of X.509 to those of PKCS #15.
Bytes keyUsage(std::uint16_t usage) {
    constexpr int signature = 0x80, non_repudiation = 0x40, key_encipherment = 0x20,
                  data_encipherment = 0x10, key_agreement = 0x08, cert_sign = 0x04, crl_sign = 0x02;
    if (usage == 0) usage = 0xFF;
    std::uint8_t first = 0, second = 0;
    if (usage & data_encipherment) first |= 0x40;                   // decrypt
    if (usage & (signature | cert_sign | crl_sign)) first |= 0x30;  // sign, signRecover
    if (usage & key_encipherment) first |= 0x04;                    // unwrap
    if (usage & key_agreement) second |= 0x80;                      // derive
    if (usage & non_repudiation) second |= 0x40;
    return second ? bits({first, second}) : bits({first});
}

/// Holds one key, wrapped for the password's key.
Bytes recipientInfos(const Form& form) {
    const Bytes algorithm = sequence({gost28147_key_wrap, sequence({form.sbox_id, zeros(8)})});
    const Bytes wrapped = sequence({zeros(32), zeros(4)});
    const Bytes recipient = element(
        context(2), {integer(4), sequence({octets(password_key_id)}), algorithm, octets(wrapped)});
    return element(Set, {recipient});
}

Bytes keyManagementInfo(const Form& form) {
    const Bytes parameters = sequence(
        {zeros(32), element(Integer, {iterations}), integer(32), sequence({form.hmac_id})});
    const Bytes password_info = element(context(0), {sequence({pbkdf2, parameters})});
    return element(context(0), {sequence({octets(password_key_id), password_info})});
}

Bytes seedObject(const Form& form) {
    return enclosed(seed_path, {attributes("Random Init Vector", 0xC0),
                                element(context(1), {envelopedData(form, seed_length)})});
}

Bytes keyObject(const Form& form, std::size_t key_length, std::uint16_t usage) {
    return enclosed(keyPath(form), {attributes("Private Key", 0x80),
                                    sequence({octets(private_key_id), keyUsage(usage)}),
                                    element(context(1), {envelopedData(form, key_length)})});
}

WrappedKey readRecipientInfos(Reader& from) {
    Reader info = from.enter(Set).enter(context(2));
    info.version(4);
    info.take(Sequence);  // the key's identifier
    Reader algorithm = info.enter(Sequence);
    algorithm.take(ObjectIdentifier);
    Reader parameters = algorithm.enter(Sequence);
    parameters.take(ObjectIdentifier);
    Reader wrapped = info.enter(OctetString).enter(Sequence);
    const auto ukm = parameters.octets(8), key = wrapped.octets(32), mac = wrapped.octets(4);
    return {ukm, key, mac};
}

/// The content at the end of a path that starts with this element.
std::optional<Reader> follow(Element element, View path) {
    while (element.tag == path[0]) {
        Reader inside(element.content);
        if (path.size() == 1) return inside;
        path = path.subspan(1);
        element = inside.next();
    }
    return {};
}

Reader find(Reader elements, View path) {
    while (true)
        if (const auto found = follow(elements.next(), path)) return *found;
}

}  // namespace

constinit const Form gost2001{
    .key_tag = context(26),
    .longest_key = 32,
    .sbox = TWC_SBOX_CRYPTOPRO_A,
    .sbox_id = gost28147_param_a,
    .hmac_id = hmac_94,
    .digest_id = digest_94,
    .digest_length = 32,
    .digest = [](View data, std::uint8_t* out) { return kvr::gost::hash94(data, nullptr, out); },
    .hmac = twcGostHmac94,
    .derive = twcpPKCS5GostDeriveKey94NoCheck,
};

constinit const Form gost2012{
    .key_tag = context(27),
    .longest_key = 64,
    .sbox = TWC_SBOX_TC26_Z,
    .sbox_id = gost28147_param_z,
    .hmac_id = hmac_2012_512,
    .digest_id = digest_2012_512,
    .digest_length = 64,
    .digest = [](View data, std::uint8_t* out) { return kvr::gost::hash2012(data, 512, out); },
    .hmac = twcGostHmac2012_512,
    .derive = twcpPKCS5GostDeriveKey2012NoCheck,
};

Bytes envelopedData(const Form& form, std::size_t value_length) {
    const Bytes algorithm = sequence({gost28147, sequence({zeros(8), form.sbox_id})});
    const Bytes ciphertext(octets(Bytes(value_length)).size());
    return element(context(2),
                   {integer(2), recipientInfos(form),
                    sequence({id_data, algorithm, element(ciphertext_tag, {ciphertext})})});
}

Bytes encapsulatedToken(const Form& form, std::size_t key_length, std::uint16_t usage) {
    const Bytes objects = sequence({seedObject(form), keyObject(form, key_length, usage)});
    const Bytes token = sequence({integer(0), keyManagementInfo(form), objects});
    return sequence({pkcs15_content, element(context(0), {octets(token)})});
}

Bytes authenticatedData(const Form& form, View encapsulated) {
    const Bytes type = sequence({content_type, element(Set, {pkcs15_content})});
    const Bytes digest = sequence({message_digest, element(Set, {zeros(form.digest_length)})});
    return sequence({integer(0), recipientInfos(form), sequence({form.hmac_id}),
                     element(context(1), {form.digest_id}), encapsulated,
                     element(context(2), {type, digest}), zeros(form.digest_length)});
}

Envelope readEnvelope(Reader content) {
    content.version(2);
    const WrappedKey key = readRecipientInfos(content);
    Reader encrypted = content.enter(Sequence);
    encrypted.take(ObjectIdentifier);
    Reader algorithm = encrypted.enter(Sequence);
    algorithm.take(ObjectIdentifier);
    const auto iv = algorithm.enter(Sequence).octets(8);
    return {key, iv, encrypted.take(ciphertext_tag).content};
}

Reader openToken(std::span<std::uint8_t> container) {
    Reader data = Reader(container).enter(Sequence);
    data.version(0);
    while (true) {
        const Element element = data.next();
        if (element.tag != Sequence) continue;
        Reader inside(element.content);
        if (!std::ranges::equal(inside.next().whole, pkcs15_content)) continue;
        Reader token = inside.enter(context(0)).enter(OctetString).enter(Sequence);
        token.version(0);
        return token;
    }
}

AuthenticatedData readAuthenticatedData(const Form& form, std::span<std::uint8_t> container) {
    Reader data = Reader(container).enter(Sequence);
    data.version(0);
    const WrappedKey mac_key = readRecipientInfos(data);
    data.take(Sequence);    // MAC algorithm
    data.take(context(1));  // digest algorithm
    Reader encapsulated = data.enter(Sequence);
    encapsulated.take(ObjectIdentifier);
    const auto content = encapsulated.enter(context(0)).take(OctetString).content;
    const Element attributes = data.take(context(2));
    Reader inside(attributes.content);
    inside.take(Sequence);  // content type
    Reader digest = inside.enter(Sequence);
    digest.take(ObjectIdentifier);
    const auto stored = digest.enter(Set).octets(form.digest_length);
    return {mac_key, content, attributes.whole, stored, data.octets(form.digest_length)};
}

Token readToken(const Form& form, std::span<std::uint8_t> container) {
    Reader token = openToken(container);
    Reader management = token.enter(context(0)).enter(Sequence);
    management.take(OctetString);  // the key's identifier
    Reader algorithm = management.enter(context(0)).enter(Sequence);
    algorithm.take(ObjectIdentifier);
    Reader parameters = algorithm.enter(Sequence);
    const auto salt = parameters.octets(32), count = parameters.take(Integer).content;
    std::uint32_t iterations = 0;
    for (const auto byte : count) iterations = iterations << 8 | byte;
    if (count.size() > 2 || iterations == 0) throw Malformed();
    return {form, salt, iterations, token.enter(Sequence)};
}

Envelope seedOf(const Token& token) {
    const Envelope seed = readEnvelope(find(find(token.objects, seed_path), envelope_path));
    if (seed.ciphertext.size() != 2 + seed_length) throw Malformed();
    return seed;
}

Envelope keyOf(const Token& token) {
    const Envelope key =
        readEnvelope(find(find(token.objects, keyPath(token.form)), envelope_path));
    const std::size_t length = key.ciphertext.size();
    if (length != 2 + 32 && length != 2 + token.form.longest_key) throw Malformed();
    return key;
}

const Form* formOf(std::span<std::uint8_t> container) {
    Reader token = openToken(container);
    Element objects = token.next();
    if (objects.tag == context(0)) objects = token.next();
    if (objects.tag != Sequence) throw Malformed();
    for (Reader rest(objects.content); !rest.atEnd();) {
        const Element object = rest.next();
        for (const Form* form : {&gost2001, &gost2012})
            if (follow(object, keyPath(*form))) return form;
    }
    return nullptr;
}

}  // namespace pkcs15
