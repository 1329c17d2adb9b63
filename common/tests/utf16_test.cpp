#include "common/utf16.h"

#include <gtest/gtest.h>

using namespace std::literals;

TEST(Utf16, BecomesUtf8OrNothing) {
    EXPECT_EQ(kvr::fromUtf16(""), "");
    EXPECT_EQ(kvr::fromUtf16("\x04\x2F\0A\xD8\x3D\xDE\0"sv), "ЯA😀");
    for (const auto malformed : {"\0A\0"sv, "\xD8\x3D"sv, "\xD8\x3D\0A"sv, "\xDE\0\0A"sv})
        EXPECT_EQ(kvr::fromUtf16(malformed), std::nullopt);
}

TEST(Utf16, ComesFromUtf8OrNothing) {
    EXPECT_EQ(kvr::toUtf16(""), "");
    EXPECT_EQ(kvr::toUtf16("ЯA😀"), "\x2F\x04\x41\0\x3D\xD8\0\xDE"s);
    for (const auto malformed : {"\xD0"sv, "\xFF"sv, "A\xED\xA0\x80"sv})
        EXPECT_EQ(kvr::toUtf16(malformed), std::nullopt);
}
