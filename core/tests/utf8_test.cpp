#include "core/utf8.h"

#include <gtest/gtest.h>

using namespace kvr;

namespace {

TEST(Utf8, SequencesOfEveryLengthConvertBothWays) {
    const struct {
        std::wstring wide;
        std::string bytes;
    } cases[] = {
        {L"", ""},
        {L"a\x7f", "a\x7f"},
        {L"\x80\x7ff", "\xC2\x80\xDF\xBF"},
        {L"\x800\xffff", "\xE0\xA0\x80\xEF\xBF\xBF"},
        {L"\x10000\x1fffff", "\xF0\x90\x80\x80\xF7\xBF\xBF\xBF"},
        {L"\x200000\x3ffffff", "\xF8\x88\x80\x80\x80\xFB\xBF\xBF\xBF\xBF"},
        {L"\x4000000\x7fffffff", "\xFC\x84\x80\x80\x80\x80\xFD\xBF\xBF\xBF\xBF\xBF"},
    };
    for (const auto& [wide, bytes] : cases) {
        EXPECT_EQ(encodeUtf8(wide), bytes);
        const WideText decoded = decodeUtf8(bytes);
        EXPECT_EQ(decoded.text, wide);
        EXPECT_TRUE(decoded.whole);
    }
}

TEST(Utf8, DecodingStopsBeforeTheFirstMalformedSequence) {
    for (const char* bytes : {"ж\x80", "ж\xFF", "ж\xFE!", "ж\xD0", "ж\xE2\x82", "ж\xD0zж"}) {
        const WideText decoded = decodeUtf8(bytes);
        EXPECT_EQ(decoded.text, L"ж") << bytes;
        EXPECT_FALSE(decoded.whole) << bytes;
    }
}

TEST(Utf8, CharactersAreCountedAndFound) {
    const std::string text = "aé€";
    EXPECT_EQ(utf8_strlen((text + "😀").c_str()), 4u);
    EXPECT_EQ(utf8_strlen("\x80"), 0u);
    EXPECT_EQ(utf8_strlen("\xC3z"), 2u);
    const std::pair<int, int> offsets[] = {{0, 0}, {1, 1}, {2, 3}, {3, 6}, {10, 6}, {-1, 6}};
    for (const auto& [index, offset] : offsets) EXPECT_EQ(utf8_string_offset(text, index), offset);
}

}  // namespace
