/*
 * Splits the first element of a buffer into tag, length and content. The tag and length readers
 * cut what they consume off the front of the span, so the rest always starts at the next unread
 * octet. Where the length is indefinite, a search for the closing octets supplies it and remembers
 * the ends it finds by address. A reader is therefore bound to one buffer that stays in place.
 */
#include "gostcrypt/libasn/header.h"

#include <optional>
#include <vector>

namespace twc {
namespace {

using Bytes = std::span<const uint8_t>;

uint8_t take(Bytes& input) {
    const uint8_t octet = input.front();
    input = input.subspan(1);
    return octet;
}

twcStatus_t readTag(Bytes& input, twcASNValue_t& value) {
    if (input.empty()) return TWC_STATUS_END;
    const uint8_t first = take(input);
    value.tag_class = first >> 6;
    value.constructed = first >> 5 & 1;
    value.number = first & 0x1F;
    if (value.number != 0x1F) return TWC_STATUS_OK;
    value.number = 0;
    // The starting value only gets the loop going. Each octet adds seven bits, and a clear top bit
    // marks the last one: 1F 81 01 gives 1 << 7 | 1 = 129.
    for (uint8_t octet = 0x80; octet & 0x80;) {
        // Refuses a number above 25 bits before the next shift by seven would take it past 32.
        if (input.empty() || value.number >> 25) return TWC_STATUS_SHORT_INPUT;
        octet = take(input);
        value.number = value.number << 7 | (octet & 0x7F);
    }
    return TWC_STATUS_OK;
}

/// No length: it is indefinite.
twcStatus_t readLength(Bytes& input, std::optional<uint64_t>& length) {
    if (input.empty()) return TWC_STATUS_SHORT_INPUT;
    const uint8_t first = take(input);
    length = first;
    if (first < 0x80) return TWC_STATUS_OK;
    length.reset();
    if (first == 0x80) return TWC_STATUS_OK;
    const size_t octets = first & 0x7F;
    if (octets > sizeof(uint64_t) || octets > input.size()) return TWC_STATUS_SHORT_INPUT;
    uint64_t number = 0;
    for (size_t i = 0; i < octets; ++i) number = number << 8 | take(input);
    length = number;
    return TWC_STATUS_OK;
}

}  // namespace

/// The length of the content up to its end-of-contents octets. These may lie beyond `content` when
/// an earlier search saw more.
twcStatus_t HeaderReader::findEnd(Bytes content, uint64_t& length) {
    if (!ends_.contains(content.data())) {
        // The starts of the contents still open, innermost last. An explicit stack keeps deep
        // nesting off the call stack.
        std::vector<const uint8_t*> open{content.data()};
        for (Bytes rest = content; !open.empty();) {
            if (rest.size() < 2) return TWC_STATUS_FAILED;
            if (rest[0] == 0 && rest[1] == 0) {
                ends_[open.back()] = rest.data();
                open.pop_back();
                rest = rest.subspan(2);
                continue;
            }
            twcASNValue_t inner;
            std::optional<uint64_t> size;
            if (const auto status = readTag(rest, inner)) return status;
            if (const auto status = readLength(rest, size)) return status;
            if (size && *size > rest.size()) return TWC_STATUS_FAILED;
            // Only a constructed value can do without a length, as a primitive one might hold two
            // zero octets as data.
            if (!size && !inner.constructed) return TWC_STATUS_SHORT_INPUT;
            if (size)
                rest = rest.subspan(*size);
            else
                open.push_back(rest.data());
        }
    }
    length = ends_[content.data()] - content.data();
    return TWC_STATUS_OK;
}

twcStatus_t HeaderReader::read(Bytes input, twcASNValue_t& value) {
    Bytes rest = input;
    if (const auto status = readTag(rest, value)) return status;
    const bool bitString = value.tag_class == 0 && value.number == twcASNTypeBIT_STRING.tag->number;
    if (bitString && value.constructed) return TWC_STATUS_BAD_FORMAT;

    std::optional<uint64_t> size;
    if (const auto status = readLength(rest, size)) return status;
    uint64_t length = size.value_or(0), trailer = 0;
    if (!size) {
        if (const auto status = findEnd(rest, length)) return status;
        trailer = 2;  // end-of-contents octets
    }
    // Subtracting after the first test keeps a huge length from wrapping round in a sum.
    if (length > rest.size() || trailer > rest.size() - length) return TWC_STATUS_LENGTH_MISMATCH;
    value.start = input.data();
    // The difference is the size of the header. For 30 80 02 01 05 00 00 this is 2 + 3 + 2 = 7.
    value.length = input.size() - rest.size() + length + trailer;

    Bytes content = rest.first(length);
    value.unused_bits = 0;
    if (bitString) {
        if (content.empty()) return TWC_STATUS_SHORT_INPUT;
        // The first octet counts the unused bits and is no part of the content.
        value.unused_bits = take(content) & 7;
    }
    value.content = {content.size(), const_cast<uint8_t*>(content.data())};
    return TWC_STATUS_OK;
}

}  // namespace twc
