/*
 * Checks the rules for what a user may enter into a certificate request, before any request is
 * made. Tables of inputs go through the character check for each field type, the older address
 * check, the newer Email validator and the check of purpose identifiers. The two address checks
 * differ both in their rules and in how they answer: the older one returns a bool, while Email
 * throws an error with a code. A further test turns such errors into the sentences that the user
 * reads.
 */
#include <gtest/gtest.h>
#include <utf8.h>

#include "core/request/certrequestdata.h"
#include "core/request/genrequest.h"
#include "core/request/validation.h"

using enum RequestFieldType;

namespace {

TEST(CertRequestData, EveryFieldHasItsCharacters) {
    // An empty text is valid, even for the country. The same sign can be fine in one field and
    // refused in another: № passes in a street address and an organization unit but not in a
    // common name or an organization. Countries have to be known codes in Latin capitals, so "XX"
    // fails although its form is right.
    const struct {
        RequestFieldType type;
        const char* text;
        bool valid;
    } cases[] = {
        {COUNTRY, "", true},
        {COMMON_NAME, "Анна Ёлкина-Smith [2], №", false},
        {COMMON_NAME, "Анна Ёлкина-Smith [2]", true},
        {COMMON_NAME, "two  spaces", false},
        {COMMON_NAME, "<b>", false},
        {COMMON_NAME, "tab\there", false},
        {COMMON_NAME, "a@b", false},
        {STREET_ADDRESS, "ул. Мира, д. 1: \"А\" + %&№", true},
        {STREET_ADDRESS, "Main street (3)", false},
        {LOCALITY, "г. Москва", true},
        {ORGANIZATION, "ООО «Ромашка»", true},
        {ORGANIZATION, "Завод № 5", false},
        {ORGANIZATION_UNIT, "Цех № 5", true},
        {TITLE, "Chief 'engineer'", true},
        {INN, "123", true},
        {SNILS, "123-456", false},
        {COUNTRY, "RU", true},
        {COUNTRY, "YU", true},
        {COUNTRY, "SC", true},
        {COUNTRY, "ru", false},
        {COUNTRY, "XX", false},
        {COUNTRY, "U ", false},
        {COUNTRY, "СС", false},  // Cyrillic
        {EMAIL, "anna.e@mail.example.ru", true},
        {EMAIL, "Anna@example.ru", false},
        {EMAIL, "@example.ru", false},
        {EMAIL, "anna@example", false},
        {NON_REQUEST, "/tmp/it's  fine", true},
        {NON_REQUEST, "a<b", false},
        {NON_REQUEST, "\xff", true},
    };
    for (const auto& [type, text, valid] : cases)
        EXPECT_EQ(CertRequestData::isValidField(text, type), valid) << text;

    // The part before the @ may have 64 characters; the second address has 65.
    const std::string local64(64, 'a');
    EXPECT_TRUE(CertRequestData::isValidField(local64 + "@b.ru", EMAIL));
    EXPECT_FALSE(CertRequestData::isValidField(local64 + "a@b.ru", EMAIL));
    // Bytes that are not UTF-8 throw here instead of giving false, while NON_REQUEST in the table
    // above accepts the same byte.
    EXPECT_THROW(CertRequestData::isValidField("\xff", INN), utf8::exception);
}

TEST(CertRequestData, TheOlderCheckOfAddresses) {
    // This check lets dots stand first or side by side before the @, but not directly in front of
    // it. Quotes must enclose a whole part between dots, and a space inside them needs a
    // backslash. The domain needs a dot, which may be its last character.
    const struct {
        const char* address;
        bool valid;
    } cases[] = {
        {"a@b.c", true},        {"a..b@c.d", true},      {".a@b.c", true},
        {"\"a b\"@c.d", false}, {"\"a\\ b\"@c.d", true}, {"x.\"@\\\"\".y@c.d", true},
        {"a\"b\"@c.d", false},  {"\"a\"b@c.d", false},   {"\"a@c.d", false},
        {"a.@b.c", false},      {"@b.c", false},         {"a@b", false},
        {"a@.b.c", false},      {"a@b..c", false},       {"a@b.", true},
        {"a@b.c@d.e", false},   {"no address", false},   {"", false},
    };
    for (const auto& [address, valid] : cases)
        EXPECT_EQ(CertRequestData::spcEmailIsValid(address), valid) << address;
}

TEST(Email, TellsTheFirstBrokenRule) {
    // Where several rules are broken, the code shows which one is tested first: "a..b@c" has two
    // dots before the @, yet it is reported as a repetition and not as a duplicate. In "ab@c." the
    // part after the last dot is empty and therefore too short.
    const struct {
        const char* address;
        cli::Error::Code code;
    } cases[] = {
        {"anna.e@mail.example.ru", cli::Error::no_error},
        {"An*na@a-1.b2", cli::Error::no_error},
        {"anna", cli::Error::invalid_value},
        {"a@", cli::Error::too_short},
        {"a@b@c", cli::Error::duplicate_char},
        {"a.b.c@d.e", cli::Error::duplicate_char},
        {"a..b@c", cli::Error::repetitive_char},
        {".ab@c", cli::Error::invalid_start},
        {"ab@1c", cli::Error::invalid_start},
        {"ab@c-.d", cli::Error::invalid_end},
        {"ab@c.", cli::Error::too_short},
        {"анна@c.d", cli::Error::invalid_value},
    };
    for (const auto& [address, code] : cases) {
        // Stays no_error when check returns normally, so valid and invalid addresses share one
        // comparison.
        cli::Error::Code thrown = cli::Error::no_error;
        try {
            EXPECT_TRUE(validation::Email().check(address));
        } catch (const cli::Error& error) {
            thrown = error.code();
        }
        EXPECT_EQ(thrown, code) << address;
    }
}

TEST(Email, ErrorsAreSentences) {
    // A sentence uses only the parts it has room for: a missing argument is named without value or
    // help, and need_help prints the help text alone.
    const struct {
        cli::Error::Code code;
        const char* text;
    } cases[] = {
        {cli::Error::require_argument, "Missed the required argument: E-mail\n"},
        {cli::Error::invalid_value,
         "The E-mail argument value 'x' is invalid; must satisfy the condition: help\n"},
        {cli::Error::need_value, "The E-mail argument needs a value: help\n"},
        {cli::Error::need_help, "help\n"},
        {cli::Error::too_long, "The E-mail argument value 'x' length is larger than help\n"},
        {cli::Error::too_many, "Failed to parse the argument E-mail: too many\n"},
    };
    for (const auto& [code, text] : cases) {
        testing::internal::CaptureStdout();
        const int written =
            validation::print_error(cli::Error(code).argument("E-mail").value("x").help("help"));
        EXPECT_EQ(testing::internal::GetCapturedStdout(), text);
        // The returned number is the count of bytes printed, line end included.
        EXPECT_EQ(written, std::string(text).size());
    }
    for (int code = 0; code <= 21; ++code) {  // every text takes the arguments it is given
        testing::internal::CaptureStdout();
        // A bare code converts to an Error without argument, value or help, and even then
        // something must be printed.
        EXPECT_GT(validation::print_error(static_cast<cli::Error::Code>(code)), 0);
        // The capture has to be ended in each round, since GoogleTest allows only one at a time.
        testing::internal::GetCapturedStdout();
    }
}

// Whatever passes here stands in the request.
TEST(GenRequest, PurposesAreSingleIdentifiers) {
    GenRequest dialog(nullptr);
    for (const char* text : {"1.3.6.1.5.5.7.3.2", "serverAuth"})
        EXPECT_TRUE(dialog.isValidOid(text)) << text;
    // Some of these consist of valid names, but a comma, "critical", "DER:" and "@" have a meaning
    // of their own in OpenSSL's extension syntax and would put more than one identifier into the
    // request.
    for (const char* text :
         {"not an oid", "", "clientAuth,serverAuth", "critical,1.2.3", "DER:0500", "@section"})
        EXPECT_FALSE(dialog.isValidOid(text)) << text;
}

}  // namespace
