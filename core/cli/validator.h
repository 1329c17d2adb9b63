// States which texts an argument accepts and how they become values. Declared by chaining:
//
//     Validator().integer("port").min(1).max(65535)
//
// A raw text is amended first, then checked, then applied.
#pragma once

#include <cstdint>
#include <iosfwd>
#include <list>
#include <map>
#include <string>
#include <utility>

#include "common/api.h"
#include "core/cli/value.h"

namespace cli {

/// Applied and reported in this order. Lengths and sets of characters count characters, not bytes.
enum class Rule : std::int32_t {
    type,      // the empty value of the expected type
    unit,      // what help calls the value
    min,       // the least number; for other types the least length
    max,       // the greatest
    nonempty,  // refuses an empty text
    pattern,   // a regular expression for the whole text
    one_of,    // pairs: a candidate, and the value that it stands for unless that is none
    no_duplicates_of,
    no_repeats_of,
    cannot_start_with,
    cannot_end_with,
    trim,
    prefix,
    suffix,
    lower_case,
    upper_case,
};

class KVR_API Validator {
public:
    /// Writes the short form for help, such as " <number {1..65535} (default: 443)>".
    virtual void print(std::ostream& out, const Value& defaultValue) const;
    /// Tidies a raw text.
    virtual std::string amend(const char* text) const;
    /// Throws cli::Error for the first broken rule. False refuses the text without a reason.
    virtual bool check(const std::string& text) const;
    /// Makes the value of a text that passed.
    virtual Value apply(const std::string& text) const;
    virtual ~Validator() = default;

    Validator& unit(const std::string& name);
    Validator& boolean(const std::string& unit = {});
    Validator& integer(const std::string& unit = {});
    Validator& real(const std::string& unit = {});
    Validator& string(const std::string& unit = {});

    Validator& min(long long bound) { return set(Rule::min, bound); }
    Validator& max(long long bound) { return set(Rule::max, bound); }
    Validator& nonempty() { return set(Rule::nonempty, true); }
    Validator& pattern(const std::string& regex) { return set(Rule::pattern, regex); }

    Validator& one_of(const std::list<Value>& candidates);
    /// Words, each with the value that it stands for.
    Validator& glossary(const std::list<std::pair<std::string, Value>>& words);

    /// None of these characters may occur twice; none may stand twice in a row.
    Validator& no_duplicates_of(const std::string& s) { return set(Rule::no_duplicates_of, s); }
    Validator& no_repeats_of(const std::string& s) { return set(Rule::no_repeats_of, s); }
    Validator& cannot_start_with(const std::string& s) { return set(Rule::cannot_start_with, s); }
    Validator& cannot_end_with(const std::string& s) { return set(Rule::cannot_end_with, s); }
    Validator& bad_bounds(const std::string& s) { return cannot_start_with(s).cannot_end_with(s); }

    /// Removes these characters from both ends.
    Validator& trim(const std::string& s) { return set(Rule::trim, s); }
    /// Added unless the text has it; an empty text stays empty.
    Validator& prefix(const std::string& text) { return set(Rule::prefix, text); }
    Validator& suffix(const std::string& text) { return set(Rule::suffix, text); }
    Validator& lower_case();
    Validator& upper_case();

    /// Takes over the rules of another validator; its own give way.
    Validator& operator+=(const Validator& other);
    bool has(Rule rule) const { return rules_.contains(rule); }
    /// None when there is no such rule.
    Value get(Rule rule) const;

    /// Tells whether a text, read as the candidate's type, is the candidate.
    static bool match(const std::string& text, const Value& candidate);

private:
    Validator& set(Rule rule, const Value& value);

    std::map<Rule, Value> rules_;
};

}  // namespace cli
