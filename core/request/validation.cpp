#include "core/request/validation.h"

#include <cstdio>

#include "core/messages/messages.h"

using cli::Error;
using cli::Validator;
using kvr::messages::fill;

namespace validation {
namespace {

constexpr const char* example = "user@host.domain";

std::string describe(const Error& error) {
    const std::string_view argument = error.argument(), value = error.value(), help = error.help();
    switch (error.code()) {
        case Error::require_argument:
            return fill("Missed the required argument: %s", {argument});
        case Error::invalid_argument:
            return fill("Invalid argument: %s", {argument});
        case Error::invalid_value: {
            const std::string text =
                fill("The %s argument value '%s' is invalid", {argument, value});
            if (!error.hasHelp()) return text;
            return text + "; " + fill("must satisfy the condition: %s", {help});
        }
        case Error::invalid_start:
            return fill("The %s argument value '%s' starts with invalid character: '%s'",
                        {argument, value, help});
        case Error::invalid_end:
            return fill("The %s argument value '%s' ends with invalid character: '%s'",
                        {argument, value, help});
        case Error::empty_value:
            return fill("The %s argument requires non-empty value", {argument});
        case Error::duplicate_char:
            return fill("The %s argument value '%s' has duplicate character: '%s'",
                        {argument, value, help});
        case Error::duplicate_value:
            return fill("The %s argument has duplicate value '%s'", {argument, value});
        case Error::repetitive_char:
            return fill("The %s argument value '%s' has repetitive character: '%s'",
                        {argument, value, help});
        case Error::wrong_type:
            return fill("The %s argument value has wrong type: %s; expected: %s",
                        {argument, value, help});
        case Error::need_value: {
            const std::string text = fill("The %s argument needs a value", {argument});
            return error.hasHelp() ? text + ": " + error.help() : text;
        }
        case Error::need_help:
            return error.help();
        case Error::multiple:
            return fill("Duplication of the argument %s", {argument});
        case Error::too_short:
            return fill("The %s argument value '%s' length is less than %s",
                        {argument, value, help});
        case Error::too_long:
            return fill("The %s argument value '%s' length is larger than %s",
                        {argument, value, help});
        case Error::too_small:
            return fill("The %s argument value '%s' is less than %s", {argument, value, help});
        case Error::too_large:
            return fill("The %s argument value '%s' is larger than %s", {argument, value, help});
        default:
            return fill("Failed to parse the argument %s: %s", {argument, error.what()});
    }
}

}  // namespace

Email::Email() {
    string(example).min(3).max(128).no_duplicates_of("@").no_repeats_of(".").trim(" \t\r\n");
}

bool Email::check(const std::string& address) const {
    Validator::check(address);
    const std::size_t at = address.find('@');
    if (at == address.npos) throw Error(Error::invalid_value).value(address).help(example);

    Validator()
        .string()
        .min(1)
        .max(64)
        .pattern(R"([a-zA-Z0-9_.*!#$%&'+/=?^`{|}~-]+)")
        .no_duplicates_of(".")
        .bad_bounds(".")
        .check(address.substr(0, at));

    Validator label;
    label.string().min(1).max(63).pattern("[a-zA-Z0-9-]+");
    label.cannot_start_with("0123456789-").cannot_end_with("-");
    for (std::size_t begin = at + 1, end; begin <= address.size(); begin = end + 1) {
        end = std::min(address.find('.', begin), address.size());
        label.check(address.substr(begin, end - begin));
    }
    return true;
}

int print_error(const Error& error) {
    return std::printf("%s\n", describe(error).c_str());
}

}  // namespace validation
