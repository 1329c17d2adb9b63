#include "core/cli/validator.h"

#include <algorithm>
#include <boost/algorithm/string/join.hpp>
#include <boost/regex.hpp>
#include <cwctype>
#include <ostream>

#include "core/cli/error.h"
#include "core/utf8.h"

namespace cli {
namespace {

std::string candidateTexts(const Value& entries) {
    std::list<std::string> texts;
    for (const Value& entry : entries) texts.push_back(entry[0].asString());
    return boost::algorithm::join(texts, ", ");
}

/// False for a NaN, which lies within no bounds.
bool inOrder(const Value& low, const Value& high) {
    return low < high || low == high;
}

/// A text under check. Each function throws when the text breaks its rule.
struct Subject {
    const std::string& text;
    const std::wstring wide;
    const Value type;

    [[noreturn]] void refuse(Error::Code code, const Value& help) const {
        throw Error(code).value(text).help(help.asString());
    }

    Value number() const { return Value(text).convert(type); }

    void atLeast(const Value& bound) const {
        if (type.isNumber()) {
            if (!inOrder(Value(bound).convert(type), number())) refuse(Error::too_small, bound);
        } else if (wide.size() < static_cast<unsigned long long>(bound)) {
            refuse(Error::too_short, bound);
        }
    }

    void atMost(const Value& bound) const {
        if (type.isNumber()) {
            if (!inOrder(number(), Value(bound).convert(type))) refuse(Error::too_large, bound);
        } else if (wide.size() > static_cast<unsigned long long>(bound)) {
            refuse(Error::too_long, bound);
        }
    }

    void fits(const Value& pattern) const {
        bool matches = false;
        try {
            matches = boost::regex_match(wide, boost::wregex(pattern.asWideString()));
        } catch (const boost::regex_error&) {
            throw Error(Error::invalid_rule).value(pattern.asString());
        }
        if (!matches) refuse(Error::invalid_value, pattern);
    }

    void isOneOf(const Value& entries) const {
        if (entries.empty()) return;
        const auto matches = [&](const Value& entry) { return Validator::match(text, entry[0]); };
        if (std::none_of(entries.begin(), entries.end(), matches))
            refuse(Error::invalid_value, candidateTexts(entries));
    }

    void hasNoDuplicates(const std::wstring& set) const {
        for (const wchar_t c : set)
            if (std::count(wide.begin(), wide.end(), c) > 1) refuse(Error::duplicate_char, c);
    }

    void hasNoRepeats(const std::wstring& set) const {
        const auto repeat = std::adjacent_find(wide.begin(), wide.end(), [&](wchar_t a, wchar_t b) {
            return a == b && set.find(a) != set.npos;
        });
        if (repeat != wide.end()) refuse(Error::repetitive_char, *repeat);
    }

    void startsOutside(const std::wstring& set) const {
        if (!wide.empty() && set.find(wide.front()) != set.npos)
            refuse(Error::invalid_start, wide.front());
    }

