/*
 * Reads and writes element headers and encodes numbers and object identifiers, all directly in the
 * caller's buffers. ASN1_header_legth decides which lengths can be handled, and the reading
 * functions build on its answer; 0 from it means that the length is unusable. On the writing side,
 * ASN1_set_header adds the tag to what ASN1_set_block_length writes. There is no shared state.
 */
#include "containers/shared/asn1.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cstring>
#include <string_view>

namespace {

/// Bytes that the number takes without leading zeros.
unsigned octetsOf(std::uint32_t number) {
    // 300 has nine bits, and (9 + 7) / 8 makes two octets.
    return (std::bit_width(number) + 7) / 8;
}

/// The first character counts as a digit, whatever it is.
std::uint32_t leadingNumber(std::string_view text) {
    if (text.empty()) return 0;
    std::uint32_t value = text[0] - '0';
    for (const char c : text.substr(1)) {
        if (c < '0' || c > '9') break;
        value = 10 * value + (c - '0');
    }
    return value;
}

}  // namespace

uint32_t ASN1_header_legth(const uint8_t* element) {
    if (element[1] < 0x80) return 2;
    const unsigned octets = element[1] - 0x80;
    // 0x82 gives 4, two bytes and two length octets. 0x80, the indefinite form, and 0x85 give 0.
    return octets >= 1 && octets <= 4 ? 2 + octets : 0;
}

uint32_t ASN1_get_block_length(const uint8_t* element) {
    const uint32_t header = ASN1_header_legth(element);
    // Two bytes occur in the short form only, as the long form has at least one more octet. For a
    // header of 0 the loop below does not run and the answer is 0.
    if (header == 2) return element[1];
    uint32_t length = 0;
    for (uint32_t i = 2; i < header; ++i) length = length << 8 | element[i];
    return length;
}

// Uses the shortest form, as DER demands: 127 becomes 7f, 128 becomes 81 80 and 300 becomes 82 01
// 2c.
uint32_t ASN1_set_block_length(uint8_t* element, uint32_t length) {
    if (length < 0x80) {
        element[1] = static_cast<uint8_t>(length);
        return 2;
    }
    const unsigned octets = octetsOf(length);
    element[1] = static_cast<uint8_t>(0x80 + octets);
    // Goes from the last octet to the first, because the lowest bits are split off first.
    for (unsigned i = octets + 1; i > 1; --i, length >>= 8)
        element[i] = static_cast<uint8_t>(length);
    return 2 + octets;
}

uint32_t ASN1_set_header(uint8_t* element, uint8_t tag, uint32_t length) {
    element[0] = tag;
    return ASN1_set_block_length(element, length);
}

uint32_t ASN1_calculate_len_of_hdr(uint32_t length) {
    if (length == 0) return 0;
    return length < 0x80 ? 2 : 2 + octetsOf(length);
}

int ASN1_get_sruct(asn1_t* record, uint8_t* element) {
    record->element = element;
    record->length = static_cast<uint16_t>(ASN1_get_block_length(element));
    record->content = element + ASN1_header_legth(element);
    record->end = record->content + record->length;
    return 0;
}

int ASN1_set_sruct(asn1_t* record, const uint8_t*, uint16_t length, uint8_t tag, uint8_t* out) {
    record->element = out;
    record->length = length;
    record->content = out + ASN1_set_header(out, tag, length);
    return 1;
}

void ASN1_mem_copy(const uint8_t* source, uint8_t* destination, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) destination[i] = source[i];
}

// In overlapping ranges this suits a destination above the source: a byte is read before it is
// overwritten.
void ASN1_mem_move(const uint8_t* source, uint8_t* destination, uint32_t count) {
    while (count--) destination[count] = source[count];
}

int ASN1_mem_compare(const uint8_t* a, const uint8_t* b, uint32_t count) {
    return std::equal(a, a + count, b) ? 0 : 1;
}

uint8_t ASN1_rotate_rigth_BIT_STRING_byte(uint8_t byte) {
    uint8_t reversed = 0;
    for (int i = 0; i < 8; ++i) reversed |= (byte >> i & 1) << (7 - i);
    return reversed;
}

uint32_t ASN1_code_ASCII_number_to_HEX(const char* text) {
    // The first character is counted without a look at it, but not when it is the terminator, so
    // nothing behind an empty text is read.
    return leadingNumber({text, *text ? 1 + std::strspn(text + 1, "0123456789") : 0});
}

uint32_t ASN1_code_base128(uint32_t value, uint8_t* out) {
    // The added bit gives zero one octet instead of none. 643 has ten bits and takes (10 + 6) / 7
    // = 2 octets.
    const uint32_t count = (std::bit_width(value | 1) + 6) / 7;
    // The high bit says that more octets follow, so the last one lacks it: 643 is 5 * 128 + 3 and
    // becomes 85 03.
    for (uint32_t i = count; i-- > 0; value >>= 7)
        out[i] = static_cast<uint8_t>((value & 0x7F) | (i + 1 < count ? 0x80 : 0));
    return count;
}

// Splits the text at its dots and encodes the arcs: 1.2.643 becomes 42 and 643, that is 2a 85 03.
uint8_t ASN1_code_ASCII_OID_to_DER(const char* text, uint8_t length, uint8_t* out) {
    std::uint32_t arcs[128];
    std::size_t count = 0;
    const char *at = text, *const end = text + length;
    while (true) {
        // Also fails for an empty arc, so two dots in a row or one at the end are refused.
        const auto [stop, error] = std::from_chars(at, end, arcs[count++]);
        // Gives up once the array is full, so the next round cannot write behind it. At most 127
        // arcs pass.
        if (error != std::errc() || count == std::size(arcs)) return 0;
        if (stop == end) break;
        if (*stop != '.') return 0;
        at = stop + 1;
    }
    if (count < 2) return 0;
    arcs[1] += 40 * arcs[0];  // the first two share a number
    uint8_t* octets = out;
    for (std::size_t i = 1; i < count; ++i) octets += ASN1_code_base128(arcs[i], octets);
    return static_cast<uint8_t>(octets - out);
}
