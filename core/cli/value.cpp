#include "core/cli/value.h"

#include <algorithm>
#include <array>
#include <bit>
#include <boost/algorithm/string/join.hpp>
#include <cerrno>
#include <charconv>
#include <clocale>
#include <cstdlib>
#include <limits>
#include <ostream>
#include <stdexcept>
#include <string_view>

#include "core/cli/error.h"
#include "core/utf8.h"

namespace cli {
namespace {

constexpr std::array type_names = {"none", "boolean", "integer", "real", "string", "array"};

/// In the order in which users see them.
constexpr std::array<std::pair<std::string_view, bool>, 8> boolean_strings_map = {{
    {"true", true},
    {"y", true},
    {"yes", true},
    {"false", false},
    {"no", false},
    {"n", false},
    {"on", true},
    {"off", false},
}};

bool parseBoolean(const std::string& text) {
    for (const auto& [word, value] : boolean_strings_map)
        if (word == text) return value;
    throw Error(Error::invalid_value)
        .value(text)
        .help(boost::algorithm::join(Value::getBoolStrings(), ", "));
}

/// Reads the number at the start of a text with one of the C library's functions.
template <typename Read>
auto parseNumber(const std::string& text, Read read) {
    char* end = nullptr;
    errno = 0;
    const auto number = read(text.c_str(), &end);
    if (end == text.c_str() || errno == ERANGE) throw Error(Error::invalid_value).value(text);
    return number;
}

long long parseInteger(const std::string& text) {
    return parseNumber(text, [](const char* begin, char** end) { return strtoll(begin, end, 10); });
}

double parseReal(const std::string& text) {
    // Some locales, the Russian one among them, expect a decimal comma.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return parseNumber(text,
                       [](const char* begin, char** end) { return strtod_l(begin, end, plain); });
}

std::string printReal(double number) {
    char text[std::numeric_limits<double>::max_exponent10 + 10];
    char* end =
        std::to_chars(std::begin(text), std::end(text), number, std::chars_format::fixed, 6).ptr;
    while (end[-1] == '0') --end;
    if (end[-1] == '.') --end;
    return {text, end};
}

/// Towards zero; a cast alone is undefined for what does not fit.
long long truncate(double number) {
    constexpr double limit = 0x1p63;
    if (number >= -limit && number < limit) return static_cast<long long>(number);
    return number > 0 ? std::numeric_limits<long long>::max()
                      : std::numeric_limits<long long>::min();
}

template <typename... Cases>
struct Match : Cases... {
    using Cases::operator()...;
};

}  // namespace

Value::Value(const wchar_t* text) : data_(kvr::encodeUtf8(text)) {}

Value::Value(wchar_t character) : data_(kvr::encodeUtf8({&character, 1})) {}

void Value::reset(Type type) {
    switch (type) {
        case boolean:
            data_ = false;
            break;
        case integer:
            data_ = 0LL;
            break;
        case real:
            data_ = 0.0;
            break;
        case string:
            data_ = std::string();
            break;
        case array:
            data_ = Array();
            break;
        default:
            data_ = std::monostate();
    }
}

Value& Value::convert(Type type) {
    if (type == getType()) return *this;
    switch (type) {
        case boolean:
            data_ = static_cast<bool>(*this);
            break;
        case integer:
            data_ = static_cast<long long>(*this);
            break;
        case real:
            data_ = static_cast<double>(*this);
            break;
        case string:
            data_ = asString();
            break;
        case array:
            data_ = Array(1, *this);
            break;
        default:
            data_ = std::monostate();
    }
    return *this;
}

Value& Value::append(const Value& value) {
    Value element(value);  // `value` may be this one, or part of it
    if (!isArray()) reset(array);
    return elements().emplace_back(std::move(element));
}

const char* Value::getTypeName(Type type) {
    return type == integer || type == real ? "number" : getTypeString(type);
}

const char* Value::getTypeString(Type type) {
    const auto index = static_cast<std::size_t>(type);
    return index < type_names.size() ? type_names[index] : "unknown";
}

