/*
 * Turns a type descriptor and contents that are already encoded into one element: identifier
 * octet, length, content. The size of the content is summed first, because the length stands
 * before it. A nested value is made by passing the result of one call as a part of the next.
 */
#include "gostcrypt/libasn/encode.h"

#include <stdexcept>

#include "gostcrypt/libasn/engine.h"
#include "gostcrypt/libasn/types/universal.h"

namespace twc {
namespace {

/// Never one octet after the first, as stored and signed data has it: 200 is 82 00 C8.
void appendLength(Encoding& out, size_t length) {
    if (length >= 0xFFFFFF) throw std::length_error("ASN.1 element");
    const unsigned octets = length < 0x80 ? 0 : length < 0xFFFF ? 2 : 3;
    if (octets) out.push_back(static_cast<uint8_t>(0x80 | octets));
    for (unsigned left = octets ? octets : 1; left-- > 0;)
        out.push_back(static_cast<uint8_t>(length >> 8 * left));
}

}  // namespace

Encoding element(const twcASNType_t& type, std::initializer_list<std::span<const uint8_t>> parts) {
    const twcASNType_t* root = twcpASNTypeBase(&type);
    const bool bits = root == &twcASNTypeBIT_STRING;
    const bool constructed = root->tag == &twcASNTagSEQUENCE || root->tag == &twcASNTagSET;
    // A type without a tag of its own takes the nearest one down its bases.
    const twcASNType_t* tagged = &type;
    while (!tagged->tag) tagged = tagged->base;

    size_t length = bits;
    for (const auto& part : parts) length += part.size();
    Encoding out;
    // One identifier octet and at most four octets of length, as in 83 01 00 00.
    out.reserve(length + 5);
    out.push_back(
        static_cast<uint8_t>(tagged->tag->tag_class << 6 | constructed << 5 | tagged->tag->number));
    appendLength(out, length);
    if (bits) out.push_back(0);  // none is unused
    for (const auto& part : parts) out.insert(out.end(), part.begin(), part.end());
    return out;
}

}  // namespace twc
