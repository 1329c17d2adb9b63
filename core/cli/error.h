// The one exception type of the command-line framework. The programs make their messages from its
// code and its three texts.
#pragma once

#include <cstdint>
#include <exception>
#include <list>
#include <string>

#include "common/api.h"
#include "core/cli/value.h"

namespace cli {

class KVR_API Error : public std::exception {
public:
    enum Code : std::int32_t {
        no_error,
        require_argument,
        invalid_argument,
        invalid_value,
        invalid_rule,
        invalid_start,
        invalid_end,
        empty_value,
        duplicate_char,
        duplicate_value,
        repetitive_char,
        wrong_type,
        need_value,
        need_help,
        multiple,
        too_few,
        too_many,
        too_short,
        too_long,
        too_small,
        too_large,
    };

    Error(Code code) : code_(code) {}

    /// The argument concerned.
    Error& argument(const std::string& text) { return set(argument_, text); }
    /// The offending value; of a wrong type, the type's name.
    Error& value(const std::string& text) { return set(value_, text); }
    /// What would have been right.
    Error& help(const std::string& text) { return set(help_, text); }

    Code code() const { return code_; }
    const char* argument() const { return argument_.c_str(); }
    const char* value() const { return value_.c_str(); }
    const char* help() const { return help_.c_str(); }
    bool hasArgument() const { return !argument_.empty(); }
    bool hasValue() const { return !value_.empty(); }
    bool hasHelp() const { return !help_.empty(); }

    /// The text of the code alone.
    const char* what() const noexcept override;

private:
    Error& set(std::string& field, const std::string& text) {
        field = text;
        return *this;
    }

    Code code_;
    std::string argument_;
    std::string value_;
    std::string help_;
};

class KVR_API ErrorWrongType : public Error {
public:
    ErrorWrongType(Value::Type actual, const std::list<Value::Type>& expected);
};

}  // namespace cli
