/*
 * Builds and reads the nested elements of a PKCS #12 container. Lengths are in base 128, seven
 * bits to a byte with the high bit set on all but the last, so from 128 on they differ from DER.
 * Building goes from the inside out, with zeros where key, seed, ciphertext and MAC go later.
 * Reading goes from the outside in through Elements, which throws a Failure that run turns into a
 * code. The header's offsets hold for just the sizes built here, so a change of layout has to move
 * them too.
 */
#include "containers/quelcrypt/pkcs12_format.h"

#include <algorithm>

#include "common/hex.h"
#include "containers/shared/asn1.h"
#include "gostcontexts/calls.h"

using kvr::gost::view;

namespace pkcs12 {
namespace {

using namespace kvr::literals;

// Object identifiers, as whole elements.
constexpr auto id_data = "06092a864886f70d010701"_hex;
constexpr auto encrypted_data = "06092a864886f70d010706"_hex;
constexpr auto pbes2 = "06092a864886f70d01050d"_hex;
constexpr auto pbkdf2 = "06092a864886f70d01050c"_hex;
constexpr auto hmac_94 = "06062a850302020a"_hex;
constexpr auto hash_table = "06072a850302021e00"_hex;
constexpr auto gost28147 = "06062a8503020215"_hex;
constexpr auto cipher_table = "06072a850302021f00"_hex;
constexpr auto key_bag = "060a2a864886f70d010c0301"_hex;
constexpr auto seed_bag = "060a2a864886f70d010c0305"_hex;
constexpr auto gost2001 = "06062a8503020213"_hex;
constexpr auto curve_a = "06072a850302022301"_hex;

constexpr std::uint8_t iterations[] = {0x88, 0x00};  // 1024

/// An element with a length of this format.
Bytes wrap(std::uint8_t tag, std::initializer_list<View> content) {
    std::size_t length = 0;
    for (const View part : content) length += part.size();
    // One byte for the tag and up to three for the length, as 16 bits fill at most three groups of
    // seven. What is left over is cut off below.
    Bytes out(4);
    std::uint8_t* end = out.data();
    *end++ = tag;
    pkcs12_ber_code(&end, static_cast<std::uint16_t>(length));
    out.resize(end - out.data());
    for (const View part : content) out.insert(out.end(), part.begin(), part.end());
    return out;
}

Bytes sequence(std::initializer_list<View> content) {
    return wrap(der::Sequence, content);
}

Bytes integer(std::uint8_t value) {
    return wrap(der::Integer, {{&value, 1}});
}

Bytes octets(View value) {
    return wrap(der::OctetString, {value});
}

Bytes zeros(std::size_t count) {
    return octets(Bytes(count));
}

/// The safe, in which `contents` are to be encrypted.
Bytes safe(View salt, View iv) {
    const Bytes derivation =
        sequence({pbkdf2, sequence({octets(salt), wrap(der::Integer, {iterations}),
                                    sequence({hmac_94, hash_table})})});
    const Bytes encryption = sequence({gost28147, sequence({octets(iv), cipher_table})});
    // The place for the ciphertext comes last, and pkcs12_create_auth_safe_hdr relies on that.
    // With 32 bytes of salt and 8 of IV the whole takes safe_length, 310 bytes.
    return sequence({sequence(
        {encrypted_data,
         sequence(
             {integer(0), sequence({id_data, sequence({pbes2, sequence({derivation, encryption})}),
                                    zeros(contents_length)})})})});
}

/// Reads elements that lie side by side.
class Elements {
public:
    /// One element, and the size that it announces.
    explicit Elements(const std::uint8_t* element) {
        const std::uint8_t* content = element + 1;
        // The caller vouches for this outermost length; nested elements are then checked against
        // the one around them.
        const std::size_t length = pkcs12_ber_decode(&content);
        rest_ = {element, content + length};
    }

    const std::uint8_t* begin() const { return rest_.data(); }
    bool startsWith(std::uint8_t tag) const { return !rest_.empty() && rest_[0] == tag; }

    View take(std::uint8_t tag) {
        std::size_t length = 0, header = 1;
        if (!startsWith(tag)) throw Failure::Malformed;
        // Takes at most three length bytes. For 04 81 18 the first gives 1 and has its high bit
        // set; the second gives 1 << 7 | 0x18, which is 152, and ends the loop with `header` at 3,
        // where the content begins.
        do {
            if (header == rest_.size() || header > 3) throw Failure::Malformed;
            length = length << 7 | (rest_[header] & 0x7F);
        } while (rest_[header++] & 0x80);
        if (length > rest_.size() - header) throw Failure::Malformed;
        const View content = rest_.subspan(header, length);
        rest_ = rest_.subspan(header + length);
        return content;
    }
    Elements enter(std::uint8_t tag) { return Elements(take(tag)); }
    void version(std::uint8_t number) {
        if (!std::ranges::equal(take(der::Integer), View(&number, 1))) throw Failure::Malformed;
    }
    void identifier(View whole, Failure otherwise) {
        // The constants are whole elements, so their tag and single length byte are skipped.
        // `otherwise` is for another identifier; an element of another kind is Malformed already
        // in take.
        if (!std::ranges::equal(take(der::ObjectIdentifier), whole.subspan(2))) throw otherwise;
    }

private:
    explicit Elements(View rest) : rest_(rest) {}

