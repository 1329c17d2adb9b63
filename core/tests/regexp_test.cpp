/*
 * Checks that a Matcher applies its expression to the whole text, counting characters rather than
 * bytes, and answers 1 for a match, 0 for none and -1 on failure.
 */
#include "core/regexp.h"

#include <gtest/gtest.h>

using RegExp::Matcher;

namespace {

TEST(Matcher, MatchesWholeTexts) {
    const struct {
        const char *expression, *text;
        int result;
    } cases[] = {
        {"", "", 1},
        {"", "anything", 1},
        {"b", "abc", 0},
        {"a.c", "abc", 1},
        {"a.c", "aжc", 1},
        {"[а-я]{3}", "шея", 1},
        {"(", "anything", -1},
        {"[0-9]{3}", "1234", 0},
        {"(a*)*b", "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa", -1},
    };
    // The nested stars can split 32 letters in a huge number of ways, so -1 is expected there
    // instead of an endless search.
    for (const auto& [expression, text, result] : cases)
        EXPECT_EQ(Matcher(expression).Process(text), result) << expression << " on " << text;
}

TEST(Matcher, KeepsItsExpressionWhenGivenNone) {
    Matcher matcher("ж+");
    matcher.setExpr(std::string());
    matcher.setExpr(std::wstring());
    EXPECT_EQ(matcher.getExpr(), "ж+");
    matcher.setExpr(L"[0-9]");
    EXPECT_EQ(matcher.Process("7"), 1);
}

}  // namespace