std::list<std::string> Value::getBoolStrings() {
    std::list<std::string> words;
    for (const auto& entry : boolean_strings_map) words.emplace_back(entry.first);
    return words;
}

Value::operator bool() const {
    return std::visit(Match{
                          [](std::monostate) { return false; },
                          [](bool value) { return value; },
                          [](long long value) { return value != 0; },
                          [](double value) { return std::bit_cast<std::uint64_t>(value) != 0; },
                          [](const std::string& value) { return parseBoolean(value); },
                          [](const Array&) -> bool { throw ErrorWrongType(array, {boolean}); },
                      },
                      data_);
}

Value::operator long long() const {
    return std::visit(Match{
                          [](std::monostate) { return 0LL; },
                          [](bool value) { return value ? 1LL : 0LL; },
                          [](long long value) { return value; },
                          [](double value) { return truncate(value); },
                          [](const std::string& value) { return parseInteger(value); },
                          [](const Array&) -> long long { throw ErrorWrongType(array, {integer}); },
                      },
                      data_);
}

Value::operator double() const {
    return std::visit(Match{
                          [](std::monostate) { return 0.0; },
                          [](bool value) { return value ? 1.0 : 0.0; },
                          [](long long value) { return static_cast<double>(value); },
                          [](double value) { return value; },
                          [](const std::string& value) { return parseReal(value); },
                          [](const Array&) -> double { throw ErrorWrongType(array, {real}); },
                      },
                      data_);
}

std::string Value::asString() const {
    return std::visit(
        Match{
            [](std::monostate) { return std::string(); },
            [](bool value) { return std::string(value ? "true" : "false"); },
            [](long long value) { return std::to_string(value); },
            [](double value) { return printReal(value); },
            [](const std::string& value) { return value; },
            [](const Array&) -> std::string { throw ErrorWrongType(array, {string}); },
        },
        data_);
}

std::wstring Value::asWideString() const {
    kvr::WideText wide = kvr::decodeUtf8(asString());
    if (!wide.whole) throw std::logic_error("character conversion failed");
    return std::move(wide.text);
}

const char* Value::c_str() {
    convert(string);
    return std::as_const(*this).c_str();
}

const char* Value::c_str() const {
    if (const auto* text = std::get_if<std::string>(&data_)) return text->c_str();
    throw ErrorWrongType(getType(), {string});
}

bool Value::empty() const {
    return isNone() || ((isString() || isArray()) && size() == 0);
}

std::size_t Value::size() const {
    if (isNone()) return 0;
    if (const auto* text = std::get_if<std::string>(&data_)) return text->size();
    if (const auto* list = std::get_if<Array>(&data_)) return list->size();
    throw ErrorWrongType(getType(), {string, array});
}

bool Value::contains(const Value& value) const {
    if (isNone()) return false;
    if (const auto* text = std::get_if<std::string>(&data_))
        return text->find(value.asString()) != text->npos;
    if (isArray()) return std::find(begin(), end(), value) != end();
    throw ErrorWrongType(getType(), {string, array});
}

const Value& Value::operator[](unsigned int index) const {
    const Array& list = elements();
    if (index >= list.size())
        throw Error(Error::too_few).value(std::to_string(index)).help(std::to_string(list.size()));
    return *std::next(list.begin(), index);
}

bool Value::operator<(const Value& other) const {
    if (getType() != other.getType()) return false;
    if (isNone() || isArray()) throw ErrorWrongType(getType(), {getType()});
    return data_ < other.data_;
}

Value::Array& Value::elements() {
    return const_cast<Array&>(std::as_const(*this).elements());
}

const Value::Array& Value::elements() const {
    if (const auto* list = std::get_if<Array>(&data_)) return *list;
    throw ErrorWrongType(getType(), {array});
}

std::ostream& operator<<(std::ostream& out, const Value::Type& type) {
    return out << Value::getTypeString(type);
}

std::ostream& operator<<(std::ostream& out, const Value& value) {
    return out << value.asString();
}

}  // namespace cli
