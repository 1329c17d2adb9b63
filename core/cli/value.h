// The one value type of the command-line framework: what stands on the command line, its defaults
// and its bounds.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <iosfwd>
#include <list>
#include <string>
#include <utility>
#include <variant>

#include "common/api.h"

namespace cli {

/// Nothing, a boolean, a number, a UTF-8 text or a list of values. Where the content does not
/// convert, an operation throws cli::Error and leaves the value as it was.
///
/// Braces always make an array: Value{x} holds the one element x, Value(x) is x.
class KVR_API Value {
public:
    enum Type : std::uint8_t { none, boolean, integer, real, string, array };
    using Array = std::list<Value>;

    Value() = default;
    Value(Type type) { reset(type); }
    Value(bool value) : data_(value) {}
    Value(int value) : data_(static_cast<long long>(value)) {}
    Value(long value) : data_(static_cast<long long>(value)) {}
    Value(long long value) : data_(value) {}
    Value(double value) : data_(value) {}
    Value(const char* text) : data_(std::string(text)) {}
    Value(const std::string& text) : data_(text) {}
    Value(const wchar_t* text);
    Value(wchar_t character);
    Value(std::initializer_list<Value> elements) : data_(Array(elements)) {}

    Value(const Value&) = default;
    Value(Value&& other) noexcept : data_(std::exchange(other.data_, {})) {}
    Value& operator=(Value other) noexcept {
        data_.swap(other.data_);
        return *this;
    }
    ~Value() = default;

    /// Makes this the empty value of a type: false, 0, no text, no elements.
    void reset(Type type);

    /// Converts in place. What is not an array becomes the one element of an array.
    Value& convert(Type type);
    Value& convert(const Value& like) { return convert(like.getType()); }
    Value as(Type type) const { return Value(*this).convert(type); }

    /// Adds an element and returns it. What was not an array is dropped first.
    Value& append(const Value& value);

    Type getType() const { return static_cast<Type>(data_.index()); }
    bool isNone() const { return getType() == none; }
    bool isBool() const { return getType() == boolean; }
    bool isInteger() const { return getType() == integer; }
    bool isReal() const { return getType() == real; }
    bool isNumber() const { return isInteger() || isReal(); }
    bool isString() const { return getType() == string; }
    bool isArray() const { return getType() == array; }

    /// The name that users see: both kinds of numbers are a "number".
    const char* getTypeName() const { return getTypeName(getType()); }
    static const char* getTypeName(Type type);
    static const char* getTypeString(Type type);
    /// The words that convert to a boolean.
    static std::list<std::string> getBoolStrings();

    /// Numbers are read from the start of a text, whatever follows them, and alike in every locale.
    explicit operator bool() const;
    explicit operator long long() const;
    explicit operator int() const { return static_cast<int>(static_cast<long long>(*this)); }
    explicit operator unsigned long long() const { return static_cast<long long>(*this); }
    explicit operator double() const;

    /// Reals have up to six decimals.
    std::string asString() const;
    explicit operator std::string() const { return asString(); }
    /// Throws std::logic_error when the text is not UTF-8.
    std::wstring asWideString() const;
    explicit operator std::wstring() const { return asWideString(); }
    /// A value that may be changed becomes a text first; another one must be a text.
    const char* c_str();
    const char* c_str() const;

    /// The bytes of a text or the elements of an array.
    bool empty() const;
    std::size_t size() const;
    /// Tells whether a text occurs in this text, or a value among the elements.
    bool contains(const Value& value) const;

    Array::iterator begin() { return elements().begin(); }
    Array::iterator end() { return elements().end(); }
    Array::const_iterator begin() const { return elements().begin(); }
    Array::const_iterator end() const { return elements().end(); }
    const Value& operator[](unsigned int index) const;
    /// Writes the texts of the elements.
    template <typename OutputIterator>
    void toContainer(OutputIterator out) const {
        for (const Value& element : *this) *out++ = element.asString();
    }

    /// Values of different types are neither equal nor in order, numbers included.
    bool operator==(const Value& other) const { return data_ == other.data_; }
    bool operator<(const Value& other) const;
    bool operator>(const Value& other) const { return other < *this; }

private:
    Array& elements();
    const Array& elements() const;

    // In the order of Type.
    std::variant<std::monostate, bool, long long, double, std::string, Array> data_;
};

KVR_API std::ostream& operator<<(std::ostream& out, const Value::Type& type);
KVR_API std::ostream& operator<<(std::ostream& out, const Value& value);

}  // namespace cli
