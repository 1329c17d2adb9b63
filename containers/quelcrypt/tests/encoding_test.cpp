/*
 * Checks the Base64 and CRC-32 functions against known values. Each Base64 case goes both ways,
 * and the checksum has to come out the same from two functions and from a stream fed in two
 * pieces.
 */
#include "quelcrypt/encoding.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

TEST(Base64, MessagesOfRfc4648AndBytesOfAllKinds) {
    const std::pair<std::string, std::string> cases[] = {
        {"", ""},        {"f", "Zg=="},          {"fo", "Zm8="},
        {"foo", "Zm9v"}, {"foobar", "Zm9vYmFy"}, {{"\x00\x10\x83\xFB\xFF", 5}, "ABCD+/8="},
    };
    for (const auto& [bytes, text] : cases) {
        std::string coded(8, '?');
        coded.resize(Base64_code_msg(reinterpret_cast<const std::uint8_t*>(bytes.data()),
                                     bytes.size(), coded.data()));
        EXPECT_EQ(coded, text);
        // Exactly the room that whole groups need.
        std::vector<std::uint8_t> decoded(text.size() / 4 * 3);
        // Zg== has room for 3 bytes but yields 1, so the result is cut to the returned count.
        decoded.resize(Base64_decode_msg(text.data(), text.size(), decoded.data()));
        EXPECT_EQ(std::string(decoded.begin(), decoded.end()), bytes);
    }
    for (const char stranger : {'=', '*', '\0', '\xFF'}) EXPECT_EQ(Base64_decode(stranger), 255);
}

TEST(Crc32, WholeAndInPieces) {
    const std::string message = "123456789";
    const auto* data = reinterpret_cast<const std::uint8_t*>(message.data());
    EXPECT_EQ(CRC32_block(data, 9), 0xCBF43926);
    EXPECT_EQ(CRC32_block_lookup(data, 9), 0xCBF43926);
    EXPECT_EQ(CRC32_block(data, 0), 0u);
    // The stream starts from all ones and leaves the last inversion to the caller, hence the ~
    // below.
    std::uint32_t state = 0xFFFFFFFF;
    CRC32_stream(&state, data, 4);
    CRC32_stream(&state, data + 4, 5);
    EXPECT_EQ(~state, 0xCBF43926);
}

}  // namespace
