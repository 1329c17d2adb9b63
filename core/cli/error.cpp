#include "core/cli/error.h"

#include <array>
#include <boost/algorithm/string/join.hpp>

namespace cli {
namespace {

constexpr std::array error_codes_to_strings = {
    "no error",        "require argument", "invalid argument", "invalid value",  "invalid rule",
    "invalid start",   "invalid end",      "empty value",      "duplicate char", "duplicate value",
    "repetitive char", "wrong type",       "need value",       "need help",      "multiple",
    "too few",         "too many",         "too short",        "too long",       "too small",
    "too large",
};
static_assert(error_codes_to_strings.size() == static_cast<std::size_t>(Error::too_large) + 1);

}  // namespace

const char* Error::what() const noexcept {
    const auto index = static_cast<std::uint32_t>(code_);
    return index < error_codes_to_strings.size() ? error_codes_to_strings[index] : "unknown";
}

ErrorWrongType::ErrorWrongType(Value::Type actual, const std::list<Value::Type>& expected)
    : Error(wrong_type) {
    std::list<std::string> names;
    for (const Value::Type type : expected) names.emplace_back(Value::getTypeName(type));
    value(Value::getTypeName(actual));
    help(boost::algorithm::join(names, ","));
}

}  // namespace cli
