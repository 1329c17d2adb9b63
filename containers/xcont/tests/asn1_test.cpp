/*
 * Tests the shared ASN.1 helpers against values worked out by hand: element headers in both
 * directions, records that describe an element, byte-wise moves and object identifiers. Results
 * are mostly compared as hex text.
 */
#include "containers/shared/asn1.h"

#include <memory>

#include "containers/xcont/tests/sealed.h"

using namespace sealed;

namespace {

TEST(Asn1, HeadersAreWrittenAndRead) {
    // Lengths up to 127 fit in one byte. Longer ones get a byte 0x80 plus the count of length
    // bytes: 300 is 0x012c, hence 82 01 2c after the tag 30.
    const struct {
        std::uint32_t length;
        std::string header;
    } cases[] = {
        {127, "307f"},         {128, "308180"},           {255, "3081ff"},
        {256, "30820100"},     {300, "3082012c"},         {65535, "3082ffff"},
        {65536, "3083010000"}, {1 << 24, "308401000000"}, {0xFFFFFFFF, "3084ffffffff"},
    };
    for (const auto& [length, header] : cases) {
        SCOPED_TRACE(length);
        std::uint8_t element[6];
        const std::size_t size = ASN1_set_header(element, 0x30, length);
        EXPECT_EQ(hex({element, size}), header);
        EXPECT_EQ(ASN1_calculate_len_of_hdr(length), size);
        EXPECT_EQ(ASN1_header_legth(element), size);
        EXPECT_EQ(ASN1_get_block_length(element), length);
    }
    EXPECT_EQ(ASN1_calculate_len_of_hdr(0), 0u);
    // 0x80 announces no length bytes, 0x85 and 0xFF more than four. Both readers answer 0 for
    // these.
    for (const std::uint8_t first : {0x80, 0x85, 0xFF}) {
        const std::uint8_t unsupported[] = {0x30, first, 1, 1, 1, 1, 1};
        EXPECT_EQ(ASN1_header_legth(unsupported), 0u);
        EXPECT_EQ(ASN1_get_block_length(unsupported), 0u);
    }
}

TEST(Asn1, RecordsDescribeAnElement) {
    // The length bytes 01 00 05 say 65541, yet the record is expected to hold 5, which is 65541
    // less 65536, and `end` follows from that 5.
    std::uint8_t element[] = {0x04, 0x83, 0x01, 0x00, 0x05, 1, 2, 3, 4, 5};
    asn1_t record;
    EXPECT_EQ(ASN1_get_sruct(&record, element), 0);
    EXPECT_EQ(record.element, element);
    EXPECT_EQ(record.length, 5);
    EXPECT_EQ(record.content, element + 5);
    EXPECT_EQ(record.end, element + 10);
    EXPECT_EQ(ASN1_set_sruct(&record, nullptr, 200, 0x30, element), 1);
    EXPECT_EQ(hex({element, 3}), "3081c8");
    EXPECT_EQ(record.length, 200);
    EXPECT_EQ(record.content, element + 3);
}

TEST(Asn1, BytesMoveOneByOne) {
    const auto moved = [](auto move, int from, int to) {
        std::string text = "abcdef";
        auto* bytes = reinterpret_cast<std::uint8_t*>(text.data());
        move(bytes + from, bytes + to, 4);
        return text;
    };
    // Overlap shows the direction. ASN1_mem_copy goes upwards, so moving from 0 to 1 spreads the
    // first letter; ASN1_mem_move goes downwards, so moving from 1 to 0 spreads the last one read.
    EXPECT_EQ(moved(ASN1_mem_copy, 2, 0), "cdefef");
    EXPECT_EQ(moved(ASN1_mem_copy, 0, 1), "aaaaaf");
    EXPECT_EQ(moved(ASN1_mem_move, 0, 2), "ababcd");
    EXPECT_EQ(moved(ASN1_mem_move, 1, 0), "eeeeef");
    const std::uint8_t a[] = {1, 2, 3}, b[] = {1, 2, 4};
    EXPECT_EQ(ASN1_mem_compare(a, b, 3), 1);
    EXPECT_EQ(ASN1_mem_compare(a, b, 2), 0);
    EXPECT_EQ(ASN1_mem_compare(a, b, 0), 0);
    // 00010010 becomes 01001000, the same bits read from the other end.
    EXPECT_EQ(ASN1_rotate_rigth_BIT_STRING_byte(0x12), 0x48);
}

TEST(Asn1, ObjectIdentifiersFromText) {
    // `length` bounds the text: 13 characters of the first case end at "1.2.643.2.2.3". The first
    // two numbers share one value, so 2.100 is 2 * 40 * 1 + 100 = 180, or 81 34 in base 128.
    // Malformed text and numbers above 32 bits give no bytes.
    const struct {
        const char* text;
        std::uint8_t length;
        std::string octets;
    } cases[] = {
        {"1.2.643.2.2.39.4", 13, "2a8503020203"},
        {"1.2.840.113549.1.15.3.1", 23, "2a864886f70d010f0301"},
        {"1.2", 3, "2a"},
        {"2.100.3", 7, "813403"},
        {"2.5.4294967295", 14, "558fffffff7f"},
        {"1", 1, ""},
        {"1.2", 1, ""},
        {".3", 2, ""},
        {"1..2", 4, ""},
        {"1.2.", 4, ""},
        {"1.4294967296", 12, ""},
    };
    for (const auto& [text, length, octets] : cases) {
        std::uint8_t out[16];
        EXPECT_EQ(hex({out, ASN1_code_ASCII_OID_to_DER(text, length, out)}), octets) << text;
    }
    std::uint8_t zero[5];
    EXPECT_EQ(ASN1_code_base128(0, zero), 1u);
    EXPECT_EQ(zero[0], 0);
    // Four characters without a closing zero: the parser has to stop at the dot.
    const std::unique_ptr<char[]> no_text_behind(new char[4]{'6', '4', '3', '.'});
    EXPECT_EQ(ASN1_code_ASCII_number_to_HEX(no_text_behind.get()), 643u);
}

}  // namespace