    void endsOutside(const std::wstring& set) const {
        if (!wide.empty() && set.find(wide.back()) != set.npos)
            refuse(Error::invalid_end, wide.back());
    }
};

void trimBoth(std::wstring& text, const std::wstring& set) {
    text.erase(text.find_last_not_of(set) + 1);
    text.erase(0, text.find_first_not_of(set));
}

}  // namespace

void Validator::print(std::ostream& out, const Value& defaultValue) const {
    const Value type = get(Rule::type);
    const bool named = has(Rule::unit) || has(Rule::type);
    if (named) out << " <" << (has(Rule::unit) ? get(Rule::unit) : type.getTypeName());

    if (const Value entries = get(Rule::one_of); !entries.empty()) {
        const char* separator = " {";
        for (const Value& entry : entries) {
            out << separator << entry[0] << (entry[0] == defaultValue ? " (default)" : "");
            separator = ", ";
        }
        out << '}';
    } else {
        if (type.isNumber() && (has(Rule::min) || has(Rule::max)))
            out << " {" << get(Rule::min) << ".." << get(Rule::max) << '}';
        if (!defaultValue.isNone()) out << " (default: " << defaultValue << ')';
    }
    if (named) out << '>';
}

std::string Validator::amend(const char* text) const {
    std::wstring wide = Value(text).asWideString();
    if (wide.empty()) return text;
    for (const auto& [rule, value] : rules_) {
        switch (rule) {
            case Rule::trim:
                trimBoth(wide, value.asWideString());
                break;
            case Rule::prefix:
                if (!wide.starts_with(value.asWideString())) wide.insert(0, value.asWideString());
                break;
            case Rule::suffix:
                if (!wide.ends_with(value.asWideString())) wide += value.asWideString();
                break;
            case Rule::lower_case:
                std::transform(wide.begin(), wide.end(), wide.begin(), std::towlower);
                break;
            case Rule::upper_case:
                std::transform(wide.begin(), wide.end(), wide.begin(), std::towupper);
                break;
            default:
                break;
        }
    }
    return kvr::encodeUtf8(wide);
}

bool Validator::check(const std::string& text) const {
    if (text.empty() && get(Rule::nonempty)) throw Error(Error::empty_value);

    const Subject subject{text, Value(text).asWideString(), get(Rule::type)};
    for (const auto& [rule, value] : rules_) {
        switch (rule) {
            case Rule::min:
                subject.atLeast(value);
                break;
            case Rule::max:
                subject.atMost(value);
                break;
            case Rule::pattern:
                subject.fits(value);
                break;
            case Rule::one_of:
                subject.isOneOf(value);
                break;
            case Rule::no_duplicates_of:
                subject.hasNoDuplicates(value.asWideString());
                break;
            case Rule::no_repeats_of:
                subject.hasNoRepeats(value.asWideString());
                break;
            case Rule::cannot_start_with:
                subject.startsOutside(value.asWideString());
                break;
            case Rule::cannot_end_with:
                subject.endsOutside(value.asWideString());
                break;
            default:
                break;
        }
    }
    return true;
}

Value Validator::apply(const std::string& text) const {
    Value result(text);
    if (has(Rule::one_of)) {
        const Value entries = get(Rule::one_of);
        const auto entry =
            std::find_if(entries.begin(), entries.end(),
                         [&](const Value& candidate) { return match(text, candidate[0]); });
        if (entry != entries.end()) result = (*entry)[(*entry)[1].isNone() ? 0 : 1];
    }
    if (has(Rule::type)) result.convert(get(Rule::type));
    return result;
}

bool Validator::match(const std::string& text, const Value& candidate) {
    try {
        return Value(text).convert(candidate) == candidate;
    } catch (const std::exception&) {
        return false;
    }
}

Validator& Validator::unit(const std::string& name) {
    return name.empty() ? *this : set(Rule::unit, name);
}

Validator& Validator::boolean(const std::string& unit) {
    if (get(Rule::one_of).empty()) {
        const auto words = Value::getBoolStrings();
        one_of({words.begin(), words.end()});
    }
    return set(Rule::type, Value::boolean).unit(unit);
}

Validator& Validator::integer(const std::string& unit) {
    return set(Rule::type, Value::integer).unit(unit);
}

Validator& Validator::real(const std::string& unit) {
    return set(Rule::type, Value::real).unit(unit);
}

Validator& Validator::string(const std::string& unit) {
    return set(Rule::type, Value::string).unit(unit);
}

Validator& Validator::one_of(const std::list<Value>& candidates) {
    Value entries(Value::array);
    for (const Value& candidate : candidates) entries.append({candidate, Value()});
    return set(Rule::one_of, entries);
}

Validator& Validator::glossary(const std::list<std::pair<std::string, Value>>& words) {
    Value entries(Value::array);
    for (const auto& [word, value] : words) entries.append({word, value});
    return set(Rule::one_of, entries);
}

Validator& Validator::lower_case() {
    rules_.erase(Rule::upper_case);
    return set(Rule::lower_case, true);
}

Validator& Validator::upper_case() {
    rules_.erase(Rule::lower_case);
    return set(Rule::upper_case, true);
}

Validator& Validator::operator+=(const Validator& other) {
    for (const auto& [rule, value] : other.rules_) set(rule, value);
    return *this;
}

Value Validator::get(Rule rule) const {
    const auto found = rules_.find(rule);
    return found == rules_.end() ? Value() : found->second;
}

Validator& Validator::set(Rule rule, const Value& value) {
    rules_.insert_or_assign(rule, value);
    return *this;
}

}  // namespace cli
