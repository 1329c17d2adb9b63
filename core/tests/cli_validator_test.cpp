/*
 * Checks the rules of Validator without a command line around them. The helper judge leads a raw
 * text through amend, check and apply in that order and turns the value or the error into one
 * string, which a table of rules and texts is compared with. Two more tests cover the merging of
 * rules and the short form that the help shows.
 */
#include "core/cli/validator.h"

#include <gtest/gtest.h>

#include <sstream>

#include "core/cli/error.h"

using cli::Error;
using cli::Validator;
using cli::Value;

namespace {

/// What an argument would do with a raw text: "type value", or the error as "code|value|help".
std::string judge(const Validator& validator, const char* raw) {
    std::ostringstream out;
    try {
        // Amending comes first because the rules judge its result: "TCP" is found in the glossary
        // as "tcp", and an error shows the amended "udp " instead of what was typed.
        const std::string text = validator.amend(raw);
        // In these cases a refusal has to arrive as an exception; a plain false would be a
        // failure.
        EXPECT_TRUE(validator.check(text));
        const Value value = validator.apply(text);
        out << value.getType() << ' ' << value;
    } catch (const Error& error) {
        out << error.what() << '|' << error.value() << '|' << error.help();
    }
    return out.str();
}

TEST(CliValidator, JudgesTexts) {
    const auto rules = [] { return Validator(); };
    const Validator port = rules().integer().min(1).max(10);
    const Validator ratio = rules().real().min(0).max(2);
    const Validator name = rules().string().min(2).max(3);
    // A glossary replaces the word by its number, so the value for "tcp" is the integer 1.
    const Validator protocol = rules().glossary({{"udp", 0}, {"tcp", 1}}).lower_case();
    // Lengths count characters and not bytes: "жук" takes six bytes in UTF-8 and still fits a
    // maximum of 3. Length is reported before the pattern, so "ab" is too short and not invalid.
    // "03" passes as the integer 3, and an empty list of choices forbids nothing. An empty raw
    // text gets no prefix, but two spaces that are trimmed away do, which gives "xy".
    const struct {
        Validator validator;
        const char* text;
        const char* result;
    } cases[] = {
        {rules(), "x", "string x"},
        {rules(), "", "string "},
        {rules().nonempty(), "", "empty value||"},

        {port, "10", "integer 10"},
        {port, "0", "too small|0|1"},
        {port, "11", "too large|11|10"},
        {port, "abc", "invalid value|abc|"},
        {ratio, "1.75", "real 1.75"},
        {ratio, "2", "real 2"},
        {ratio, "2.01", "too large|2.01|2"},
        {ratio, "-0.5", "too small|-0.5|0"},
        {ratio, "nan", "too small|nan|0"},

        {name, "жук", "string жук"},
        {name, "ж", "too short|ж|2"},
        {name, "жуки", "too long|жуки|3"},
        {rules().string().min(5).pattern("[0-9]+"), "ab", "too short|ab|5"},
        {rules().pattern("[0-9]+"), "12a", "invalid value|12a|[0-9]+"},
        {rules().pattern("[а-я]{2}"), "да", "string да"},
        {rules().pattern("(["), "x", "invalid rule|([|"},

        {rules().one_of({"a", "b"}), "c", "invalid value|c|a, b"},
        {rules().one_of({1, 3, 5}).integer(), "03", "integer 3"},
        {rules().one_of({}), "x", "string x"},
        {protocol, "TCP", "integer 1"},
        {protocol, "UDP ", "invalid value|udp |udp, tcp"},
        {rules().boolean(), "on", "boolean true"},
        {rules().boolean(), "1", "invalid value|1|true, y, yes, false, no, n, on, off"},

        {rules().no_duplicates_of(";,"), "a,b,c", "duplicate char|a,b,c|,"},
        {rules().no_repeats_of("."), "a..b", "repetitive char|a..b|."},
        {rules().no_repeats_of("."), "aa.b.", "string aa.b."},
        {rules().bad_bounds("-ж"), "жa", "invalid start|жa|ж"},
        {rules().bad_bounds("-ж"), "a-", "invalid end|a-|-"},
        {rules().bad_bounds("-ж"), "", "string "},

        {rules().trim(" ").prefix("x"), " x1 ", "string x1"},
        {rules().trim(" ").prefix("x").suffix("y"), "  ", "string xy"},
        {rules().prefix("x"), "", "string "},
        {rules().suffix("y").lower_case().upper_case(), "a", "string AY"},
    };
    for (const auto& [validator, text, result] : cases) EXPECT_EQ(judge(validator, text), result);
}

TEST(CliValidator, MergingReplacesRulesOfTheSameKind) {
    Validator merged = Validator().integer("port").min(1).max(9);
    // The second set brings a new maximum and unit, while the type and the minimum stay. So 50
    // passes although the first limit was 9, and 0 is still too small.
    merged += Validator().max(99).unit("number");
    EXPECT_EQ(judge(merged, "50"), "integer 50");
    EXPECT_EQ(judge(merged, "0"), "too small|0|1");
    EXPECT_TRUE(merged.get(cli::Rule::unit) == "number");
    EXPECT_FALSE(merged.has(cli::Rule::trim));
    // Asking for a rule that was not set gives an empty value and does not throw.
    EXPECT_TRUE(merged.get(cli::Rule::trim).isNone());
}

TEST(CliValidator, PrintsItsShortForm) {
    // The leading space belongs to the form, so it can follow the name of an argument directly.
    // Bounds are shown for numbers but not for the length of a text. A default found among the
    // choices is marked there, as in "tcp (default)", but the text "1" is not matched with the
    // integer 1.
    const struct {
        Validator validator;
        Value byDefault;
        const char* text;
    } cases[] = {
        {Validator().integer().min(1).max(65535), 443, " <number {1..65535} (default: 443)>"},
        {Validator().real().max(2), 0.5, " <number {..2} (default: 0.5)>"},
        {Validator().string("name").min(1), {}, " <name>"},
        {Validator().glossary({{"udp", 0}, {"tcp", 1}}).unit("protocol"), "tcp",
         " <protocol {udp, tcp (default)}>"},
        {Validator().one_of({1, 2}), "1", " {1, 2}"},
        {Validator().one_of({}).string(), "x", " <string (default: x)>"},
        {Validator(), "x", " (default: x)"},
    };
    for (const auto& [validator, byDefault, text] : cases) {
        std::ostringstream out;
        validator.print(out, byDefault);
        EXPECT_EQ(out.str(), text);
    }
}

}  // namespace