    View rest_;
};

}  // namespace

// Needs 32 bytes of salt and 8 of IV, with which the parts add up to exactly 428 bytes and the
// offsets fit. Encryption and MAC get the same salt.
Container newContainer(View salt, View iv) {
    const Bytes mac = sequence({sequence({sequence({hmac_94, hash_table}), zeros(32)}),
                                octets(salt), wrap(der::Integer, {iterations})});
    Container out;
    std::ranges::copy(sequence({integer(3), sequence({id_data, octets(safe(salt, iv))}), mac}),
                      out.begin());
    return out;
}

Contents newContents(View key, View seed) {
    const Bytes algorithm = sequence({gost2001, sequence({curve_a, hash_table})});
    const Bytes bags = sequence({sequence({key_bag, sequence({integer(0), algorithm, zeros(32)})}),
                                 sequence({seed_bag, sequence({integer(0), zeros(seed_length)})})});
    Contents out;
    const auto end = std::ranges::copy(bags, out.begin()).out;
    // The bags take 147 bytes, so five bytes of the value 5 fill up the 152, a multiple of the
    // cipher's 8-byte block.
    std::fill(end, out.end(), out.end() - end);
    std::ranges::copy(key, valueAt(out, key_at, 32).begin());
    std::ranges::copy(seed, valueAt(out, seed_at, seed_length).begin());
    return out;
}

std::span<std::uint8_t> valueAt(std::span<std::uint8_t> bytes, std::size_t offset,
                                std::size_t length) {
    constexpr std::uint8_t tags[] = {der::Integer, der::OctetString, der::ObjectIdentifier,
                                     der::Sequence};
    if (offset >= bytes.size() || std::ranges::find(tags, bytes[offset]) == std::end(tags))
        throw Failure::Malformed;
    const auto behind_tag = bytes.subspan(offset + 1);
    // The first byte below 0x80 ends the length. At contents_at the length is 81 18, so the
    // content begins at 178 + 3 = 181.
    const auto last = std::ranges::find_if(behind_tag, [](auto byte) { return byte < 0x80; });
    // Behind `last` there must be `length` more bytes. The MAC's iteration count at 424 just fits,
    // as its two bytes end the 428. If no byte ends the length, the distance is 0 and this throws
    // for any `length`.
    if (behind_tag.end() - last <= static_cast<std::ptrdiff_t>(length)) throw Failure::Malformed;
    return {&*last + 1, length};
}

}  // namespace pkcs12

using namespace pkcs12;

// Moves `*in` behind the number, and by three bytes at most, even if the third has its high bit
// set.
uint16_t pkcs12_ber_decode(const uint8_t** in) {
    uint16_t value = 0;
    for (int i = 0; i < 3; ++i) {
        const uint8_t byte = *(*in)++;
        value = static_cast<uint16_t>(value << 7 | (byte & 0x7F));
        if (byte < 0x80) break;
    }
    return value;
}

uint8_t pkcs12_ber_code(uint8_t** out, uint16_t value) {
    uint8_t bytes[5];
    const uint32_t count = ASN1_code_base128(value, bytes);
    if (out) *out = std::copy_n(bytes, count, *out);
    return static_cast<uint8_t>(count);
}

// Moves `*container` to the algorithm's SEQUENCE, which is what pkcs12_check_algorithm takes. As
// that is the last step, a failure leaves the pointer where it was.
uint8_t pkcs12_check_header(const uint8_t** container) {
    return run([&] {
        Elements pfx = Elements(*container).enter(der::Sequence);
        pfx.version(3);
        Elements authenticated = pfx.enter(der::Sequence);
        authenticated.identifier(id_data, Failure::Malformed);
        Elements info =
            authenticated.enter(der::OctetString).enter(der::Sequence).enter(der::Sequence);
        info.identifier(encrypted_data, Failure::Malformed);
        Elements encrypted = info.enter(der::Sequence);
        encrypted.version(0);
        Elements content = encrypted.enter(der::Sequence);
        content.identifier(id_data, Failure::Malformed);
        *container = content.begin();
    });
}

// Another identifier answers 4, a broken structure 5. Containers built here leave out the optional
// length of the key.
uint8_t pkcs12_check_algorithm(const uint8_t* algorithm) {
    return run([&] {
        constexpr Failure other = Failure::OtherAlgorithm;
        Elements whole = Elements(algorithm).enter(der::Sequence);
        whole.identifier(pbes2, other);
        Elements parameters = whole.enter(der::Sequence);

        Elements derivation = parameters.enter(der::Sequence);
        derivation.identifier(pbkdf2, other);
        Elements inputs = derivation.enter(der::Sequence);
        inputs.take(der::OctetString);                                   // salt
        inputs.take(der::Integer);                                       // iterations
        if (inputs.startsWith(der::Integer)) inputs.take(der::Integer);  // length of the key
        Elements function = inputs.enter(der::Sequence);
        function.identifier(hmac_94, other);
        function.identifier(hash_table, other);

        Elements encryption = parameters.enter(der::Sequence);
        encryption.identifier(gost28147, other);
        Elements vector = encryption.enter(der::Sequence);
        vector.take(der::OctetString);
        vector.identifier(cipher_table, other);
    });
}

// Writes 158 bytes, the safe without its ciphertext. The lengths in them already count it, so the
// caller has to put exactly 152 bytes behind them.
void pkcs12_create_auth_safe_hdr(uint8_t** out, const uint8_t* iv, const uint8_t* salt) {
    const Bytes whole = safe(view(salt, 32), view(iv, 8));
    *out = std::copy(whole.begin(), whole.end() - contents_length, *out);
}

void pkcs12_create_safe_contents(uint8_t** out, const type_u256* key, const uint8_t* seed) {
    *out = std::ranges::copy(newContents(key->bytes, view(seed, seed_length)), *out).out;
}
