/*
 * Fixes the rules by which a Value converts, compares and gives access to its content. Most checks
 * pass a small lambda to outcome, which turns the result or the exception into text, so that
 * successes and refusals stand in one table. The other tests cover changes in place, wide texts
 * and the Error class that the refusals use.
 */
#include "core/cli/value.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <sstream>

#include "core/cli/error.h"

using cli::Error;
using cli::Value;

namespace {

/// The result of an expression as text, or the error that it throws: "code|value|help".
std::string outcome(auto expression) {
    std::ostringstream out;
    try {
        // boolalpha writes a bool as a word, so true can't be confused with the number 1.
        out << std::boolalpha << expression();
    } catch (const Error& error) {
        out << error.what() << '|' << error.value() << '|' << error.help();
    } catch (const std::exception& error) {
        // An exception of another kind has no value or help and shows as its bare text, as the
        // failed character conversions below do.
        out << error.what();
    }
    return out.str();
}

TEST(CliValue, ConvertsByFixedRules) {
    const std::string words = "true, y, yes, false, no, n, on, off";
    // Reals lose their fraction towards zero: 2.5 becomes 2 and -3.9 becomes -3. A text is read as
    // far as it looks like a number, so " 12abc" is 12, and "1e3" is 1 as an integer but 1000 as a
    // real. Too large a real stops at the highest integer, while too long a text is refused. Only
    // the listed words become booleans, and "Yes" with a capital is not one of them.
    const struct {
        Value value;
        std::string boolean, integer, real, text;
    } cases[] = {
        {{}, "false", "0", "0", ""},
        {true, "true", "1", "1", "true"},
        {-7, "true", "-7", "-7", "-7"},
        {2.5, "true", "2", "2.5", "2.5"},
        {-3.9, "true", "-3", "-3.9", "-3.9"},
        {100.0, "true", "100", "100", "100"},
        {0.0000001, "true", "0", "1e-07", "0"},
        {-0.0, "true", "0", "-0", "-0"},
        {1e300, "true", "9223372036854775807", "1e+300", Value(1e300).asString()},
        {"yes", "true", "invalid value|yes|", "invalid value|yes|", "yes"},
        {"off", "false", "invalid value|off|", "invalid value|off|", "off"},
        {"Yes", "invalid value|Yes|" + words, "invalid value|Yes|", "invalid value|Yes|", "Yes"},
        {"", "invalid value||" + words, "invalid value||", "invalid value||", ""},
        {" 12abc", "invalid value| 12abc|" + words, "12", "12", " 12abc"},
        {"1e3", "invalid value|1e3|" + words, "1", "1000", "1e3"},
        {"99999999999999999999", "invalid value|99999999999999999999|" + words,
         "invalid value|99999999999999999999|", "1e+20", "99999999999999999999"},
        {{1, 2},
         "wrong type|array|boolean",
         "wrong type|array|number",
         "wrong type|array|number",
         "wrong type|array|string"},
    };
    for (const auto& [value, boolean, integer, real, text] : cases) {
        SCOPED_TRACE(text);
        EXPECT_EQ(outcome([&] { return static_cast<bool>(value); }), boolean);
        EXPECT_EQ(outcome([&] { return static_cast<long long>(value); }), integer);
        EXPECT_EQ(outcome([&] { return static_cast<double>(value); }), real);
        EXPECT_EQ(outcome([&] { return value.asString(); }), text);
    }
}

TEST(CliValue, ConvertsInPlaceOrStaysAsItWas) {
    Value value("12abc");
    // A conversion that fails leaves the old text in place, as the next line shows.
    EXPECT_THROW(value.convert(Value::boolean), Error);
    EXPECT_TRUE(value == "12abc");
    // A conversion that succeeds changes the value itself, so the one below starts from the
    // integer 12 and wraps it in a list.
    EXPECT_TRUE(value.convert(Value::integer) == 12);
    EXPECT_TRUE(value.convert(Value::array) == Value{12});
    // What append returns equals the added text and not a list of 5 and "x".
    EXPECT_TRUE(Value(5).append("x") == "x");

    value = {1, {"a", "b"}};
    // The source lives inside the list that is being replaced, so the assignment has to secure it
    // before the old content goes.
    value = value[1];
    EXPECT_TRUE((value == Value{"a", "b"}));
    // The added element is the list as it was before it grew, not one that contains itself.
    value.append(value);
    EXPECT_TRUE((value == Value{"a", "b", {"a", "b"}}));

    const Value moved(std::move(value));
    // A value that was moved from is empty by rule here, so the test may look at it.
    EXPECT_TRUE(value.isNone());  // NOLINT(bugprone-use-after-move)
    EXPECT_EQ(moved.size(), 3u);
}

TEST(CliValue, ComparesWithinOneType) {
    const double nan = std::numeric_limits<double>::quiet_NaN();
    EXPECT_FALSE(Value(1) == Value(1.0));
    // An order between different types is false and not an error, even where the numbers would
    // allow an answer.
    EXPECT_FALSE(Value(1) < Value(2.0));
    EXPECT_FALSE(Value(nan) == Value(nan));
    EXPECT_FALSE(Value(nan) < Value(1.0) || Value(nan) > Value(1.0));
    EXPECT_TRUE(Value(0.0) == Value(-0.0));
    EXPECT_TRUE(Value(-1) < Value(1));
    // Texts compare by their bytes taken as unsigned: "ж" begins with 0xD0 in UTF-8 and so comes
    // after "z" with 0x7A.
    EXPECT_TRUE(Value("z") < Value("ж") && Value("ab") > Value("a"));
    EXPECT_TRUE(Value() == Value());
    // Empty values and lists can be tested for equality, but asking for their order throws.
    EXPECT_EQ(outcome([] { return Value() < Value(); }), "wrong type|none|none");
    EXPECT_EQ(outcome([] { return Value{1} > Value{2}; }), "wrong type|array|array");
}

TEST(CliValue, GivesAccessToTextsAndArrays) {
    const Value list{1, 2};
    EXPECT_EQ(outcome([&] { return list[1]; }), "2");
    EXPECT_EQ(outcome([&] { return list[2]; }), "too few|2|2");
    EXPECT_EQ(outcome([] { return Value("x")[0]; }), "wrong type|string|array");
    EXPECT_TRUE(list.contains(2));
    // In a list the type has to match as well, so "2" is not found among integers. In a text the
    // other value is searched for as text, which is why 12 is found in "a12".
    EXPECT_FALSE(list.contains("2"));
    EXPECT_TRUE(Value("a12").contains(12) && Value("a").contains(""));
    EXPECT_FALSE(Value().contains(Value()));
    // The size of a text is in bytes, two for each of these letters, unlike the lengths that
    // Validator judges.
    EXPECT_EQ(Value("жж").size(), 4u);
    EXPECT_EQ(outcome([] { return Value(true).size(); }), "wrong type|boolean|string,array");
    EXPECT_TRUE(Value().empty() && Value("").empty() && Value(Value::array).empty());
    EXPECT_FALSE(Value(0).empty());

    std::list<std::string> texts;
    list.toContainer(std::back_inserter(texts));
    EXPECT_EQ(texts, (std::list<std::string>{"1", "2"}));

    Value number(7);
    // A const value refuses to give a number as a C string, while the changeable one below answers
    // with its text.
    EXPECT_EQ(outcome([&] { return std::as_const(number).c_str(); }), "wrong type|number|string");
    EXPECT_STREQ(number.c_str(), "7");
}

TEST(CliValue, ConvertsWideTexts) {
    EXPECT_EQ(Value(L"порт").asString(), "порт");
    EXPECT_EQ(Value(L'ж').asString(), "ж");
    EXPECT_EQ(Value("порт 1").asWideString(), L"порт 1");
    // 0xFF occurs nowhere in UTF-8, and 0xD0 begins a character of two bytes whose second one is
    // missing here.
    for (const char* broken : {"a\xFF", "a\xD0"})
        EXPECT_EQ(outcome([&] { return Value(broken).asWideString().size(); }),
                  "character conversion failed");
}

TEST(CliError, TellsItsCodeAndTexts) {
    EXPECT_STREQ(Error(Error::no_error).what(), "no error");
    EXPECT_STREQ(Error(Error::too_large).what(), "too large");
    // Codes outside the known ones, above or below, share one text, so a cast number can't read
    // past the names.
    EXPECT_STREQ(Error(Error::Code(21)).what(), "unknown");
    EXPECT_STREQ(Error(Error::Code(-1)).what(), "unknown");

    // The error begins without an argument, and whoever knows the name adds it later. The integer
    // type is told as "number".
    cli::ErrorWrongType error(Value::integer, {});
    error.argument("-port");
    EXPECT_STREQ(error.argument(), "-port");
    EXPECT_STREQ(error.value(), "number");
    EXPECT_FALSE(error.hasHelp());
}

}  // namespace
