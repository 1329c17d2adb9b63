/*
 * Decides which texts the fields of a certificate request accept. isValidField joins the checks: a
 * common alphabet first, then the narrower one of the field's type, then the form of names,
 * countries and email addresses. The classes of characters build on one another, from digits and
 * letters up to titles and streets, so widening a lower one widens those above it. The checks are
 * static and see only the text they are given; the destructor alone touches the data of an object.
 */
#include "core/request/certrequestdata.h"

#include <utf8.h>

#include <algorithm>
#include <string_view>

#include "common/wipe.h"
#include "core/misc.h"
#include "core/regexp.h"

namespace {

/// Names of persons cannot have these, though other fields can.
constexpr const char* forbidden_cn_symbols = "():;@\"%&+№";
constexpr std::u32string_view additional_locality_codepoints = U" \"%&'+«№»";
constexpr std::u32string_view additional_street_codepoints = U",.:";

/// ISO 3166-1 as it once was: with TP, FX, AN and YU, and without the codes that came later.
constexpr std::string_view countries =
    "RU AF AL DZ AS AD AO AI AQ AG AR AM AW AU AT AZ BS BH BD BB BY BE BZ BJ BM BT BO BA BW BV BR "
    "IO BN BG BF BI KH CM CA CV KY CF TD CL CN CX CC CO KM CG CD CK CR CI HR CU CY CZ DK DJ DM DO "
    "TP EC EG SV GQ ER EE ET FK FO FJ FR FX GF PF TF GA GM GE DE GH GI GR GL GD GP GU GT GN GW GY "
    "HT HM HN HK HU IS IN ID IR IQ IE IL IT JM JP JO KZ KE KI KP KR KW KG LA LV LB LS LR LY LI LT "
    "LU MO MK MG MW MY MV ML MT MH MQ MR MU YT MX FM MD MC MN MS MA MZ MM NA NR NP NL AN NC NZ NI "
    "NE NG NU NF MP NO OM PK PW PS PA PG PY PE PH PN PL PT PR QA RE RO RW SH KN LC PM VC WS SM ST "
    "SA SN SC SL SG SK SI SB SO ZA GS ES LK SD SR SJ SZ SE CH SY TW TJ TZ TH TG TK TO TT TN TR TM "
    "TC TV UG UA AE GB US UM UY UZ VU VA VE VN VG VI WF EH YE YU ZM ZW";
// Two letters and a space for each code, less the space after the last. CheckCountryCode relies on
// this layout.
static_assert(countries.size() == 239 * 3 - 1);

/// Small letters only, unless the local part is quoted.
constexpr const char* emailExpression =
    R"(^$|(?:[a-z0-9!#$%&'*+/=?^_`{|}~-]+(?:\.[a-z0-9!#$%&'*+/=?^_`{|}~-]+)*|)"
    R"("(?:[\x01-\x08\x0b\x0c\x0e-\x1f\x21\x23-\x5b\x5d-\x7f]|\[\x01-\x09\x0b\x0c\x0e-\x7f])*")"
    R"()@(?:(?:[a-z0-9](?:[a-z0-9-]*[a-z0-9])?\.)+[a-z0-9](?:[a-z0-9-]*[a-z0-9])?|)"
    R"(\[(?:(?:(2(5[0-5]|[0-4][0-9])|1[0-9][0-9]|[1-9]?[0-9]))\.){3})"
    R"((?:(2(5[0-5]|[0-4][0-9])|1[0-9][0-9]|[1-9]?[0-9])|[a-z0-9-]*[a-z0-9]:)"
    R"((?:[\x01-\x08\x0b\x0c\x0e-\x1f\x21-\x5a\x53-\x7f]|\[\x01-\x09\x0b\x0c\x0e-\x7f])+)\]))";
static_assert(std::string_view(emailExpression).size() == 447);

constexpr bool among(char32_t c, char32_t first, char32_t last) {
    return first <= c && c <= last;
}

constexpr bool isIn(char32_t c, std::u32string_view set) {
    return set.find(c) != set.npos;
}

// The outer limit for request fields other than email. A character added to a narrower class has
// to be let in here too, or isValidField still refuses it. Ё and ё are listed apart because they
// lie outside the range from А to я.
constexpr bool isAllowed(char32_t c) {
    constexpr std::u32string_view others = U"=?]_«»Ёё№";
    return among(c, U' ', U';') || among(c, U'@', U'[') || among(c, U'a', U'z') ||
           among(c, U'А', U'я') || isIn(c, others);
}

/// Throws when the text is no UTF-8.
template <typename Predicate>
bool every(const std::string& text, Predicate isOfClass) {
    for (auto at = text.begin(); at != text.end();)
        if (!isOfClass(utf8::next(at, text.end()))) return false;
    return true;
}

bool hasLengthsOfEmail(const std::string& text) {
    const std::size_t at = text.find('@');
    const std::size_t dot = text.find('.', at == text.npos ? at : at + 1);
    return dot != text.npos && at >= 1 && at <= 64 && dot - at >= 2 && dot - at <= 64 &&
           text.size() - dot <= 64;
}

}  // namespace

