/*
 * Converts the text of a decoded time into calendar fields. The root type decides between a year
 * of two and of four digits; the fields are then taken off the front in order, and the zone comes
 * last. Errors are collected in the field reader, so a run of fields is checked once at its end.
 */
#include <chrono>
#include <string_view>

#include "gostcrypt/libasn/engine.h"
#include "gostcrypt/libasn/types/universal.h"

namespace {

/// Takes the fields of a time off its front. One bad field makes all of it bad.
class Fields {
public:
    explicit Fields(std::string_view text) : text_(text) {}

    bool good() const { return good_; }
    /// 0 at the end.
    char next() const { return text_.empty() ? '\0' : text_.front(); }
    char take() {
        const char c = next();
        if (c) text_.remove_prefix(1);
        return c;
    }
    // Takes exactly that many digits. The end of the text reads as 0, which is no digit, so a
    // short field fails like a malformed one.
    int number(unsigned digits, int last) {
        int value = 0;
        while (digits-- > 0) {
            const char c = take();
            if (c < '0' || c > '9') return fail();
            value = 10 * value + (c - '0');
        }
        return value <= last ? value : fail();
    }
    /// Minutes and seconds may be left out.
    int optionalNumber(int last) {
        const char c = next();
        const bool missing = c == '\0' || c == '+' || c == '-' || c == '.' || c == 'Z';
        return missing ? 0 : number(2, last);
    }
    void skipDigits() {
        while (next() >= '0' && next() <= '9') take();
    }

private:
    int fail() {
        good_ = false;
        return 0;
    }

    std::string_view text_;
    bool good_ = true;
};

// Catches what the ranges of single fields let through, such as 31 April or 29 February 2023.
bool dateExists(const tm& time) {
    const std::chrono::year year(1900 + time.tm_year);
    const std::chrono::month month(time.tm_mon + 1);
    const std::chrono::day day(time.tm_mday);
    return (year / month / day).ok();
}

}  // namespace

// The result is assigned only on success, so `out` is all zero after a failure.
twcStatus_t asnp_time2tm(struct tm* out, const twcASNValue_t* value) {
    *out = {};
    const twcASNType_t* type = twcpASNTypeBase(value->type);
    const bool utc = type == &twcASNTypeUTCTime;
    if (!utc && type != &twcASNTypeGeneralizedTime) return TWC_STATUS_BAD_ARGUMENT;
    const std::string_view text(reinterpret_cast<const char*>(value->content.data),
                                value->content.length);
    // A UTCTime runs from YYMMDDhhmmZ, 11 characters, to YYMMDDhhmmss+hhmm, 17.
    if (utc ? text.size() < 11 || text.size() > 17 : text.size() < 13)
        return TWC_STATUS_SHORT_INPUT;

    Fields fields(text);
    tm time{};
    time.tm_year = fields.number(utc ? 2 : 4, 9999);
    // The field counts from 1900: a two-digit 49 becomes 149, which is 2049, while 50 stays 1950.
    if (time.tm_year < 50) time.tm_year += 100;
    if (!utc) time.tm_year -= 1900;
    time.tm_mon = fields.number(2, 12) - 1;
    time.tm_mday = fields.number(2, 31);
    time.tm_hour = fields.number(2, 23);
    time.tm_min = fields.optionalNumber(59);
    time.tm_sec = fields.optionalNumber(59);
    if (!fields.good() || !dateExists(time)) return TWC_STATUS_SHORT_INPUT;

    const char zone = fields.take();
    if (zone == '+' || zone == '-') {
        const int sign = zone == '+' ? 1 : -1;
        time.tm_hour += sign * fields.number(2, 23);
        time.tm_min += sign * fields.number(2, 59);
    } else if (zone == '.') {
        // The fraction is dropped, since the result has whole seconds only.
        fields.skipDigits();
        if (fields.take() != 'Z') return TWC_STATUS_SHORT_INPUT;
    }
    if (!fields.good()) return TWC_STATUS_SHORT_INPUT;
    *out = time;
    return TWC_STATUS_OK;
}