// A copy has strings of its own and wipes them when it goes.
CertRequestData::~CertRequestData() {
    kvr::wipe(keyPassword);
    kvr::wipe(rutokenPin);
}

bool CertRequestData::isValidField(const std::string& text, RequestFieldType type) {
    using enum RequestFieldType;
    if (text.empty()) return true;
    if (type == NON_REQUEST) return isValidNonRequestField(text);
    // Email skips the common alphabet, which lacks characters that its expression takes, such as
    // '{' and '^'.
    if (type != EMAIL && !isValidUtf8RequestField(text)) return false;
    // No field of a request may have two spaces in a row.
    if (text.find("  ") != text.npos) return false;
    if (!isValidSymbolsInField(text, type)) return false;
    switch (type) {
        case COMMON_NAME:
        case SURNAME:
        case GIVEN_NAME:
            // The common alphabet lets these through, so names need a check of their own.
            return !utf8StringContainsOneOf(text, forbidden_cn_symbols);
        case COUNTRY:
            return CheckCountryCode(text);
        case EMAIL:
            // Both 0 and -1 from Process refuse the address, so a match that is too costly counts
            // as a failure.
            return hasLengthsOfEmail(text) && RegExp::Matcher(emailExpression).Process(text) > 0;
        default:
            return true;
    }
}

bool CertRequestData::isValidSymbolsInField(const std::string& text, RequestFieldType type) {
    using enum RequestFieldType;
    switch (type) {
        case STATE_OR_PROVINCE:
        case LOCALITY:
        case STREET_ADDRESS:
            return every(text, isStreetCodePoint);
        case ORGANIZATION:
        case TITLE:
            return every(text, isTitleCodePoint);
        case ORGANIZATION_UNIT:
            return every(text, isOrgUnitCodePoint);
        case INN:
        case SNILS:
        case OGRN:
        case OGRNIP:
            return every(text, isNumericCodePoint);
        default:
            // Accepts every character; the walk is there to throw on malformed UTF-8, which for
            // email nothing earlier has done.
            return every(text, [](char32_t) { return true; });
    }
}

bool CertRequestData::isValidUtf8RequestField(const std::string& text) {
    return every(text, isAllowed);
}

bool CertRequestData::isValidNonRequestField(const std::string& text) {
    // Searching bytes is enough: in UTF-8 these four never occur inside a longer character.
    return text.find_first_of("\"&<>") == text.npos;
}

bool CertRequestData::CheckCountryCode(const std::string& text) {
    // The codes stand between spaces, so two characters without a space can match only a whole
    // code: "RU" is found, while "UA" comes from its own entry and not from the end of "RU" and
    // the start of "AF".
    return text.size() == 2 && text.find(' ') == text.npos && countries.find(text) != text.npos;
}

// Looks at single bytes and not at the form, so "@@" passes, as does an empty text. Bytes of
// characters beyond ASCII fail.
bool CertRequestData::IsValidEMailField(const std::string& text) {
    return std::ranges::all_of(text, [](char c) {
        return isLatinSymbol(static_cast<unsigned char>(c)) || among(c, '0', '9') ||
               std::string_view("@-._+").find(c) != std::string_view::npos;
    });
}

// The address must not be null, since a std::string is made from it. Unlike emailExpression, this
// one takes capital letters without quotes.
bool CertRequestData::spcEmailIsValid(const char* address) {
    // Words with dots between them, one of which may be quoted in the local part.
    static const std::string word = R"([!#-'*+\-/-9=?A-Z^-~])";
    // Inside the quotes a space, a quote or a backslash needs a backslash before it.
    static const std::string quoted = R"("(?:\\[ -~]|[!#-\[\]-~])*")";
    static const RegExp::Matcher matcher("(?:(?:" + quoted + "|" + word + "*)\\.)*(?:" + quoted +
                                         "|" + word + "+)@(?:" + word + "+\\.)+" + word + "*");
    return matcher.Process(address) > 0;
}

bool CertRequestData::isSupportedType(int subjectType) {
    return 1 <= subjectType && subjectType <= 5;
}

bool CertRequestData::isNumericCodePoint(char32_t c) {
    return among(c, '0', '9');
}

bool CertRequestData::isLatinSymbol(char32_t c) {
    return among(c, 'A', 'Z') || among(c, 'a', 'z');
}

bool CertRequestData::isAlphabetCodePoint(char32_t c) {
    return isLatinSymbol(c) || among(c, U'А', U'я') || c == U'Ё' || c == U'ё';
}

bool CertRequestData::isTitleCodePoint(char32_t c) {
    // The hyphen is a character of the set, not a range.
    return isAlphabetCodePoint(c) || isNumericCodePoint(c) || isIn(c, U" '-«»");
}

bool CertRequestData::isOrgUnitCodePoint(char32_t c) {
    return isTitleCodePoint(c) || c == U'№';
}

bool CertRequestData::isLocalityCodePoint(char32_t c) {
    return isAlphabetCodePoint(c) || isNumericCodePoint(c) ||
           isIn(c, additional_locality_codepoints);
}

bool CertRequestData::isStreetCodePoint(char32_t c) {
    // Used for states and localities as well as streets, so a change here reaches all three.
    return isLocalityCodePoint(c) || isIn(c, additional_street_codepoints);
}
